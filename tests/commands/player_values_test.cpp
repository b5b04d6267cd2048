#include "commands/player_values.h"

#include <cmath>

#include "commands/player_data_shared_object.h"
#include "tests/commands/playing_test.h"

namespace commands {
namespace {

using base::Value;
using testing::ElementsAre;
using Trouble = localserver::Trouble;

struct PlayerValuesTest : PlayingTest {
    // One more coin and one more point, as a kitchen gives them.
    void earn() {
        ++earned;
        game->values.setPlayerScalar("ps_softCash", game->values.getPlayerScalar("ps_softCash") + 1);
        game->loader.leaderboardCommands.addPlayerScoreCommand("board", 1);
    }
    std::int64_t score() { return server.records.score("leaderboard board 0", context->playerId); }
    int earned = 0;
};

TEST_F(PlayerValuesTest, ReachTheServerWithTheNextCommand) {
    std::vector<std::string> updates;
    context->dispatcher->addKeyListener("scalar_updated",
                                        [&](const std::string&, const Value& value) { updates.push_back(base::writeJson(value)); });
    game->values.setPlayerScalar("ps_coin", 100000);
    game->values.setPlayerString("installed", "2030");
    game->values.setPlayerScalar("ps_supplies", 60);
    game->values.setPlayerScalar("tut_map_shown", 1);
    game->values.setPlayerScalar("ps_coin", std::nan(""));
    EXPECT_THAT(updates, ElementsAre(R"({"uid":"ps_coin","delta":100000})", R"({"uid":"installed"})",
                                     R"({"uid":"ps_supplies","delta":-10})", R"({"uid":"tut_map_shown","delta":1})"));
    platform->step(60000);
    EXPECT_TRUE(batches.empty());

    game->values.setPlayerScalar("client_count", 100000, true);
    platform->step(1000);
    ASSERT_EQ(batches.size(), 1u);
    EXPECT_EQ(batches[0]["commands"][0]["args"]["kvPairs"].text(), "client_count='100000'");
    EXPECT_EQ(server.records.value(context->playerId, "ps_coin").text(), "100000");
    EXPECT_EQ(server.records.value(context->playerId, "installed").text(), "2030");
    EXPECT_TRUE(server.records.value(context->playerId, "tut_map_shown").isNone());
    game->loader.activateLocation("land002");
    platform->step(1000);
    EXPECT_EQ(batches.at(1)["values"].size(), 0u);  // it knows them now
}

TEST_F(PlayerValuesTest, AreNeverLostNorCountedTwiceWhateverTheServerDoes) {
    for (const Trouble& trouble :
         {Trouble{.kind = Trouble::Kind::refuse, .requests = 8}, Trouble{.kind = Trouble::Kind::silent, .requests = 2},
          Trouble{.kind = Trouble::Kind::cutShort, .requests = 5}, Trouble{.kind = Trouble::Kind::dieAfterCommit, .requests = 5},
          Trouble{.httpStatus = 503, .requests = 5}, Trouble{.delay = 25000}, Trouble{.delay = 45000}}) {
        for (int second = 0; second < 200; ++second) {
            if (second == 5) server.trouble = trouble;
            if (second < 100) earn();
            pass(1);
        }
        EXPECT_EQ(game->values.getPlayerScalar("ps_softCash"), earned);
        EXPECT_EQ(known("ps_softCash"), earned);
        EXPECT_EQ(score(), earned);
        EXPECT_FALSE(game->server.commandQueue.isDesynced());
    }
}

TEST_F(PlayerValuesTest, OutliveWhateverAnswersInPlaceOfTheServer) {
    for (const char* const answer : {R"({"error": "x", "data": null})", R"({"data": []})", "<html>Please log in.</html>"}) {
        page = answer;
        earn();
        strangers = 3;
        pass(60);
        EXPECT_EQ(known("ps_softCash"), earned) << page;
        const auto hold = game->server.commandQueue.hold();
        earn();
        platform->step(300);
        strangers = 6;
        startAgain();
        EXPECT_EQ(known("ps_softCash"), earned) << page;
        EXPECT_EQ(score(), earned) << page;
    }
}

TEST_F(PlayerValuesTest, OutliveTheGameWheneverItIsKilled) {
    for (const int moment : {0, 1, 100, 490, 510, 700}) {
        for (const bool held : {false, true}) {
            const auto hold = held ? game->server.commandQueue.hold() : nullptr;
            earn();
            platform->step(300);
            earn();
            platform->step(moment);
            startAgain();
            EXPECT_EQ(game->values.getPlayerScalar("ps_softCash"), earned) << moment << held;
            EXPECT_EQ(known("ps_softCash"), earned) << moment << held;
            EXPECT_EQ(score(), earned) << moment << held;
        }
    }
}

// It comes as a message: with the answer to the won level, or with the next login.
TEST_F(PlayerValuesTest, HoldEachFindOnceWheneverTheGameIsKilledOrBeginsAnew) {
    sheets = base::parseJson(R"({"Collections": {"drawer": {"items": ["spoon"], "levels": ["level"], "drop_rate": "1"}}})");
    const auto find = [this](const Value& messages) {
        for (std::size_t i = 0; i < messages.size(); ++i) game->values.setPlayerScalar("found", game->values.getPlayerScalar("found") + 1);
    };
    beforeContent = [&] { find(session.loginResponse["result"]["messages"]["finds"]); };
    int won = 0;
    for (const bool killed : {true, false})
        for (const auto kind : {Trouble::Kind::none, Trouble::Kind::dieAfterCommit})
            for (const int moment : {0, 100, 490, 510, 700, 900, 1500}) {
                startAgain();
                game->loader.commands.addMessageHandler("finds", find);
                server.trouble = {.kind = kind, .requests = kind == Trouble::Kind::none ? 0 : 1};
                game->loader.commands.send<PLAYER_START_LEVEL>("level");
                game->loader.kitchenCommands.endLevelCommand(1, 0);
                ++won;
                platform->step(moment);
                server.trouble = {.delay = killed ? 0 : 300, .requests = killed ? 0 : 20};
                killed ? startAgain() : logIn();
                server.trouble.requests = 0;
                pass(2);
                startAgain();
                EXPECT_EQ(game->values.getPlayerScalar("found"), won) << moment << static_cast<int>(kind) << killed;
            }
}

// What the server gives comes with an answer, and the player may have spent some of it by then.
TEST_F(PlayerValuesTest, HoldEachPurchaseOnce) {
    sheets = base::parseJson(R"({"InAppPurchase": {"iap_1": {"product_id": "gems", "reward": ["16*ps_hardCash"]}}})");
    game->values.setPlayerScalar("ps_hardCash", 1000);
    double gems = 1000;
    const struct {
        const char* name;
        std::function<void()> happen;
    } endings[] = {{"plays on", [] {}}, {"logs in again", [this] { logIn(); }}, {"is killed", [this] { startAgain(); }}};
    for (const auto kind : {Trouble::Kind::none, Trouble::Kind::refuse, Trouble::Kind::dieAfterCommit})
        for (const auto& ending : endings)
            for (const bool spends : {false, true})
                for (const int moment : {100, 600, 1700}) {
                    SCOPED_TRACE(std::string(ending.name) + ", trouble " + std::to_string(static_cast<int>(kind)) + ", " +
                                 std::to_string(moment) + (spends ? " spends" : ""));
                    server.trouble = {.kind = kind, .requests = kind == Trouble::Kind::none ? 0 : 2};
                    game->loader.commands.send<PLAYER_VERIFY_RECEIPT>("mockStore", "validReceipt", R"({"productId": "gems"})");
                    platform->step(moment);
                    if (spends) game->values.setPlayerScalar("ps_hardCash", game->values.getPlayerScalar("ps_hardCash") - 5);
                    ending.happen();
                    pass(10);
                    game->loader.activateLocation("land002");
                    pass(10);
                    gems += spends ? 11 : 16;
                    ASSERT_EQ(game->values.getPlayerScalar("ps_hardCash"), gems);
                    ASSERT_EQ(known("ps_hardCash"), gems);
                }
}

TEST_F(PlayerValuesTest, MayBelongToADevice) {
    const std::string player = context->playerId, own = "ps_hardCash|" + context->deviceId;
    server.records.keep(player, "ps_hardCash", 5, {1});
    server.records.keep(player, "ps_hardCash|another", 9, {1});
    server.records.keep(player, own, 7, {1});
    content = R"({"PlayerScalar": [{"uid": "ps_hardCash", "device_specific": "1"}]})";
    beforeContent = [this] {  // a purchase that comes with the login
        game->loader.handleTransactions(base::parseJson(R"([{"message": {"hardCash": 16}}])"));
        EXPECT_THROW(game->values.getPlayerScalar("ps_hardCash"), std::logic_error);
        EXPECT_EQ(game->values.getPlayerScalar("ps_supplies"), 70);
    };
    startAgain();
    EXPECT_EQ(game->values.getPlayerScalar("ps_hardCash"), 7 + 16);
    EXPECT_FALSE(game->values.getAllPlayerData().has("ps_hardCash|another"));
    game->values.filterDeviceSpecificValues();  // once is enough
    EXPECT_EQ(game->values.getPlayerScalar("ps_hardCash"), 7 + 16);

    beforeContent = nullptr;
    startAgain();
    EXPECT_EQ(game->values.getPlayerScalar("ps_hardCash"), 7 + 16);
    game->loader.processLoginResponse();
    EXPECT_EQ(game->values.getPlayerScalar("ps_hardCash"), 7 + 16);
    EXPECT_EQ(known("ps_hardCash"), 5);
    logIn();
    EXPECT_EQ(game->values.getPlayerScalar("ps_hardCash"), 7 + 16) << "after a restart in place";

    game->values.setPlayerScalar("ps_hardCash", 30, true);
    platform->step(1000);
    game->loader.commands.handleResponseSuccess(base::parseJson(R"({"status": 0, "result": {"scalars": {"ps_coin": 8}}})"));
    EXPECT_EQ(game->values.getPlayerScalar("ps_hardCash"), 30) << "the server told something else";

    PlayerDataGorvex onAPage(*context, session, game->server, game->metaData);
    onAPage.setPlayerScalar("ps_hardCash", 40, true);
    platform->step(1000);
    EXPECT_EQ(known("ps_hardCash"), 40) << "only phones keep it by device";
}

TEST_F(PlayerValuesTest, StayOnTheDeviceWithoutAServer) {
    leave();
    context->parameters.erase("serverUrl");
    const auto play = [this](const auto& steps) {
        ServerCommunicationManager manager(*context, session);
        PlayerDataSharedObject values(*context, manager.playerCommandManager);
        manager.start();
        steps(manager, values);
    };
    play([&](ServerCommunicationManager& manager, PlayerDataSharedObject& values) {
        values.setPlayerScalar("ps_coin", 100000);
        values.setPlayerString("note", "a");
        values.setPlayerString("note", "b", true);
        EXPECT_EQ(values.getPlayerString("note"), "a");  // for the rest of the run
        bool answered = false;
        const auto call = PlayerCommandManager::make<PLAYER_GET_STATUS>();
        call->onSuccess([&] { answered = true; });
        manager.playerCommandManager.sendPlayerCommand(call);
        platform->step(1000);
        EXPECT_TRUE(answered);
        EXPECT_TRUE(batches.empty());
    });
    play([](auto&, PlayerDataSharedObject& values) {
        EXPECT_EQ(values.getPlayerScalar("ps_coin"), 100000);
        EXPECT_EQ(values.getPlayerString("note"), "b");
    });
    platform->stores->open("corvane.player.data").set("ver", "0.19");
    play([](auto&, PlayerDataSharedObject& values) { EXPECT_EQ(values.getAllPlayerData().size(), 0u); });
}

}  // namespace
}  // namespace commands
