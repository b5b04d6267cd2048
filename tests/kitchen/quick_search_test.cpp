#include <random>
#include <sstream>

#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/customers/customer_view.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/machines/machine_view.h"
#include "tests/kitchen/open_level.h"

namespace kitchen {
namespace {

// Taps whatever there is, once quickly and once waiting for the chef: both lead to the same. Dishes are done at once, and never burn.
// Left out is what needs eyes: a place where a dish will only lie later, the same thing again, and bowls, where a tap means the place or
// the scoop that lies there.
struct QuickSearch : OpenLevelTest, testing::WithParamInterface<const char*> {
    struct Target {
        std::string name;
        stage::Point place;
    };
    std::vector<AbstractMachine*> machines() const {
        std::vector<AbstractMachine*> all;
        for (const auto* const row : world().metaData->all<content::MachineVO>())
            if (AbstractMachine* const machine = kitchen().machines->getMachineModelByVO(*row)) all.push_back(machine);
        return all;
    }
    std::vector<Target> targets() const {
        std::vector<Target> all;
        for (const AbstractMachine* const machine : machines()) {
            if (machine->machineVO.machineClass == "class_layer") continue;
            const MachineView& view = *kitchen().machines->getMachineViewByVO(machine->machineVO);
            for (std::size_t i = 0; i < machine->machineButtons.size(); ++i) {
                const stage::Rect box = view.buttonObj(i)->bounds(stage());
                all.push_back({machine->machineButtons[i].buttonData.uid, {box.x + box.width / 2, box.y + box.height / 2}});
            }
            if (machine->machineButtons.empty()) all.push_back({machine->machineVO.uid, view.getCheckmarkGlobalPos()});
            for (std::size_t i = 0; i < machine->finalProducts().size() && !machine->machineButtons.empty(); ++i)
                if (const auto& dish = machine->finalProducts()[i])
                    all.push_back({dish->productUID(), view.getCheckmarkFinalProductPos(static_cast<int>(i))});
        }
        for (int seat = 0; seat < 4; ++seat)
            if (const auto guest = kitchen().customers->getCustomerView(seat))
                all.push_back({"guest " + std::to_string(seat), guest->orderBubble->middle()});
        return all;
    }
    std::vector<Target> draw(std::mt19937& random, std::size_t count) const {
        const std::vector<Target> all = targets();
        std::vector<Target> taps;
        while (taps.size() < count) {
            const Target& next = all[random() % all.size()];
            if (std::ranges::count(taps, next.name, &Target::name) == 0) taps.push_back(next);
        }
        return taps;
    }
    void open(int seed) {
        enterAlone(GetParam());
        for (int seat = 0; seat < 4; ++seat) kitchen().customers->destroyCustomer(seat);  // who has come with the level
        *platform->random = base::Random(seed);
        for (AbstractMachine* const machine : machines())
            for (const char* const time : {"cook_time", "burn_time"}) machine->modifierList->addModifier(time, 0);
        for (int seat = 0; seat < 4; ++seat) kitchen().customers->makeCustomer(true);
        for (int frame = 0; frame < 300; ++frame) platform->step(17);
        for (const auto& guest : kitchen().customers->getCustomerModels()) guest->setCustomerPatience(1000, true);
    }
    // Without a time between them each waits until the chef has done the one before.
    void play(const std::vector<Target>& taps, int between) const {
        const auto finish = [this] {
            for (int frame = 0; frame < 1000 && kitchen().avatar->isAvatarBusy(); ++frame) platform->step(17);
        };
        for (const Target& target : taps) {
            tap(target.place);
            platform->step(between > 0 ? between : stage::doubleTap + 50);
            if (between == 0) finish();
        }
        finish();
    }
    std::string outcome() const {
        std::ostringstream all;
        const auto tell = [&all](const auto& dishes) {
            for (const auto& dish : dishes) all << " " << (dish ? dish->productLog() : "nothing");
            all << ";";
        };
        tell(kitchen().avatar->getAvatarProducts());
        for (const AbstractMachine* const machine : machines()) {
            all << "\n" << machine->machineVO.uid << " " << machine->servingsLeft();
            tell(machine->pendingProducts());
            tell(machine->finalProducts());
        }
        for (const auto& guest : kitchen().customers->getCustomerModels())
            all << "\nguest" << (guest && !guest->isServed() ? " waits" : "");
        return all.str();
    }
};

TEST_P(QuickSearch, TapsAheadOfTheChefLeadToTheSame) {
    for (int seed = 0; seed < 9; ++seed) {
        std::string slowly;
        for (const int between : {0, 70, 200}) {
            std::mt19937 random(seed);
            open(seed);
            play(draw(random, random() % 6), 0);
            platform->step(5000);
            const std::vector<Target> taps = draw(random, 4);
            play(taps, between);
            if (between == 0) slowly = outcome();
            std::string names;
            for (const Target& target : taps) names += target.name + ", ";
            EXPECT_EQ(outcome(), slowly) << seed << ", every " << between << " ms: " << names;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(InAllLands, QuickSearch,
                         testing::Values("land001_lvl0008", "land002_lvl0016", "land003_lvl0024", "lanterns_lvl1008"));

}  // namespace
}  // namespace kitchen
