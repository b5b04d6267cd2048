/*
 * Plays the whole game on a headless platform with stepped time and checks what becomes of player,
 * coins and gifts when the networks or the game server answer late, wrongly, twice or not at all.
 * A typical test starts a device, scripts the answer to a named call through people(), acts
 * through social() or a popup, lets time pass and compares player() with the account or with the
 * device's own id noted earlier. Answers have to be scripted before the call that meets them, and
 * what belongs to the world has to be fetched anew after a restart. The tests on SharedServerTest
 * keep the server in the fixture, so its records outlive a change of phone.
 */
#include "tests/social/networks_test.h"

#include "assets/asset_groups.h"
#include "assets/simple_assets.h"
#include "clips/find_child.h"
#include "commands/player_loader.h"
#include "debug/level_jump.h"
#include "guide/tutorial_controller.h"
#include "kitchen/kitchen_controller.h"
#include "localserver/packaged_content.h"
#include "localserver/server.h"
#include "map/high_scores.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/map_view.h"
#include "screens/popup_refresh_game.h"
#include "shell/inative_shell.h"
#include "social/friends.h"
#include "social/isocial_networks.h"
#include "social/klv_services.h"
#include "social/message_center_requests_controller.h"
#include "social/popup_facebook_connect.h"
#include "social/popup_incentivized_invites_redeem.h"
#include "social/popup_message_center.h"
#include "social/popup_passed_friend.h"
#include "social/stranger_gift_manager.h"

