#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "assets/asset_loader.h"
#include "base/encoding.h"
#include "base/text.h"
#include "frame/hashtable.h"
#include "frame/localization_utils.h"
#include "frame/log.h"
#include "frame/mobile_context.h"
#include "frame/retry.h"
#include "frame/string_utils.h"
#include "frame/system_const.h"
#include "frame/web_connection_tester.h"
#include "localserver/packaged_content.h"
#include "localserver/server.h"
#include "reel/anim_control.h"
#include "shell/inative_shell.h"
#include "start/device_tuning.h"
#include "start/mobile_main.h"

namespace frame {
namespace {

namespace fs = std::filesystem;
using localserver::Trouble;

// The whole start against a game server that tests can trouble, from a package whose files they can damage.
struct StartTest : testing::Test {
    const fs::path package = fs::temp_directory_path() / ("zestoria-start-" + std::to_string(getpid()));
    localserver::Server server{{}};
    std::unique_ptr<platform::Platform> platform;
    std::unique_ptr<start::MobileMain> game;

    void SetUp() override {
        for (const char* file :
             {"config-app.json", "locale.json", "native_dialog.json", "reel/zestoriaCorvane.xml", "deploy_ipad1/images/img_load_screen.png",
              "deploy_ipad1/art/main/load_screen.art", "deploy_ipad1/art/main/ui_main_quill_common.art",
              "deploy_ipad1/art/popup/ui_popup_common.art", "deploy_ipad1/art/kitchen/ui_kitchen_common.art"}) {
            fs::create_directories((package / file).parent_path());
            fs::copy_file(platform::packageFolder() / file, package / file, fs::copy_options::overwrite_existing);
        }
        fs::copy(platform::packageFolder() / "patches", package / "patches", fs::copy_options::recursive);
        platform = platform::Platform::headless(1, package);
        platform->http->bind("http://test.server/",
                             [this](const platform::HttpRequest& request) { return server.answer(request, platform->time->sinceEpoch()); });
    }
    void TearDown() override {
        game.reset();
        fs::remove_all(package);
    }

