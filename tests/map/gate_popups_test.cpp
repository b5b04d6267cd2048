// The popups of the gates, in the whole game.
#include "base/encoding.h"
#include "commands/player_loader.h"
#include "content/rows/level_rows.h"
#include "guide/popup_story_chat.h"
#include "guide/stories.h"
#include "levels/popup_level_start.h"
#include "map/locations.h"
#include "map/map_level_dots.h"
#include "map/map_view.h"
#include "map/popup_need_resources.h"
#include "map/popup_timed_staffing_gate.h"
#include "map/popup_toll_gate.h"
#include "map/staffing.h"
#include "shell/inative_shell.h"
#include "social/friends.h"
#include "social/isocial_networks.h"
#include "tests/game/game_test.h"

namespace map {
namespace {

struct GatePopupsTest : game::GameTest {
    GatePopupsTest() {
        start();
        values().setPlayerScalar("ps_hardCash", 0);
    }
    Locations& locations() const { return *world().mapLocations; }
    void winUpTo(int last) const {
        for (int sequence = 1; sequence <= last; ++sequence) {
            const std::string& level = locations().findLevelBySeq(sequence)->uid;
            locations().unlockLevel(level, Locations::STATUS_UNLOCKED);
            values().setPlayerScalar(level + "_stars", 1, true);
        }
    }
    // Wins the level before a gate, so that the map tells of it.
    void reachGateAfter(const char* level) {
        locations().setLevel(level);
        locations().unlockNextLevel();
        platform->step(3500);  // the truck goes there
    }
    void waitAtStaffingGate() {
        winUpTo(13);
        reachGateAfter("land002_lvl0013");
        tap<PopupTimedStaffingGate>("btn_close");
    }
    static constexpr std::int64_t hour = 3600000;
    void sleep(std::int64_t time) const { dynamic_cast<base::SteppedTime&>(*platform->time).sleep(time); }
    void sleepUntilItOpens() const { sleep(4 * hour); }
    template <class Popup>
    bool tap(const char* button) {
        const bool counted = Popup::getInstance(world()).selectItem(button);
        platform->step(1000);
        return counted;
    }
};

TEST_F(GatePopupsTest, MissingStarTokensCanBeBoughtAndTheGateOpens) {
    values().setPlayerScalar("ps_star_tokens", 4);
    reachGateAfter("land001_lvl0005");
    ASSERT_TRUE(PopupTollGate::getInstance(world()).isVisible());
    EXPECT_TRUE(locations().isLockedLevel("land001_lvl0006"));
    const int missing = 4;
    values().setPlayerScalar("ps_hardCash", missing - 1);
    tap<PopupTollGate>("s_tollgate_button_buy");
    EXPECT_EQ(values().getPlayerScalar("ps_star_tokens"), 4) << "without enough gems";
    values().setPlayerScalar("ps_hardCash", missing);
    tap<PopupTollGate>("s_tollgate_button_buy");
    EXPECT_EQ(values().getPlayerScalar("ps_star_tokens"), 8);
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), 0);
    tap<PopupTollGate>("s_tollgate_button_open");
    EXPECT_FALSE(PopupTollGate::getInstance(world()).isOpen());
    EXPECT_EQ(values().getPlayerScalar("ps_star_tokens"), 0);
    EXPECT_FALSE(locations().isLockedLevel("land001_lvl0006"));
}

TEST_F(GatePopupsTest, TheGateLeadsToALevelThatLacksStars) {
    winUpTo(8);
    for (const char* level : {"land001_lvl0001", "land001_lvl0004", "land001_lvl0008"})
        values().setPlayerScalar(std::string(level) + "_stars", 3, true);
    for (const char* level : {"land001_lvl0003", "land001_lvl0005"}) values().setPlayerScalar(std::string(level) + "_stars", 0, true);
    values().setPlayerScalar("starGate_fuel_1", Locations::STATUS_UNLOCKED, true);
    reachGateAfter("land001_lvl0008");
    ASSERT_TRUE(PopupTollGate::getInstance(world()).isVisible());
    tap<PopupTollGate>("s_tollgate_button_play");
    platform->step(3000);
    EXPECT_TRUE(levels::PopupLevelStart::getInstance(world()).isVisible());
    EXPECT_EQ(world().currLevel, "land001_lvl0005") << "the last one of those that lack most";
}