namespace social {
namespace {

using namespace outside;

// One scripted answer, handed to people().answer as it is: atOnce is the immediate result of the
// call, later is what arrives afterwards. Both may be empty, as in "as usual", where nothing is
// put in the way of the normal answer.
struct Way {
    const char* name;
    std::optional<AtOnce> atOnce;
    std::optional<Later> later;
    // False unless an entry says otherwise, so a new row counts as a failure until it is marked.
    // The tests compare it with what the player is told.
    bool works = false;
};
// What a network may answer.
const Way ways[] = {
    {"as usual", {}, {}, true},
    {"twice", {}, twice(0), true},
    {"after ten seconds", {}, after(10000, 0), true},
    {"nothing", {}, never()},
    {"not supported, at once", atOnce(8), {}},
    {"an error, at once", atOnce(1), {}},
    {"error", {}, later(1)},
    {"no data", {}, later(5)},
    {"not authorised", {}, later(7)},
    {"cancelled", {}, later(10)},
    {"another player's account", {}, later(14)},
    {"another player's account, too", {}, later(15)},
    {"no network", {}, later(18)},
};

// The count that logIn returns is the point: it has to be 1 also when the network answers twice,
// and when it never answers and the login must give up by itself.
TEST_F(NetworksTest, EveryLoginEndsOnceWhateverIsAnswered) {
    startOn("android");
    // Taken before the first login, since a failed login must leave exactly this player in place.
    const std::string device = player();
    // One call is disturbed at a time while the other answers normally, so 13 ways make 26 logins.
    // A failure of either call makes the whole login fail.
    for (const char* const call : {"openFacebookSession", "openSession"})
        for (const Way& way : ways) {
            people().answer(call, way.atOnce, way.later);
            EXPECT_EQ(logIn(), 1) << call << ": " << way.name;
            EXPECT_EQ(connected, way.works) << call << ": " << way.name;
            EXPECT_EQ(player(), way.works ? account : device) << call << ": " << way.name;
            expectFree(way.name);
            // Without this the last way, "no network", would still hold for openFacebookSession
            // while openSession is being tried.
            people().answerAsUsual(call);
            // After a failure the device's own player is still there, so there is nothing to log
            // out of.
            if (!way.works) continue;
            EXPECT_EQ(logOut(), 1);
            EXPECT_EQ(player(), device) << call << ": " << way.name;
        }
    // The round before this ended with a failure, which must not spoil a later login.
    EXPECT_EQ(logIn(), 1);
    EXPECT_EQ(connected, 1) << "the next try works";
}

// The offer to connect takes the place of the level's popup, so the two are checked as a pair:
// after each stop on the map one of them is open and the other isn't, until the last case, which
// leaves neither.
TEST_F(NetworksTest, TheMapOffersFriendsOnceAndThenTheLevel) {
    startOn("android");
    // Reports the stop as the map would and allows two seconds for a popup to open. The result
    // tells whether it was the offer; levelOpens asks for the other popup.
    const auto arrive = [this](const char* level) {
        world().mapEvents->truckStopped(level);
        platform->step(2000);
        return world().viewMaster->isPopupShowing("fbConnect");
    };
    const auto levelOpens = [this] { return world().viewMaster->isPopupShowing("popupLevelStart"); };
    // Counts the notification prompt as already seen, so that it can't come between the stop and
    // the popups looked for here.
    values().setPlayerScalar("fake_push_notification_prompt_shown", 1);
    // Level 2 is too early for the offer and opens directly; level 3 is the first stop here that
    // brings it.
    EXPECT_FALSE(arrive("land001_lvl0002"));
    EXPECT_TRUE(levelOpens());
    world().viewMaster->clearStackUntil("mapView");
    EXPECT_TRUE(arrive("land001_lvl0003"));
    EXPECT_FALSE(levelOpens());
    // The middle of the button's visible bounds is tapped, so the touch takes the way through the
    // stage instead of calling the popup's handler directly.
    const stage::Rect no = debug::findVisible(*platform->stage, "s_fbconnect_no_thanks")->bounds(*platform->stage);
    tap({no.x + no.width / 2, no.y + no.height / 2});
    platform->step(2000);
    EXPECT_TRUE(levelOpens());
    world().viewMaster->clearStackUntil("mapView");
    EXPECT_FALSE(arrive("land001_lvl0003")) << "once is enough";
    EXPECT_TRUE(levelOpens());

    // Who has had the present is only asked, and may turn to something else meanwhile.
    world().viewMaster->clearStackUntil("mapView");
    // Clearing this flag makes the offer due again, after the check above has shown that it keeps
    // the offer away.
    values().setPlayerScalar("soma_fbconnect_popup_shown", 0);
    values().setPlayerScalar("ps_facebook_connect_bonus_claim", 1);
    EXPECT_TRUE(arrive("land001_lvl0003"));
    // Leaving and coming back closes the question. Unlike the tap on "no thanks" this is no
    // answer, so the level must not open after it either.
    happens("home");
    happens("return");
    platform->step(2000);
    EXPECT_FALSE(world().viewMaster->isPopupShowing("fbConnect"));
    EXPECT_FALSE(levelOpens());
}

// Follows the question and its feedback message through a refusal, a second try from within the
// message, and a network that stays silent. The callback given to show may run only when the
// question is really over.
TEST_F(NetworksTest, TheQuestionStaysAfterALoginThatFailed) {
    startOn("android");
    int finished = 0;
    // Both references stay usable to the end because this test never restarts the game.
    PopupFacebookConnect& question = PopupFacebookConnect::getInstance(world());
    PopupFacebookConnectFeedback& message = PopupFacebookConnectFeedback::getInstance(world());
    PopupFacebookConnect::show(world(), [&] { ++finished; });
    platform->step(2000);
    // The first round refuses and closes the message; the second refuses, too, but then tries
    // again from the message and signs in.
    for (const bool triesAgain : {false, true}) {
        question.selectItem("s_fbconnect_connect");
        platform->step(1000);
        platform->dialogs->press("Not now");
        platform->step(2000);
        ASSERT_TRUE(message.isOpen());
        if (triesAgain) {
            message.selectItem("btn_fb");
            // A whole minute goes by with the dialog open and the login must still succeed, so the
            // time a person takes to read can't count as the network's silence.
            platform->step(60000);  // to read the network's box
            platform->dialogs->press("Sign in");
            platform->step(3000);
        }
        message.selectItem("btn_close");
        platform->step(2000);
        // After the refusal the question is open again and finished is 0. After the login that
        // worked it is closed and finished is 1, which the bool compares with as a number.
        EXPECT_EQ(question.isOpen(), !triesAgain);
        EXPECT_EQ(finished, triesAgain);
    }

    logOut();
    platform->step(2000);
    // From here on the session is never answered, so only the player himself or a time limit can
    // end the waiting.
    people().answer("openFacebookSession", never());
    PopupFacebookConnect::show(world());
    platform->step(2000);
    question.selectItem("s_fbconnect_connect");
    platform->step(1000);
    platform->dialogs->press("Sign in");
    platform->step(1000);
    EXPECT_TRUE(world().assetGroups->isShowSpinner());
    // Declining while the spinner turns has to free the screen at once, though the login beneath
    // it is still waiting.
    question.selectItem("s_fbconnect_no_thanks");
    platform->step(2000);
    expectFree("with a silent network");
    // By now 21 seconds have passed since "Sign in". The abandoned login ends unseen, because the
    // popup that wanted to know is closed.
    platform->step(18000);
    EXPECT_FALSE(message.isOpen()) << "nobody is told any more";
}

// A second request while a login is running joins it instead of opening a dialog of its own: one
// press answers both.
TEST_F(NetworksTest, WhoAsksDuringALoginHearsOfItToo) {
    startOn("android");
    // The condition never holds, so the full three seconds go by and the start has settled before
    // the requests.
    pass(3000, [] { return false; });
    for (const bool agrees : {false, true}) {
        std::string heard;
        // Both requests are made before the dialog is answered. The callbacks run after this loop,
        // so they keep who by value and add to heard by reference; the text then shows that both
        // were called once and in the order of asking.
        for (const char* const who : {"button", "popup"})
            social().facebookConnect([&heard, who] { heard += std::string(who) + " in, "; },
                                     [&heard, who] { heard += std::string(who) + " not, "; });
        platform->dialogs->press(agrees ? "Sign in" : "Not now");
        platform->step(5000);
        EXPECT_EQ(heard, agrees ? "button in, popup in, " : "button not, popup not, ");
        // Checked after the refusal as well as after the login: neither may leave the game service
        // signed out.
        EXPECT_TRUE(social().isGPGSLoggedIn()) << "achievements count again";
    }
}

// Ways that fail to close the session may leave the player logged in or not. What is required is
// that the logout reports once, that session and player agree, and that another try gets him out.
TEST_F(NetworksTest, EveryLogoutEndsOnceWhateverIsAnswered) {
    startOn("ios");
    const std::string device = player();
    logIn();
    for (const Way& way : ways) {
        people().answer("closeFacebookSession", way.atOnce, way.later);
        EXPECT_EQ(logOut(), 1) << way.name;
        expectFree(way.name);
        people().answerAsUsual("closeFacebookSession");
        // Deliberately no use of way.works: the session's own state decides which player is
        // expected, so a closed session with the account still playing would fail, and so would
        // the reverse.
        EXPECT_EQ(player(), social().isFacebookLoggedIn() ? account : device) << way.name;
        // The network answers normally again by now, so a logout that didn't succeed has to
        // succeed here.
        if (social().isFacebookLoggedIn()) {
            EXPECT_EQ(logOut(), 1) << way.name;
        }
        EXPECT_EQ(player(), device) << way.name;
        // Each round needs a logged in account to start from.
        logIn();
        EXPECT_EQ(player(), account) << way.name;
    }
}

// One bit is enough, and SQLite finds the file sound.
TEST_F(NetworksTest, ASpoiltEntryOfTheServerKeepsNobodyOut) {
    // Damages the server's stored texts, secrets and keys one column at a time and expects the
    // next start to bring back the same account with its coins.
    startOn("android");
    logIn();
    values().setPlayerScalar("ps_softCash", 100000, true);
    // Gives the new amount time to be stored before the file is damaged.
    platform->step(3000);
    // There is no WHERE, so all rows of the column are changed: a text such as {"a":1} becomes
    // !{"a":1} and can't be parsed, and a secret or key with an x in front no longer matches. The
    // damage isn't undone between rounds.
    for (const char* const damage : {
             "UPDATE note SET value = '!' || value",
             "UPDATE message SET message = '!' || message",
             "UPDATE answer SET answer = '!' || answer",
             "UPDATE player SET secret = 'x' || secret",
             "UPDATE player SET key = 'x' || key",
         }) {
        // The database is a temporary object and is gone at the end of this statement, before the
        // game starts again on the same file.
        platform::Database(*platform->files->path(platform::Folder::storage, "server.db"), "").run(damage);
        startAgain();
        EXPECT_EQ(player(), account) << damage;
        EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 100000) << damage;
    }
}

// Stops the game in the middle of a logout. Both outcomes are accepted, but never a half: an open
// session has to belong to the account, and a closed one to the device's player.
TEST_F(NetworksTest, AnInterruptedLogoutIsDoneOrNot) {
    startOn("android");
    for (const int moment : {300, 500, 800}) {  // before Facebook's session has closed, after that, and after its answer
        // Needed only if the round before ended logged out; if the logout was dropped, the account
        // is still there.
        if (!social().isFacebookLoggedIn()) logIn();
        // Nobody listens for the end, since the game is stopped before it can matter.
        social().logoutOfFBNetwork({});
        platform->step(moment);
        startAgain();
        platform->step(3000);
        EXPECT_EQ(social().isFacebookLoggedIn(), player() == account) << moment;
    }
}

// The sign-in has succeeded but the login hasn't finished when the game ends. The next start has
// to finish it without being asked.
TEST_F(NetworksTest, AnInterruptedLoginCountsAtTheNextStartHoweverLate) {
    startOn("android");
    // Without the friends the login can't get to its end, which holds it between the network's
    // session and the change of player.
    people().answer("getFriends", never());
    social().facebookConnect({}, {});
    pass(3000, [] { return false; });
    // Two days are 172,800,000 milliseconds. The cast to a reference throws if the platform's
    // clock isn't the stepped one, so a wrong setup can't pass unnoticed.
    dynamic_cast<base::SteppedTime&>(*platform->time).sleep(std::int64_t{2} * 24 * 3600 * 1000);  // what the network has signed runs out
    startAgain();
    pass(20000, [this] { return player() == account; });
    EXPECT_EQ(player(), account);
}

// A logout during an unfinished login wins: the login ends as cancelled, and nothing of it may
// come back at the next start.
TEST_F(NetworksTest, WhoLeavesDuringALoginHasLeft) {
    startOn("android");
    const std::string device = player();
    social().facebookConnect([this] { ++connected; }, [this] { ++cancelled; });
    // The condition also changes the scene: as soon as the session is open, the following request
    // is slowed to eight seconds. So the logout below falls into the time when the login still
    // waits for its friends.
    pass(3000, [this] {
        if (social().isFacebookLoggedIn()) people().answer("openFacebookSession", after(8000, 0));  // which names the friends, too
        return social().isFacebookLoggedIn();
    });
    EXPECT_EQ(logOut(), 1);
    // Waits for whichever callback comes, so that a login wrongly reported as connected would be
    // seen by the check after it.
    pass(20000, [this] { return connected + cancelled > 0; });
    EXPECT_EQ(cancelled, 1);
    EXPECT_FALSE(social().isFacebookLoggedIn());
    // A remembered intention to log in would show only now, as the account returning.
    startAgain();
    EXPECT_EQ(player(), device);
}

// Writes one value while the game is being reset after a logout and one after it. Each has to end
// up with the player it belonged to at the time of writing.
TEST_F(NetworksTest, WhatIsKeptDuringARestartStaysWithItsPlayer) {
    startOn("android");
    logIn();
    social().logoutOfFBNetwork({});
    // Goes in frames of 20 ms, at most 20 seconds, and stops at the first one in which the reset
    // is under way. A larger step could jump over that moment.
    for (int frame = 0; frame < 1000 && !world().resetting; ++frame) platform->step(20);
    ASSERT_TRUE(world().resetting);
    // The reset has begun, but this still belongs to the account that is leaving.
    values().setPlayerString("ps_note", "the account's", true);
    pass(10000, [this] { return !world().resetting; });
    EXPECT_NE(player(), account);
    values().setPlayerString("ps_other_note", "the device's", true);
    platform->step(2000);
    // After the restart only stored values are left, so this shows what was written for the
    // device's player and not merely what was in memory.
    startAgain();
    EXPECT_EQ(values().getPlayerString("ps_other_note"), "the device's");
    EXPECT_EQ(values().getPlayerString("ps_note"), "");
}

// Puts each way into sending, fetching and replying in turn, and counts how often each callback
// runs.
TEST_F(NetworksTest, EverySendFetchAndReplyEndsOnceWhateverIsAnswered) {
    startOn("android");
    logIn();
    const SOMAUsers friends = social().getAppUsers();
    // An assertion, since the list is indexed below and an empty one would be read out of bounds.
    ASSERT_GT(friends.size(), 10u);
    for (const Way& way : ways) {
        int sent = 0, fetched = 0, changed = 0;
        people().answer("sendRequest", way.atOnce, way.later);
        social().sendRequest(SOMARequestType::INVITE, "", {friends[0]}, [&](SOMAStatus how) { sent += 1, status = how; });
        // Silence has to be given up by the game itself, which may take up to 130 seconds; the
        // condition ends the wait sooner for the other ways.
        pass(130000, [&] { return sent > 0; });
        EXPECT_EQ(sent, 1) << way.name;
        EXPECT_EQ(status->succeeded(), way.works) << way.name;

        people().answer("getRequests", way.atOnce, way.later);
        // A new controller for each way, so no requests or callbacks are carried over from the
        // round before.
        const auto center = std::make_shared<MessageCenterRequestsController>(world());
        center->initialize([&] { ++fetched; }, [&] { ++changed; });
        pass(20000, [&] { return fetched > 0; });
        EXPECT_EQ(fetched, 1) << way.name;
        expectFree(way.name);

        people().answerAsUsual("getRequests");
        // Fetches once more with normal answers, since after a failed fetch there would be nothing
        // to accept. The counter then goes from 1 to 2, which is what the next wait looks for.
        center->initialize([&] { ++fetched; }, [&] { ++changed; });
        pass(2000, [&] { return fetched > 1; });
        // sendRequest is still disturbed from the start of this round, so accepting and sending
        // back meets the same way twice, in the reply and in the send. Still, changed may rise by
        // just one.
        people().answer("replyRequests", way.atOnce, way.later);
        center->selectItemMsgAcceptAndSendAll();
        pass(130000, [&] { return changed > 0; });
        EXPECT_EQ(changed, 1) << way.name;
        expectFree(way.name);
        people().answerAsUsual("replyRequests");
        people().answerAsUsual("sendRequest");
    }
}

// A known account has to be playing after the start even if all three calls that open the networks
// fail or stay silent.
TEST_F(NetworksTest, TheStartWaitsForNoNetworkAndAsksNothing) {
    startOn("android");
    EXPECT_FALSE(platform->dialogs->current()) << "who is new meets no login";
    logIn();
    for (const Way& way : ways) {
        // This is a restart taken apart, because the answers have to be scripted between turning
        // the phone on and start(). The program goes first and the surroundings next, as they were
        // built on the platform that is then handed over to its successor.
        program.reset();
        surroundings.reset();
        platform = platform::Platform::headlessAgain(std::move(platform));
        surroundings.emplace(*platform);
        for (const char* const call : {"initializeLibrary", "openFacebookSession", "openSession"})
            people().answer(call, way.atOnce, way.later);
        start();
        EXPECT_EQ(player(), account) << way.name;
        expectFree(way.name);
    }
}

// The game service's session fails at the start, and the friends are missing with it. A later
// request has to bring back both without a new login.
TEST_F(NetworksTest, FriendsComeAsSoonAsTheCommunityIsBack) {
    startOn("android");
    logIn();
    program.reset();
    surroundings.reset();
    platform = platform::Platform::headlessAgain(std::move(platform));
    surroundings.emplace(*platform);
    people().answer("openSession", later(18));
    start();
    // Long enough to show that the friends don't come by themselves while the session keeps
    // failing.
    pass(20000, [] { return false; });
    EXPECT_TRUE(social().getFacebookFriendsAsSOMAUsers().empty());
    people().answerAsUsual("openSession");
    bool answered = false;
    // Any use of the community tries the session again; this one must also be answered itself and
    // not be lost in the attempt.
    social().getCommunityRequests([&] { answered = true; });  // the map and the mailbox ask for them
    pass(20000, [this] { return !social().getFacebookFriendsAsSOMAUsers().empty(); });
    EXPECT_TRUE(answered);
    EXPECT_FALSE(social().getFacebookFriendsAsSOMAUsers().empty());
    EXPECT_TRUE(social().isGPGSLoggedIn());
}

// The map shows the friends who play, which are fewer than all friends of the account.
TEST_F(NetworksTest, FriendsStandOnTheMapWithTheirPictures) {
    startOn("android");
    EXPECT_TRUE(world().room<Friends>().getFriendsDataArray().empty());
    logIn();
    pass(5000, [this] { return world().highScores->isReady(); });
    const base::Value::List& friends = world().room<Friends>().getFriendsDataArray();
    EXPECT_EQ(friends.size(), social().getAppUsers().size());
    EXPECT_LT(friends.size(), social().getFacebookFriendsAsSOMAUsers().size());
    EXPECT_EQ(friends.front()["name"].text(), "Aiko") << "by name";
    std::size_t onTheMap = 0;
    // The numbers at levels 1 to 39 have to add up to the whole list. A friend who was left out or
    // stood in two places would change the sum.
    for (int level = 1; level < 40; ++level) onTheMap += world().highScores->getFriendsByLastLevel(level).size();
    EXPECT_EQ(onTheMap, friends.size());
    stage::Picture photo;
    social().getFacebookPhoto(friends.front()["id"].text(), [&](const stage::Picture& shown) { photo = shown; });
    platform->step(1000);
    // The picture is set only by the callback, so an empty one means that it hasn't come within
    // the second.
    ASSERT_TRUE(photo);
    EXPECT_EQ(photo.columns, photo.rows);
    logOut();
    EXPECT_TRUE(world().room<Friends>().getFriendsDataArray().empty());
}

// A game server that several phones share.
struct SharedServerTest : NetworksTest {
    // Directs the game's requests to the fixture's server. The binding belongs to the present
    // platform, so this has to be called again for every new one, and before the game starts with
    // these options. The clock is read at each request and is that of the phone in use.
    void plugIn() {
        options.server = "http://shared/";
        platform->http->bind(options.server, [this](const platform::HttpRequest& request) -> platform::Http::LocalAnswer {
            // The argument of value_or is evaluated in any case: while away is set the server
            // still handles the request, and just its answer is replaced.
            return away.value_or(server.answer(request, platform->time->sinceEpoch()));
        });
    }
    // Ends the game on the present phone and starts it on a new one, with the same server. The
    // game and surroundings go before the platform they stand on.
    void otherPhone(const char* device) {
        program.reset();
        surroundings.reset();
        const std::int64_t later = platform->time->sinceEpoch();
        platform = platform::Platform::headless(++phones_);
        // Moves the new phone's clock to one second after the old one's. With the old at 500,000
        // and the new at 20,000 it sleeps 481,000 and stands at 501,000, so the server never sees
        // time go backwards.
        dynamic_cast<base::SteppedTime&>(*platform->time).sleep(later - platform->time->sinceEpoch() + 1000);
        plugIn();
        startOn(device);
    }
    // Must be declared before the server, since members are initialised in this order and the
    // server's content is read from it. It is separate from the platform's files, which change
    // with the phone.
    std::unique_ptr<platform::Files> files = platform::Files::forThisRun(platform::packageFolder());
    localserver::Server server{"", localserver::packagedContent(*files)};
    // While this holds a value the game gets it as the answer to all requests to the shared
    // address.
    std::optional<platform::Http::LocalAnswer> away;

private:
    // Raised before use, so the second phone gets 2, the third 3, and no two share a number.
    int phones_ = 1;
};

// A logout needs the server's consent. Without it the logout fails, and the player stays logged in
// also after the server has come back.
TEST_F(SharedServerTest, WithoutTheServerNobodyIsLoggedOut) {
    plugIn();
    startOn("android");
    logIn();
    using Failure = platform::HttpAnswer::Failure;
    // Four ways to lose the server: no answer, no connection, an error status, and a good status
    // with a body that can't be read. The name hides the networks' table above.
    const platform::Http::LocalAnswer ways[] = {{.silent = true},
                                                {{.failure = Failure::unreachable}},
                                                {{.failure = Failure::status, .status = 500}},
                                                {{.status = 200, .body = "?"}}};
    for (const auto& way : ways) {
        away = way;
        EXPECT_EQ(logOut(), 1);
        EXPECT_FALSE(status->succeeded());
        away.reset();
        // A minute with the server back: the failed logout must not be completed later behind the
        // player's back.
        platform->step(60000);
        EXPECT_TRUE(social().isFacebookLoggedIn());
        EXPECT_EQ(player(), account);
        expectFree("then");
    }
    EXPECT_EQ(logOut(), 1);
    EXPECT_TRUE(status->succeeded());
    EXPECT_NE(player(), account);
}

// Compares an error with silence when the session is to be closed: the error stops the logout and
// all stays as it was, while silence is passed over.
TEST_F(SharedServerTest, ALogoutIsDoneOrNot) {
    plugIn();
    startOn("android");
    logIn();
    people().answer("closeFacebookSession", atOnce(1), {});
    EXPECT_EQ(logOut(), 1);
    EXPECT_FALSE(status->succeeded());
    EXPECT_EQ(player(), account);
    EXPECT_TRUE(social().isGPGSLoggedIn()) << "achievements count again";

    // The logout goes on without the network's answer and counts as a success, even though the
    // server is slow as well.
    people().answer("closeFacebookSession", {}, never());
    server.trouble = {.delay = 10000};  // together they take longer than each may
    EXPECT_EQ(logOut(), 1);
    EXPECT_TRUE(status->succeeded());
    EXPECT_NE(player(), account);
}

// It is counted here, and the server has forgotten it.
TEST_F(SharedServerTest, AGiftThatComesWithTheLogoutReachesTheAccount) {
    plugIn();
    startOn("android");
    logIn();
    values().setPlayerScalar("ps_softCash", 1000, true);
    // The 1000 coins have to be on the server by now, since the expected sums are calculated from
    // its record.
    platform->step(40000);
    for (const int delay : {0, 100, 1000}) {
        // The high number of requests keeps the delay in force for the whole round; different
        // delays let the gift meet the logout at different moments.
        server.trouble = {.delay = delay, .requests = 1000000};
        const double before = server.records.value(account, "ps_softCash").number();
        // Put on the server directly, so the game can learn of it only from the answers to the
        // logout's own requests.
        server.records.post(account, "acceptedGifts", base::parseJson(R"({"data": {"id": "ps_softCash", "diff": 50}})"));
        EXPECT_EQ(logOut(), 1);
        platform->step(30000);
        // The first round goes from 1000 to 1050, the next to 1100, the last to 1150. Adding twice
        // would be seen here as well as losing it.
        EXPECT_EQ(server.records.value(account, "ps_softCash"), before + 50) << delay;
        EXPECT_NE(player(), account);
        logIn();
    }
}

// While the game finds out who plays, its context names the device's own player.
TEST_F(SharedServerTest, WhatIsEarnedDuringALoginIsWhoseItWas) {
    plugIn();
    startOn("android");
    logIn();
    double coins = 1000;
    int films = 0;
    values().setPlayerScalar("ps_softCash", coins, true);
    platform->step(40000);
    // Slows the server down so that there are frames in which the player isn't settled, which the
    // loop below looks for.
    server.trouble = {.delay = 100, .requests = 1000000};
    for (const bool leaves : {false, true}) {
        values().setPlayerScalar("ps_softCash", coins + 1);
        server.records.credit(account, "ps_softCash", 50);  // earned on another phone
        // Two ways into the same gap, a logout and a plain refresh. The cast makes both branches
        // void, as the conditional operator needs.
        leaves ? void(social().logoutOfFBNetwork({})) : program->context.refreshApp();
        // Steps frame by frame, for 20 seconds at most, to the first moment at which the account
        // isn't named as the player.
        for (int frames = 0; player() == account && frames < 1000; ++frames) platform->step(20);
        // The reward is claimed right in that gap, and has to be noted for the account and not for
        // the player named just then.
        world().playerLoader->commands.send<commands::PLAYER_INCENTIVE_AD_REWARD>("pt_energy", true);
        platform->step(10000);
        // The offer to come back may have opened after the logout and would stand in the way of
        // the next login.
        PopupFacebookConnectFeedback::getInstance(world()).close();
        if (leaves) logIn();
        EXPECT_EQ(server.records.note(account, "ads")["count"].toInt(), ++films) << leaves;
        // One coin from here and 50 from elsewhere must both be in the sum: 1051 in the first
        // round, 1102 in the second. The expectation itself moves coins on.
        EXPECT_EQ(values().getPlayerScalar("ps_softCash"), coins += 51) << leaves;
    }
}

TEST_F(SharedServerTest, WhoTypesACodeHearsThatAnotherPhoneHasLoggedIn) {
    plugIn();
    startOn("android");
    logIn();
    PopupIncentivizedInvitesRedeem& codes = PopupIncentivizedInvitesRedeem::getInstance(world());
    codes.open();
    platform->step(1000);
    clips::FindChild::byName<stage::TextField>("txt_incentivized_invites_code", world().topLayer.get())->setText("abcd");
    // Lets just the claim of a code be refused as coming from an outdated phone. Five refusals are
    // ready, so repeated tries would meet it too, and still one notice is expected.
    server.trouble = {.status = localserver::mismatchStatus, .action = "player.redeem.claim", .requests = 5};
    codes.selectItem("s_incentivized_invites_redeem_btn");
    platform->step(3000);
    EXPECT_EQ(count("refresh.needed"), 1);
}

// Refused is what tells of the level, so its kitchen closes again: before the goals have been read, and on a slow line while he cooks.
TEST_F(SharedServerTest, ALevelThatAnotherDeviceOfHisStopsCostsNothing) {
    // The supplies are taken when the kitchen opens, before the server has agreed. If it refuses
    // because another device has taken over, they have to come back both on the phone and on the
    // server.
    plugIn();
    startOn("android");
    const auto& popup = screens::PopupRefreshGame::getInstance(world());
    const double energy = values().getPlayerScalar("ps_supplies");
    // With 0 the refusal arrives while the goals are still open. With 3000 it comes after they
    // have been closed and the cooking has begun.
    for (const int delay : {0, 3000}) {
        world().mapLocations->setLevel("land001_lvl0003");
        // Changes the server's record behind the game's back, which is how it looks when another
        // device has logged in.
        server.records.setNote(player(), "device", "his computer");  // has logged in
        server.trouble = {.delay = delay, .requests = 1};
        world().kitchenController->init();
        ASSERT_TRUE(wait("kitchen_init_complete"));
        // Shows that something was really spent; without this the comparison at the end would
        // prove nothing.
        EXPECT_LT(values().getPlayerScalar("ps_supplies"), energy);
        platform->step(1500);
        if (delay) levels::PopupLevelGoals::getInstance(world()).close();
        platform->step(delay);
        ASSERT_TRUE(popup.isVisible()) << delay;
        EXPECT_THAT(clips::FindChild::byName<stage::TextField>("s_refresh_game_body", world().topLayer.get())->text(),
                    testing::HasSubstr("another device"));
        // The refresh asked for here also makes this phone the current one again, so the second
        // round starts from the same state as the first.
        screens::PopupRefreshGame::getInstance(world()).selectItem("s_refresh_game_button");
        ASSERT_TRUE(wait("game_refresh_complete"));
        platform->step(40000);
        EXPECT_EQ(values().getPlayerScalar("ps_supplies"), energy) << delay;
        EXPECT_EQ(server.records.value(player(), "ps_supplies"), energy) << delay;
    }
}

// Of two logouts, the first brings the offer to return and the second doesn't. The second wait
// therefore runs its full 30 seconds.
TEST_F(NetworksTest, WhoHasLoggedOutIsAskedOnceToComeBack) {
    startOn("android");
    logIn();
    screens::ClipEventHandler& offer = PopupFacebookConnectFeedback::getInstance(world());
    int offers = 0;
    for (int logouts = 0; logouts < 2; ++logouts) {
        social().logoutOfFBNetwork({});
        pass(30000, [&] { return offer.isOpen(); });
        offers += offer.isOpen();
        offer.close();
        logIn();
    }
    EXPECT_EQ(offers, 1);
}

// A withdrawn permission must not take the player's progress away: the account goes on playing
// after the restart and the offer comes on top.
TEST_F(NetworksTest, WhoHasWithdrawnHisPermissionIsAskedToComeBack) {
    startOn("android");
    logIn();
    for (int times = 0; times < 2; ++times) platform->happenings.at("other accounts")({});  // there and back: the network forgets the game
    startAgain();
    EXPECT_EQ(player(), account);
    const screens::ClipEventHandler& offer = PopupFacebookConnectFeedback::getInstance(world());
    pass(30000, [&] { return offer.isOpen(); });
    EXPECT_TRUE(offer.isOpen());
}

TEST_F(SharedServerTest, TwoPlayersGiveEachOther) {
    plugIn();
    startOn("android");
    logIn();
    // Searches the present list at each call, so the same helper serves all three phones. It gives
    // a null pointer for who isn't found, which the checks for "his own friend" rely on.
    const auto friendCalled = [&](const std::string& id) {
        const SOMAUsers friends = social().getFacebookFriendsAsSOMAUsers();
        const auto found = std::ranges::find(friends, id, [](const auto& user) { return user->getID(SOMASocialNetwork::FACEBOOK); });
        return found == friends.end() ? nullptr : *found;
    };
    const std::string other = "10003777455673077";
    ASSERT_TRUE(friendCalled(other));
    // He is a friend on the network but has never logged in to this server; his login on the
    // second phone changes that.
    EXPECT_FALSE(friendCalled(other)->isPlaying());

    otherPhone("ios");
    // From now on the network signs this person in, so the two accounts are friends of each other
    // on one server.
    platform->happenings.at("other accounts")({other});
    logIn();
    EXPECT_EQ(player(), other);
    EXPECT_FALSE(friendCalled(other)) << "nobody is his own friend";
    ASSERT_TRUE(friendCalled(account));
    EXPECT_TRUE(friendCalled(account)->isPlaying());
    social().sendRequest(SOMARequestType::GIFT, "ps_supplies", {friendCalled(account)}, [this](SOMAStatus how) { status = how; });
    platform->step(2000);
    EXPECT_EQ(status, SOMAStatus::SUCCESS);

    // The first account again, on a third phone: friend and gift must come from the server and the
    // network, since nothing is kept on this phone.
    otherPhone("android");
    logIn();
    EXPECT_TRUE(friendCalled(other)->isPlaying());
    const SOMARequests waiting = social().getCommunityRequestsArray();
    EXPECT_TRUE(
        std::ranges::any_of(waiting, [&](const auto& request) { return request->sender->getID(SOMASocialNetwork::FACEBOOK) == other; }));
}

// A first login carries the device's progress into the account. After that the two are kept apart,
// and the account's version is what a second phone gets.
TEST_F(SharedServerTest, ALoginTakesProgressAlongAndASecondPhoneGoesOnWithIt) {
    plugIn();
    startOn("android");
    const std::string device = player();
    const double gems = values().getPlayerScalar("ps_hardCash");
    values().setPlayerScalar("ps_softCash", 777, true);
    logIn();
    EXPECT_EQ(player(), account);
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 777);
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), gems + 10) << "for connecting";
    values().setPlayerScalar("ps_softCash", 888, true);
    logOut();
    EXPECT_EQ(player(), device);
    // The 888 belong to the account, so the device's own player still has what he had before the
    // login.
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 777) << "one's own progress";
    EXPECT_EQ(values().getPlayerScalar("ps_facebook_connect_bonus_claim"), 1) << "it isn't promised again";
    logIn();
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 888);
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), gems + 10) << "once";

    otherPhone("ios");
    EXPECT_NE(player(), device);
    // A new phone begins with a new player of its own, which makes the 888 after the login proof
    // that they came from the server.
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 0);
    logIn();
    EXPECT_EQ(player(), account);
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 888);
}

