#include "commands/authentication_manager.h"

#include "commands/journal.h"
#include "commands/server_reply.h"
#include "frame/mobile_context.h"
#include "localserver/network.h"
#include "tests/commands/game_server_test.h"

namespace commands {
namespace {

using base::Value;
using testing::ElementsAre;
using testing::IsEmpty;
using Trouble = localserver::Trouble;

struct AuthenticationManagerTest : GameServerTest {
    // Gives the number of steps, or 0 while it isn't complete.
    int logIn(std::int64_t milliseconds = 1000) {
        manager = std::make_unique<AuthenticationManager>(*context);
        manager->change.add([this] { ++steps; });
        manager->complete.add([this] { done = true; });
        return again(milliseconds);
    }
    int again(std::int64_t milliseconds = 1000) {
        steps = 0;
        done = false;
        batches.clear();
        manager->getUserIdSecretPair(platform->time->sinceEpoch() / 1000);
        platform->step(milliseconds);
        return done ? steps : 0;
    }
    void startAgain() override {
        manager.reset();
        GameServerTest::startAgain();
    }
    std::vector<std::string> asked() const {
        std::vector<std::string> names;
        for (std::size_t i = 0; i < batches.size(); ++i)
            for (const std::string& name : actions(i)) names.push_back(name);
        return names;
    }