TEST_F(GatePopupsTest, ASmallOfferSellsWhatIsMissingAndLeadsToTheGate) {
    const auto& offer = PopupNeedResources::getInstance(world());
    PopupNeedResources::show(world());
    EXPECT_FALSE(offer.isOpen()) << "no gate, no offer";
    values().setPlayerScalar("starGate_fuel_1", Locations::STATUS_JUST_UNLOCKED);
    values().setPlayerScalar("ps_star_tokens", 5);
    values().setPlayerScalar("ps_hardCash", 5);
    PopupNeedResources::show(world());
    platform->step(1000);
    tap<PopupNeedResources>("btn_buy");
    EXPECT_EQ(values().getPlayerScalar("ps_star_tokens"), 8);
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), 2);
    EXPECT_FALSE(offer.isOpen());
    EXPECT_TRUE(PopupTollGate::getInstance(world()).isVisible());
}

TEST_F(GatePopupsTest, HiredCooksOpenTheStaffingGateAndItsPopupCloses) {
    world().room<social::Friends>().setFriends({base::Value::record({{"id", "ann"}, {"imgKey", "img_star"}})});
    reachGateAfter("land002_lvl0013");
    auto& popup = PopupTimedStaffingGate::getInstance(world());
    ASSERT_TRUE(popup.isVisible());
    values().setPlayerScalar("ps_hardCash", 2);
    tap<PopupTimedStaffingGate>("s_staff_1");
    world().playerLoader->game.handleAcceptedStaffingRequests(
        base::parseJson(R"([{"message": {"data": {"levelId": "land002_lvl0014", "staffMemberIdToAppend": "ann"}}},
                            {"message": {"data": {"levelId": "land001_lvl0001", "staffMemberIdToAppend": "ben"}}}, {"message": 5}])"));
    EXPECT_TRUE(popup.isVisible());
    EXPECT_TRUE(locations().isLockedLevel("land002_lvl0014")) << "one place is left";
    platform->step(1100);
    const auto helper = [this](const char* window) {
        return dynamic_cast<const stage::Bitmap*>(
            clips::FindChild::byName("helper", clips::FindChild::byName<stage::Container>(window, platform->stage.get())));
    };
    ASSERT_TRUE(helper("staff_slot1") && helper("staff_slot2"));
    EXPECT_NE(helper("staff_slot1")->picture.pixels, helper("staff_slot2")->picture.pixels) << "one is a cook, the other one is ann";
    world().playerLoader->commands.handleResponseSuccess(base::parseJson(
        R"({"result": {"full": [{"_id": "staffGate_1", "staff": ["ann"]}, {"_id": "nowhere", "staff": ["cem"]}, {"_id": "staffGate_1"}, 7]}})"));
    EXPECT_THAT(world().staffing->getStaffGateStaffers("staffGate_1"), testing::ElementsAre("paid", "ann"))
        << "the server tells nothing new";
    tap<PopupTimedStaffingGate>("s_staff_1");
    EXPECT_FALSE(popup.isVisible());
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), 0);
    EXPECT_FALSE(locations().isLockedLevel("land002_lvl0014"));
}

struct Network : social::ISocialNetworks {
    bool isFacebookLoggedIn() const override { return loggedIn; }
    bool loggedIn = false;
};

TEST_F(GatePopupsTest, TheContentSaysWhetherTheServerCountsTheTimeOrIsAskedForFriends) {
    Network network;
    social::ISocialNetworks* const before = std::exchange(world().nativeShell->social, &network);
    const auto countAsked = [this] {
        const auto log = base::split(platform->files->read(platform::Folder::storage, "QZ.log").value_or(""), "\n");
        return std::ranges::count_if(log, [](const std::string& line) { return base::contains(line, "player.getStaffing"); });
    };
    const struct {
        const char *timed, *withoutFriends;
        bool loggedIn, countsTime, asks;
    } cases[] = {
        {"true", "false", false, false, true}, {"true", "false", true, true, true},   {"true", "true", false, true, false},
        {"true", "true", true, true, false},   {"false", "false", true, false, true}, {"false", "true", false, true, false},
    };
    for (const auto& [timed, withoutFriends, loggedIn, countsTime, asks] : cases) {
        const std::string what = std::string(timed) + " " + withoutFriends + (loggedIn ? " logged in" : "");
        network.loggedIn = loggedIn;
        world().metaData->read(
            {{what,
              base::parseJson(R"({"content": {"objects": {"Constants": [{"uid": "c_use_timed_staffing", "value": ")" + std::string(timed) +
                              R"("}, {"uid": "c_not_fb_connect_with_staffing", "value": ")" + withoutFriends + R"("}]}}})")}});
        for (const char* const value : {"staffGate_1_startTimeGate", "staffGate_1"}) values().setPlayerScalar(value, 0);
        const auto asked = countAsked();
        locations().setLevel("land002_lvl0013");
        locations().unlockNextLevel();
        platform->step(36000);
        EXPECT_EQ(values().getPlayerScalar("staffGate_1_startTimeGate") > 0, countsTime) << what;
        EXPECT_EQ(countAsked() > asked, asks) << what;
    }
    values().setPlayerScalar("staffGate_1_startTimeGate", 0);
    locations().unlockNextLevel();
    EXPECT_GT(values().getPlayerScalar("staffGate_1_startTimeGate"), 0) << "also for whoever stood there before the content said so";
    world().nativeShell->social = before;
}

