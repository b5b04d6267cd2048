#include <filesystem>
#include <fstream>

#include "analytics/bi_track.h"
#include "base/encoding.h"
#include "clips/find_child.h"
#include "content/timed_resources.h"
#include "frame/log.h"
#include "frame/mobile_context.h"
#include "localserver/packaged_content.h"
#include "map/map_view.h"
#include "reel/anim_parser.h"
#include "screens/mobile_landing_page.h"
#include "screens/popup_mobile_credits.h"
#include "screens/popup_notice.h"
#include "screens/popup_vobi_splash_page.h"
#include "screens/view_master.h"
#include "shell/audio_managers.h"
#include "social/popup_message_center.h"
#include "start/program.h"
#include "store/popup_store.h"
#include "tests/game/game_test.h"
#include "tests/platform/hidden_window.h"

namespace game {
namespace {

namespace fs = std::filesystem;

TEST_F(GameTest, StartsOnTheMap) {
    start();
    EXPECT_TRUE(world().mapView->isShowing());
    EXPECT_EQ(world().currLevel, "land001_lvl0001");
    EXPECT_FALSE(program->context.logo);
    EXPECT_FALSE(program->context.loaderMc);
    EXPECT_EQ(world().spinnerLayer->childCount(), 0u);
    platform->step(5000);
    for (const char* once : {"map.init", "map_shown", "show_initial_popups", "startup_finished"}) EXPECT_EQ(count(once), 1) << once;
    EXPECT_EQ(platform->dialogs->current(), nullptr);
    EXPECT_THAT(problems(), testing::IsEmpty());
    const std::string log = *platform->files->read(platform::Folder::storage, "QZ.log");
    for (const char* line : {"SS 1 ", "SS 2 ", "SS 3 ", "SS 4 ", "SS 5 ", "SS 6 ", "SS 8 ", "SS 9 ", "SS 10 ", "SS 11 "})
        EXPECT_THAT(log, testing::HasSubstr(line));
}

// Offers don't come between somebody new and what he is just learning.
TEST_F(GameTest, WhatGreetsThePlayerIsChosenOnceHisFirstLessonHasBegun) {
    learns = true;
    launch();
    bool isLearning = false;
    bus().once("show_initial_popups", [&] { isLearning = world().tutorials->isShowing(); });
    ASSERT_TRUE(wait("show_initial_popups"));
    EXPECT_TRUE(isLearning);
    EXPECT_EQ(count("startup_finished"), 1);
}

// On a page pictures come one by one, and some never.
TEST_F(GameTest, TheTitleStaysUntilTheMapHasAllItsPictures) {
    options.percentLoaded = 60;
    for (const bool comes : {true, false}) {
        program.reset();
        platform = platform::Platform::headless();
        platform::openHiddenWindow(*platform, 256, 192);
        if (!platform->window) GTEST_SKIP() << "There is no graphics driver.";
        launch();
        const auto play = [this](int seconds) {
            for (int frame = 0; frame < 60 * seconds; ++frame) {
                platform->step(17);
                platform->window->draw();
            }
        };
        bool here = false;
        const auto late = stage::Bitmap::make(stage::Picture::whole(std::make_shared<stage::Pixels>(
            64, 64, [] { return stage::Pixels::Premultiplied(64 * 64, 0xff00ff00); }, [&here] { return here; })));
        bus().once("map_shown", [&] { world().playfieldLayer->addChild(late); });
        ASSERT_TRUE(wait("map_shown"));
        play(5);
        EXPECT_TRUE(program->context.logo);
        EXPECT_EQ(count("startup_finished"), 0);
        EXPECT_FALSE(world().viewMaster->popupShowing()) << "nobody would see it come";
        here = comes;
        play(comes ? 1 : 26);
        EXPECT_FALSE(program->context.logo);
        EXPECT_EQ(count("startup_finished"), 1);
    }
}

TEST_F(GameTest, ThePageAroundItTellsWhereThePlayerIs) {
    struct Page : platform::HostPage {
        bool knows = false;
        bool available() const override { return true; }
        base::Value call(std::string_view function, const base::Value::List&) override {
            if (function != "callAndGetBrowserDetails") return "";
            return knows ? "Mozilla/5.0 FacebookCanvasDesktop" : throw std::runtime_error("no such function");
        }
    };
    platform->device = *platform::DeviceProfile::named("web");
    platform->page = std::make_unique<Page>();
    start();
    EXPECT_EQ(platform->dialogs->current(), nullptr) << "and plays where it can't";
    program.reset();
    frame::Log::forgetEarlierRun(*platform);
    dynamic_cast<Page&>(*platform->page).knows = true;
    start();
    EXPECT_EQ(world().getIsBrowserDetails(), "fg");
    EXPECT_TRUE(world().isFacebookVersion());
    EXPECT_EQ(program->context.mobileContext->mobileModel, "Mozilla/5.0 FacebookCanvasDesktop") << "the support hears of it";
    EXPECT_EQ(program->context.appVersion, "web.1.0.0");
    platform->step(10000);
    const std::string log = *platform->files->read(platform::Folder::storage, "QZ.log");
    EXPECT_EQ(base::split(log, "\"clicked_link\"").size(), 2u) << "one login is one record";
}

// The start script itself, without the game behind it.
TEST_F(GameTest, TheMapBeginsOnceWhateverIsReadyFirst) {
    const std::string script = *platform->files->read(platform::Folder::package, "reel/zestoriaCorvane.xml");
    std::vector<std::string> ready{"sheets-preloaded", "startup-proto-done", "stop-tips"};
    do {
        frame::SystemContext context(*platform);
        int begun = 0;
        context.dispatcher->addKeyListener("map.init", [&] { ++begun; });
        context.animParser->processString(base::replaceAll(script, "<emit proto=\"corvaneStartup\"/>", ""));
        platform->step(100);
        for (const std::string& part : ready) {
            EXPECT_EQ(begun, 0);
            context.dispatcher->dispatchKeyEvent("init.countdown", part);
            platform->step(100);
        }
        context.dispatcher->dispatchKeyEvent("init.countdown", "sheets-preloaded");
        platform->step(100);
        EXPECT_EQ(begun, 1) << base::join(ready, ", ");
    } while (std::next_permutation(ready.begin(), ready.end()));
}

TEST_F(GameTest, WhatThePlayerHasEarnedIsThereAgain) {
    start();
    const double energy = values().getPlayerScalar("ps_supplies");
    values().setPlayerScalar("ps_softCash", 100000);
    values().setPlayerString("ps_note", "a", true);
    platform->step(2000);
    const auto held = queue().hold();  // a level plays
    world().timedResources->incSupplies(-5);
    values().setPlayerScalar("ps_softCash", 100050, true);
    startAgain();
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 100050);
    EXPECT_EQ(values().getPlayerString("ps_note"), "a");
    EXPECT_EQ(values().getPlayerScalar("ps_supplies"), energy - 5);
    EXPECT_EQ(values().getPlayerScalar("client_count"), 2);
    EXPECT_EQ(values().getPlayerString("installed").substr(0, 4), "2030");
}

TEST_F(GameTest, ADeviceThatHasLostItsMemoryFindsItsPlayer) {
    start();
    const std::string player = program->context.playerId;
    values().setPlayerScalar("ps_softCash", 100000, true);
    platform->step(2000);
    program.reset();
    platform->stores = platform::Stores::inMemory();
    startAgain();
    EXPECT_EQ(program->context.playerId, player);
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 100000);
}

