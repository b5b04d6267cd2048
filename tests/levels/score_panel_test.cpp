// The friends' board beside the popups around a level.
#include "clips/find_child.h"
#include "commands/player_loader.h"
#include "commands/server_clock.h"
#include "debug/level_jump.h"
#include "levels/popup_level_start.h"
#include "map/high_scores.h"
#include "shell/inative_shell.h"
#include "social/friends.h"
#include "social/isocial_networks.h"
#include "tests/game/game_test.h"

namespace levels {
namespace {

// Checks the friends' score board on the level start popup, and the gifts sent from it, in a
// running game. The fixture jumps to a level, feeds in three friends with scores, and replaces the
// two gift callbacks so that sent ids land in one list. Each test swaps in a social network that
// reports a login, reopens the popup so the board is built with it, and puts the old pointer back
// at the end.
struct LoggedIn : social::ISocialNetworks {
    bool isFacebookLoggedIn() const override { return true; }
};

struct ScorePanelTest : game::GameTest {
    void SetUp() override {
        start();
        debug::jumpToLevel(world(), "land001_lvl0002", true);
        platform->step(1000);
        base::Value::List people, scores;
        for (const char* const name : {"ann", "ben", "cem"}) {
            people.push_back(base::Value::record({{"id", name}, {"name", name}}));
            // The score follows from the first letter's character code: ann gets 297, ben 298 and
            // cem 299, so cem leads.
            scores.push_back(base::Value::record({{"key", name}, {"value", "50|" + std::to_string(200 + name[0])}}));
        }
        world().room<social::Friends>().setFriends(people);
        world().playerLoader->commands.handleResponseSuccess(
            base::Value::record({{"result", base::Value::record({{"highscores", base::Value(scores)}})}}));
        world().viewMaster->game.sendGift = [this](const std::string& id, const std::string&) {
            gifts.push_back(id);
            return true;
        };
        // Answers from the same list that sendGift fills: a friend already in it counts as gifted
        // right now, the others get 0. This is what keeps "send all" from serving someone twice.
        world().viewMaster->game.lastGiftTime = [this](const std::string& id) {
            return std::ranges::count(gifts, id) > 0 ? static_cast<double>(program->context.serverClock->curServerTime()) : 0;
        };
    }
    void showAgain() const {
        popup().close();
        platform->step(100);
        popup().open();
        platform->step(1000);
    }
    PopupLevelStart& popup() const { return PopupLevelStart::getInstance(world()); }
    template <class Part = stage::Clip>
    Part* part(const char* name) const {
        // Gives null when the stage holds no such clip, which the tests use to show that a friend
        // has no row.
        return clips::FindChild::byName<Part>(name, platform->stage.get());
    }
    std::vector<std::string> gifts;
};

TEST_F(ScorePanelTest, TheBestThreeOfALevelTakeAGiftEachOnce) {
    EXPECT_FALSE(part("ui_friend_highscores")->visible) << "nobody is logged in";
    LoggedIn networks;
    // The popup now points at a local object, so the old pointer must return before this test
    // ends.
    const auto before = std::exchange(world().nativeShell->social, &networks);
    // The order becomes cem 299, the player and ben 298 each, ann 297, which pushes ann off a
    // board of three.
    world().highScores->setUserHighScore(298, 1);  // behind cem, as good as ben
    showAgain();
    EXPECT_TRUE(part("ui_friend_highscores")->visible);
    EXPECT_EQ(part("cem")->currentLabel(), "first_position");
    EXPECT_FALSE(part("ann")) << "the fourth";
    popup().selectItemObj(*clips::FindChild::byName("icon_send_gift", part("ben")));
    popup().selectItem("s_btn_send_all");
    // Ben was served by his own icon, so "send all" adds just cem.
    EXPECT_EQ(gifts, (std::vector<std::string>{"ben", "cem"}));
    popup().close();
    platform->step(100);
    EXPECT_FALSE(part("cem"));
    world().nativeShell->social = before;
}

TEST_F(ScorePanelTest, AGiftLeavesAlsoSoonAfterTheCardHasCome) {
    LoggedIn networks;
    const auto before = std::exchange(world().nativeShell->social, &networks);
    for (const int after : {600, 750, 1200}) {
        // Without this ben would still count as gifted from the round before, and the size check
        // below would add up rounds.
        gifts.clear();
        popup().close();
        platform->step(1000);
        popup().open();
        platform->step(after);
        const auto* const icon = clips::FindChild::byName("icon_send_gift", part("ben"));
        // Measured in stage coordinates at this very moment, since the pointer presses a place and
        // not a clip.
        const stage::Rect box = icon->bounds(*platform->stage);
        const stage::Point place{box.x + box.width / 2, box.y + box.height / 2};
        platform->stage->pointerMoved(place);
        platform->stage->pointerPressed(place);
        platform->step(60);
        platform->stage->pointerReleased(place);
        EXPECT_EQ(gifts.size(), 1) << after;
    }
    popup().close();
    platform->step(100);
    world().nativeShell->social = before;
}

}  // namespace
}  // namespace levels
