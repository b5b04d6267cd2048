#include "base/encoding.h"
#include "content/meta_data.h"
#include "content/timed_resources.h"
#include "debug/level_jump.h"
#include "frame/mobile_context.h"
#include "game/popup_displayer.h"
#include "kitchen/kitchen_controller.h"
#include "reel/anim_control.h"
#include "screens/popup_vobi_splash_page.h"
#include "services/ads_api_manager.h"
#include "services/iad_manager.h"
#include "services/inotifications.h"
#include "shell/inative_shell.h"
#include "store/popup_disable_ads.h"
#include "store/popup_sale_events.h"
#include "store/popup_watch_and_earn.h"
#include "tests/outside/phone_test.h"

namespace outside {
namespace {

struct AdsTest : PhoneTest {
    void SetUp() override {
        startOn("android");
        debug::openLevelsBefore(world(), "land002_lvl0012");
    }
    services::IAdManager& ads() const { return *world().nativeShell->adManager(); }
    bool shows() const { return !platform->above.stages().empty(); }
    void endLevels(int count) const {
        for (; count > 0; --count) ads().levelEnd();
        platform->step(100);
    }
    bool isLoud() const { return !program->context.musicMuted && !program->context.soundsMuted; }
};

TEST_F(AdsTest, ComeAtEachFourthLevelEndOnceTheKitchenHasClosed) {
    endLevels(4);
    EXPECT_FALSE(shows());
    debug::jumpToLevel(world(), "land001_lvl0003");
    ASSERT_TRUE(waitForKitchen());
    endLevels(1);
    platform->step(3000);
    EXPECT_FALSE(shows());
    world().kitchenController->quitToMap();
    ASSERT_TRUE(wait("kitchen_cleared"));
    for (int tenths = 0; tenths < 10 && !shows(); ++tenths) platform->step(100);
    EXPECT_TRUE(shows());
    EXPECT_FALSE(isLoud());
    EXPECT_TRUE(world().animControl->isPaused()) << "whatever has begun below it waits";
    EXPECT_FALSE(press("btn_close")) << "it has to be looked at for a while";
    platform->step(5000);
    platform->keyListener()->keyPressed(stage::keys::back, 0);
    platform->step(100);
    EXPECT_FALSE(shows());
    EXPECT_TRUE(isLoud());
    EXPECT_FALSE(world().animControl->isPaused());
}

TEST_F(AdsTest, TheOneOfTheStartIsFollowedByTheWayToBeRidOfThem) {
    platform->stores->open("preload_count_so").set("count", 24);  // each 25th start has one
    startAgain();
    platform->step(5000);
    ASSERT_TRUE(press("btn_close"));
    std::string came;
    for (int popups = 0; popups < 4; ++popups, world().viewMaster->closePopup()) {
        platform->step(2000);
        came += world().viewMaster->getCurrentPopupName() + " ";
    }
    EXPECT_THAT(came, testing::HasSubstr("popupDisableAds"));
}

// Nobody loads one yet.
TEST_F(AdsTest, PartnersTakeTurnsInTheOrderOfTheirService) {
    std::string answer = R"({"response":{"sdk_order":["a","b","c"]}})";
    platform->http->bind("http://order.test/",
                         [&](const auto&) { return platform::Http::LocalAnswer{{.status = answer.empty() ? 500 : 200, .body = answer}}; });
    program->context.mobileContext->config.set("adOrderUrl", "http://order.test");
    const auto load = [&] {
        auto partners = std::make_shared<services::AdsApiManager>(world(), "usual");
        EXPECT_EQ(partners->getNextChoice(), "usual");
        partners->loadData("token", "pages");
        platform->step(100);
        return partners;
    };
    const auto first = load();
    for (const char* const next : {"a", "b", "c", "a"}) EXPECT_EQ(first->getNextChoice(), next);
    answer.clear();
    const auto second = load();
    EXPECT_EQ(second->getNextChoice(), "b") << "the last order counts, and goes on where it was";
    second->removeChoiceFromList("b");
    for (const char* const next : {"a", "c", "a"}) EXPECT_EQ(second->getNextChoice(), next);
}

TEST_F(AdsTest, StayAwayFromWhoeverHasPaid) {
    values().setPlayerString("mostRecentMonetizationDate", std::to_string(platform->time->sinceEpoch()), true);
    platform->step(5000);
    startAgain();
    endLevels(12);
    EXPECT_FALSE(shows());
}

TEST_F(AdsTest, FilmsPayOnceAndOnlyWhoeverStays) {
    const auto film = [&](int milliseconds) {
        const double before = values().getPlayerScalar("ps_supplies") + values().getPlayerScalar("ps_softCash");
        ads().showIncentiveAd("pt_energy");
        platform->step(milliseconds);
        EXPECT_TRUE(press("btn_close"));
        platform->step(5000);
        EXPECT_TRUE(isLoud());
        return values().getPlayerScalar("ps_supplies") + values().getPlayerScalar("ps_softCash") > before;
    };
    const auto popupSays = [&] {
        const auto has = [&](const char* button) { return debug::findVisible(*platform->stage, button) != nullptr; };
        return has("s_watch_more") ? "success" : has("s_watch_okay") ? "fail" : "nothing";
    };
    EXPECT_FALSE(film(4000));
    EXPECT_STREQ(popupSays(), "fail");
    EXPECT_TRUE(film(9000));
    EXPECT_STREQ(popupSays(), "success");
    EXPECT_EQ(values().getPlayerScalar("ps_incentiveAdWatchCount"), 1);

    surroundings->world.answer("isRewardedVideoAvailable", atOnce(false));
    ads().showIncentiveAd("pt_energy");
    platform->step(1000);
    EXPECT_FALSE(shows());
    EXPECT_STREQ(popupSays(), "fail");
}

// Partners forget some of their reports, and repeat others. Taps reach the game only when nothing lies above it.
TEST_F(PhoneTest, TheEndOfAnAdvertisementCountsOnceHoweverItBecomesKnown) {
    struct Partner : platform::Extension {
        base::Value call(std::string_view function, const base::Value::List&) override { return function == "isRewardedVideoAvailable"; }
    };
    const auto partner = std::make_shared<Partner>();
    turnOn("android");
    platform->extensions.add("com.zestoria.ads", [&](auto) { return partner; });
    start();
    debug::openLevelsBefore(world(), "land002_lvl0012");
    screens::ClipEventHandler& popup = store::PopupWatchAndEarn::getInstance(world());
    const auto happen = [&](const std::string& what) {
        if (what != "tap at once") platform->step(2000);
        base::startsWith(what, "tap") ? tap({5, 5}) : partner->status.call(what, "");
    };
    const auto films = [this] { return values().getPlayerScalar("ps_incentiveAdWatchCount"); };
    const std::string opened = "rewardedVideoOpened", earned = "rewardedVideoRewarded", closed = "rewardedVideoClosed";
    for (const auto& [film, pays] : std::vector<std::pair<std::vector<std::string>, bool>>{
             {{opened, earned, closed}, true},
             {{opened, earned, "tap"}, true},
             {{opened, "tap at once", earned, closed}, true},
             {{earned, closed}, true},
             {{opened, closed}, false},
             {{opened, "tap"}, false},
             {{opened, "tap", earned}, true},
             {{opened, closed, earned}, true},
             {{opened, "rewardedVideoShowFailed"}, false},
         }) {
        const std::string words = base::join(film, ", ");
        const double before = films();
        world().nativeShell->adManager()->showIncentiveAd("pt_energy");
        for (const std::string& what : film) happen(what);
        EXPECT_FALSE(world().animControl->isPaused()) << words;
        platform->step(5000);
        EXPECT_TRUE(popup.isOpen()) << words;
        popup.close();
        for (const std::string& late : {closed, std::string("tap"), closed}) happen(late);
        platform->step(5000);
        EXPECT_FALSE(popup.isOpen()) << words;
        EXPECT_EQ(films() - before, pays ? 1 : 0) << words;
    }
    happen("interstitialOpened");
    EXPECT_TRUE(world().animControl->isPaused());
    happen("tap");
    EXPECT_FALSE(world().animControl->isPaused());
}

TEST_F(AdsTest, FilmsAndFriendsAreOfferedOnlyWithAGameServer) {
    for (const bool server : {true, false}) {
        program->context.useRealServer = server;
        platform->step(1100);
        for (const char* const button : {"btn_incentiveAd", "hud_btn_soma"})
            EXPECT_EQ(debug::findVisible(*platform->stage, button) != nullptr, server) << button;
    }
}

TEST_F(AdsTest, ARewardNeverLiesOverTheNextLevel) {
    ads().showIncentiveAd("pt_energy");
    platform->step(9000);
    ASSERT_TRUE(press("btn_close"));
    debug::jumpToLevel(world(), "land001_lvl0003");
    ASSERT_TRUE(waitForKitchen());
    const auto& popup = store::PopupWatchAndEarn::getInstance(world());
    platform->step(20000);
    EXPECT_FALSE(popup.isOpen());
    world().kitchenController->quitToMap();
    ASSERT_TRUE(wait("kitchen_cleared"));
    platform->step(20000);
    EXPECT_TRUE(popup.isOpen());
}

TEST_F(PhoneTest, ASaleGreetsOnlyWhereSomethingIsSold) {
    for (const std::string device : {"android", "ios"}) {
        startOn(device.c_str());
        debug::openLevelsBefore(world(), "land003_lvl0017");
        world().metaData->read({{"test", base::parseJson(R"({"content": {"objects": {"Constants": [
            {"uid": "c_gacha_flag", "value": "false"}, {"uid": "c_generic_sale_flag", "value": "true"},
            {"uid": "c_generic_sale_start_end_date", "value": "2029/12/31-2030/02/01"}]}}})")}});
        const auto greeting = std::make_shared<game::PopupDisplayer>(world());
        greeting->connect();
        bus().dispatchKeyEvent("show_initial_popups");
        platform->step(5000);
        EXPECT_EQ(store::PopupSaleEvents::getInstance(world()).isOpen(), device == "android");
        program.reset();
    }
}

TEST_F(PhoneTest, AsksForAdvertisementsAtGrowingIntervalsWithoutANetwork) {
    turnOn("ios");
    surroundings->world.answer("loadInterstitial", later("interstitialLoadFailed"));
    start();
    platform->step(120000);
    const std::string log = platform->files->read(platform::Folder::storage, "QZ.log").value();
    const std::size_t times = base::split(log, "interstitialLoadFailed").size() - 1;
    EXPECT_GE(times, 6u);
    EXPECT_LE(times, 8u);
}

struct NoticesTest : PhoneTest {
    void SetUp() override {
        startOn("android");
        debug::openLevelsBefore(world(), "land001_lvl0006");
    }
    services::INotifications& notices() const { return *world().nativeShell->notifications; }
    std::vector<std::int64_t> minutesToReminders() const {
        std::vector<std::int64_t> result;
        for (const base::Value& one : surroundings->notices->waiting().items())
            result.push_back((one["at"].toInt64() - platform->time->sinceEpoch() + 30000) / 60000);
        return result;
    }
    void leaveWith(int supplies) const {
        values().setPlayerScalar("ps_supplies", supplies);
        happens("home");
    }
    void comeBack() const {
        happens("return");
        tap({5, 700});
        platform->step(500);
    }
};

TEST_F(NoticesTest, RemindOfEnergyWhileThePlayerIsAway) {
    notices().setUserConsentForNotifications(true);
    ASSERT_NE(platform->dialogs->current(), nullptr);
    EXPECT_TRUE(platform->dialogs->press("Allow"));
    platform->step(100);
    const std::int64_t pace = world().timedResources->refreshPeriod() / 60, most = world().timedResources->max();
    leaveWith(4);
    EXPECT_THAT(minutesToReminders(), testing::ElementsAre(pace, (most - 4) * pace));
    platform->step(pace * 60000 + 2000);
    EXPECT_TRUE(press("notice")) << "and a tap on it leads back";
    EXPECT_TRUE(platform->application->inForeground());
    comeBack();
    EXPECT_THAT(minutesToReminders(), testing::IsEmpty());
    leaveWith(static_cast<int>(most));
    EXPECT_THAT(minutesToReminders(), testing::IsEmpty());
}

// Neither one who has changed his mind often nor one whose program was ended meanwhile hears of the same thing twice.
TEST_F(NoticesTest, RemindOnceHoweverThePlayerLeaves) {
    const auto leaveAndCount = [this] { return leaveWith(4), minutesToReminders().size(); };
    notices().setUserConsentForNotifications(true);
    platform->dialogs->press("Allow");
    platform->step(100);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(leaveAndCount(), 2u);
        comeBack();
        notices().setUserConsentForNotifications(false);
        notices().setUserConsentForNotifications(true);
        EXPECT_TRUE(press("Back to Zestoria"));
        comeBack();
        EXPECT_THAT(minutesToReminders(), testing::IsEmpty());
    }
    EXPECT_EQ(leaveAndCount(), 2u);
    startAgain();
    EXPECT_EQ(leaveAndCount(), 2u);
    comeBack();
    program->context.nativeShell->exitGame();
    for (int frame = 0; frame < 60 && !platform->application->ended(); ++frame) platform->step(17);
    EXPECT_TRUE(platform->application->ended());
    startAgain();
    EXPECT_EQ(leaveAndCount(), 2u);
}