    void write(const char* file, std::string_view text) { std::ofstream(package / file) << text; }
    void start(std::int64_t milliseconds = 1000) {
        frame::Log::forgetEarlierRun(*platform);
        game = std::make_unique<start::MobileMain>(*platform, start::StartOptions{.server = "http://test.server/"});
        platform->step(milliseconds);
    }
    bool finished() const { return base::contains(log(), "SS 2 - "); }
    std::string log() const {
        platform->step(4100);
        return platform->files->read(platform::Folder::storage, "QZ.log").value_or("");
    }
    std::string dialog() const { return platform->dialogs->current() ? platform->dialogs->current()->title : ""; }
};

TEST_F(StartTest, LogsInAndHandsOverToTheGame) {
    start();
    const SystemContext& context = game->context;
    EXPECT_FALSE(context.topLayer->visible) << "the splash shows for two seconds";
    platform->step(1000);
    EXPECT_TRUE(context.topLayer->visible);
    EXPECT_GT(context.loadPercent, 30);
    EXPECT_TRUE(finished());
    EXPECT_EQ(dialog(), "");
    EXPECT_TRUE(context.gameContext) << "the start script has asked for the game";
    for (const char* line : {"SS 1 - ", "SS 2 - ", "SS 3 - ", "SS 4 - ", "SS 5 - ", "SS 6 - ", "Version::gp.1.0.0",
                             "fromLogin =true MobileContext.instance.isNewUser =true"})
        EXPECT_THAT(log(), testing::HasSubstr(line));

    EXPECT_EQ(context.language, "en_US");
    EXPECT_FALSE(context.playerId.empty());
    EXPECT_TRUE(context.mobileContext->isNewUser);
    EXPECT_EQ(context.parameters["cmsCodeName"].text(), context.parameters["getContentVersionResponse"]["appCode"].text());
    const base::Value login = base::parseJson(StringUtils::unescape(context.parameters["playerLoginResponse"].text()));
    EXPECT_EQ(login["status"], base::Value(0));
    EXPECT_TRUE(login.has("scalars"));
    EXPECT_EQ(context.sharedObject->get("gameId").text(), "quill-mobile");
}

TEST_F(StartTest, TheServerInsideTheProgramKnowsTheContent) {
    platform = platform::Platform::headless();
    game = std::make_unique<start::MobileMain>(*platform, start::StartOptions{});
    platform->step(1000);
    EXPECT_TRUE(finished());
    EXPECT_THAT(game->context.parameters["getContentVersionResponse"]["patches"].items(),
                testing::Contains(base::Value("patches/lands.json")));
    const auto content = localserver::packagedContent(*platform->files);
    EXPECT_TRUE(content.sheet("IncentiveAdPrizeTableTier").size() > 0);
}

TEST_F(StartTest, TheSameRunWritesTheSameLog) {
    const auto play = [this] {
        platform = platform::Platform::headless();
        game = std::make_unique<start::MobileMain>(*platform, start::StartOptions{});
        platform->step(3000);
        const std::string lines = log();
        game.reset();
        return lines;
    };
    const std::string first = play();
    EXPECT_THAT(first, testing::HasSubstr("SS 5 - "));
    EXPECT_EQ(first, play());
}

TEST_F(StartTest, ServerTroubleEndsInADialogAndRetryGoesOn) {
    const Trouble::Kind none = Trouble::Kind::none;
    for (const Trouble& trouble :
         {Trouble{.kind = Trouble::Kind::refuse, .requests = 99}, Trouble{.kind = Trouble::Kind::silent, .requests = 99},
          Trouble{.kind = none, .httpStatus = 503, .requests = 99},
          Trouble{.kind = none, .status = 924, .action = "player.login", .requests = 99}}) {
        server.trouble = trouble;
        start(31000);
        EXPECT_EQ(dialog(), "No Connection") << static_cast<int>(trouble.kind) << trouble.httpStatus;
        EXPECT_FALSE(finished());
        platform->dialogs->press("Retry");
        platform->step(31000);
        EXPECT_EQ(dialog(), "No Connection") << "still away";

        server.trouble = {.requests = 0};
        platform->dialogs->press("Retry");
        platform->step(1000);
        EXPECT_EQ(dialog(), "");
        EXPECT_TRUE(finished());
        game.reset();
    }
}

// Or everybody would begin with nothing.
TEST_F(StartTest, ALoginNeedsAPlayer) {
    bool confused = true;
    platform->http->bind("http://test.server/", [&](const platform::HttpRequest& request) {
        auto answer = server.answer(request, platform->time->sinceEpoch());
        if (confused && base::contains(request.address, "player.login")) answer.answer.body = R"({"data": [{"status": 0}]})";
        return answer;
    });
    start();
    EXPECT_EQ(dialog(), "No Connection");
    confused = false;
    platform->dialogs->press("Retry");
    EXPECT_TRUE(finished());
    game.reset();
}

TEST_F(StartTest, MissingAndDamagedFilesAreTold) {
    constexpr const char *config = "config-app.json", *script = "reel/zestoriaCorvane.xml";
    for (const auto& [file, content] : {std::pair{config, ""},
                                        {config, "{}"},
                                        {config, "{\"parameters\": {"},
                                        {config, "missing"},
                                        {script, ""},
                                        {script, "<data><event"},
                                        {script, "missing"}}) {
        const std::string whole = *platform->files->read(platform::Folder::package, file);
        write(file, content);
        if (content == std::string_view("missing")) fs::remove(package / file);
        start();
        EXPECT_EQ(dialog(), "Something Is Missing") << file << content;
        write(file, whole);
        platform->dialogs->press("Retry");
        platform->step(1000);
        EXPECT_TRUE(game->context.gameContext) << file << content;
        game.reset();
    }
    fs::remove(package / "deploy_ipad1/art/main/load_screen.art");
    start();
    EXPECT_EQ(dialog(), "Something Is Missing");
}

TEST_F(StartTest, AnOlderLocalStoreKeepsOnlyTheGamesId) {
    platform::Store& store = platform->stores->open("QuillMobile");
    store.setAll(base::Value::record({{"dbVersion", "0.0"}, {"gameId", "ABC-Mobile"}, {"logFilter", "SS"}}));
    start(100);
    EXPECT_EQ(store.all(), base::Value::record({{"dbVersion", "0.1"}, {"gameId", "abc-mobile"}}));
    store.set("logFilter", "SS");
    game.reset();
    start(100);
    EXPECT_EQ(store.get("logFilter"), "SS");
}

TEST_F(StartTest, SpeaksTheLanguageOfTheDevice) {
    write("locale.json", R"({"default": "en_US", "locales": {
        "de": {"supported": [{"realID": "de_DE", "patchID": "de_DE", "currency": "EUR"}]},
        "es": {"supported": [{"realID": "es_419", "patchID": "es_LA"}, {"realID": "es_ES", "patchID": "es_LA", "currency": "EUR"}]}}})");
    for (const auto& [device, language, price, warning] :
         {std::tuple{"es-419", "es_LA", "USD\u00a01,234.50", ""},
          {"es-MX", "es_LA", "USD\u00a01,234.50", ""},
          {"es-ES", "es_LA", "1234,50\u00a0€", ""},
          {"de_AT.UTF-8", "de_DE", "1.234,50\u00a0€", ""},
          {"de", "de_DE", "1.234,50\u00a0€", ""},
          {"pt-BR", "en_US", "$1,234.50", "! Main() unsupported language: pt-BR defaulting to en_US"}}) {
        platform->device.speak(device);
        start();
        EXPECT_EQ(game->context.language, language);
        EXPECT_EQ(game->context.localization->numberFormatter.price(1234.5), price);
        EXPECT_THAT(log(), testing::HasSubstr(warning));
        game.reset();
    }
    platform->device.speak("de-DE");
    server.trouble = {.kind = Trouble::Kind::refuse, .requests = 1};
    start();
    EXPECT_EQ(dialog(), "Keine Verbindung");
    game.reset();
    platform->dialogs->press("Noch einmal");