TEST_F(GatePopupsTest, AGateForTwoCooksHasOnlyTwoPlacesToFill) {
    world().metaData->read({{"two", base::parseJson(R"({"content": {"objects": {"StaffGates": [{"uid": "staffGate_1",
        "level_blocked": "land002_lvl0014", "staff_count": "2", "timer": "4", "timer_cost": "1200"}]}}})")}});
    reachGateAfter("land002_lvl0013");
    const auto taken = [this] {
        std::string places;
        for (const char* const place : {"staff_slot1", "staff_slot2", "staff_slot3"})
            places +=
                clips::FindChild::byName("helper", clips::FindChild::byName<stage::Container>(place, platform->stage.get())) ? "x" : "-";
        return places;
    };
    EXPECT_EQ(taken(), "--x");
    const auto* const price = clips::FindChild::byName<stage::Container>("s_staff_1", platform->stage.get());
    EXPECT_EQ(clips::FindChild::byName<stage::TextField>("txt_amount", price)->text(), "1,200");
    world().playerLoader->commands.handleResponseSuccess(
        base::parseJson(R"({"result": {"full": {"first": {"_id": "staffGate_1", "staff": ["ann"]}}}})"));
    platform->step(1100);
    EXPECT_EQ(taken(), "x-x");
}

TEST_F(GatePopupsTest, AGateThatIsntDrawnOpensItsPopupAllTheSame) {
    world().metaData->read({{"hidden", base::parseJson(R"({"content": {"objects": {"StarGates": [
        {"uid": "starGate_fuel_9", "level_blocked": "land001_lvl0003", "tokens_req": "9"}]}}})")}});
    reachGateAfter("land001_lvl0002");
    EXPECT_TRUE(PopupTollGate::getInstance(world()).isVisible());
    PopupTollGate::getInstance(world()).close();
    platform->step(2000);
    const stage::Rect dot = world().levelDots->getLevelDot("land001_lvl0003")->bounds(*platform->stage);
    platform->stage->pointerPressed({dot.x + dot.width / 2, dot.y + dot.height / 2});
    platform->stage->pointerReleased({dot.x + dot.width / 2, dot.y + dot.height / 2});
    platform->step(3000);
    EXPECT_TRUE(PopupTollGate::getInstance(world()).isVisible()) << "the level behind it leads there, too";
}

TEST_F(GatePopupsTest, AGateAwaitsThePlayerOnceInEachRun) {
    // Closes whatever greets him, and tells how often it was the window of a gate.
    const auto countWindows = [this](const char* gate) {
        int windows = 0;
        for (int looks = 0; looks < 40; ++looks) {
            platform->step(250);
            windows += world().viewMaster->isViewShowing(gate, true);
            world().viewMaster->closePopup({}, false);
        }
        return windows;
    };
    for (const auto& [before, gate] : {std::pair{"land001_lvl0005", "tollGatePopup"}, {"land002_lvl0013", "PopupTimedStaffingGate"}}) {
        winUpTo(locations().findLevelById(before)->levelSeq);
        reachGateAfter(before);
        for (int run = 1; run <= 2; ++run) {
            EXPECT_EQ(countWindows(gate), 1) << before << " " << run;
            world().mapView->showMap();
            EXPECT_EQ(countWindows(gate), 0) << before << " " << run;
            startAgain();
        }
        countWindows(gate);
        for (const char* open : {"starGate_fuel_1", "starGate_fuel_2"}) values().setPlayerScalar(open, Locations::STATUS_UNLOCKED, true);
    }
}

TEST_F(GatePopupsTest, AStaffingGateOpensWhileTheGameIsClosed) {
    waitAtStaffingGate();
    startAgain();
    EXPECT_TRUE(locations().isLockedLevel("land002_lvl0014"));
    sleepUntilItOpens();
    startAgain();
    platform->step(8000);
    EXPECT_FALSE(locations().isLockedLevel("land002_lvl0014"));
    EXPECT_EQ(world().currLevel, "land002_lvl0014") << "the truck has taken the player there";
}

