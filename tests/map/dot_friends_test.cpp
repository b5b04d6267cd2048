// A few friends on the map: where they stand, and what taps on them do.
#include "base/encoding.h"
#include "clips/find_child.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "debug/level_jump.h"
#include "debug/tree.h"
#include "map/high_scores.h"
#include "map/locations.h"
#include "map/map_level_dots.h"
#include "map/map_view.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"
#include "social/friends.h"
#include "social/isocial_networks.h"
#include "tests/game/game_test.h"

namespace map {
namespace {

struct DotFriendsTest : game::GameTest {
    void SetUp() override { meet(); }
    void meet() {
        start();
        world().viewMaster->game.sendGift = [this](const std::string& id, const std::string& gift) {
            gifts.push_back(id + " " + gift);
            return true;
        };
        base::Value::List people, scores;
        for (const auto& [name, reached] : std::vector<std::pair<const char*, const char*>>{
                 {"ann", "100|250|90"}, {"ben", "90|80|300"}, {"cem", "10|20|30"}, {"dan", "10|20|200"}, {"eva", "400|500"}}) {
            people.push_back(base::Value::record({{"id", name}, {"name", name}, {"imgKey", std::string("pic.") + name}}));
            scores.push_back(base::Value::record({{"key", name}, {"value", reached}}));
        }
        world().room<social::Friends>().setFriends(people);
        EXPECT_FALSE(stack("land001_lvl0003")->visible) << "nobody knows yet where they are";
        world().playerLoader->commands.handleResponseSuccess(
            base::Value::record({{"result", base::Value::record({{"highscores", base::Value(scores)}})}}));
        platform->step(1000);
    }
    stage::Container* stack(const char* level) const {
        return world().levelDots->getLevelDot(level)->child<stage::Container>("component_friend_progress");
    }
    stage::Container* portrait(const char* level, int place) const {
        return stack(level)->child<stage::Container>("component_map_friend" + std::to_string(place));
    }
    void tap(const stage::Container& object) const {
        const stage::Rect area = object.bounds(*platform->stage);
        const stage::Point middle{area.x + area.width / 2, area.y + area.height / 2};
        platform->stage->pointerMoved(middle);
        platform->stage->pointerPressed(middle);
        platform->stage->pointerReleased(middle);
        platform->step(400);
    }
    std::vector<std::string> gifts;
};

TEST_F(DotFriendsTest, TheyStandWhereTheyHaveComeToAndTakeGifts) {
    EXPECT_FALSE(stack("land001_lvl0001")->visible);
    const stage::Container &eva = *portrait("land001_lvl0002", 1), &ben = *portrait("land001_lvl0003", 1),
                           &ann = *portrait("land001_lvl0003", 3);
    EXPECT_FALSE(portrait("land001_lvl0002", 2)->visible);
    EXPECT_EQ(ann.y, 12);
    tap(ben);
    EXPECT_EQ(gifts, std::vector<std::string>()) << "the first tap spreads them out";
    EXPECT_EQ(ann.y, 132);
    tap(ann);
    tap(ann);
    EXPECT_EQ(gifts, (std::vector<std::string>{"ann ps_supplies"})) << "the best three: ben, dan, ann";
    EXPECT_EQ(ann.y, 12) << "who has his gift is tapped to fold them";
    tap(eva);
    EXPECT_EQ(gifts.size(), 2u) << "one alone lies open";
    platform->step(3000);
    EXPECT_FALSE(debug::findVisible(*platform->stage, "map_hint")) << "the map has heard nothing";
    tap(eva);
    EXPECT_EQ(gifts.size(), 2u);
    const auto hint = debug::findVisible(*platform->stage, "map_hint");
    ASSERT_TRUE(hint);
    EXPECT_EQ(static_cast<stage::Container&>(*hint).child<stage::TextField>("txt_label")->text(), "eva has your gift!");
}

TEST_F(DotFriendsTest, WhoeverMovesOnDisturbsNobodyElse) {
    const stage::Container& ann = *portrait("land001_lvl0003", 3);
    tap(*portrait("land001_lvl0003", 1));
    world().room<social::Friends>().setFriends(world().room<social::Friends>().getFriendsDataArray());
    EXPECT_EQ(world().highScores->getFriendsHighScores("land001_lvl0003", 3).size(), 3u) << "until the server answers again";
    world().playerLoader->commands.handleResponseSuccess(base::parseJson(
        R"({"result": {"highscores": [{"key": "eva", "value": "400|500|1|1"}]}})"));
    EXPECT_FALSE(stack("land001_lvl0002")->visible);
    EXPECT_TRUE(stack("land001_lvl0004")->visible);
    EXPECT_EQ(ann.y, 132) << "they lie as the player has spread them";
    EXPECT_EQ(ann.alpha, 1);
}

TEST_F(DotFriendsTest, NoneLiesBelowTheButtonsOfTheMap) {
    program.reset();
    platform->stage = stage::Stage::make(stage::Stage::standardWidth, 1152);  // of a phone
    meet();
    base::Value::List scores;
    for (const char* const name : {"ann", "ben", "cem"}) {
        std::string reached = "1";
        for (int level = 2; level <= 26; ++level) reached += "|1";
        scores.push_back(base::Value::record({{"key", name}, {"value", reached}}));
    }
    debug::openLevelsBefore(world(), "land003_lvl0026");
    world().playerLoader->commands.handleResponseSuccess(
        base::Value::record({{"result", base::Value::record({{"highscores", base::Value(scores)}})}}));
    world().mapView->panToLevel("land003_lvl0026");
    platform->step(3000);
    const double buttons = clips::FindChild::byName("btn_goals", platform->stage.get())->bounds(*platform->stage).y;
    for (const bool spread : {false, true}) {
        if (spread) tap(*portrait("land003_lvl0026", 1));
        for (int place = 1; place <= 3; ++place)
            EXPECT_LE(portrait("land003_lvl0026", place)->bounds(*platform->stage).bottom(), buttons) << place;
    }
    tap(*portrait("land003_lvl0026", 3));
    EXPECT_EQ(gifts.size(), 1u);
}

TEST_F(DotFriendsTest, OnlyWhoMeetsAPortraitSendsAGift) {
    platform->stage->fingers = true;
    const stage::Container& eva = *portrait("land001_lvl0002", 1);
    const stage::Rect area = eva.bounds(*platform->stage);
    for (const stage::Point place : {stage::Point{area.right() + 15, area.y + area.height / 2}, {area.x + area.width / 2, area.y - 15}}) {
        platform->stage->pointerPressed(place);
        platform->stage->pointerReleased(place);
    }
    EXPECT_EQ(gifts.size(), 0u);
    tap(eva);
    EXPECT_EQ(gifts.size(), 1u);
}

TEST_F(DotFriendsTest, TheBestOfALevelAreRankedWithThePlayerAmongThem) {
    const auto names = [this](const char* level) {
        std::string all;
        for (const FriendScore& one : world().highScores->getFriendsHighScores(level, 3))
            all += std::to_string(one.rank) + one.person["name"].text() + " ";
        return all;
    };
    EXPECT_EQ(names("land001_lvl0003"), "1ben 2dan 3ann ");
    world().highScores->setUserHighScore(200, 2);
    EXPECT_EQ(names("land001_lvl0003"), "1ben 2 3dan 4ann ");
    EXPECT_EQ(names("land001_lvl0004"), "") << "no friend has come so far";
}

struct LoggedIn : social::ISocialNetworks {
    bool isFacebookLoggedIn() const override { return true; }
};

TEST_F(DotFriendsTest, TheBestOfThoseWhomThePlayerOutdoesIsRemembered) {
    const auto outdone = [this](int coins) {
        HighScores& scores = *world().highScores;
        scores.passedFriendFBId.clear();
        scores.setUserHighScore(coins, 2);
        return scores.passedFriendFBId;
    };
    world().currLevel = "land001_lvl0003";  // ben has 300 coins there, dan 200, ann 90 and cem 30
    world().metaData->read({{"early", base::parseJson(R"({"content": {"objects": {"Constants": [
        {"uid": "c_friend_passed_threshold", "value": "1"}, {"uid": "c_passed_friend_virals_sent_today", "value": "2"}]}}})")}});
    EXPECT_EQ(outdone(250), "") << "nobody is logged in";
    LoggedIn networks;
    social::ISocialNetworks* const before = std::exchange(world().nativeShell->social, &networks);
    EXPECT_EQ(outdone(250), "dan");
    EXPECT_EQ(outdone(30), "") << "as good isn't better";
    world().friendsPassedSent["dan"] = base::Date::local(platform->time->sinceEpoch()).day;
    EXPECT_EQ(outdone(250), "ann") << "dan knows it already";
    values().setPlayerScalar("passed_friend_virals_sent", 3);
    EXPECT_EQ(outdone(250), "") << "enough for today";
    EXPECT_EQ(outdone(400), "");
    world().nativeShell->social = before;
}

}  // namespace
}  // namespace map
