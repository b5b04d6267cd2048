// What the store promises with each upgrade, the kitchen does.
#include "store/upgrades.h"

#include <set>

#include "base/has.h"
#include "content/rows/customer_rows.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "content/rows/upgrade_rows.h"
#include "debug/kitchen_bot.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/machines/machine_kinds.h"
#include "kitchen/machines/machine_view.h"
#include "reel/anim_control.h"
#include "tests/kitchen/open_level.h"

namespace kitchen {
namespace {

// One test case: the land whose levels are played, and how many steps each of its upgrade sets
// climbs before play starts.
struct Equipment {
    const char* land;
    int steps;  // of each upgrade
};

void PrintTo(const Equipment& equipment, std::ostream* out) { *out << equipment.land << ", step " << equipment.steps; }

// The bot plays the levels of a land with better and better machines and ingredients, until each of them has shown what it is worth.
struct UpgradesTest : OpenLevelTest, testing::WithParamInterface<Equipment> {
    // The default comparison orders by item, stat and amount, which the set needs, so the same
    // promise made twice is kept once.
    struct Promise {
        std::string item, stat;
        double amount;
        auto operator<=>(const Promise&) const = default;
    };
    // Filled by buy() and thinned out by watch(). Play ends early once it is empty, and whatever
    // stays in it to the end fails the test.
    std::set<Promise> open;
    // Keyed by machine uid, with the animControl time of the first frame in which the machine was
    // seen working.
    std::map<std::string, std::int64_t> begun;  // machines at work
    std::int64_t nextCookie = 0;

    // Climbs each set up to the given number of steps. Gains are overwritten at each step, so only
    // the last one bought is held to its promise: after three steps, the values of steps one and
    // two are no longer expected.
    void buy(const content::LandVO& land) {
        for (const char* const type : {"MACHINE", "INGREDIENT"})
            for (const auto* const set : store::upgradeSetsOf(world(), type, &land)) {
                const content::UpgradeVO* last = nullptr;
                std::vector<clips::UpgradeStat> gains;
                for (int step = 0; step < GetParam().steps; ++step) {
                    const content::UpgradeVO* const next = store::nextUpgradeOf(world(), *set);
                    if (!next) break;
                    last = next;
                    gains = store::statsOf(world(), *set, *next);
                    const store::Cost price = store::pricesOf(*next).front();
                    // Hands out exactly the price first, so that buying never depends on what the
                    // player owns.
                    world().scalarUtil->rewardScalars(price);
                    ASSERT_TRUE(store::buyUpgrade(world(), *set, price, nullptr)) << next->uid;
                }
                const std::string item = content::ScalarUtil::splitScalarString(last->nextItem.front()).uid;
                for (const clips::UpgradeStat& gain : gains)  // what else comes with it is a present
                    if (world().metaData->find<content::BonusStatVO>(gain.uid)) open.insert({item, gain.uid, gain.newStatVal});
            }
    }

    void play(const std::string& level) {
        debug::jumpToLevel(world(), level);
        debug::KitchenBot bot(world());
        nextCookie = 0;
        while (!bot.result() && !open.empty()) {
            platform->step(17);
            bot.frame();
            if (world().kitchenController->playing()) watch();
        }
    }

    // Promises are checked before the working times are updated. A machine that has just become
    // ready still has its start time in this frame; the loop below then erases it. The other way
    // round, bonus_speed could never be measured.
    void watch() {
        std::erase_if(open, [this](const Promise& promise) {
            // An item with a machine row is judged by its machine, and stays open while this
            // kitchen has none. Without a row it is an ingredient, judged by what a dish pays.
            const auto* const row = world().metaData->find<content::MachineVO>(promise.item);
            const AbstractMachine* const machine = row ? kitchen().machines->getMachineModelByVO(*row) : nullptr;
            return row ? machine && keeps(*machine, promise) : isPaidFor(promise);
        });
        for (const auto& set : {"class_origin", "class_modify", "class_auto", "class_combine", "class_combine_deposit"})
            for (AbstractMachine* const machine : kitchen().machines->getMachinesByClass(set)) {
                const bool works = machine->state() == AbstractMachine::STATE_WORKING;
                // try_emplace keeps the first time seen; plain assignment would move the start
                // along with every frame.
                if (works) begun.try_emplace(machine->machineVO.uid, world().animControl->time);
                if (!works) begun.erase(machine->machineVO.uid);
                // A waiting cookie machine gets its button pressed here, at most once per 10000 of
                // animControl time.
                if (machine->machineVO.type == "typ_cookies" && machine->state() == AbstractMachine::STATE_WAITING &&
                    world().animControl->time >= nextCookie) {
                    kitchen().machines->doAction({kitchen().machines->getMachineViewByVO(machine->machineVO)->buttonTouchData(0)});
                    nextCookie = world().animControl->time + 10000;  // what guests feel about one has passed by then
                }
            }
    }

