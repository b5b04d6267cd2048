#include "map/star_gate_rewards.h"

#include "base/encoding.h"
#include "clips/find_child.h"
#include "content/meta_data.h"
#include "map/map_panels.h"
#include "tests/game/game_test.h"

namespace map {
namespace {

struct StarGateRewardsTest : game::GameTest {
    void SetUp() override { start(); }
    StarGateRewards& rewards() const { return world().room<StarGateRewards>(); }
};

TEST_F(StarGateRewardsTest, TheLastGateOfALandIsFollowedByAnotherLandOrNone) {
    world().metaData->read({{"gates", base::parseJson(R"({"content": {"objects": {"StarGates": [
        {"uid": "starGate_middle", "level_blocked": "land001_lvl0006"}, {"uid": "starGate_end", "level_blocked": "land001_lvl0008"},
        {"uid": "starGate_final", "level_blocked": "land002_lvl0016"}]}}})")}});
    EXPECT_FALSE(rewards().isLastStarGate("starGate_middle"));
    EXPECT_TRUE(rewards().isLastStarGate("starGate_end"));
    EXPECT_TRUE(rewards().isLastStarGate("starGate_final"));
    EXPECT_FALSE(rewards().isLastStarGate("nowhere"));
}

TEST_F(StarGateRewardsTest, APrizeTakesItsTimeAndWhoeverWaitsGoesOn) {
    const char* const gate = "starGate_fuel_1";
    int given = 0;
    const auto give = [&] { rewards().giveReward(gate, [&] { ++given; }); };
    give();
    EXPECT_EQ(given, 1) << "there is none: whoever waits for it goes on";
    rewards().showPrize(gate, {300, 300});
    give();
    platform->step(2200);
    EXPECT_EQ(given, 1);
    platform->step(300);
    EXPECT_EQ(given, 2);
    EXPECT_TRUE(clips::FindChild::byName(std::string_view("starGate_fuel_1_prize"), world().mapPanels->page().get()));
}

}  // namespace
}  // namespace map