// Whoever has written the message chooses only among the rewards of the content, and gives no more than stands there.
TEST_F(NoticesTest, BringPresents) {
    notices().setUserConsentForNotifications(true);
    platform->dialogs->press("Allow");
    platform->step(100);
    const auto gemsFor = [this](const char* message) {
        const double before = values().getPlayerScalar("ps_hardCash");
        platform->happenings.at("present")({message});
        platform->step(1000);
        EXPECT_TRUE(press("notice"));
        platform->step(1000);
        const double gems = values().getPlayerScalar("ps_hardCash") - before;
        auto& splash = screens::PopupVobiSplashPage::getInstance(world());
        EXPECT_EQ(splash.isOpen(), gems > 0);
        splash.close();
        return gems;
    };
    EXPECT_EQ(gemsFor(R"({"ps_hardCash":2})"), 2);
    EXPECT_EQ(gemsFor(R"({"ps_softCash":100000,"ps_hardCash":100000})"), 3);
    EXPECT_EQ(gemsFor(R"({"ps_hardCash":-5})"), 0);
    EXPECT_EQ(gemsFor("no JSON"), 0);
    EXPECT_LT(values().getPlayerScalar("ps_softCash"), 100000);
}

TEST_F(NoticesTest, BringThePresentThatHasStartedTheGame) {
    notices().setUserConsentForNotifications(true);
    platform->dialogs->press("Allow");
    platform->step(5000);
    const double before = values().getPlayerScalar("ps_hardCash");
    program.reset();
    surroundings.reset();
    platform = platform::Platform::headlessAgain(std::move(platform));
    surroundings.emplace(*platform);
    happens("present");
    platform->step(1000);
    ASSERT_TRUE(press("notice"));
    start();
    platform->step(5000);
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), before + 3);
}