TEST_F(GameTest, ProgressThatCantBeReadIsNotReplaced) {
    const auto path = [this](const char* name) { return *platform->files->path(platform::Folder::storage, name); };
    const fs::path stores = path("stores"), server = path("server.db");
    platform->stores = platform::Stores::onDisk(stores);
    fs::create_directories(stores.parent_path());
    const std::pair<fs::path, void (*)(const fs::path&)> obstacles[] = {
        {stores, [](const fs::path& place) { std::ofstream(place) << "a file in the folder's place"; }},
        {server, [](const fs::path& place) { fs::create_directory(place); }},
        {server, [](const fs::path& place) { fs::create_symlink(place, place); }},
    };
    for (const auto& [place, put] : obstacles) {
        put(place);
        program ? void(platform->dialogs->press("Retry")) : launch();
        platform->step(1000);
        ASSERT_TRUE(platform->dialogs->current());
        EXPECT_EQ(platform->dialogs->current()->title, "Your Game Can't Be Opened");
        fs::remove(place);
    }
    platform->dialogs->press("Retry");
    EXPECT_TRUE(wait("startup_finished"));
}

TEST_F(GameTest, AnEmptiedFileIsToldAndNotTakenForANewPlayer) {
    start();
    EXPECT_EQ(platform->dialogs->current(), nullptr);
    program.reset();
    platform = platform::Platform::headlessAgain(std::move(platform));
    fs::resize_file(*platform->files->path(platform::Folder::storage, "server.db"), 0);
    launch();
    platform->step(1000);
    ASSERT_TRUE(platform->dialogs->current());
    EXPECT_EQ(platform->dialogs->current()->title, "Your Progress Was Damaged");
}

