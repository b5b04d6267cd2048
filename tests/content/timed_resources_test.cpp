#include "content/timed_resources.h"

#include "base/time_source.h"
#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "content/energy_regeneration_model.h"
#include "content/rows/rule_rows.h"
#include "frame/enter_frame_dispatcher.h"
#include "frame/gtimer_manager.h"
#include "frame/key_dispatcher.h"
#include "tests/content/content_fixture.h"

namespace content {
namespace {

struct TimedResourcesTest : ContentTest {
    void SetUp() override {
        read(R"({"Constants": [{"uid": "c_supplies_max", "value": "50"}, {"uid": "c_supplies_default", "value": "20"},
                               {"uid": "c_supplies_refresh", "value": "5"}],
                 "PowerUps": [{"uid": "pu_espresso", "type": "boost", "duration": "3600", "bonus_amount": "30"}]})");
        clock.reset(1000000);
        time.step(3000);  // it stands still for so long
    }
    // A player who was last seen just now.
    void start(double supplies) {
        values.setPlayerScalar("ps_supplies", supplies);
        values.setPlayerScalar("ps_supplies_update", static_cast<double>(clock.curServerTime()));
        begin();
    }
    void begin() {
        energy = std::make_shared<TimedResources>(metaData, values, clock, boost);
        energy->init(timers, dispatcher);
    }
    void pass(std::int64_t seconds) {
        time.step(seconds * 1000);
        energy->updateAll();
    }

    base::SteppedTime time;
    commands::ServerClock clock{time};
    frame::KeyDispatcher dispatcher;
    commands::PlayerValues values{dispatcher};
    EnergyRegenerationModel boost{metaData, values, clock};
    frame::EnterFrameDispatcher frames{stage::Stage::make(2048, 1536)};
    frame::GTimerManager timers{time, dispatcher, frames};
    std::shared_ptr<TimedResources> energy;
};

TEST_F(TimedResourcesTest, AUnitComesBackWithEachPeriod) {
    start(10);
    pass(299);
    EXPECT_EQ(energy->supplies(), 10);
    EXPECT_EQ(energy->countdown(), "0:01");
    pass(1);
    EXPECT_EQ(energy->supplies(), 11);
    EXPECT_EQ(energy->countdown(), "5:00");
    pass(7000);
    EXPECT_EQ(energy->supplies(), 34);
    EXPECT_EQ(energy->countdown(), "3:20");
    pass(100000);
    EXPECT_EQ(energy->supplies(), 50);
    EXPECT_EQ(energy->countdown(), "s_full");
    EXPECT_EQ(energy->incSupplies(-10), 40);
    EXPECT_EQ(energy->countdown(), "5:00") << "spending from a full one starts the countdown afresh";
}

TEST_F(TimedResourcesTest, ANewPlayerGetsTheDefaultAndNothingMore) {
    clock.reset(0);
    begin();
    EXPECT_EQ(energy->supplies(), 0) << "without the server's time nothing can be counted";
    clock.reset(1000000);
    pass(0);
    pass(2);
    EXPECT_EQ(energy->supplies(), 20);
}

TEST_F(TimedResourcesTest, PresentsDontStopTheCountdown) {
    start(10);
    pass(200);
    EXPECT_EQ(energy->incSupplies(30), 40);
    pass(100);
    EXPECT_EQ(energy->supplies(), 41);
    EXPECT_EQ(energy->incSupplies(20), 61) << "only time stops at the ceiling";
    EXPECT_EQ(energy->incSupplies(5), 61);
    EXPECT_EQ(energy->incSupplies(-100), 0);
    values.setPlayerScalar("ps_supplies", 140);
    values.setPlayerString("typ_supplies_storage", "app_fridge");
    pass(1);
    EXPECT_EQ(energy->supplies(), 129);
    EXPECT_EQ(energy->max(), 80);
}

