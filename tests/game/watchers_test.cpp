#include "base/encoding.h"
#include "commands/player_loader.h"
#include "frame/hashtable.h"
#include "localserver/records.h"
#include "shell/inative_shell.h"
#include "tests/game/game_test.h"

namespace game {
namespace {

struct WatchersTest : GameTest {
    WatchersTest() { start(); }

    void receive(const std::string& id, const std::string& diff) {
        const std::string gifts = R"([{"message": null}, {"message": {"data": {"id": ")" + id + R"(", "diff": ")" + diff + R"("}}}])";
        world().playerLoader->commands.handleResponseSuccess(
            base::Value::record({{"status", 0}, {"result", base::Value::record({{"acceptedGifts", base::parseJson(gifts)}})}}));
    }
};

TEST_F(WatchersTest, GiftsFillEnergyUpToItsCap) {
    const struct {
        double before;
        const char* diff;
        double after;
    } cases[] = {{997, "5", 999}, {999, "5", 999}, {1020, "5", 1020}, {10, "5", 15}, {10, "0", 10}, {10, "abc", 10}, {10, "-4", 6}, {-3, "2", 2}};
    for (const auto& [before, diff, after] : cases) {
        values().setPlayerScalar("ps_supplies", before);
        receive("ps_supplies", diff);
        EXPECT_EQ(values().getPlayerScalar("ps_supplies"), after) << before << " " << diff;
    }
    values().setPlayerString("typ_supplies_storage", "app_storage");
    values().setPlayerScalar("ps_supplies", 1026);
    receive("ps_supplies", "5");
    EXPECT_EQ(values().getPlayerScalar("ps_supplies"), 1029);
    receive("no_such_thing", "5");
    EXPECT_EQ(values().getPlayerScalar("no_such_thing"), 0);
}

TEST_F(WatchersTest, GiftsThatComeWithTheLoginWaitForTheContent) {
    const double before = values().getPlayerScalar("ps_softCash");
    program.reset();
    platform = platform::Platform::headlessAgain(std::move(platform));
    launch();
    ASSERT_TRUE(wait("scalars.ready"));
    ASSERT_FALSE(world().metaDataReady);
    receive("ps_softCash", "5");
    ASSERT_TRUE(wait("startup_finished"));
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), before + 5);
}

// They come with each login until the game has counted them.
TEST_F(WatchersTest, GiftsThatFriendsReturnWhileNobodyPlaysCountOnceWheneverTheGameEnds) {
    const auto close = [this] {
        program.reset();
        platform = platform::Platform::headlessAgain(std::move(platform));
    };
    for (const char* const device : {"web", "android"}) {
        SCOPED_TRACE(device);
        platform->device = *platform::DeviceProfile::named(device);
        startAgain();
        const double before = values().getPlayerScalar("ps_softCash");
        const std::string player = program->context.playerId;
        close();
        localserver::Records(*platform->files->path(platform::Folder::storage, "server.db"))
            .post(player, "acceptedGifts", base::parseJson(R"({"data": {"id": "ps_softCash", "diff": 5}})"));
        for (const char* const moment : {"scalars.ready", "meta.data.ready", "startup_finished"}) {
            launch();
            ASSERT_TRUE(wait(moment));
            close();
        }
        start();
        EXPECT_EQ(values().getPlayerScalar("ps_softCash"), before + 5);
        program->context.refreshApp();
        ASSERT_TRUE(wait("game_refresh_complete"));
        EXPECT_EQ(values().getPlayerScalar("ps_softCash"), before + 5);
    }
}

TEST_F(WatchersTest, NewsAreAskedForAgainAndAlsoWhileALevelPlays) {
    world().nativeShell->game.isLevelPlaying = [] { return true; };
    const auto level = queue().hold();
    int answers = 0;
    world().playerLoader->commands.addResultHandler("notifications", [&] { ++answers; });
    bus().dispatchKeyEvent("game.data.change", 3);
    EXPECT_FALSE(queue().delayBatching());
    platform->step(1000);
    EXPECT_TRUE(queue().delayBatching()) << "the answer has come";
    platform->step(9000);
    EXPECT_EQ(count("game.data.change"), 3);
    EXPECT_TRUE(queue().delayBatching());
}

TEST_F(WatchersTest, NobodyIsThereAfterAMinute) {
    platform->stage->pointerMoved({100, 100});
    platform->step(5100);
    EXPECT_FALSE(world().idle);
    platform->step(50000);
    EXPECT_FALSE(world().idle);
    platform->step(15000);
    EXPECT_TRUE(world().idle);
    platform->stage->pointerMoved({100, 101});
    platform->step(5100);
    EXPECT_FALSE(world().idle);
}

TEST_F(WatchersTest, ScriptsPickAPlaceByChance) {
    bus().dispatchKeyEvent("random.list", "spot,10,20,30,40");
    std::set<std::pair<int, int>> places;
    for (int i = 0; i < 30; ++i) {
        bus().dispatchKeyEvent("random.loc", "spot");
        places.emplace(world().animVars->getInt("spot_x"), world().animVars->getInt("spot_y"));
    }
    EXPECT_EQ(places, (std::set<std::pair<int, int>>{{10, 20}, {30, 40}}));
}

}  // namespace
}  // namespace game