    // A stat that no branch knows yields false, so its promise stays open and the test reports it.
    bool keeps(const AbstractMachine& machine, const Promise& promise) const {
        const bool isReady = machine.state() == AbstractMachine::STATE_READY;
        // Measured times are in milliseconds, promised ones in seconds. The tolerance absorbs the
        // coarse frames: for 4 seconds, 3951 to 4049 pass.
        const auto is = [](double measured, double seconds) { return std::abs(measured - seconds * 1000) < 50; };
        if (promise.stat == "bonus_coin") return bringsCoins(machine.machineVO, promise.amount);
        // The amount is a percentage: 20 becomes a factor of 1.2.
        if (promise.stat == "bonus_patience") return makesPatient(machine.machineVO, 1 + promise.amount / 100);
        if (promise.stat == "bonus_serving") return isReady && machine.servingsLeft() == promise.amount;
        if (promise.stat == "bonus_speed")
            return isReady && begun.contains(machine.machineVO.uid) &&
                   is(static_cast<double>(world().animControl->time - begun.at(machine.machineVO.uid)),
                      machine.matchedProducts().front()->cookTime - promise.amount);
        // Only the first moments of burning can match, while the time left is still close to the
        // full burn time plus the bonus.
        if (promise.stat == "bonus_burntime")
            return isReady && machine.burning().running() &&
                   is(static_cast<double>(machine.burning().timeLeft()), machine.matchedProducts().front()->burnTime + promise.amount);
        return promise.stat == "bonus_probability" && kitchen().machines->getMachineProbabilityBonus(machine.machineVO) == promise.amount;
    }

    // The machine's part may sit in any layer, so the whole chain of children is searched. The
    // bonus is asked for the dish as a whole, hence "at least" and not "equal".
    bool bringsCoins(const content::MachineVO& machine, double coins) const {
        return carriesDish([&](const Product& dish) {
            const auto isFromIt = [&](const ProductComponent& part) { return part.machineVO == &machine; };
            bool any = false;
            for (const Product* layer = &dish; layer; layer = layer->child())
                any = any || std::ranges::any_of(layer->components(), isFromIt);
            return any && kitchen().machines->getMachineCoinBonus(dish) >= coins;
        });
    }
    // The reward must match as a complete scalar string, amount included. Every stat but
    // bonus_heart is expected in ps_softCash.
    bool isPaidFor(const Promise& promise) const {
        const std::string reward =
            content::ScalarUtil::buildScalarString(promise.amount, promise.stat == "bonus_heart" ? "customer_heart" : "ps_softCash");
        return carriesDish(
            [&](const Product& dish) { return dish.containsIngredientOrComponent(promise.item) && base::has(dish.getRewards(), reward); });
    }
    // One that is ready for a guest
    bool carriesDish(const std::function<bool(const Product& dish)>& wanted) const {
        return std::ranges::any_of(kitchen().avatar->getAvatarProducts(), [&](const auto& dish) {
            return (dish->productVO().defaultWait > 0 || dish->productVO().hasTag("@bene")) && wanted(*dish);
        });
    }
    // Compares a guest's patience with what it would be without the machine. With a patienceMulti
    // of 1.5, a patienceMod of 0.8 and a factor of 1.2, it looks for 1.44. Empty slots are
    // skipped.
    bool makesPatient(const content::MachineVO& machine, double factor) const {
        if (world().scalarUtil->getScalar("tut_twist_" + machine.twistEffect.at(0)) == 0) return false;  // it was another one
        for (int slot = 0; slot < 4; ++slot) {
            const auto guest = kitchen().customers->getCustomer(slot);
            const double own = guest ? guest->customerVO.patienceMulti * kitchen().levelRow.patienceMod : 0;
            if (guest && std::abs(guest->getCustomerPatience() - own * factor) < 0.001) return true;
        }
        return false;
    }
};

// GoogleTest finds this by argument type, so it has to stay in the namespace of UpgradesTest; it
// makes the promises left open readable in a failure.
void PrintTo(const UpgradesTest::Promise& promise, std::ostream* out) {
    *out << promise.item << " " << promise.amount << " " << promise.stat;
}

TEST_P(UpgradesTest, DoWhatTheStoreSays) {
    start();
    const auto& land = world().metaData->get<content::LandVO>(GetParam().land);
    debug::openLevelsBefore(world(), land.levels.back());
    buy(land);
    constexpr int rounds = 3;  // some ingredients are rare
    // Each round goes from the last level back to the first and stops as soon as nothing is open.
    for (int round = 0; round < rounds; ++round)
        for (auto level = land.levels.rbegin(); level != land.levels.rend() && !open.empty(); ++level) play(*level);
    EXPECT_THAT(open, testing::IsEmpty());
}

// The suffix, such as land001_2, must be unique and may hold only letters, digits and underscores,
// or GoogleTest rejects the name.
INSTANTIATE_TEST_SUITE_P(Lands, UpgradesTest,
                         testing::Values(Equipment{"land001", 1}, Equipment{"land001", 2}, Equipment{"land001", 3}, Equipment{"land001", 4},
                                         Equipment{"land002", 1}, Equipment{"land002", 2}, Equipment{"land002", 3}, Equipment{"land003", 1},
                                         Equipment{"land003", 2}, Equipment{"land003", 3}),
                         [](const auto& info) { return std::string(info.param.land) + "_" + std::to_string(info.param.steps); });

}  // namespace
}  // namespace kitchen