    for (const char* file : {"locale.json", "native_dialog.json"}) {
        write(file, "{");
        server.trouble = {.kind = Trouble::Kind::refuse, .requests = 1};
        start();
        EXPECT_EQ(game->context.language, "en_US");
        platform->dialogs->press("Noch einmal") || platform->dialogs->press("Retry");
        EXPECT_TRUE(finished()) << file;
        game.reset();
    }
    fs::remove(package / "locale.json");
    start();
    EXPECT_EQ(game->context.language, "en_US");
}

TEST_F(StartTest, OldPhonesLoadFewFilesAtATime) {
    for (const auto& [system, loads] : {std::pair{"iPhone OS 9.3.1 iPhone8,1", 20},
                                        {"iPhone OS 6.1 iPhone5,2", 16},
                                        {"iPhone OS 5.1 iPhone4,1", 12},
                                        {"iPhone OS 6.0 iPad2,5", 30},
                                        {"iPhone OS 11 iPhone10,3", 30},
                                        {"Android 9", 30}}) {
        SystemContext context(*platform);
        platform->device.operatingSystem = system;
        start::tuneForDevice(context);
        EXPECT_EQ(context.assetLoader->helper.MAX_CONCURRENT_LOADER, loads) << system;
    }
}

TEST_F(StartTest, ManyWhoWaitForTheServerTellThePlayerOnce) {
    SystemContext context(*platform);
    std::vector<std::shared_ptr<Retry>> waiting;
    int tried = 0;
    for (int i = 0; i < 3; ++i) waiting.push_back(Retry::make(context));
    for (const auto& retry : waiting) retry->asked([&] { ++tried; });
    platform->step(15000);
    EXPECT_EQ(dialog(), "No Connection");
    platform->dialogs->press("Retry");
    platform->step(20);
    EXPECT_EQ(tried, 3);
    EXPECT_EQ(dialog(), "");
    for (const auto& retry : waiting) retry->asked([&] { ++tried; });
    platform->step(15000);
    EXPECT_EQ(dialog(), "No Connection");
    waiting.clear();
    EXPECT_EQ(dialog(), "") << "all is well again";

    const auto picture = Retry::make(context, 2);
    platform->network.force(false);
    for (int i = 0; i < 5; ++i) {
        picture->asked([] {});
        EXPECT_TRUE(picture->failed()) << "without a network it can't have been the last try";
    }
    platform->step(15000);
    EXPECT_EQ(dialog(), "No Connection");
    platform->network.force(true);
    for (const bool goesOn : {true, true, false}) EXPECT_EQ(picture->failed(), goesOn);
    EXPECT_EQ(dialog(), "") << "there is one again";
    picture->answered();
    platform->network.force(false);
    picture->asked([] {});
    platform->network.force(true);
    platform->step(15000);
    EXPECT_EQ(dialog(), "") << "it has long been back, and the game can do without the picture";
    picture->answered();

    for (const auto& [status, title] :
         {std::pair{platform::HttpAnswer::diskFull, "The Disk Is Full"}, {platform::HttpAnswer::cantBeKept, "Your Game Can't Be Opened"}}) {
        const auto kept = Retry::make(context);
        kept->asked([] {});
        kept->failed(status);
        platform->step(15000);
        EXPECT_EQ(dialog(), title);
    }
    // Who plays hears only of what he can mend.
    const struct {
        bool hasNetwork;
        int status;
        const char* title;
    } troubles[] = {{true, 503, ""}, {false, 0, "No Connection"}, {true, platform::HttpAnswer::diskFull, "The Disk Is Full"}};
    for (const auto& trouble : troubles) {
        platform->network.force(trouble.hasNetwork);
        const auto batch = Retry::make(context, -1);
        batch->asked([] {});
        for (int tries = 0; tries < 20; ++tries) EXPECT_TRUE(batch->failed(trouble.status));
        platform->step(15000);
        EXPECT_EQ(dialog(), trouble.title);
    }
}

