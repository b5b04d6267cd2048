#include "kitchen/kitchen_mode.h"

#include "content/rows/level_rows.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/rules/modifiers.h"
#include "tests/kitchen/open_level.h"

namespace kitchen {
namespace {

// A level in which the chef doesn't lift a finger.
struct KitchenModeTest : OpenLevelTest {
    void begin(const std::string& level) {
        enterAlone(level);
        mode = makeGameMode(kitchen());
        mode->startGame();
    }
    bool playFrame() {
        platform->step(50);
        if (!almostFinished && mode->isGameAlmostFinished()) {
            almostFinished = true;
            mode->onGameAlmostFinished();
        }
        return !mode->updateGame();
    }
    CustomerController& guests() const { return *kitchen().customers; }

    std::shared_ptr<KitchenModeTimer> mode;
    bool almostFinished = false;
};

TEST_F(KitchenModeTest, EachKindEndsWhenItsTimeOrItsGuestsAreOver) {
    start();
    for (const char* const level : {"land001_lvl0002", "land001_lvl0003", "land001_lvl0004", "land001_lvl0006", "land002_lvl0011"}) {
        SCOPED_TRACE(level);
        almostFinished = false;
        begin(level);
        const content::LevelsVO& row = kitchen().levelRow;
        constexpr int tenMinutes = 12000;
        int frames = 0, most = 0;
        while (playFrame() && ++frames < tenMinutes) most = std::max(most, guests().customerSlotsUsed());
        EXPECT_LT(frames, tenMinutes);
        EXPECT_EQ(most, row.openSeats);
        EXPECT_EQ(guests().customerSlotsUsed(), 0) << "nobody is sent away";
        const bool timeIsUp = row.time > 0 && mode->gameCurrTime() >= row.time * 1000;
        const int counted = row.limitType.starts_with("lose") ? guests().customersFailed() : guests().customersAppearTotal();
        EXPECT_TRUE(timeIsUp || counted >= row.limit) << counted;
        mode = nullptr;
    }
}

TEST_F(KitchenModeTest, AModifierGivesTimeBackButNotMoreThanHasPassed) {
    begin("land001_lvl0003");
    for (const auto& [played, left] : {std::pair{5000, 0}, {50000, 40000}}) {
        while (mode->gameCurrTime() < played) playFrame();
        kitchen().modifiers->modifyObject({"10*game_time"}, 0, {"any"});
        EXPECT_NEAR(mode->gameCurrTime(), left, 50);
    }
}

TEST_F(KitchenModeTest, NobodyIsCalledWhoCantSitDownOrFindsTheDoorClosed) {
    enter("land001_lvl0003");
    auto& row = const_cast<content::LevelsVO&>(kitchen().levelRow);
    const int openSeats = std::exchange(row.openSeats, 9);
    const auto callSix = [this] {
        EXPECT_NO_THROW(kitchen().modifiers->modifyObject({"6*customer_spawn"}, 0, {"any"}));
        platform->step(1000);
        return guests().customersAppearTotal();
    };
    platform->step(1000);
    EXPECT_EQ(callSix(), 4);
    for (int seat = 0; seat < 4; ++seat) guests().destroyCustomer(seat);
    kitchen().end();
    EXPECT_EQ(callSix(), 4);
    row.openSeats = openSeats;
}

}  // namespace
}  // namespace kitchen