TEST_F(GameTest, APhoneAsksForTheVersionThatItsStoreDemands) {
    platform->device = *platform::DeviceProfile::named("ios");
    platform->device.appVersion = "0.9.12";
    start();
    platform->step(1000);
    EXPECT_EQ(program->context.appVersion, "ios.0.9.12");
    EXPECT_TRUE(screens::PopupNotice::getInstance(world()).isForcedUpdate());
    EXPECT_EQ(platform->dialogs->current(), nullptr);
    platform->network.force(false);
    for (const bool inForeground : {false, true}) platform->application->focusChanged(inForeground);
    ASSERT_TRUE(platform->dialogs->current());
    EXPECT_EQ(platform->dialogs->current()->title, "No Connection");
}

TEST_F(GameTest, APhoneIsSilentDuringACall) {
    platform->device = *platform::DeviceProfile::named("android");
    start();
    const frame::SystemContext& context = program->context;
    context.nativeShell->audioManager->muteAll();
    EXPECT_TRUE(context.musicMuted && context.soundsMuted);
    context.nativeShell->audioManager->restoreAudioSettings();
    EXPECT_FALSE(context.musicMuted || context.soundsMuted);
}

TEST_F(GameTest, WithoutAPageAroundItTheWebVersionBeginsAnewInPlace) {
    platform->device = *platform::DeviceProfile::named("web");
    start();
    EXPECT_EQ(world().nativeShell->appStore, nullptr);
    EXPECT_EQ(program->context.network, "f") << "what is sold only in the stores of phones isn't sold there";
    EXPECT_EQ(values().getPlayerString("max_lev"), world().maxLevel);
    program->context.refreshApp();
    EXPECT_TRUE(wait("game_refresh_complete"));
}

// With a package of its own, which it can damage.
struct PackageTest : GameTest {
    const fs::path package = fs::temp_directory_path() / ("zestoria-game-" + std::to_string(getpid()));
    PackageTest() {
        fs::copy(platform::packageFolder(), package, fs::copy_options::recursive | fs::copy_options::create_hard_links);
        platform = platform::Platform::headless(1, package);
    }
    ~PackageTest() override {
        program.reset();
        fs::remove_all(package);
    }
    // A file of the package with another text in one place.
    void change(const char* file, std::string_view before, std::string_view after) {
        const std::string text = *platform->files->read(platform::Folder::package, file);
        ASSERT_TRUE(base::contains(text, before));
        fs::remove(package / file);  // the other package has it, too
        std::ofstream(package / file) << base::replaceAll(text, before, after);
    }
};

TEST_F(PackageTest, AMissingFileIsALineInTheLog) {
    const char* const missing[] = {"images/img_map_1.png", "sounds/snd_click_generic.mp3", "sounds/music_maploop.mp3",
                                   "art/special_effect/ui_special_effects.art", "images/anim_btn_sparkle.png"};
    for (const char* file : missing) fs::remove(package / "deploy_ipad1" / file);
    start();
    EXPECT_TRUE(world().mapView->isShowing());
    EXPECT_EQ(world().spinnerLayer->childCount(), 0u);
    const std::vector<std::string> lines = problems();
    for (const char* file : missing)
        EXPECT_EQ(std::count_if(lines.begin(), lines.end(), [&](const std::string& line) { return base::contains(line, file); }), 1)
            << file;
}