// Both the account and the new phone have progress, so the player has to choose. The test answers
// with the back key, then with "Yes", and ends the game once before any answer.
TEST_F(SharedServerTest, WhoIsFurtherOnASecondPhoneIsAskedWhetherThatWasHim) {
    plugIn();
    startOn("android");
    logIn();
    values().setPlayerScalar("ps_hardCash", 7, true);
    // The account's 7 must have reached the server before the phone changes, as do the device's
    // 300 further down before the login.
    platform->step(40000);
    otherPhone("ios");
    const std::string device = player();
    values().setPlayerScalar("highest_level", 8, true);
    values().setPlayerScalar("ps_hardCash", 300, true);
    platform->step(40000);

    // Recognises the question by its text, because other dialogs such as the sign-in come before
    // it.
    const auto isAsked = [this] {
        const platform::Dialog* const box = platform->dialogs->current();
        return box && base::contains(box->text, "on this device");
    };
    // Answers other dialogs with their last button until the question is there, at most 3000
    // frames of 20 ms, which is one minute. Then it leaves the question open for 90 seconds to
    // show that no time limit decides for the player.
    const auto waitForQuestion = [&] {
        for (int frames = 0; !isAsked() && frames < 3000; ++frames) {
            if (const platform::Dialog* const box = platform->dialogs->current()) platform->dialogs->press(box->buttons.back());
            platform->step(20);
        }
        platform->step(90000);  // he takes his time
        EXPECT_TRUE(isAsked());
    };
    social().facebookConnect({}, {});
    waitForQuestion();
    program.reset();  // the phone has ended the game: nothing is decided yet
    surroundings.reset();
    platform = platform::Platform::headlessAgain(std::move(platform));
    surroundings.emplace(*platform);
    plugIn();
    // The question comes up during the start, so the start can't finish before it is answered; the
    // wait for its end follows below.
    launch();
    waitForQuestion();
    // Going back counts as a no: the account's 7 stay and the device's 300 are kept with the
    // device's own player.
    platform->dialogs->keyPressed(stage::keys::back);
    ASSERT_TRUE(wait("startup_finished"));
    bus().dispatchKeyEvent("skip_tutorials");
    platform->step(3000);
    EXPECT_EQ(player(), account);
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), 7);

    logOut();
    EXPECT_EQ(player(), device);
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), 300) << "nothing is lost";
    social().facebookConnect({}, {});
    waitForQuestion();  // he may have meant the other button
    platform->dialogs->press("Yes");
    ASSERT_TRUE(wait("game_refresh_complete"));
    EXPECT_EQ(player(), account);
    EXPECT_EQ(values().getPlayerScalar("highest_level"), 8);
    // The device's 300 replace the account's 7, and the 10 for connecting are added.
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), 310) << "and what was promised for connecting";
}