    std::unique_ptr<AuthenticationManager> manager;
    int steps = 0;
    bool done = false;
};

TEST_F(AuthenticationManagerTest, RegistersANewPlayerOnceAndKnowsItAgain) {
    EXPECT_EQ(logIn(), 5);
    EXPECT_TRUE(context->mobileContext->isNewUser);
    EXPECT_EQ(context->playerAge, -1);
    EXPECT_THAT(asked(), ElementsAre("auth.preauth.registerPlayerAndGetAuthToken", "auth.getAuthToken"));
    const std::string player = context->playerId;
    EXPECT_EQ(server.records.playerOf(context->authKey), player);
    for (const char* key : {"authId", "playerId", "deviceId"}) EXPECT_EQ(context->parameters[key].text(), player) << key;
    manager->setPlayerAge(31);
    manager->setIsPreviousLoggedInGPGS(true);

    startAgain();
    EXPECT_EQ(logIn(), 4);
    EXPECT_FALSE(context->mobileContext->isNewUser);
    EXPECT_EQ(context->playerId, player);
    EXPECT_EQ(context->playerAge, 31);
    EXPECT_TRUE(context->isPreviousGPGSLoggedIn);
    EXPECT_THAT(asked(), ElementsAre("auth.getAuthToken"));

    server.records.database.run("DELETE FROM player");  // another server, or one that has lost its memory
    EXPECT_EQ(again(), 4);
    EXPECT_EQ(server.records.playerOf(context->authKey), player);
}

// What he has won since then lies in the journal, and he has just signed in to an account.
TEST_F(AuthenticationManagerTest, WhoIsForgottenAfterADayTakesWhatHeHasPlayedToHisAccount) {
    logIn();
    const std::string device = context->playerId;
    dynamic_cast<base::SteppedTime&>(*platform->time).step(std::int64_t{2} * 24 * 3600 * 1000);
    server.records.forgetIdleGuests(platform->time->sinceEpoch());
    ASSERT_EQ(server.records.secretOf(device), "");
    Journal(*context, device).changed("ps_coin", 70, 1);
    manager->saveUserFacebookId("7007", localserver::signAccount(server.records, "7007", platform->time->sinceEpoch()));
    ASSERT_GT(again(), 0);
    EXPECT_EQ(server.records.playerOf(context->authKey), "7007");
    EXPECT_EQ(server.records.value("7007", "ps_coin"), 70);
}

TEST_F(AuthenticationManagerTest, AnAccountPlaysOnAFreshDeviceThoughTheServerHasNoRoomForGuests) {
    const std::int64_t now = platform->time->sinceEpoch();
    server.records.latestGuest = now / 1000 - 24 * 3600;
    EXPECT_EQ(logIn(), 0);
    startAgain();
    manager = std::make_unique<AuthenticationManager>(*context);
    manager->saveUserFacebookId("7007", localserver::signAccount(server.records, "7007", now));
    EXPECT_GT(logIn(), 0);
    EXPECT_EQ(server.records.playerOf(context->authKey), "7007");

    manager->saveUserFacebookId("");
    server.records.latestGuest.reset();
    EXPECT_GT(again(), 0);
    EXPECT_EQ(server.records.playerOf(context->authKey), manager->deviceId());
}

TEST_F(AuthenticationManagerTest, PlaysAsTheSocialAccountThatSomebodySignedInTo) {
    logIn();
    const std::string device = context->playerId;
    Journal(*context, device).changed("ps_coin", 70, 1);
    manager->saveUserFacebookId("7007", localserver::signAccount(server.records, "7007", platform->time->sinceEpoch()));
    EXPECT_EQ(again(), 5);
    EXPECT_EQ(context->playerId, "7007");
    EXPECT_EQ(context->deviceId, device);
    EXPECT_EQ(server.records.playerOf(context->authKey), "7007");
    EXPECT_NE(server.records.secretOf("7007"), server.records.secretOf(device)) << "others may sign in here, too";
    EXPECT_EQ(server.records.value("7007", "ps_coin").toInt(), 70);  // earned before, and not sent yet
    EXPECT_THAT(asked(), ElementsAre("auth.preauth.getPlayerSecret", "auth.preauth.registerPlayerAndGetAuthToken", "auth.getAuthToken",
                                     "auth.getAuthToken", "player.mobile.facebookInit"));

    dynamic_cast<base::SteppedTime&>(*platform->time).step(std::int64_t{7} * 24 * 3600 * 1000);
    EXPECT_EQ(again(), 5);  // now its own secret counts: what the network had signed has run out
    EXPECT_THAT(asked(), ElementsAre("auth.preauth.getPlayerSecret", "auth.getAuthToken", "player.mobile.facebookInit"));

    server.trouble = {.status = notNow, .action = "auth.preauth.getPlayerSecret"};
    EXPECT_EQ(again(3000), 5);
    EXPECT_EQ(context->playerId, "7007");

    server.trouble = {.status = 42, .action = "auth.preauth.getPlayerSecret"};
    EXPECT_EQ(again(), 4);
    EXPECT_EQ(context->playerId, device);
    manager->saveUserFacebookId("7007");  // the refused one counts no more in this run
    EXPECT_EQ(again(), 4);
    EXPECT_EQ(context->playerId, device);
    manager->saveUserFacebookId("7007", localserver::signAccount(server.records, "7007", platform->time->sinceEpoch()));
    EXPECT_EQ(again(), 5);
    EXPECT_EQ(context->playerId, "7007") << "somebody has signed in again";
    manager->saveUserFacebookId("8008", "whoever says so");
    EXPECT_EQ(again(), 4);
    EXPECT_EQ(context->playerId, device);
}

TEST_F(AuthenticationManagerTest, BringsAllThatWasPlayedWithoutALineBeforeItLogsIn) {
    logIn();
    dynamic_cast<base::SteppedTime&>(*platform->time).step(std::int64_t{7} * 24 * 3600 * 1000);
    Journal journal(*context, context->playerId);
    constexpr int played = 12000;  // commands: more than one request takes
    const Value score = Value::record({{"leaderboardId", "board"}, {"amount", 1}});
    for (int i = 0; i < played; ++i) {
        const std::string token = "1893456000_" + std::to_string(i);
        journal.given(token, Value::record({{"action", "leaderboard.increment.user.score"}, {"args", score}, {"token", token}}));
    }
    int time = 0;
    server.hasTime = [&time] { return ++time % 3000 > 0; };
    ASSERT_GT(again(), 0);
    EXPECT_TRUE(journal.empty());
    EXPECT_EQ(server.records.database.run("SELECT score FROM score WHERE player = ?", {context->playerId}).at(0).at(0).toInt(), played);
}

TEST_F(AuthenticationManagerTest, WaitsForAServerThatDoesNotAnswer) {
    const auto dialog = [this] { return platform->dialogs->current() != nullptr; };
    server.trouble = {.kind = Trouble::Kind::refuse, .requests = 1000};
    EXPECT_EQ(logIn(9000), 0);
    EXPECT_THAT(batches.size(), testing::AnyOf(3u, 4u));  // at once, and after 1, 2 and 4 seconds or somewhat more
    EXPECT_FALSE(dialog());
    platform->step(2000);
    EXPECT_TRUE(dialog());
    const std::size_t before = batches.size();
    platform->dialogs->press("Retry");
    platform->step(100);
    EXPECT_EQ(batches.size(), before + 1);
    platform->step(12000);
    EXPECT_TRUE(dialog());

    server.trouble = {.status = 42, .requests = 2};  // refused without a reason that we know: it may pass, too
    platform->step(60000);
    EXPECT_TRUE(done);
    EXPECT_FALSE(dialog());
    EXPECT_TRUE(logged("Failed making server call with status 42"));
}

TEST_F(AuthenticationManagerTest, KeepsSecretsToItself) {
    logIn();
    const std::string secret = platform->stores->open("zestoria.userIdSecretPair.secrets", true).get("zestoria.secret").text();
    EXPECT_EQ(secret.size(), 40u);
    EXPECT_EQ(platform->stores->open("zestoria.userIdSecretPair").all().size(), 1u);

    // An older version kept it beside the name.
    platform->stores->open("zestoria.userIdSecretPair.secrets", true).clear();
    platform->stores->open("zestoria.userIdSecretPair").set("zestoria.secret", secret);
    server.trouble = {.kind = Trouble::Kind::refuse, .requests = 2};
    EXPECT_EQ(again(10000), 4);
    EXPECT_EQ(platform->stores->open("zestoria.userIdSecretPair").all().size(), 1u);
    EXPECT_FALSE(logged(secret));
    EXPECT_FALSE(logged(context->authKey));
    EXPECT_FALSE(logged("batch="));
}

}  // namespace
}  // namespace commands