TEST_F(PackageTest, WhateverStopsTheStartIsToldAndRetryBeginsAnew) {
    for (const char* const art : {"main/ui_main_quill_common.art", "popup/ui_popup_common.art", "kitchen/ui_kitchen_common.art"}) {
        const std::string file = std::string("deploy_ipad1/art/") + art;
        const std::string whole = *platform->files->read(platform::Folder::package, file);
        int started = 0;
        const auto write = [&](const std::string& text) {
            fs::remove(package / file);
            std::ofstream(package / file) << text;
        };
        write(whole.substr(0, whole.size() / 2));
        start::Program game(*platform, {.witness = [&](std::string_view key) { started += key == "startup_finished"; }});
        platform->step(20000);
        ASSERT_TRUE(platform->dialogs->current()) << art;
        EXPECT_EQ(platform->dialogs->current()->title, "Something Is Missing");
        EXPECT_EQ(started, 0);
        write(whole);
        platform->dialogs->press("Retry");
        platform->step(30000);
        EXPECT_EQ(started, 1) << art;
        EXPECT_EQ(platform->dialogs->current(), nullptr);
    }
}

// One that an author brings. It waits for the bundles, asks for libraries that aren't here, and leaves the kitchen's to the game.
TEST_F(PackageTest, AnotherStartScriptLeadsToTheMap) {
    const fs::path script = package / "reel/zestoriaCorvane.xml";
    fs::remove(script);
    std::ofstream(script) << R"(<data><scene>
        <proto name="corvaneStartup"><shape visible="false">
          <corvaneLogin block="true"/>
          <listen key="assetArts.processed" block="true" log="true"/>
          <preload metadata="Assets" base="images/" block="true"/>
          <event key="assets.preloaded"/>
          <preload list="fontContainerEn:FontContainerEn.art" base="art/extras/" block="true" log="true"/>
          <preload list="ui_main_quill:ui_main_quill_common.art" base="art/main/" loadWeb="true" loadMobile="true" block="true" log="true"/>
          <preload list="ui_popup:ui_popup_common.art" base="art/popup/" loadWeb="true" loadMobile="true" block="true" log="true"/>
          <preload list="popupFeatures:popupFeatures.art" base="art/extras/" block="true" log="true"/>
          <preload list="ui_special_effect:ui_special_effects.art" base="art/special_effect/" block="true" log="true"/>
          <preload list="reel:zestoriaProtos" base="reel/" block="true"/>
          <event key="pre.init.countdown" value="startup-proto-done"/>
          <event key="init.countdown" value="startup-proto-done"/>
          <preload list="audioArt:audioArt.art" base="art/extras/" block="true"/>
          <event key="init.audio.library"/>
          <preload metadata="Sounds" base="sounds/" killDob="true"/>
        </shape></proto>
        <shape visible="false">
          <addTags frame="game" class="ZestoriaTagHandlers" block="true"/>
          <counter trigger="pre.init.countdown" max="2" key="pre.map.init"/>
          <counter trigger="init.countdown" max="3" key="map.init" killDob="true"/>
          <emit proto="corvaneStartup"/>
        </shape></scene></data>)";
    start();
    EXPECT_TRUE(world().mapView->isShowing());
    EXPECT_EQ(platform->dialogs->current(), nullptr);
}

TEST_F(PackageTest, NewcomersToAPageReadTheComicOnce) {
    platform->device.isPage = true;
    change("patches/base.json", R"("Constants": [)", R"("Constants": [{"uid": "c_comic_intro_on", "value": "true"},)");
    launch();
    for (int panel = 1; panel <= 4; ++panel) {
        platform->step(60000);
        EXPECT_EQ(platform->dialogs->current(), nullptr) << "he reads as long as he likes";
        EXPECT_EQ(count("startup_finished"), 0);
        EXPECT_EQ(count("map.init"), panel > 2) << "the map comes behind the third one";
        auto* const button = clips::FindChild::byName("btn_next", program->context.introStoryLayer.get());
        ASSERT_TRUE(button) << panel;
        button->dispatchEvent({.type = stage::events::click});
    }
    EXPECT_TRUE(wait("startup_finished"));
    startAgain();
    EXPECT_EQ(count("next.button.ready"), 0);
}