// An account that already plays elsewhere may not be taken over, neither by a login nor by a
// session found open at the start. One that doesn't play may be taken on.
TEST_F(NetworksTest, AccountsOfOthersStayTheirs) {
    startOn("android");
    pass(3000, [this] { return social().isGPGSLoggedIn(); });
    EXPECT_TRUE(social().isGPGSLoggedIn());
    const std::string device = player();
    values().setPlayerScalar("ps_softCash", 777, true);
    // Switches between the account and the other one, so the same call further down leads back.
    platform->happenings.at("other accounts")({});  // a friend's, who plays on her own phone
    for (int tries = 0; tries < 2; ++tries) {
        EXPECT_EQ(logIn(), 1);
        // logIn counts anew each time, so 1 is expected of the second try as well.
        EXPECT_EQ(cancelled, 1);
        EXPECT_FALSE(social().isFacebookLoggedIn());
        EXPECT_EQ(player(), device);
        expectFree("then");
    }
    people().kept().set("facebook", "in");  // the game had no time to sign out
    startAgain();
    pass(3000, [] { return false; });
    EXPECT_EQ(player(), device);
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 777);
    EXPECT_FALSE(social().isFacebookLoggedIn());
    EXPECT_FALSE(social().isGPGSLoggedIn()) << "hers are no longer this player's achievements";
    platform->happenings.at("other accounts")({});
    EXPECT_EQ(logIn(), 1);
    EXPECT_EQ(connected, 1);
    EXPECT_EQ(player(), account);

    const base::Value::List& friends = people().people["friends"].items();
    const auto whoDoesNotPlay = std::ranges::find_if(friends, [](const base::Value& one) { return !one["plays"].truthy(); });
    // The braces copy both people, so they stay whole although the restarts inside the loop may
    // replace the list they came from.
    for (const base::Value& person : {friends.front(), *whoDoesNotPlay}) {
        platform->happenings.at("other accounts")({person["id"].text()});
        people().kept().set("facebook", "in");
        startAgain();
        pass(10000, [] { return false; });
        // For somebody who plays, the account stays. For somebody who doesn't, this phone goes on
        // under that person's id.
        EXPECT_EQ(player(), person["plays"].truthy() ? account : person["id"].text());
        expectFree("then");
    }
}

