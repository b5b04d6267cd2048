#include "commands/player_loader.h"

#include "commands/server_errors.h"
#include "tests/commands/playing_test.h"

namespace commands {
namespace {

using base::Value;
using testing::ElementsAre;

struct PlayerLoaderTest : PlayingTest {
    PlayerLoaderTest() {
        content = R"({"Levels": [{"uid": "first", "level_seq": "1"}, {"uid": "later", "level_seq": "7"}],
                      "MobileBundles": [{"uid": "feast", "reward": ["2*pu_glove", "5*ps_softCash"]}, {"uid": "npd", "reward": ["1*pu_glove"]}],
                      "Strings": [{"uid": "s_redeem_code_claim_already", "value": "Used before."}]})";
        startAgain();
    }
    PlayerLoader& loader() { return game->loader; }
    double value(const std::string& key) { return game->values.getPlayerScalar(key); }
};

TEST_F(PlayerLoaderTest, TakesEnergyForALevel) {
    std::vector<std::string> taken;
    bool normalWorld = true;
    loader().game.isNormalWorld = [&] { return normalWorld; };
    loader().game.changeSupplies = [&](int change, bool onScreen) { taken.push_back(std::to_string(change) + (onScreen ? " shown" : "")); };
    loader().startLevel("first");
    loader().startLevel("later");
    loader().restartLevel("later");
    normalWorld = false;
    loader().startLevel("later");
    EXPECT_THAT(taken, ElementsAre("0 shown", "-10 shown", "-10"));
    platform->step(500);
    EXPECT_EQ(actions(0).size(), 4u);
}

TEST_F(PlayerLoaderTest, CreditsWhatWasPaidFor) {
    const struct {
        const char* message;
        double hard, soft, gloves;
    } cases[] = {
        {R"({"hardCash": 16, "softCash": 3})", 16, 0, 0},  // only the first one counts
        {R"({"softCash": -5})", 0, 0, 0},
        {R"({"hardCash": "many"})", 0, 0, 0},
        {R"({"ps_softCash": "12 coins"})", 0, 12, 0},
        {R"({"feast": 1})", 0, 5, 2},
        {R"({"feast": 1, "npd": "1"})", 0, 5, 3},
        {R"({"other": 1})", 0, 0, 0},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.message);
        const double hard = value("ps_hardCash"), soft = value("ps_softCash"), gloves = value("pu_glove");
        loader().handleTransactions(Value::list({Value::record(), Value::record({{"message", base::parseJson(each.message)}})}));
        EXPECT_EQ(value("ps_hardCash") - hard, each.hard);
        EXPECT_EQ(value("ps_softCash") - soft, each.soft);
        EXPECT_EQ(value("pu_glove") - gloves, each.gloves);
    }
    EXPECT_EQ(game->values.getPlayerString("bundles_purchased_mobile"), "feast,feast,npd");
}

TEST_F(PlayerLoaderTest, CreditsABundleThatComesWithTheLogin) {
    beforeContent = [this] { loader().handleTransactions(base::parseJson(R"([{"message": {"npd": 1}}])")); };
    startAgain();
    EXPECT_EQ(value("pu_glove"), 1);
}

TEST_F(PlayerLoaderTest, HandsAnswersToWhoeverHandlesThem) {
    std::vector<std::string> heard;
    const auto listen = [&](const std::string& who) {
        return [&heard, who](const Value& value) { heard.push_back(who + " " + value.text()); };
    };
    PlayerCommandManager& commands = loader().commands;
    commands.addResultHandler("patches", listen("first"));
    commands.addResultHandler("patches", listen("second"));
    commands.addMessageHandler("news", listen("news"));
    context->dispatcher->addKeyListener("scalars.ready", [&] { heard.push_back("scalars"); });
    const Value entry = base::parseJson(
        R"({"status": 0, "result": {"patches": 7, "liveness": {"sessionId": 4}, "protocolVersion": 1, "scalars": {"ps_coin": "8"}},
            "messages": {"news": "!", "purchaseChannel": [{"message": 1370452612}]}})");
    commands.handleResponseSuccess(entry);
    EXPECT_THAT(heard, ElementsAre("news !", "scalars", "first 7", "second 7"));
    EXPECT_EQ(value("ps_coin"), 8);
    EXPECT_EQ(session.sessionId, 4);
    EXPECT_EQ(session.lastCommandTime, 0);
    EXPECT_EQ(session.lastPurchase, 1370452612000);
    EXPECT_EQ(game->server.commandQueue.clientProtocolVersion, 1);

    loader().getGachaMachineTurn(listen("old"), "gachaTurn");
    loader().getGachaMachineTurn([&](const Value& value) { heard.push_back("turn " + value["turnNumber"].text()); }, "gachaTurn");
    heard.clear();
    platform->step(500);
    EXPECT_THAT(heard, ElementsAre("turn 0", "turn 0"));
}

TEST_F(PlayerLoaderTest, AppliesChangesUpToTheFirstBrokenOne) {
    loader().handleDeltas(base::parseJson(R"([
        {"message": {"data": {"scalarIncrement": {"key": "ps_coin", "delta": "3"}}}},
        {"message": {"data": {"arrayAppend": {"key": "helpers", "delta": "ann"}}}},
        {"message": {"data": {"arrayAppend": {"key": "helpers", "delta": "bob"}}}},
        {"message": {}},
        {"message": {"data": {"scalarIncrement": {"key": "ps_coin", "delta": 100}}}}])"));
    EXPECT_EQ(value("ps_coin"), 3);
    EXPECT_EQ(game->values.getPlayerString("helpers"), "ann,bob");
}

TEST_F(PlayerLoaderTest, AsksForAFreshStartWhenSomebodyElseLoggedIn) {
    int asked = 0;
    context->dispatcher->addKeyListener("refresh.needed", [&] { ++asked; });
    loader().commands.handleResponseSuccess(Value::record({{"status", 917}}));
    EXPECT_EQ(asked, 1);
    loader().commands.loginMismatchRefresh = false;
    server.trouble = {.status = 917};
    loader().activateLocation("land002");
    platform->step(500);
    EXPECT_EQ(asked, 1);
    EXPECT_TRUE(game->server.commandQueue.isDesynced());
}

TEST_F(PlayerLoaderTest, SaysWhyACodeWasRefused) {
    EXPECT_EQ(ServerErrors::getErrorStringFromCode(game->metaData, 6006), "Used before.");
    EXPECT_EQ(ServerErrors::getErrorNameFromCode(6008), "REDEEM_CODE_CLAIM_EXPIRED");
    EXPECT_EQ(ServerErrors::getErrorStringFromCode(game->metaData, 42), "");
}

}  // namespace
}  // namespace commands