TEST_F(PackageTest, AComicWithoutItsButtonKeepsNobodyOut) {
    platform->device = *platform::DeviceProfile::named("web");
    change("patches/base.json", R"("Constants": [)", R"("Constants": [{"uid": "c_comic_intro_on", "value": "true"},)");
    fs::remove(package / "unbundled_images/intro/btn_next_en_US.png");
    start();
    EXPECT_EQ(count("next.button.ready"), 1);
    EXPECT_TRUE(world().mapView->isShowing());
}

TEST_F(PackageTest, TheLandingPageWaitsForThePlayer) {
    change("patches/base.json", R"("Constants": [)", R"("Constants": [{"uid": "c_landing_page_enabled", "value": "true"},)");
    launch();
    EXPECT_FALSE(wait("startup_finished"));
    program->context.refreshApp();  // as after a login on this page
    EXPECT_TRUE(wait("game_refresh_complete"));
    EXPECT_FALSE(world().mapView->isShowing());
    EXPECT_FALSE(world().resetting);
    EXPECT_TRUE(screens::MobileLandingPage::getInstance(world()).selectItem("s_landing_page_play"));
    EXPECT_TRUE(wait("startup_finished"));
    platform->step(1000);
    EXPECT_FALSE(screens::MobileLandingPage::getInstance(world()).isOpen());
}

TEST_F(PackageTest, WhatTheServerShowsThePlayerWaitsForHisNextVisit) {
    start();
    values().setPlayerScalar("ps_thanks", 1, true);
    change("patches/base.json", R"("Constants": [)",
           R"("Popup": [{"uid": "ps_thanks", "popup_class": "PopupMobileCredits"}], "Constants": [)");
    startAgain();
    EXPECT_TRUE(screens::PopupMobileCredits::getInstance(world()).isVisible());
    EXPECT_EQ(values().getPlayerScalar("ps_thanks"), 0);
    startAgain();
    EXPECT_FALSE(screens::PopupMobileCredits::getInstance(world()).isVisible()) << "once";
}

TEST_F(PackageTest, ABotOpensLevelsUntilSomethingGoesWrong) {
    change("patches/base.json", R"("Constants": [)", R"("Constants": [{"uid": "c_bot_enabled", "value": "true"},)");
    start();
    platform->step(12000);
    EXPECT_EQ(count("start_level"), 2);
    EXPECT_EQ(count("clear.kitchen"), 2);
    queue().desync(1, "test");
    EXPECT_EQ(world().bot, nullptr);
    platform->step(15000);
    EXPECT_EQ(count("start_level"), 2);
}

TEST_F(PackageTest, PlaysWithoutAnyServer) {
    change("config-app.json", R"("useRealServer": true)", R"("useRealServer": false)");
    change("config-app.json", R"("enableOfflineTutorial": false)", R"("enableOfflineTutorial": true)");
    const std::string answer = *platform->files->read(platform::Folder::package, "fakeResponses/player.content.get.mobile.txt");
    std::vector<std::string> content;
    for (const base::Value& file : base::parseJson(answer)["data"][0]["result"]["patches"].items()) content.push_back(file.text());
    EXPECT_EQ(content, localserver::packagedContent(*platform->files).patches);
    for (const char* device : {"web", "android"}) {
        platform->device = *platform::DeviceProfile::named(device);
        startAgain();
        EXPECT_EQ(world().currLevel, "land001_lvl0001") << device;
        EXPECT_GT(world().timedResources->supplies(), 0);
    }
    social::PopupMessageCenter::show(world());
    platform->step(3000);
    EXPECT_TRUE(social::PopupMessageCenter::getInstance(world()).isVisible());
    store::PopupStore::getInstance(world()).open("");
    platform->step(3000);
    EXPECT_TRUE(clips::FindChild::byName("purchase_btn", platform->stage.get()) ||
                clips::FindChild::byName("btn_upgrade", platform->stage.get()))
        << "there is something to buy";
    EXPECT_THAT(program->context.tracker->headerNVC(), testing::HasSubstr("app=quill"));
    values().setPlayerScalar("ps_softCash", 100000);
    program->context.refreshApp();
    EXPECT_TRUE(wait("game_refresh_complete"));
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 100000);
}