// The session is recognised in the middle of the tutorial. Changing the player needs a refresh,
// which has to wait until the tutorial is over.
TEST_F(NetworksTest, WhoIsRecognisedLateFinishesTheLesson) {
    // Keeps the tutorial, which the other tests pass over.
    learns = true;
    turnOn("android");
    people().kept().set("facebook", "in");  // the game was installed anew
    people().answer("openFacebookSession", after(12000, 0));
    start();
    // The answer comes after 12 seconds, so for most of this time the account is known and the
    // refresh is being held back.
    platform->step(30000);
    EXPECT_TRUE(world().tutorials->isShowing());
    EXPECT_EQ(count("game_refresh_complete"), 0);
    bus().dispatchKeyEvent("skip_tutorials");
    EXPECT_TRUE(wait("game_refresh_complete"));
    EXPECT_EQ(player(), account);
}

TEST_F(NetworksTest, ALoginDuringALevelBeginsAnewOnTheFreeMap) {
    startOn("android");
    // Leaves three seconds between the session and the end of the login, in which the level can
    // begin.
    people().answer("getFriends", after(3000, 0));
    social().facebookConnect([this] { ++connected; }, {});
    pass(1000, [this] { return social().isFacebookLoggedIn(); });
    debug::jumpToLevel(world(), "land001_lvl0003");
    ASSERT_TRUE(waitForKitchen());
    platform->step(10000);
    // The login itself is complete and has been reported; just the refresh is postponed, so that
    // the level isn't lost.
    EXPECT_EQ(connected, 1);
    EXPECT_EQ(count("game_refresh_complete"), 0);
    values().setPlayerScalar("fake_push_notification_prompt_shown", 1);  // else it would wait until that popup has closed
    world().kitchenController->quitToMap();
    EXPECT_TRUE(wait("game_refresh_complete"));
    EXPECT_EQ(player(), account);
}