TEST_F(TimedResourcesTest, WaitsOnceForAConnection) {
    std::vector<base::Callback<void()>> waiting;
    start(10);
    energy->whenConnected = [&](base::Callback<void()> then) { waiting.push_back(std::move(then)); };
    pass(300);
    pass(1);
    pass(1);
    ASSERT_EQ(waiting.size(), 1u);
    EXPECT_EQ(energy->supplies(), 10);
    waiting[0]();
    EXPECT_EQ(energy->supplies(), 11);
    pass(300);
    ASSERT_EQ(waiting.size(), 2u);
    energy = nullptr;  // a new session
    EXPECT_FALSE(waiting[1].alive());
}

TEST_F(TimedResourcesTest, ABoostShortensThePeriod) {
    start(10);
    const auto* espresso = metaData.find<PowerUpsVO>("pu_espresso");
    values.setPlayerScalar("pu_espresso", 1);
    boost.activateBoost(espresso);
    EXPECT_EQ(values.getPlayerScalar("pu_espresso"), 0);
    EXPECT_EQ(energy->refreshPeriod(), 30) << "also periods below a minute";
    pass(65);
    EXPECT_EQ(energy->supplies(), 12);
    boost.activateBoost(espresso);
    EXPECT_EQ(boost.energyRegenBoostTimer, 1000000000 + 2 * 3600000) << "the second one prolongs the first";
    time.step(9000000);
    boost.activateBoost(espresso);
    EXPECT_EQ(boost.energyRegenBoostTimer, clock.curServerTimeMS() + 3600000) << "it has its whole time when the others ran out unseen";
    boost.resetEnergyRegenFlags();
    EXPECT_EQ(energy->refreshPeriod(), 300);

    values.setPlayerScalar("pu_energy_regen_remainingTime", -5000);
    boost.updateEnergyRegenTimer();
    EXPECT_FALSE(boost.isActivatedBoost());
    values.setPlayerScalar("pu_energy_regen_remainingTime", 600000);
    values.setPlayerScalar("pu_energy_regen_duration", 60);
    boost.updateEnergyRegenTimer();
    EXPECT_TRUE(boost.isActivatedBoost());
    EXPECT_EQ(energy->refreshPeriod(), 60);
}

TEST_F(TimedResourcesTest, TheContentTellsHowLongAUnitTakes) {
    const auto period = [this](const char* constants, double reached) {
        read("{\"Constants\": [" + std::string(constants) + "]}");
        values.setPlayerScalar("highest_level", reached);
        start(10);
        return energy->refreshPeriod();
    };
    EXPECT_EQ(period(R"({"uid": "c_supplies_refresh", "value": "2.5"})", 1), 150);
    const char* const byLevel = R"({"uid": "c_supplies_vari_refresh"})";
    EXPECT_EQ(period(byLevel, 19), 180);
    EXPECT_EQ(period(byLevel, 20), 240);
    EXPECT_EQ(period(byLevel, 10000), 360);
}

TEST_F(TimedResourcesTest, ALastUpdateInTheFutureStopsNothing) {
    values.setPlayerScalar("ps_supplies", 10);
    values.setPlayerScalar("ps_supplies_update", 2000000);
    begin();
    pass(300);
    EXPECT_EQ(energy->supplies(), 11);
}

TEST_F(TimedResourcesTest, ABoostCountsAlsoWhenItRanOutUnseen) {
    values.setPlayerScalar("ps_supplies", 10);
    values.setPlayerScalar("ps_supplies_update", 1000000);
    time.step(1500000);
    values.setPlayerScalar("pu_energy_regen_remainingTime", -900000);  // 600 seconds of 1500 were boosted
    values.setPlayerScalar("pu_energy_regen_duration", 30);
    boost.updateEnergyRegenTimer();
    begin();
    EXPECT_FALSE(boost.isActivatedBoost());
    EXPECT_EQ(energy->supplies(), 10 + 20 + 3);
    EXPECT_EQ(energy->refreshPeriod(), 300);
    boost.activateBoost(metaData.find<PowerUpsVO>("pu_espresso"));
    time.sleep(3600000 + 600000);
    boost.resetEnergyRegenFlags();  // by whoever shows it, before energy is counted
    EXPECT_EQ(energy->supplies(), 50);
}

}  // namespace
}  // namespace content
