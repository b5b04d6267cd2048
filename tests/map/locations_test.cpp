// The journey without a display: somebody wins a level and reads what has opened.
#include "map/locations.h"

#include "base/encoding.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "map/high_scores.h"
#include "map/staffing.h"
#include "map/worlds.h"
#include "tests/game/game_test.h"

namespace map {
namespace {

// Three lands of three levels, a star gate before the fourth level, a staffing gate before the seventh.
constexpr const char* journey = R"({"content": {"objects": {
    "Land": [{"uid": "a", "goal": "b", "levels": ["l1", "l2", "l3"]},
             {"uid": "b", "goal": "c", "levels": ["l4", "l5", "l6"], "location_unlock_reward": ["5*ps_softCash"]},
             {"uid": "c", "levels": ["l7", "l8", "l9"]}],
    "Levels": [{"uid": "l1", "level_seq": "1"}, {"uid": "l2", "level_seq": "2"}, {"uid": "l3", "level_seq": "3"},
               {"uid": "l4", "level_seq": "4"}, {"uid": "l5", "level_seq": "5"}, {"uid": "l6", "level_seq": "6"},
               {"uid": "l7", "level_seq": "7"}, {"uid": "l8", "level_seq": "8"}, {"uid": "l9", "level_seq": "9"}],
    "StarGates": [{"uid": "starGate_fuel1", "level_blocked": "l4", "tokens_req": "6"}],
    "StaffGates": [{"uid": "staff_gate_1", "level_blocked": "l7", "staff_count": "2", "timer": "1", "timer_cost": "3"}]}}})";

struct LocationsTest : game::GameTest {
    LocationsTest() {
        start();
        content::MetaData& content = *world().metaData;
        content.clearData();
        content.read({{"journey", base::parseJson(journey)}});
        values().clearAll();
        world().maxLevel.clear();
        locations().updateHighestLevel();
        locations().unlockLevel("l1");
        locations().setLevel("l1");
    }
    Locations& locations() const { return *world().mapLocations; }
    void win(const std::string& level) {
        locations().setLevel(level);
        values().setPlayerScalar(level + "_stars", 2);
        locations().unlockNextLevel();
    }
    std::string open() const {
        std::string all;
        for (int level = 1; level <= 9; ++level)
            if (!locations().isLockedLevel("l" + std::to_string(level))) all += std::to_string(level);
        return all;
    }
};

TEST_F(LocationsTest, AWinOpensWhatComesNextAndGatesHoldItBack) {
    std::vector<std::string> lands;
    for (const auto* land : locations().getLocations()) lands.push_back(land->uid);
    EXPECT_THAT(lands, testing::ElementsAre("a", "b", "c"));

    win("l1");
    win("l2");
    win("l1");
    EXPECT_EQ(open(), "123");
    EXPECT_EQ(locations().highestLevel(), 3);
    EXPECT_FALSE(locations().hasActiveStarGate());

    const double coins = values().getPlayerScalar("ps_softCash");
    win("l3");
    win("l3");
    EXPECT_EQ(open(), "123") << "the gate is shut";
    ASSERT_TRUE(locations().hasActiveStarGate());
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), coins + 5) << "the land welcomes the player once";
    EXPECT_FALSE(locations().hasFuel());
    values().setPlayerScalar("ps_star_tokens", 7);
    EXPECT_TRUE(locations().hasFuel());
}

TEST_F(LocationsTest, BestScoresOfAllLevelsSurviveANewOne) {
    HighScores& scores = *world().highScores;
    values().setPlayerString("ps_highs", "100|250");
    scores.setUserHighScore(300, 1);
    scores.setUserHighScore(70, 3);
    EXPECT_EQ(scores.getHighScoresScalarValue(), "100|300|0|70");
    EXPECT_EQ(scores.getUserHighScore(0), 100);
    EXPECT_EQ(scores.getUserHighScore(9), 0);
}

}  // namespace
}  // namespace map
