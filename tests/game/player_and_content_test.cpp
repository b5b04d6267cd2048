// What becomes of players when their values meet the content.
#include "base/encoding.h"
#include "base/numbers.h"
#include "commands/server_clock.h"
#include "content/energy_regeneration_model.h"
#include "content/meta_data.h"
#include "content/power_ups.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "game/launch_rewards.h"
#include "guide/tutorial_controller.h"
#include "map/locations.h"
#include "screens/popup_vobi_splash_page.h"
#include "shell/inative_shell.h"
#include "tests/game/game_test.h"

namespace game {
namespace {

struct PlayerAndContentTest : GameTest {
    PlayerAndContentTest() { start(); }

    void set(const char* sheets) {
        world().metaData->read({{"test", base::parseJson(R"({"content": {"objects": )" + std::string(sheets) + "}}")}});
    }
    void constant(const std::string& uid, const std::string& value) {
        set((R"({"Constants": [{"uid": ")" + uid + R"(", "value": ")" + value + R"("}]})").c_str());
    }
    double value(std::string_view key) const { return values().getPlayerScalar(key); }
};

std::string level(int sequence) { return (sequence > 8 ? "land002_lvl000" : "land001_lvl000") + std::to_string(sequence); }

TEST_F(PlayerAndContentTest, PlayersStandAtTheirHighestLevel) {
    struct Case {
        int highest;
        std::vector<int> statuses;  // of the levels from 1 on
        int stands;
        std::vector<int> repaired;
    };
    for (const Case& test :
         {Case{0, {0, 0, 0}, 1, {2, 0, 0}},  //
          Case{3, {2, 0, 1, 0}, 3, {2, 2, 1, 0}}, Case{2, {2, 2, 0, 0, 2}, 5, {2, 2, 2, 2, 2}}, Case{99, {2, 2}, 1, {2, 2}}}) {
        for (int i = 1; i <= 9; ++i) values().setPlayerScalar(level(i), 0);
        for (std::size_t i = 0; i < test.statuses.size(); ++i) values().setPlayerScalar(level(static_cast<int>(i) + 1), test.statuses[i]);
        values().setPlayerScalar("highest_level", test.highest);
        bus().dispatchKeyEvent("meta.data.ready");
        EXPECT_EQ(world().currLevel, level(test.stands)) << test.highest;
        for (std::size_t i = 0; i < test.repaired.size(); ++i)
            EXPECT_EQ(value(level(static_cast<int>(i) + 1)), test.repaired[i]) << test.highest << " level " << i + 1;
    }
}

TEST_F(PlayerAndContentTest, OldPlayersGetTheLevelsThatTheyLack) {
    constant("c_cleanUpOldUsers", "true");
    set(R"({"Levels": [{"uid": "starGate_1", "level_seq": "5"}]})");
    values().setPlayerScalar("highest_level", 4);
    for (const auto& [sequence, status] : {std::pair{1, 2}, {2, 0}, {3, 1}, {4, 2}, {5, 1}, {6, 0}})
        values().setPlayerScalar(level(sequence), status);
    bus().dispatchKeyEvent("meta.data.ready");
    for (const int sequence : {1, 2, 3, 4, 5}) EXPECT_EQ(value(level(sequence)), 2) << sequence;
    EXPECT_EQ(value("starGate_1"), 0) << "it opens by itself";
    EXPECT_EQ(value(level(6)), 0);
}

TEST_F(PlayerAndContentTest, TheLogNamesTheMachine) {
    for (const auto& [system, width, height, details] : {std::tuple{"iPhone OS 9.3.1 iPad4,1", 1024, 768, "iPhone, dev_ipad2"},
                                                         {"Android 9", 1000, 700, "Android, tablet"},
                                                         {"Linux", 800, 480, "Linux, phone or small tablet"},
                                                         {"Windows 10", 960, 640, "Windows, 960x640 screen"}}) {
        platform->device.operatingSystem = system;
        platform->device.screenWidth = width;
        platform->device.screenHeight = height;
        bus().dispatchKeyEvent("meta.data.ready");
        platform->step(4100);  // it is written now and then
        EXPECT_THAT(platform->files->read(platform::Folder::storage, "QZ.log").value_or(""),
                    testing::HasSubstr(std::string("details = ") + details + "\n"));
    }
}

TEST_F(PlayerAndContentTest, BoostersAreOnSaleByTheServersTimeAndThePlayersLevel) {
    constant("c_powerup_boost_sale_start_end_time", "1-" + std::to_string(world().serverClock->curServerTimeMS() + 5000));
    EXPECT_TRUE(content::isPowerUpBoosterSaleAvailable(world()));
    constant("c_powerup_sale_min_level", "2");
    EXPECT_FALSE(content::isPowerUpBoosterSaleAvailable(world()));
    world().mapLocations->setHighestLevel(2);
    EXPECT_TRUE(content::isPowerUpBoosterSaleAvailable(world()));
    platform->step(10000);
    EXPECT_FALSE(content::isPowerUpBoosterSaleAvailable(world()));
}

TEST_F(PlayerAndContentTest, ABoostGoesOnAfterARestart) {
    world().energyRegenerationModel->activateBoost(world().metaData->find<content::PowerUpsVO>("pu_energy_regen"));
    platform->step(10000);
    EXPECT_THAT(platform->files->read(platform::Folder::storage, "QZ.log").value_or(""), testing::HasSubstr("power_up_used"));
    startAgain();
    content::EnergyRegenerationModel& boost = *world().energyRegenerationModel;
    boost.updateEnergyRegenTimer();
    EXPECT_TRUE(boost.isActivatedBoost());
    EXPECT_EQ(boost.energyRegenBoostReduceTime, 1);
    boost.resetEnergyRegenFlags();
    platform->step(10000);
    startAgain();
    world().energyRegenerationModel->updateEnergyRegenTimer();
    EXPECT_FALSE(world().energyRegenerationModel->isActivatedBoost());
}

TEST_F(PlayerAndContentTest, LaunchRewardsAreGivenOnceAndOnlyFromTheContent) {
    set(R"({"VobiRewards": [{"uid": "friend", "scalar": "ps_softCash", "quantity": "30", "image": "img_coin"}, {"uid": "plain"}]})");
    const auto link = [](const char* status, const char* event) {
        return R"({"status": "ok", "recipientRewardStatus": {"status": ")" + std::string(status) + R"("}, "eventName": ")" + event + "\"}";
    };
    const auto notification = [](const char* status, const std::string& reward) {
        return base::writeJson(base::Value::record({{"response", base::Value::record({{"status", status}, {"reward", reward}})}}));
    };
    const struct {
        std::string request;
        int coins, gems;
        bool shown;
        std::string id{};
    } cases[] = {
        {"", 0, 0, false},
        {"{broken", 0, 0, false},
        {link("ok", "friend"), 30, 0, true},
        {link("failed", "friend"), 0, 0, false},
        {link("ok", "plain"), 0, 0, false},
        {link("ok", "unknown"), 0, 0, false},
        {notification("grant_reward", R"({"ps_softCash": 5, "ps_hardCash": 7})"), 5, 0, true},
        {notification("grant_reward", R"({"ps_hardCash": 7})"), 0, 7, true},
        {notification("grant_reward", R"({"highest_level": 16, "ps_hardCash": -5})"), 0, 0, false},
        {notification("denied", R"({"ps_softCash": 5})"), 0, 0, false},
        {notification("grant_reward", "{broken"), 0, 0, false},
        {notification("grant_reward", R"({"ps_softCash": 5})"), 5, 0, true, "Monday's"},
        {notification("grant_reward", R"({"ps_softCash": 5})"), 0, 0, false, "Monday's"},
        {notification("grant_reward", R"({"ps_softCash": 5})"), 5, 0, true, "Tuesday's"},
    };
    auto& popup = screens::PopupVobiSplashPage::getInstance(world());
    for (const auto& test : cases) {
        const double coins = value("ps_softCash"), gems = value("ps_hardCash");
        program->context.parameters.set("vobiRequest", test.request).set("teak_reward_id", test.id);
        bool wentOn = false;
        giveLaunchRewards(world(), [&] { wentOn = true; });
        EXPECT_EQ(wentOn, !test.shown) << test.request;
        platform->step(1000);
        EXPECT_EQ(popup.selectItem("btn_close"), test.shown) << test.request;
        platform->step(2000);
        EXPECT_TRUE(wentOn) << test.request;
        EXPECT_EQ(value("ps_softCash"), coins + test.coins) << test.request;
        EXPECT_EQ(value("ps_hardCash"), gems + test.gems) << test.request;
    }
}

TEST_F(PlayerAndContentTest, AdsAndNotificationsWaitForTheirPlayers) {
    const auto ads = [this](int highest, double daysSincePurchase) {
        world().mapLocations->setHighestLevel(highest);
        const double then = static_cast<double>(world().serverClock->curServerTimeMS()) - daysSincePurchase * 86400000;
        values().setPlayerString("mostRecentMonetizationDate", daysSincePurchase < 0 ? "" : base::numberToText(then));
        return world().areAdsEnabled();
    };
    constant("c_ads_min_level", "14");
    constant("c_teak_init", "false");
    EXPECT_FALSE(ads(13, -1));
    EXPECT_TRUE(ads(14, -1));
    EXPECT_FALSE(ads(20, 44));
    EXPECT_FALSE(ads(20, 45));
    EXPECT_TRUE(ads(20, 45.5));

    constant("c_incentiveAdsMinLevel", "21");
    EXPECT_FALSE(world().incentiveAdsEnabled());
    constant("c_incentiveAdsMinLevel", "20");
    EXPECT_TRUE(world().incentiveAdsEnabled());
    EXPECT_FALSE(world().isNotificationsEnabled());
    constant("c_teak_init", "true");
    EXPECT_TRUE(world().isNotificationsEnabled());
    world().mapLocations->setHighestLevel(2);
    EXPECT_FALSE(world().isNotificationsEnabled());
}

}  // namespace
}  // namespace game