// Three sends are under way together, and each callback must get the result of its own.
TEST_F(NetworksTest, TwoSendsHearTheirOwnAnswers) {
    startOn("android");
    logIn();
    const SOMAUsers friends = social().getAppUsers();
    std::vector<std::string> heard;
    const auto send = [&](const char* who) {
        // The inner brackets make a string first; who and ": " are both plain pointers and
        // couldn't be added.
        social().sendRequest(SOMARequestType::GIFT, "ps_supplies", {friends[0]},
                             [&heard, who](SOMAStatus how) { heard.push_back(who + (": " + how.toNativeString())); });
    };
    send("first");
    send("second");
    send("third");  // two gifts a day for each friend
    pass(3000, [&] { return heard.size() == 3; });
    EXPECT_THAT(heard, testing::ElementsAre("first: SUCCESS", "second: SUCCESS", "third: MAX_GIFTS_FOR_RECIPIENTS"));
    people().answer("sendRequest", later(17));
    send("partly");
    platform->step(1000);
    // Two that succeeded and this one make 3. The refused third isn't counted, and the limit holds
    // for this friend alone, as the second friend shows.
    EXPECT_EQ(social().account().getSentGiftCount(friends[0]->getID(SOMASocialNetwork::FACEBOOK)), 3);
    EXPECT_FALSE(social().canSendGiftsToUser(*friends[0]));
    EXPECT_TRUE(social().canSendGiftsToUser(*friends[1]));
}

