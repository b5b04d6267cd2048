// The journey without a display: somebody wins a level and reads what has opened.
#include "map/locations.h"

#include "base/encoding.h"
#include "commands/player_loader.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "map/high_scores.h"
#include "map/staffing.h"
#include "map/worlds.h"
#include "tests/game/game_test.h"
#include "tests/game/hearing_page.h"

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
    "StaffGates": [{"uid": "staff_gate_1", "level_blocked": "l7", "staff_count": "2", "timer": "1", "timer_cost": "3"}],
    "Virals": [{"uid": "open_graph_b", "value": "b.png"}]}}})";

struct LocationsTest : game::GameTest {
    LocationsTest() {
        start();
        content::MetaData& content = *world().metaData;
        content.clearData();
        content.read({{"journey", base::parseJson(journey)}});
        beginAnew();
        locations().unlockLevel("l1");
        locations().setLevel("l1");
    }
    void beginAnew() {
        values().clearAll();
        values().filterDeviceSpecificValues();
        world().maxLevel.clear();
        locations().updateHighestLevel();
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

    values().setPlayerScalar("ps_fails", 3);
    win("l1");
    EXPECT_EQ(values().getPlayerScalar("ps_fails"), 0) << "defeats count for one level";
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
    locations().setLevel("l1");
    locations().lookForUnlocks();
    EXPECT_EQ(world().locationRow()->uid, "a") << "who plays an old level stays in its land";
    EXPECT_FALSE(locations().hasFuel());
    values().setPlayerScalar("ps_star_tokens", 7);
    EXPECT_TRUE(locations().hasFuel());
}

TEST_F(LocationsTest, APaidStarGateOpensItsLevel) {
    for (const char* level : {"l1", "l2", "l3"}) win(level);
    values().setPlayerScalar("ps_star_tokens", 5);
    locations().openTollGate();
    EXPECT_EQ(open(), "123");
    values().setPlayerScalar("ps_star_tokens", 7);
    locations().openTollGate();
    EXPECT_EQ(open(), "1234");
    EXPECT_EQ(values().getPlayerScalar("ps_star_tokens"), 1);
    EXPECT_FALSE(locations().hasActiveStarGate());
    locations().openTollGate();
    EXPECT_EQ(values().getPlayerScalar("ps_star_tokens"), 1) << "it is paid once";
}

TEST_F(LocationsTest, AStaffingGateOpensWhenItIsFullOrItsTimeHasPassed) {
    const auto& gate = world().metaData->get<content::StaffGatesVO>("staff_gate_1");
    const auto reachGate = [&] {
        beginAnew();
        for (const char* level : {"l4", "l5", "l6"}) locations().unlockLevel(level), win(level);
        EXPECT_EQ(open(), "456");
        EXPECT_EQ(values().getPlayerScalar("l7_staff_status"), 1);
    };
    Staffing& staffing = *world().staffing;
    reachGate();
    for (const char* id : {"ann", "ann", "", "ben,cem", "paid", "fill"})  // one of them is a friend
        world().playerLoader->game.processAcceptedStaffRequests(base::Value::record({{"levelId", "l7"}, {"staffMemberIdToAppend", id}}));
    staffing.checkGates();
    EXPECT_EQ(open(), "456");
    EXPECT_FALSE(staffing.hire(gate, 1)) << "without money";
    values().setPlayerScalar("ps_hardCash", 4);
    EXPECT_TRUE(staffing.hire(gate, 1));
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), 1);
    staffing.checkGates();
    EXPECT_EQ(open(), "4567");
    EXPECT_EQ(values().getPlayerScalar("l7_staff_status"), 2);

    reachGate();
    platform->step(3700000);
    staffing.checkGates();
    EXPECT_EQ(open(), "456") << "nobody has seen its window yet";
    staffing.startWaiting(gate);
    platform->step(3500000);
    staffing.checkGates();
    EXPECT_EQ(open(), "456");
    platform->step(200000);
    staffing.checkGates();
    EXPECT_EQ(open(), "4567");
}

TEST_F(LocationsTest, TheJourneyEndsWhereTheContentSaysSo) {
    world().metaData->read({{"limit", base::parseJson(R"({"content": {"objects": {"Constants": [{"uid": "c_level_limit", "value": "2"}]}}})")}});
    win("l1");
    win("l2");
    EXPECT_EQ(open(), "12");
    EXPECT_EQ(locations().findFinalLevel()->uid, "l2");
    locations().unlockLevel("l5");
    win("l5");
    EXPECT_EQ(open(), "125") << "also for those who have been further";
}