TEST_F(NoticesTest, RememberANoAndLeadToTheSettingsAfterIt) {
    notices().setUserConsentForNotifications(true);
    platform->dialogs->press("Don't allow");
    platform->step(100);
    EXPECT_FALSE(notices().getUserConsent());
    platform->step(3000);
    startAgain();
    EXPECT_FALSE(notices().getUserConsent());
    values().setPlayerScalar("ps_supplies", 4);
    notices().setUserConsentForNotifications(true);
    platform->step(100);
    EXPECT_EQ(platform->dialogs->current(), nullptr) << "the system asks only once";
    EXPECT_TRUE(press("Back to Zestoria"));
    platform->step(100);
    EXPECT_FALSE(notices().getUserConsent()) << "the phone's own switch is off still";
    EXPECT_THAT(minutesToReminders(), testing::IsEmpty());
    notices().setUserConsentForNotifications(true);
    platform->step(100);
    EXPECT_TRUE(press("notifications"));
    EXPECT_TRUE(surroundings->phone->mayNotify());
    EXPECT_TRUE(press("Back to Zestoria"));
    EXPECT_TRUE(notices().getUserConsent());
    platform->step(5000);
    EXPECT_THAT(platform->files->read(platform::Folder::storage, "QZ.log").value(), testing::HasSubstr("REGISTER TOKEN SUCCESS!"));
}

}  // namespace
}  // namespace outside