// The network confirms two of three replies. Those have to arrive, and the third has to stay for
// another try.
TEST_F(NetworksTest, OfThreeGiftsThatAreAcceptedTwoArriveAndOneStays) {
    startOn("android");
    logIn();
    const auto center = std::make_shared<MessageCenterRequestsController>(world());
    int changed = 0;
    center->initialize({}, [&] { ++changed; });
    platform->step(1000);
    ASSERT_EQ(center->numValidRequests(), 3u);
    const SOMARequests waiting = center->validRequests();
    const base::Value done =
        base::Value::record({{"type", "SOMAArray"}, {"data", base::Value::list({waiting[0]->requestID, waiting[1]->requestID})}});
    people().answer("replyRequests", later(base::Value::record({{"type", "SOMADictionary"}, {"complete", done}})));
    // A fresh fetch would hide a wrong list, so it is kept silent and the result must come from
    // the reply alone.
    people().answer("getRequests", never());  // it knows better
    const double supplies = values().getPlayerScalar("ps_supplies");
    center->selectItemMsgAcceptAndSendAll();
    pass(20000, [&] { return changed > 0; });
    EXPECT_EQ(center->validRequests(), SOMARequests{waiting[2]});
    // Each gift is worth 5, so two confirmed ones make 10; 15 would mean that the unconfirmed one
    // was counted too.
    EXPECT_EQ(values().getPlayerScalar("ps_supplies"), supplies + 10);
    EXPECT_EQ(social().account().acceptedGiftCount(), 2);
    expectFree("then");
}

// Tries the two dangerous moments: an answer that comes after the game has stopped waiting, and a
// game that is ended between reply and answer. The gift may be neither lost nor doubled.
TEST_F(NetworksTest, AnAcceptedGiftArrivesOnceWheneverTheAnswerComes) {
    startOn("android");
    logIn();
    const auto openCenter = [&] {
        const auto center = std::make_shared<MessageCenterRequestsController>(world());
        center->initialize({}, {});
        platform->step(1000);
        return center;
    };
    const double supplies = values().getPlayerScalar("ps_supplies");
    people().answer("replyRequests", after(20000, 0));
    auto center = openCenter();
    ASSERT_EQ(center->numValidRequests(), 3u);
    // Takes the first waiting gift. The result of the search is used unchecked, so one has to be
    // there.
    const auto accept = [&] {
        const SOMARequests waiting = center->validRequests();
        center->onAcceptRequest(*std::ranges::find(waiting, SOMARequestType::GIFT, [](const auto& one) { return one->type; }));
    };
    accept();
    // Still two seconds before the answer, yet the gift has been counted, because the wait for the
    // reply has run out.
    platform->step(18000);
    EXPECT_EQ(values().getPlayerScalar("ps_supplies"), supplies + 5) << "the network has it no more";
    EXPECT_EQ(center->numValidRequests(), 2u);
    platform->step(10000);
    EXPECT_EQ(values().getPlayerScalar("ps_supplies"), supplies + 5) << "now it answers";

    people().answerAsUsual("replyRequests");
    accept();
    // Too short for the answer, so the game ends with the reply sent and the gift not yet added.
    platform->step(100);
    EXPECT_EQ(values().getPlayerScalar("ps_supplies"), supplies + 5);
    // The controller was built on the world that the restart destroys, so it is let go first.
    center = nullptr;
    startAgain();  // killed
    platform->step(3000);
    EXPECT_EQ(values().getPlayerScalar("ps_supplies"), supplies + 10);
    EXPECT_EQ(openCenter()->numValidRequests(), 1u);
    logOut();
    logIn();
    EXPECT_EQ(openCenter()->numValidRequests(), 1u) << "the network sends nothing twice";
    EXPECT_EQ(values().getPlayerScalar("ps_supplies"), supplies + 10);
}

TEST_F(NetworksTest, TheGameServiceShowsWhatWasAchieved) {
    startOn("android");
    social().submitAchievement("achv_ten_free_gifts_sent");
    platform->step(1000);
    // Shows that one result is reported in all three cases. With "too early" a page has opened
    // although the result is an error, so there is still a button to close it; after the error at
    // once there is none.
    for (const Way& way : {Way{"as usual", {}, {}, true}, Way{"too early", {}, later(11)}, Way{"an error, at once", atOnce(1), {}}}) {
        std::vector<SOMAStatus> heard;
        people().answer("viewAchievements", way.atOnce, way.later);
        social().getAchievements([&](SOMAStatus how) { heard.push_back(how); });
        platform->step(3000);
        EXPECT_EQ(heard, std::vector<SOMAStatus>{way.works ? SOMAStatus::SUCCESS : SOMAStatus::GENERIC_ERROR}) << way.name;
        EXPECT_EQ(press("btn_close"), !way.atOnce) << way.name;
    }
}

// Follows the requests to strangers over a day: at most three count, the gifts arrive after a
// while, and what is done with them survives a restart.
TEST_F(NetworksTest, StrangersGiftsComeWhenTheyAreDue) {
    startOn("android");
    StrangerGiftManager* strangers = &world().room<StrangerGiftManager>();
    // Two more requests than count, so the limit of 3 is really met.
    for (int asked = 0; asked < 5; ++asked) {
        strangers->giftRequest("ps_supplies");
        platform->step(1500);
    }
    EXPECT_EQ(values().getPlayerScalar("strangerRequestCount"), 3) << "enough for a day";
    EXPECT_TRUE(strangers->currentRequests().empty());
    // Two sleeps of five minutes with a restart between them: after the first nothing is due,
    // after the second all three are. So the waiting time has to be stored with the request.
    dynamic_cast<base::SteppedTime&>(*platform->time).sleep(300000);
    startAgain();
    // The old pointer belonged to the world before the restart.
    strangers = &world().room<StrangerGiftManager>();
    EXPECT_TRUE(strangers->currentRequests().empty());
    dynamic_cast<base::SteppedTime&>(*platform->time).sleep(300000);
    platform->step(10000);
    EXPECT_EQ(strangers->currentRequests().size(), 3u);
    EXPECT_EQ(social().getMessageCenterCount(), 3u);

    const auto center = std::make_shared<MessageCenterRequestsController>(world());
    center->initialize({}, {});
    platform->step(1000);
    const double supplies = values().getPlayerScalar("ps_supplies");
    center->onAcceptRequest(center->validRequests().front());
    // The list is read again, so this is the next request and not the one just accepted. Of three,
    // one is left; 5 supplies come from the accepted one and none from the deleted one.
    center->onDeleteRequest(center->validRequests().front());
    EXPECT_EQ(values().getPlayerScalar("ps_supplies"), supplies + 5);
    startAgain();
    EXPECT_EQ(world().room<StrangerGiftManager>().currentRequests().size(), 1u);
    EXPECT_EQ(values().getPlayerScalar("strangerRequestCount"), 3);
    dynamic_cast<base::SteppedTime&>(*platform->time).sleep(86400000);
    // Opening the message center is enough to begin the new day, without a restart.
    PopupMessageCenter::show(world(), PopupMessageCenter::GIFTS);
    platform->step(3000);
    EXPECT_EQ(values().getPlayerScalar("strangerRequestCount"), 0) << "a new day, though the game was never closed";
}