TEST_F(LocationsTest, AProgramThatKnowsFewerLevelsEndsWithItsLastOne) {
    world().metaData->read({{"limit", base::parseJson(R"({"content": {"objects": {"Constants": [
        {"uid": "c_lock_location_logic_enabled", "value": "true"}, {"uid": "c_last_available_level_num", "value": "2"}]}}})")}});
    win("l1");
    win("l2");
    EXPECT_EQ(open(), "12");
    EXPECT_EQ(locations().findFinalLevel()->uid, "l2");

    world().metaData->read({{"lakes", base::parseJson(R"({"content": {"objects": {
        "Constants": [{"uid": "c_special_loc", "value": "lake"}, {"uid": "c_special_land_level_start", "value": "1000"}],
        "Levels": [{"uid": "s1", "world": "lake", "level_seq": "1000"}, {"uid": "t1", "world": "last_years", "level_seq": "2000"}]}}})")}});
    EXPECT_EQ(locations().findSpecialWorldFinalLevel()->uid, "s1");
    world().worlds->setCurrentWorld("lake");
    locations().updateHighestLevel();
    EXPECT_EQ(locations().highestLevel(), 1000) << "special lands lie beside the way";
}

TEST_F(LocationsTest, ThePageAroundTheGameHearsHowThePlayerGetsOn) {
    platform->page = std::make_unique<game::HearingPage>();
    win("l1");
    win("l2");
    for (const char* level : {"l4", "l5", "l6"}) locations().unlockLevel(level), win(level);
    EXPECT_EQ(values().getPlayerScalar("og_locationb"), 0);
    values().setPlayerScalar("staff_gate_1_timeGateComplete", 1);
    world().staffing->checkGates();
    EXPECT_EQ(values().getPlayerScalar("og_locationb"), 1) << "its friends hear of a land that is completed";
    EXPECT_THAT(dynamic_cast<const game::HearingPage&>(*platform->page).heard,
                testing::ElementsAre("location_end a", "location_start b", "location_end b", "staffing_start l7", "location_start c",
                                     "staffing_end l7"));
}

TEST_F(LocationsTest, TheSpecialLandIsOpenForSomeDaysAndFromALevelOn) {
    const SpecialLocation& special = locations().specialLocation;
    const double now = static_cast<double>(world().serverClock->curServerTime());
    constexpr double day = 86400;
    const auto constants = [this](const std::string& start, const std::string& end) {
        world().metaData->read({{"event", base::parseJson(R"({"content": {"objects": {
            "Strings": [{"uid": "s_special_land_expired", "value": "Over"}], "Constants": [
            {"uid": "c_special_land_flag", "value": "true"}, {"uid": "c_special_loc", "value": "lanterns"},
            {"uid": "c_special_loc_threshold", "value": "3"}, {"uid": "c_special_days", "value": "7"},
            {"uid": "c_special_every", "value": "14"},
            {"uid": "c_special_start", "value": ")" + start +
                                                          R"("}, {"uid": "c_special_expires", "value": ")" + end + R"("}]}}})")}});
    };
    const struct {
        const char *start, *end;
        double daysPlayed;
        int highest;
        bool open, over;
    } cases[] = {
        {"", "", 6.9, 4, true, false},
        {"", "", 6.9, 3, false, false},
        {"", "", 7.1, 4, false, true},
        {"", "", 14.1, 4, true, false},  // it comes back
        {"", "", 700.5, 4, true, false},
        {"", "", -0.2, 4, true, false},  // somebody has set the clock back
        {"2000/01/01", "", 1, 4, false, true},
        {"2000/01/01", "2100/01/01 12:00:00", 99, 4, true, false},
        {"2100/01/01", "", 1, 4, false, false},
        {"some day", "", 1, 4, false, false},
        {"", "some day", 1, 4, false, false},
    };
    for (const auto& test : cases) {
        constants(test.start, test.end);
        values().setPlayerScalar("install_time", now - test.daysPlayed * day);
        values().setPlayerScalar("highest_level", test.highest);
        EXPECT_EQ(special.isSpecialLandActive(), test.open) << &test - cases;
        EXPECT_EQ(special.isSpecialLocationExpired(), test.over) << &test - cases;
        EXPECT_EQ(special.countdown() == "Over", !test.open) << &test - cases;
    }
    constants("", "");
    values().setPlayerScalar("install_time", now - 13.8 * day);
    values().setPlayerScalar("special_land_opened", (now + 0.2 * day) * 1000);
    EXPECT_TRUE(special.isSpecialLandActive()) << "he has been there before the clock was set back";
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
