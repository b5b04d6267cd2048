#include "analytics/bi_track.h"

#include "analytics/open_graph.h"
#include "analytics/zest_bi_events.h"
#include "base/numbers.h"
#include "frame/mobile_context.h"
#include "game/corvane_context.h"
#include "tests/commands/playing_test.h"

namespace analytics {
namespace {

using base::Value;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// What leaves the device, and what ends in the log.
struct BITrackTest : commands::PlayingTest {
    BITrackTest() {
        content = R"({"PlayerScalar": [{"uid": "ps_hardCash"}, {"uid": "ps_softCash"}, {"uid": "ps_supplies"}, {"uid": "ps_star_tokens"}],
                      "Virals": [{"uid": "open_graph_burger", "value": "burger.png"}]})";
        startAgain();
        platform->http->bind("https://analytics", [this](const platform::HttpRequest& request) {
            posts.push_back(request);
            return platform::Http::LocalAnswer{};
        });
        context->loaderInfo = base::parseJson(R"({"amplitudeUrl": "https://analytics", "amplitudeKey": "key"})");
        context->mobileContext->config.set("SystemConfiguration",
                                           Value::record({{"OG_END_POINT", "https://analytics/stories"}, {"OG_ORBELLE_KEY", "virals"}}));
        world = std::make_unique<game::CorvaneContext>(*context);
        world->serverCommunicationManager = &game->server;
        world->playerDataPersistence = &game->values;
        world->playerLoader = &game->loader;
        world->metaData = &game->metaData;
        tracker = std::make_unique<BITrack>(*context);
        context->tracker = tracker.get();
    }
    ~BITrackTest() override {
        tracker.reset();
        world.reset();
    }
    void initialize(const std::string& user = "ann") {
        tracker->initialize({.userID = user, .appString = "quill", .networkID = "i", .appVersion = "1.2", .flushInterval = 5000});
    }
    // The records since the last call, as they were delivered.
    std::vector<std::string> delivered() {
        std::vector<std::string> records;
        for (const std::string& line : lines)
            if (base::startsWith(line, "logJsonFormat ==> ")) records.push_back(line.substr(18));
        lines.clear();
        return records;
    }
    Value last() {
        const auto records = delivered();
        return records.empty() ? Value() : base::parseJson(records.back());
    }

