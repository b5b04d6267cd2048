#include <random>

#include "clips/find_child.h"
#include "debug/kitchen_bot.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/machines/machine.h"
#include "kitchen/machines/machine_controller.h"
#include "tests/kitchen/open_level.h"

namespace kitchen {
namespace {

// Somebody who knows the kitchen taps ahead of the chef all that four guests need, in the order in which it is done by a calm player.
// Each finger comes down a little beside, and now and then twice. Dishes never burn.
struct HurriedPlayer : OpenLevelTest, testing::WithParamInterface<const char*> {
    void open(int seed, bool cooks) {
        enterAlone(GetParam());
        for (int seat = 0; seat < 4; ++seat) kitchen().customers->destroyCustomer(seat);  // who has come with the level
        *platform->random = base::Random(seed);
        for (const auto* const row : world().metaData->all<content::MachineVO>())
            if (AbstractMachine* const machine = kitchen().machines->getMachineModelByVO(*row)) {
                machine->modifierList->addModifier("burn_time", 0);
                if (!cooks) machine->modifierList->addModifier("cook_time", 0);
            }
        for (int seat = 0; seat < 4; ++seat) kitchen().customers->makeCustomer(true);
        for (int frame = 0; frame < 300; ++frame) platform->step(17);
        guests = kitchen().customers->getCustomerModels();
        for (const auto& guest : guests) guest->setCustomerPatience(1000, true);
    }
    int served() const {
        return static_cast<int>(std::ranges::count_if(guests, [](const auto& guest) { return guest && guest->isServed(); }));
    }
    std::vector<stage::Point> playCalmly() {
        std::vector<stage::Point> taps;
        debug::KitchenBot bot(world());
        bot.slip = [&](stage::Point aim) { return taps.emplace_back(aim); };
        for (int frame = 0; frame < 6000 && served() < 4; ++frame) {
            platform->step(17);
            bot.frame();
        }
        return taps;
    }
    int play(const std::vector<stage::Point>& taps, int between, double twice, int again, int seed) {
        std::mt19937 random(seed);
        std::normal_distribution<double> beside(0, 10);
        std::uniform_real_distribution<double> chance(0, 1);
        int crosses = 0;
        std::size_t before = 0;
        const auto wait = [&](int milliseconds) {
            for (; milliseconds > 0; milliseconds -= 10) {
                platform->step(10);
                const std::size_t now = clips::FindChild::byNameWithDuplicates("img_check_dropped", &stage()).size();
                if (now > before) crosses += static_cast<int>(now - before);
                before = now;
            }
        };
        for (const stage::Point aim : taps) {
            tap({aim.x + beside(random), aim.y + beside(random)});
            if (chance(random) < twice) {
                wait(again);
                tap({aim.x + beside(random), aim.y + beside(random)});
            }
            wait(between);
        }
        for (int frame = 0; frame < 2000 && kitchen().avatar->isAvatarBusy(); ++frame) wait(20);
        wait(1000);
        return crosses;
    }
    std::vector<std::shared_ptr<CustomerModel>> guests;
};

// He taps some things twice, or once more when nothing seems to come of it, or plans all of it while the dishes cook. At least nine of ten
// guests get what they want all the same.
TEST_P(HurriedPlayer, ServesNearlyAsManyAsACalmOne) {
    constexpr int rounds = 4;
    const struct {
        const char* how;
        double twice;
        int again, between;  // milliseconds
        bool cooks;
    } players[] = {{"taps quickly", 0, 0, 150, false},
                   {"taps some things twice", 0.15, 130, 150, false},
                   {"taps again after half a second", 0.15, 500, 150, false},
                   {"plans while dishes cook", 0, 0, 500, true}};
    for (const auto& [how, twice, again, between, cooks] : players) {
        int calm = 0, hurried = 0, crosses = 0;
        for (int seed = 0; seed < rounds; ++seed) {
            open(seed, cooks);
            const std::vector<stage::Point> taps = playCalmly();
            calm += served();
            open(seed, cooks);
            crosses += play(taps, between, twice, again, seed);
            hurried += served();
        }
        EXPECT_GE(10 * hurried, 9 * calm) << how << ", " << crosses << " crosses";
    }
}

INSTANTIATE_TEST_SUITE_P(InAllLands, HurriedPlayer,
                         testing::Values("land001_lvl0005", "land001_lvl0008", "land002_lvl0012", "land002_lvl0016", "land003_lvl0024",
                                         "lanterns_lvl1008"));

}  // namespace
}  // namespace kitchen