TEST_F(PackageTest, APageLeavesOutWhatIsMeantForPhonesPackedOrNot) {
    const std::string mobile = base::parseJson(*platform->files->read(
        platform::Folder::package, "patches/base_mobile.json"))["content"]["objects"]["Constants"][0]["uid"]
                                   .text();
    for (const bool packed : {false, true}) {
        if (packed) change("config-app.json", R"("use_gzip": false)", R"("use_gzip": true)");
        for (const char* device : {"android", "web"}) {
            platform->device = *platform::DeviceProfile::named(device);
            startAgain();
            EXPECT_EQ(world().metaData->getConstantsString(mobile, "none") != "none", device == std::string("android")) << packed;
        }
    }
}

TEST_F(PackageTest, ARewardWaitsForItsReaderAndComesOnceInAStart) {
    change("config-app.json", R"("baseUrl": "")",
           R"("vobiRequest": "{\"response\": {\"status\": \"grant_reward\", \"reward\": \"{\\\"ps_softCash\\\": 5}\"}}")");
    launch();
    EXPECT_FALSE(wait("startup_finished"));
    EXPECT_EQ(platform->dialogs->current(), nullptr);
    program.reset();
    launch();  // as "Retry" does when something else goes wrong
    EXPECT_TRUE(wait("startup_finished"));
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 5);
    program.reset();
    launch();
    EXPECT_FALSE(wait("startup_finished"));
    EXPECT_TRUE(screens::PopupVobiSplashPage::getInstance(world()).selectItem("btn_close"));
    EXPECT_TRUE(wait("startup_finished"));
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 10);
}

// Nobody else can: the shipped game hears neither event.
TEST_F(PackageTest, DevelopersMakeUpGiftsAndBeginAnew) {
    const base::Value gift = base::parseJson(R"([{"message": {"data": {"id": "ps_softCash", "diff": "10"}}}])");
    const auto reset = [this] {
        bus().dispatchKeyEvent("account.reset");
        EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 0);
        platform->step(600000);
        startAgain();
    };
    change("config-app.json", "\"console\": {\n    \"enabled\": true", "\"console\": {\n    \"enabled\": false");
    start();
    const double energy = values().getPlayerScalar("ps_supplies");
    bus().dispatchKeyEvent("fake.gift", gift);
    bus().dispatchKeyEvent("account.reset");
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 0);
    EXPECT_EQ(values().getPlayerScalar("ps_supplies"), energy);

    change("config-app.json", R"("localDev": false)", R"("localDev": true)");
    startAgain();
    bus().dispatchKeyEvent("fake.gift", gift);
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 10);
    reset();
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 0) << "the server has forgotten it, too";
    EXPECT_EQ(values().getPlayerScalar("ps_supplies"), energy);

    change("config-app.json", R"("useRealServer": true)", R"("useRealServer": false)");
    change("config-app.json", R"("enableOfflineTutorial": false)", R"("enableOfflineTutorial": true)");
    startAgain();
    values().setPlayerScalar("ps_softCash", 500);
    reset();
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 0);
    EXPECT_GT(values().getPlayerScalar("ps_supplies"), 0);
}

TEST_F(GameTest, TheServersClockGoesOn) {
    start();
    const std::int64_t before = world().serverClock->curServerTime();
    for (int second = 0; second < 20 * 60; ++second) {
        dynamic_cast<base::SteppedTime&>(*platform->time).step(1000);
        platform->turn(1000);
        if (second % 60 == 0) values().setPlayerScalar("ps_softCash", second, true);
    }
    EXPECT_NEAR(static_cast<double>(world().serverClock->curServerTime() - before), 20 * 60, 5);
}

}  // namespace
}  // namespace game