TEST_F(StartTest, AStepWithoutASignOfLifeIsTold) {
    SystemContext context(*platform);
    start::StartupSequence startup(context);
    int begun = 0;
    startup.startSequence({[&] {
        if (++begun == 2) context.startupTasks->taskCompleted();
    }});
    platform->step(15000);
    startup.incLoader(1);
    platform->step(15000);
    EXPECT_EQ(dialog(), "");
    platform->step(6000);
    EXPECT_EQ(dialog(), "No Connection");
    platform->dialogs->press("Retry");
    platform->step(60000);
    EXPECT_EQ(begun, 2);
    EXPECT_EQ(dialog(), "");

    TaskSequence::Task done;
    startup.restartSequence({[&] { done = context.startupTasks->completion(); }});
    platform->step(21000);
    EXPECT_EQ(dialog(), "No Connection");
    done();
    platform->step(100);
    EXPECT_EQ(dialog(), "") << "it works after all";
}

TEST_F(StartTest, APartThatIsNeededFailsTheStartOnlyWhileItRuns) {
    SystemContext context(*platform);
    start::StartupSequence startup(context);
    int begun = 0;
    TaskSequence::Task done;
    startup.startSequence({[&] {
        ++begun;
        done = context.startupTasks->completion();
    }});
    const auto part = startup.needed([] { throw std::runtime_error("no levels"); });
    platform->step(100);
    part();
    EXPECT_EQ(dialog(), "Something Is Missing");
    done();  // the rest of the start has gone on
    platform->step(100);
    platform->dialogs->press("Retry");
    platform->step(20);
    EXPECT_EQ(begun, 2);
    done();
    platform->step(100);
    part();
    EXPECT_EQ(dialog(), "");
    EXPECT_THAT(log(), testing::HasSubstr("no levels"));
}

TEST_F(StartTest, TheLoadBarNeverGoesBack) {
    start(100);
    start::StartupSequence& startup = *game->context.startupSeq;
    startup.initLoadBar();
    startup.updateLoaderMc(60);
    startup.updateLoaderMc(40);
    EXPECT_EQ(game->context.loaderMc->currentFrame(), 60);
    startup.incLoader(5);
    EXPECT_EQ(game->context.loaderMc->currentFrame(), 65);
    startup.updateLoaderMc(150);
    EXPECT_EQ(game->context.loaderMc->currentFrame(), 99);
    startup.hideLoaderMc();
    startup.incLoader(5);
    EXPECT_FALSE(startup.isStartupSequenceShowing());
}

TEST_F(StartTest, TheBackKeyIsSlowAndSleepsDuringTheStart) {
    start();
    game->context.startupSeq->initLoadBar();
    int pressed = 0;
    game->context.nativeShell->backKey[shell::BackKey::map] = [&] { return ++pressed > 0; };
    const auto press = [&](int pause) {
        EXPECT_FALSE(platform->stage->keyPressed(stage::keys::escape, 0));
        platform->step(pause);
        return pressed;
    };
    EXPECT_EQ(press(900), 0);
    game->context.startupSeq->hideLoaderMc();
    EXPECT_EQ(press(300), 1);
    EXPECT_EQ(press(600), 1);
    EXPECT_EQ(press(0), 2);
}

}  // namespace
}  // namespace frame