// Goes through what the web page does for the game: people, pictures, invitations, gifts and
// payments. The callbacks collect in lists, so that a missing, extra or swapped one is seen.
TEST_F(NetworksTest, ThePageKnowsThePlayersFriendsAndAnswersForThem) {
    startOn("web");
    const base::Value::List& friends = world().room<Friends>().getFriendsDataArray();
    ASSERT_GT(friends.size(), 10u);
    world().viewMaster->game.loadFriendProfilePic(friends.front());
    platform->step(1000);
    EXPECT_TRUE(world().assetHash->has(friends.front()["imgKey"].text()));

    // Whoever asks for people gets those, also when others ask at the same time. Who has no picture there has one with the network.
    KLVServices& page = world().room<KLVServices>();
    // Asked just before the request for two friends, so that an answer given to the wrong one
    // would put the player among the names.
    page.getUsers({player()});
    std::vector<std::string> named;
    social().getUsersByIDs({friends[0]["id"].text(), friends[1]["id"].text()}, [&](const SOMAUsers& users) {
        for (const auto& user : users) named.push_back(getPreferredName(*user));
    });
    std::string address;
    program->context.loaderInfo.set("facebookGraphUrl", "http://faces.example");
    // Stands for the picture service and refuses everything, but keeps the last address, which the
    // checks below compare. The binding for 56 is longer and takes precedence for that one person.
    platform->http->bind("http://faces.example/", [&](const platform::HttpRequest& request) {
        address = request.address;
        return platform::Http::LocalAnswer{.answer = {.status = 404}};
    });
    social().getFacebookPhoto("1234", [](const stage::Picture&) {});
    platform->http->bind("http://faces.example/56/", [&](const platform::HttpRequest&) {
        const auto wide = platform->files->read(platform::Folder::package, "deploy_ipad1/images/img_app_plate.png");
        return platform::Http::LocalAnswer{.answer = {.status = 200, .body = wide.value()}};
    });
    stage::Picture photo;
    social().getFacebookPhoto("56", [&](const stage::Picture& shown) { photo = shown; });
    platform->step(2000);
    ASSERT_TRUE(photo);
    EXPECT_EQ(photo.columns, photo.rows) << "nobody is squeezed";
    // The square is cut from the middle: of a picture 300 wide with a square of 200, it begins at
    // (300 - 200) / 2 = 50.
    EXPECT_EQ(photo.x, (photo.pixels->width() - photo.columns) / 2);
    const auto wholeNameOf = [](const base::Value& one) { return testing::StartsWith(one["name"].text() + " "); };
    EXPECT_THAT(named, testing::UnorderedElementsAre(wholeNameOf(friends[0]), wholeNameOf(friends[1])));
    EXPECT_EQ(address, "http://faces.example/1234/picture?height=160&width=160");
    PopupPassedFriend::show(world());
    platform->step(2000);
    EXPECT_EQ(address, "http://faces.example/" + player() + "/picture?height=160&width=160") << "who has won is seen, too";
    PopupPassedFriend::getInstance(world()).close();

    std::vector<std::string> heard;
    for (const char* const button : {"Invite", "Not now"}) {
        page.startInvite([&] { heard.emplace_back("invited"); }, [&] { heard.emplace_back("cancelled"); });
        platform->dialogs->press(button);
        platform->step(1000);
    }
    EXPECT_THAT(heard, testing::ElementsAre("invited", "cancelled"));
    EXPECT_FALSE(clips::FindChild::byName("btn_sale", platform->stage.get()));
    // The button depends on this answer from the page. The next map asks again, gets no such
    // answer and so shows no button.
    platform->page->callGame("provideNPPBannerResponse", {true});
    platform->step(2000);
    EXPECT_TRUE(clips::FindChild::byName("btn_sale", platform->stage.get()));
    world().dispatcher->dispatchKeyEvent("map_shown");
    platform->step(2000);
    EXPECT_FALSE(clips::FindChild::byName("btn_sale", platform->stage.get())) << "the page is asked with every map";
    EXPECT_EQ(page.startGifting("send", "ps_supplies"), "ok");
    platform->dialogs->press("Not now");
    // Wrong arguments come back as text and open no dialog. All of them are collected, one to a
    // line, as the three faults of the transfer below show.
    EXPECT_EQ(page.startGifting("gift", "ps_supplies"), "giftingType has an invalid type (gift)\n");
    EXPECT_EQ(page.startGifting("send", "ps_supplies", {}, "req3"), "friendSelectType has an invalid type (req3)\n");
    EXPECT_EQ(page.transferItem(base::Value::record({{"eventType", "visit"}, {"itemId", "ps_supplies"}})),
              "eventType has an invalid type (visit)\nitemName cannot be empty\nrecipientId cannot be empty\n");
    EXPECT_THROW(platform->page->callGame("creditPlayer", {}), std::runtime_error);

    // What friends do in return reaches the game as it plays on.
    const double supplies = values().getPlayerScalar("ps_supplies");
    page.startGifting("send", "ps_supplies", std::vector{friends.front()["id"].text()});
    platform->dialogs->press("Send");
    platform->step(20000);
    // The friend's return has had 20 seconds; this change of data makes the game fetch it.
    world().dispatcher->dispatchKeyEvent("game.data.change", 1);
    platform->step(2000);
    EXPECT_EQ(values().getPlayerScalar("ps_supplies"), supplies + 5);
    const double gems = values().getPlayerScalar("ps_hardCash");
    page.startGifting("request", "ps_hardCash");
    platform->dialogs->press("Ask");
    platform->step(1000);
    platform->dialogs->press("Close");  // "That didn't go out."
    platform->step(60000);
    world().dispatcher->dispatchKeyEvent("game.data.change", 1);
    platform->step(2000);
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), gems) << "friends have only what the content gives them";

    const std::string offer = R"({"price_points": [{"id": 7, "price": 4.99, "points": 300}]})";
    std::vector<bool> paid;
    // The callback runs for both buttons, and a payment_id in what it gets tells the purchase from
    // the refusal.
    for (const char* const button : {"Not now", "Buy"}) {
        page.openPaymentDialog(7, offer, [&](const base::Value& payment) { paid.push_back(payment.has("payment_id")); });
        platform->step(100);
        platform->dialogs->press(button);
        platform->step(1000);
    }
    EXPECT_THAT(paid, testing::ElementsAre(false, true));
    EXPECT_THROW(platform->page->callGame("openPaymentDialogCallback", {}), std::runtime_error) << "a payment has one answer";

    page.startInvite([&] { heard.emplace_back("too late"); }, [&] { heard.emplace_back("too late"); });
    // The invitation is still open when the game goes. Pressing the button afterwards may not run
    // its callbacks, which refer to a game that no longer exists; heard would then have a third
    // entry.
    program.reset();
    platform->dialogs->press("Invite");
    platform->step(1000);
    EXPECT_EQ(heard.size(), 2u) << "the game that has asked is gone";
}

}  // namespace
}  // namespace social