    std::vector<platform::HttpRequest> posts;
    std::unique_ptr<game::CorvaneContext> world;
    std::unique_ptr<BITrack> tracker;
};

TEST_F(BITrackTest, DeliversNowAndThenTheNewestFirst) {
    ZestBIEvents events(*context);
    events.logNotEnoughSupplies("level1");
    platform->step(10000);
    EXPECT_THAT(delivered(), IsEmpty());  // nobody knows yet who plays
    initialize();
    events.logNotEnoughSupplies("level2");
    platform->step(4900);
    EXPECT_THAT(delivered(), IsEmpty());
    platform->step(200);
    const auto records = delivered();
    ASSERT_EQ(records.size(), 3u);
    EXPECT_THAT(records[0], HasSubstr("level2"));
    EXPECT_THAT(records[2], HasSubstr(R"("tag":"system")"));

    events.logStaffingGatePopupShown("gate");
    platform->step(3000);
    events.logTollBoothPaid("gate", 3, 4);  // money takes all along
    EXPECT_EQ(delivered().size(), 2u);
    platform->step(4900);
    events.logNppClick();
    EXPECT_THAT(delivered(), IsEmpty());
    platform->step(200);
    EXPECT_EQ(delivered().size(), 1u);
}

TEST_F(BITrackTest, RecordsTellWhoPlaysAndHowFarTheyAre) {
    initialize();
    tracker->flush();
    game->values.setPlayerScalar("ps_softCash", 100000);
    world->lastCommandTime = base::clampToInt32(game->server.commandQueue.curServerTime());
    world->sessionId = 7;
    ZestBIEvents(*context).logLevelComplete("level1", {.levelSeq = 4, .stars = 2, .boostsUsed = {"b", "b"}, .powerupsUsed = {"b"}});
    tracker->flush();
    const Value record = last();
    for (const auto& [key, value] : {std::pair{"user_id", "ann"},
                                     {"view_network", "i"},
                                     {"meta_ps_softCash", "100000"},
                                     {"meta_session_id", "7"},
                                     {"action", "level_complete_2star"},
                                     {"level_seq", "4"},
                                     {"b", "3"},
                                     {"engaged", "1"}})
        EXPECT_EQ(record[key].text(), value) << key;
    EXPECT_FALSE(record.has("score"));
    InGameBITracking(*context).trackError("fish && chips", "level1");
    tracker->flush();
    EXPECT_EQ(last()["reason"].text(), "fish ");

    platform->step(60000);  // a quiet minute
    tracker->flush();
    EXPECT_EQ(world->sessionId, 7);
    InGameBITracking(*context).trackClickedLink(true);
    tracker->flush();
    EXPECT_EQ(last()["meta_session_id"].text(), "8");
}

TEST_F(BITrackTest, MoneyIsCheckedAndSigned) {
    initialize();
    tracker->flush();
    delivered();
    InGameBITracking records(*context);
    records.trackBuyBoost({"boost", "level1", 30}, 12, "level1");
    EXPECT_THAT(delivered(), IsEmpty());  // that is no currency
    EXPECT_EQ(base::writeJson(last()), "null");
    records.trackBuyBoost({"boost", "ps_hardCash", 30}, 12, "level1");
    Value record = last();
    EXPECT_EQ(record["type"].text(), "buy_boost");
    EXPECT_EQ(record["amount"].text(), "-30");
    EXPECT_EQ(record["levelId"].text(), "level1");
    EXPECT_FALSE(record.has("balance"));
    records.trackReward({"level1", "ps_hardCash", 0, 15, 3});
    record = last();
    EXPECT_EQ(record["amount"].text(), "0");
    EXPECT_EQ(record["balance"].text(), "15");
    EXPECT_FALSE(record.has("levelId"));  // the next record is clean

    ZestBIEvents events(*context);
    events.logRewards({"5*ps_softCash", "1*ps_supplies"}, "level1", 3);
    EXPECT_EQ(delivered().size(), 2u);
    events.logBuyTokensForCash(5, 10, 3, 8, 2, "gate");
    record = last();
    EXPECT_EQ(record["type"].text() + record["currency"].text() + record["amount"].text(), "gate_buy_fuelps_star_tokens3");
    events.logLevelFail("level1", {}, false, false, 0, 3);
    tracker->flush();
    record = last();
    EXPECT_EQ(record["message"].text() + " " + record["subtype"].text(), "reason:unknown pass");
}

TEST_F(BITrackTest, OnlyLoginsLeaveTheDeviceOnceForEachPlayer) {
    initialize();
    InGameBITracking records(*context);
    records.trackDeviceInfo({.machine = "phone", .imei = "123456789"});
    records.trackClickedLink(true);
    records.trackClickedLink(false);
    tracker->flush();
    platform->step(100);
    ASSERT_EQ(posts.size(), 1u);
    EXPECT_EQ(posts[0].address, "https://analytics/httpapi");
    const Value event = base::parseJson(posts[0].field("event"));
    EXPECT_EQ(event["event_properties"]["platform"].text(), "ios");
    EXPECT_EQ(event["event_properties"]["new_user"].text(), "0");  // the newest counts
    EXPECT_EQ(event["event_properties"]["login_time"].text().substr(0, 10), "2030-01-01");
    EXPECT_FALSE(logged("123456789"));

    tracker->markUninitialized();
    initialize("bob");
    records.trackClickedLink();
    tracker->flush();
    platform->step(100);
    EXPECT_EQ(posts.size(), 2u);
}

TEST_F(BITrackTest, TimesWhatLoads) {
    initialize();
    LoadBITracking loading(*context);
    loading.trackDataLoadingStart("manifest");
    platform->step(250);
    loading.trackDataLoadingEnd("manifest");
    Value record = last();
    EXPECT_EQ(record["location"].text() + " " + record["elapsed_time_ms"].text(), "data_load_manifest_end 250");
    loading.trackDataLoadingEnd("manifest");
    EXPECT_TRUE(logged("Key does not exist   data_load_manifest"));
    EXPECT_FALSE(last().has("elapsed_time_ms"));
    for (int i = 0; i < 3; ++i) loading.trackOncePageLoadStep("ext_initialized_audio");
    EXPECT_EQ(delivered().size(), 1u);
}

TEST_F(BITrackTest, StoriesAreTellableOnce) {
    OpenGraph stories(*world);
    stories.dishMade("burger", false);  // not shared, and never again
    stories.dishMade("burger");
    stories.locationCompleted("burger");
    stories.locationCompleted("burger");
    stories.locationCompleted("land002");
    platform->step(1000);
    ASSERT_EQ(posts.size(), 1u);
    EXPECT_EQ(posts[0].address, "https://analytics/stories");
    EXPECT_EQ(posts[0].field("orbelle_key"), "virals");
    EXPECT_EQ(posts[0].field("event_type"), "Location");
    EXPECT_EQ(base::parseJson(posts[0].field("object_params"))["image"].text(), "unbundled_images/open_graph/burger.png");
    EXPECT_EQ(game->values.getPlayerScalar("og_locationland002"), 0);
    EXPECT_FALSE(logged("virals"));
}

}  // namespace
}  // namespace analytics
