#include "commands/command_queue.h"

#include "tests/commands/playing_test.h"

namespace commands {
namespace {

using base::Value;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using Trouble = localserver::Trouble;

struct CommandQueueTest : PlayingTest {
    CommandQueue& queue() { return game->server.commandQueue; }

    // Commands that wait for others.
    void give(int count) {
        for (int i = 0; i < count; ++i) game->loader.goalCommands.trackGoalServerCommand("goal", i);
    }
    std::vector<std::size_t> sizes() const {
        std::vector<std::size_t> result;
        for (const Value& batch : batches) result.push_back(batch["commands"].size());
        return result;
    }
};

TEST_F(CommandQueueTest, SendsCommandsTogether) {
    give(5);
    platform->step(500);
    EXPECT_THAT(sizes(), ElementsAre(5));

    give(4);
    platform->step(30000);
    EXPECT_THAT(sizes(), ElementsAre(5));
    platform->step(600);
    EXPECT_THAT(sizes(), ElementsAre(5, 4));

    give(2);
    game->loader.activateLocation("land002");  // doesn't wait, and takes the others along
    EXPECT_THAT(batches, SizeIs(2));
    platform->step(500);
    EXPECT_THAT(sizes(), ElementsAre(5, 4, 3));
}

TEST_F(CommandQueueTest, HoldsThemWhileALevelIsPlayed) {
    auto level = queue().hold(), tutorial = queue().hold();
    give(19);
    game->loader.activateLocation("land002");
    level.reset();
    platform->step(60000);
    EXPECT_TRUE(queue().delayBatching());
    EXPECT_THAT(batches, IsEmpty());
    tutorial.reset();
    platform->step(17);
    EXPECT_THAT(sizes(), ElementsAre(20));

    const auto again = queue().hold();
    give(1);
    const auto purchase = queue().pass();
    queue().sendQueuedCommands();
    platform->step(17);
    EXPECT_THAT(sizes(), ElementsAre(20, 1));
}

TEST_F(CommandQueueTest, RoutesRepliesByTheirStatus) {
    const struct {
        int status;
        bool handled;
        std::vector<std::string> succeeded;          // in the end
        std::vector<std::vector<std::string>> sent;  // in each post
        bool desynced;
    } cases[] = {
        {0, false, {"A", "B", "C"}, {{"A", "B", "C"}}, false},
        {914, false, {"A", "B", "C"}, {{"A", "B", "C"}, {"B", "C"}}, false},
        {914, true, {"A", "B", "C"}, {{"A", "B", "C"}, {"B", "C"}}, false},
        {500, true, {"A", "C"}, {{"A", "B", "C"}, {"C"}}, false},
        {922, false, {"A", "C"}, {{"A", "B", "C"}}, false},
        {923, false, {"A", "C"}, {{"A", "B", "C"}}, false},
        {42, false, {"A"}, {{"A", "B", "C"}}, true},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(std::to_string(each.status) + (each.handled ? " handled" : ""));
        batches.clear();
        server.trouble = {.status = each.status, .action = "player.tos.respond", .requests = each.status == 0 ? 0 : 1};
        std::vector<std::string> succeeded;
        for (const std::string name : {"A", "B", "C"}) {
            const auto call =
                name == "B" ? PlayerCommandManager::make<PLAYER_TOS_RESPOND>(true) : PlayerCommandManager::make<PLAYER_GET_STATUS>();
            call->param("name", name).onSuccess([&succeeded, name] { succeeded.push_back(name); });
            call->onFailure([&] { return each.handled; });
            queue().queueCommand(call);
        }
        queue().sendQueuedCommands();
        platform->step(100);
        std::vector<std::vector<std::string>> sent;
        for (const Value& batch : batches) {
            sent.emplace_back();
            for (const Value& command : batch["commands"].items()) sent.back().push_back(command["args"]["name"].text());
        }
        EXPECT_EQ(sent, each.sent);
        EXPECT_EQ(succeeded, each.succeeded);
        EXPECT_EQ(queue().isDesynced(), each.desynced);
        queue().clearDesynced();
    }
}

TEST_F(CommandQueueTest, AsksAgainForWhatAReplyLacks) {
    page = R"({"protocolVersion": 1, "data": [{"status": 0}]})";
    strangers = 1;
    int failures = 0;
    for (const char* const name : {"A", "B"}) {
        const auto call = PlayerCommandManager::make<PLAYER_GET_STATUS>();
        call->param("name", name).onFailure([&] { return ++failures > 0; });
        queue().callCommand(call);
    }
    platform->step(1000);
    ASSERT_THAT(sizes(), ElementsAre(1));
    EXPECT_EQ(batches[0]["commands"][0]["args"]["name"], "B");
    EXPECT_EQ(failures, 0);
}

TEST_F(CommandQueueTest, GivesUpOnlyAServerThatAnswers) {
    int code = -1;
    queue().desyncHandler = [&](int errorCode) { code = errorCode; };
    server.trouble = {.kind = Trouble::Kind::refuse, .requests = 20};
    game->loader.activateLocation("land002");
    platform->step(5 * 60000);
    EXPECT_FALSE(queue().isDesynced());

    server.trouble = {.status = 914, .requests = 3};
    platform->step(60000);
    EXPECT_TRUE(queue().isDesynced());
    EXPECT_EQ(code, 0);

    game->loader.activateLocation("land003");  // nobody hears it
    queue().clearDesynced();
    game->loader.activateLocation("land004");
    batches.clear();
    platform->step(1000);
    ASSERT_THAT(sizes(), ElementsAre(1));
    EXPECT_EQ(batches[0]["commands"][0]["args"]["locationName"].text(), "land004");
}

TEST_F(CommandQueueTest, TellsTheServerWhoSendsWhatAndWhen) {
    context->webVersion = true;
    context->mobileVersion = false;
    game->loader.skipLevel("land001_lev_02");
    game->loader.leaderboardCommands.getLeaderboardScore("board", {}, {});
    platform->step(500);
    const Value &batch = batches.at(0), &first = batch["commands"][0], &second = batch["commands"][1];
    EXPECT_EQ(batch["authKey"].text(), context->authKey);
    EXPECT_EQ(batch["lastLoginTime"].toInt64(), session.lastLoginTimeSec);
    EXPECT_EQ(first["args"],
              Value::record(
                  {{"level", "land001_lev_02"}, {"playerId", context->playerId}, {"isMobile", false}, {"deviceId", context->deviceId}}));
    EXPECT_EQ(first["time"].toInt64(), queue().curServerTime());
    EXPECT_FALSE(second["args"].has("playerId"));
    EXPECT_EQ(first["requestId"].toInt() + 1, second["requestId"].toInt());
    EXPECT_TRUE(base::endsWith(first["token"].text(), "_" + std::to_string(first["requestId"].toInt() - 1)));

    const auto call = PlayerCommandManager::make<PLAYER_REDEEM_CLAIM>("SECRETCODE");
    queue().callCommand(call);
    EXPECT_THROW(queue().callCommand(call), std::logic_error);
    context->playerId = "somebody else";
    game->loader.skipLevel("land001_lev_03");
    context->playerId = context->deviceId;
    platform->step(500);
    EXPECT_THAT(actions(1), ElementsAre("player.redeem.claim"));  // the other player's command went nowhere
    EXPECT_FALSE(logged("SECRETCODE"));
    EXPECT_FALSE(logged(context->authKey));
}

TEST_F(CommandQueueTest, KeepsQuietSessionsAlive) {
    queue().keepalivePlayerId = context->playerId;
    queue().keepaliveCommandBuilder = [] { return PlayerCommandManager::make<PLAYER_GET_STATUS>(); };
    platform->step(100000);
    EXPECT_THAT(sizes(), ElementsAre(1, 1, 1));
    EXPECT_EQ(batches[2]["commands"][0]["args"]["playerId"].text(), context->playerId);
}

TEST_F(CommandQueueTest, TakesAnswersApart) {
    std::string heard;
    const auto call = PlayerCommandManager::make<PLAYER_GACHA_TURN>();
    call->onSuccessDataHandler(CommandCall::genericUnwrap(
        [&](const Value::List& values) { heard = values[0].text() + " " + values[1].text(); }, {"status", "result.gachaTurn.turnNumber"}));
    call->onSuccessDataHandler(CommandCall::genericUnwrap([&] { heard = "nothing"; }, {"result.nobody"}));
    queue().callCommand(call);
    platform->step(1000);
    EXPECT_EQ(heard, "0 0");
}

TEST_F(CommandQueueTest, KeepsTheServersTime) {
    platform->step(10000);
    const std::int64_t start = queue().curServerTime();
    for (int minute = 0; minute < 20; ++minute) {
        if (minute == 7) server.trouble = {.kind = Trouble::Kind::refuse, .requests = 5};
        give(7);
        platform->step(60000);
    }
    EXPECT_NEAR(static_cast<double>(queue().curServerTime() - start), 20 * 60, 1);
    EXPECT_NEAR(static_cast<double>(queue().curServerTime()), static_cast<double>(platform->time->sinceEpoch()) / 1000, 10);
}

TEST_F(CommandQueueTest, SurvivesHandlersThatFail) {
    const auto call = PlayerCommandManager::make<PLAYER_GET_STATUS>();
    bool last = false;
    call->onSuccessDataHandler([] { throw std::runtime_error("a broken display"); }).onSuccess([&] { last = true; });
    queue().callCommand(call);
    platform->step(60000);
    EXPECT_TRUE(last);
    EXPECT_THAT(batches, SizeIs(1));
}

}  // namespace
}  // namespace commands