TEST_F(GatePopupsTest, WhoLeavesBeforeHeHasSeenTheWindowWaitsNoLongerThanOthers) {
    winUpTo(13);
    locations().setLevel("land002_lvl0013");
    locations().unlockNextLevel();
    platform->step(1000);
    ASSERT_EQ(world().staffing->endOfWaiting(world().metaData->get<content::StaffGatesVO>("staffGate_1")), 0);
    program.reset();
    sleepUntilItOpens();
    startAgain();
    platform->step(8000);
    EXPECT_FALSE(locations().isLockedLevel("land002_lvl0014"));
}

TEST_F(GatePopupsTest, AClockThatWasWrongKeepsAStaffingGateShutNoLongerThanItsTime) {
    constexpr std::int64_t year = 365 * 24 * hour, second = 1000;
    sleep(year);
    platform->step(5 * second);
    waitAtStaffingGate();
    for (const std::int64_t correction : {year, 20 * second, 20 * second}) {
        sleep(-correction);
        startAgain();
        platform->step(5 * second);
        const double end = world().staffing->endOfWaiting(world().metaData->get<content::StaffGatesVO>("staffGate_1"));
        EXPECT_NEAR(end - static_cast<double>(world().serverClock->curServerTimeMS()), hour, 30 * second);
    }
    EXPECT_TRUE(locations().isLockedLevel("land002_lvl0014"));
    sleepUntilItOpens();
    platform->step(8 * second);
    EXPECT_FALSE(locations().isLockedLevel("land002_lvl0014"));
}

TEST_F(GatePopupsTest, AGateThatOpensWhileThePlayerIsInTheSpecialLandIsSeenAtHome) {
    waitAtStaffingGate();
    world().mapView->switchWorld("lanterns");
    ASSERT_TRUE(wait("map_shown"));
    sleepUntilItOpens();
    platform->step(3000);
    world().mapView->switchWorld({});
    ASSERT_TRUE(wait("map_shown"));
    platform->step(8000);
    EXPECT_EQ(locations().statusOf("land002_lvl0014"), Locations::STATUS_UNLOCKED);
    EXPECT_EQ(world().currLevel, "land002_lvl0014") << "the truck has taken the player there";
}

TEST_F(GatePopupsTest, ALevelIsPlayedInItsOwnLandAlsoWhenAGateOpensBefore) {
    waitAtStaffingGate();
    locations().setLevel("land001_lvl0003");
    levels::PopupLevelStart::show(world());
    sleepUntilItOpens();
    platform->step(3000);
    ASSERT_FALSE(locations().isLockedLevel("land002_lvl0014"));
    levels::PopupLevelStart::getInstance(world()).selectItem("s_levelstart_play");
    ASSERT_TRUE(waitForKitchen());
    EXPECT_EQ(world().locationRow()->uid, "land001");
}

TEST_F(GatePopupsTest, WhoHadWonEverythingBeforeALandCameHearsTheEndOfTheLastOneAndFindsItsGate) {
    winUpTo(16);
    startAgain();
    const auto comes = [this](const screens::ClipEventHandler& popup) {  // after whatever else the map has to say
        for (int others = 0; others < 9 && !popup.isVisible(); ++others, platform->step(3000)) world().viewMaster->closePopup({}, false);
        return popup.isVisible();
    };
    for (int sessions = 0; sessions < 2; ++sessions) {  // until he has read it
        if (sessions > 0) {
            program->context.refreshApp();
            ASSERT_TRUE(wait("game_refresh_complete"));
        }
        ASSERT_TRUE(comes(guide::PopupStoryChat::getInstance(world())));
    }
    world().stories->doAndroidFinishStory();
    platform->step(1000);
    EXPECT_EQ(locations().statusOf("starGate_fuel_3"), Locations::STATUS_JUST_UNLOCKED);
    startAgain();
    ASSERT_TRUE(comes(PopupTollGate::getInstance(world())));
    const auto* const popup = clips::FindChild::byName<stage::Container>("view-top-tollGatePopup", platform->stage.get());
    EXPECT_EQ(clips::FindChild::byName<stage::TextField>("location_name", popup)->text(),
              world().metaData->get<content::LandVO>("land003").descr);
}

TEST_F(GatePopupsTest, TheSignOfAStarGateFollowsTheTokens) {
    values().setPlayerScalar("ps_star_tokens", 4);
    reachGateAfter("land001_lvl0005");
    const auto missing = [this] {
        const auto* const sign = world().levelDots->getLevelDot("starGate_fuel_1")->child<stage::Container>("txt_delta");
        if (!sign) return std::string();
        return sign->childByName("enough")->visible ? "enough" : std::string(sign->child<stage::TextField>("txt_label")->text());
    };
    EXPECT_EQ(missing(), "4");
    values().setPlayerScalar("ps_star_tokens", 12);
    EXPECT_EQ(missing(), "enough");
}

}  // namespace
}  // namespace map
