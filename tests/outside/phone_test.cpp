#include "tests/outside/phone_test.h"

#include "debug/level_jump.h"
#include "frame/sound_control.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "levels/popup_level_success.h"
#include "levels/popup_pause.h"
#include "map/high_scores.h"
#include "outside/page.h"
#include "reel/anim_control.h"
#include "screens/popup_mobile_credits.h"
#include "screens/popup_mobile_settings.h"
#include "screens/sound_switches.h"
#include "services/inotifications.h"
#include "shell/android_shell.h"
#include "shell/ios_shell.h"
#include "social/isocial_networks.h"
#include "tests/platform/ear.h"

namespace outside {
namespace {

using Words = std::vector<std::string>;

const Words interruptions[] = {
    {"call", "hang up"},
    {"headset", "headset"},
    {"headset"},
    {"battery"},
    {"home", "return"},
    {"lock", "return"},
    {"tasks", "return"},
    {"call", "home", "hang up", "return"},
    {"home", "call", "return", "hang up"},
    {"battery", "call", "hang up"},
    {"headset", "battery", "lock", "call", "hang up", "headset", "return"},
};

struct InterruptionTest : PhoneTest, testing::WithParamInterface<const char*> {
    void play(const Words& words) {
        for (const std::string& word : words) happens(word);
        platform->step(1500);
        while (platform->dialogs->current()) platform->dialogs->press(platform->dialogs->current()->buttons[0]);
        tap({5, 5});
        platform->step(2500);
    }
    bool isLoud() const { return !program->context.musicMuted && !program->context.soundsMuted; }
};
INSTANTIATE_TEST_SUITE_P(Phones, InterruptionTest, testing::Values("android", "ios"), [](const auto& info) { return info.param; });

TEST_P(InterruptionTest, LeavesTheMapAndItsPopupsRunning) {
    startOn(GetParam());
    for (const char* open : {"nothing", "a popup", "an advertisement"})
        for (const Words& words : interruptions) {
            if (open == std::string("a popup")) screens::PopupMobileCredits::show(world());
            if (open == std::string("an advertisement")) happens("advertisement");
            platform->step(1000);
            play(words);
            if (open == std::string("an advertisement")) {
                EXPECT_FALSE(isLoud());
                platform->step(5000);
                EXPECT_TRUE(press("btn_close"));
                tap({5, 5});
            }
            EXPECT_TRUE(isLoud()) << base::join(words, ", ");
            EXPECT_FALSE(world().animControl->isPaused()) << base::join(words, ", ");
            EXPECT_TRUE(world().viewMaster->isViewShowing("mapView"));
        }
    EXPECT_THAT(problems(), testing::ElementsAre(testing::HasSubstr("TapJoy is disabled")));
}

TEST_P(InterruptionTest, GivesTheSoundBackAlsoToWhoeverOnlyPressesKeys) {
    startOn(GetParam());
    for (const char* const word : {"call", "hang up"}) happens(word);
    platform->step(1500);
    ASSERT_FALSE(platform->dialogs->current());
    platform->keyListener()->keyPressed(stage::keys::back, 0);
    platform->step(100);
    EXPECT_TRUE(isLoud());
}

TEST_P(InterruptionTest, LeavesALevelBehindItsPausePopup) {
    startOn(GetParam());
    debug::jumpToLevel(world(), "land001_lvl0003");
    ASSERT_TRUE(waitForKitchen());
    levels::PopupPause& pause = levels::PopupPause::getInstance(world());
    for (const bool open : {false, true})
        for (const Words& words : interruptions) {
            if (open) world().kitchenController->pauseGame();
            platform->step(1000);
            play(words);
            EXPECT_TRUE(pause.isOpen()) << base::join(words, ", ");
            EXPECT_TRUE(world().animControl->isPaused()) << base::join(words, ", ");
            EXPECT_TRUE(isLoud()) << base::join(words, ", ");
            pause.slideOutThenClose();
            platform->step(1000);
            EXPECT_FALSE(world().animControl->isPaused()) << base::join(words, ", ");
        }
}

TEST_P(InterruptionTest, LeavesTheFanfareOfALevelAlone) {
    startOn(GetParam());
    const platform::Ear& ear = platform::Ear::listenTo(*platform);
    debug::jumpToLevel(world(), "land001_lvl0003");
    ASSERT_TRUE(waitForKitchen());
    world().kitchenController->kitchen()->lootDrops->setLootDropAmount("ps_softCash", 2000);
    world().kitchenController->kitchen()->end();
    platform->step(300);
    world().audio->showSounds = true;
    play({"home", "return"});
    EXPECT_TRUE(levels::PopupLevelSuccess::getInstance(world()).isVisible());
    EXPECT_TRUE(isLoud());
    EXPECT_EQ(ear.music(), 0);
    // Android gives the sound back with the first tap.
    const std::string log = platform->files->read(platform::Folder::storage, "QZ.log").value_or("");
    EXPECT_EQ(base::contains(log, "snd_end_passed"), GetParam() == std::string("ios"));
}

TEST_P(InterruptionTest, KeepsThePlayersChoiceWhenTheProgramEndsInTheBackground) {
    startOn(GetParam());
    screens::switchMusic(world(), false);
    happens("call");
    EXPECT_TRUE(program->context.musicMuted && program->context.soundsMuted);
    startAgain();
    EXPECT_TRUE(program->context.musicMuted);
    EXPECT_FALSE(program->context.soundsMuted);
}

// Neither from a level nor from a lesson, where the game's own clocks are not held back.
TEST_P(InterruptionTest, AnHourAwayTakesNoSecond) {
    learns = true;
    startOn(GetParam());
    const std::int64_t before = platform->time->sinceStart();
    happens("lock");
    platform->step(3600000);
    happens("return");
    EXPECT_LT(platform->time->sinceStart() - before, 1000);
}

TEST_F(PhoneTest, KeepsQuietWhileOtherMusicPlays) {
    startOn("ios");
    const auto isMuted = [this] { return program->context.musicMuted && program->context.soundsMuted; };
    happens("other music");
    platform->step(2100);
    EXPECT_TRUE(isMuted());
    happens("home");
    happens("return");
    EXPECT_TRUE(isMuted());
    program->context.refreshApp();
    ASSERT_TRUE(wait("meta.data.ready"));
    EXPECT_TRUE(isMuted());
    ASSERT_TRUE(count("game_refresh_complete") > 0 || wait("game_refresh_complete"));  // it may follow at once
    EXPECT_TRUE(isMuted());
    happens("other music");
    platform->step(2100);
    EXPECT_FALSE(isMuted());
}

// On Android one program plays at a time.
TEST_F(PhoneTest, OtherMusicEndsForThatOfTheGameUnlessThePlayerWantsNone) {
    turnOn("android");
    happens("other music");
    start();
    EXPECT_FALSE(surroundings->phone->otherMusicPlays());
    screens::switchMusic(world(), false);
    startAgain("other music");
    EXPECT_TRUE(surroundings->phone->otherMusicPlays());
}

TEST_F(PhoneTest, SwitchesShowAtOnceThatTheSoundHasGoneOrComeBack) {
    startOn("ios");
    // Each popup has a button for both, or one for each.
    const auto showsOn = [this](const std::string& button, const std::string& whenOn) {
        const auto art = std::dynamic_pointer_cast<stage::Clip>(debug::findVisible(*platform->stage, button + whenOn));
        return art && art->currentLabel() != "off";
    };
    const auto watch = [&](screens::ClipEventHandler& popup, const std::string& sounds, const std::string& music, const char* whenOn) {
        popup.open();
        platform->step(1000);
        for (const bool loud : {true, false, true}) {
            EXPECT_EQ(showsOn(sounds, whenOn), loud) << sounds;
            EXPECT_EQ(showsOn(music, whenOn), loud) << music;
            happens("other music");
            platform->step(2100);
        }
        happens("other music");
        platform->step(2100);
        for (const bool on : {false, true}) {
            popup.selectItem(music + (whenOn[0] == 0 ? "" : on ? "_off" : "_on"));
            platform->step(1000);
            EXPECT_EQ(showsOn(music, whenOn), on);
            EXPECT_EQ(program->context.musicMuted, !on);
        }
        popup.close();
        platform->step(100);
    };
    watch(screens::PopupMobileSettings::getInstance(world()), "btn_sound", "btn_music", "_on");
    debug::jumpToLevel(world(), "land001_lvl0003");
    ASSERT_TRUE(waitForKitchen());
    watch(levels::PopupPause::getInstance(world()), "btn_audio", "btn_music", "");
}

// Android gives it back with the next tap, and that one may be for the switch.
TEST_P(InterruptionTest, SwitchesSayWhatThePlayerHasChosenAndNotThatThePhoneIsSilent) {
    startOn(GetParam());
    debug::jumpToLevel(world(), "land001_lvl0003");
    ASSERT_TRUE(waitForKitchen());
    const auto button = [this](const char* name) {
        return std::dynamic_pointer_cast<stage::Clip>(debug::findVisible(*platform->stage, name));
    };
    for (const char* const word : {"home", "return"}) happens(word);
    platform->step(1500);
    for (const char* const name : {"btn_audio", "btn_music"}) {
        ASSERT_TRUE(button(name));
        EXPECT_EQ(button(name)->currentLabel(), "up") << name;
    }
    const stage::Rect box = button("btn_music")->bounds(*platform->stage);
    tap({box.x + box.width / 2, box.y + box.height / 2});
    platform->step(500);
    EXPECT_EQ(button("btn_music")->currentLabel(), "off");
    EXPECT_TRUE(program->context.musicMuted);
    EXPECT_FALSE(program->context.soundsMuted);
}

TEST_F(PhoneTest, StartsItsServicesOneByOneAndWithoutThoseThatFail) {
    platform->device = *platform::DeviceProfile::named("android");  // and nothing around it
    start();
    const auto lines = problems();
    for (const char* const part : {"start of device: Unable to create the extension context.",
                                   "start of attribution: There is no attribution", "start of advertisements: There are no advertisements"})
        EXPECT_THAT(lines, testing::Contains(testing::HasSubstr(part)));
    EXPECT_EQ(platform->dialogs->current(), nullptr);
    program->context.nativeShell->exitGame();
    EXPECT_TRUE(platform->application->quitAsked());
}

// An extension of a phone, or a function of the page; "" is all of them.
struct FailingServiceTest : PhoneTest, testing::WithParamInterface<std::pair<const char*, const char*>> {
    struct BrokenExtension : platform::Extension {
        base::Value call(std::string_view, const base::Value::List&) override { throw std::runtime_error("no answer"); }
    };
    struct BrokenPage : Page {
        BrokenPage(World& world, std::string broken) : Page(world), broken_(std::move(broken)) {}
        base::Value call(std::string_view function, const base::Value::List& arguments) override {
            return broken_.empty() || function == broken_ ? throw std::runtime_error("no such function") : Page::call(function, arguments);
        }
        const std::string broken_;
    };

    void SetUp() override {
        const auto& [device, service] = GetParam();
        turnOn(device);
        if (platform->device.webVersion) platform->page = std::make_unique<BrokenPage>(surroundings->world, service);
        for (const char* const id : {"com.valtara.extensions.device", "com.zestoria.system", "com.zestoria.ads", "com.zestoria.push",
                                     "com.zestoria.attribution", "com.zestoria.billing", "com.zestoria.share", "com.orbelle.soma"})
            if (*service == 0 || id == std::string_view(service))
                platform->extensions.add(id, [](auto) { return std::make_shared<BrokenExtension>(); });
    }
};
INSTANTIATE_TEST_SUITE_P(Services, FailingServiceTest,
                         testing::ValuesIn(std::vector<std::pair<const char*, const char*>>{
                             {"android", ""},
                             {"android", "com.valtara.extensions.device"},
                             {"android", "com.zestoria.ads"},
                             {"android", "com.zestoria.push"},
                             {"android", "com.zestoria.attribution"},
                             {"android", "com.zestoria.billing"},
                             {"android", "com.orbelle.soma"},
                             {"ios", ""},
                             {"ios", "com.valtara.extensions.device"},
                             {"web", ""},
                             {"web", "KLV.data.register"},
                             {"web", "KLV.data.getUsers"},
                             {"web", "KLV.data.getNonAppFriends"},
                             {"web", "trackTeakEvent"},
                             {"web", "Kellvane.constants.viralsKey"},
                         }));

TEST_P(FailingServiceTest, TheGameStartsPlaysALevelBeginsAnewAndEnds) {
    start();
    debug::jumpToLevel(world(), "land001_lvl0003");
    ASSERT_TRUE(waitForKitchen());
    for (const bool here : {false, true}) {
        platform->application->focusChanged(here);
        platform->step(1000);
    }
    world().kitchenController->quitToMap();
    ASSERT_TRUE(wait("kitchen_cleared"));
    EXPECT_TRUE(world().viewMaster->isViewShowing("mapView"));
    EXPECT_EQ(platform->dialogs->current(), nullptr);
    program->context.refreshApp();
    EXPECT_TRUE(wait("game_refresh_complete"));
    EXPECT_EQ(platform->dialogs->current(), nullptr);
    for (const char* const box : {"first", "second"}) {
        world().nativeShell->showNativeDialogCustom(box, "", "Fine");
        platform->step(100);
        EXPECT_TRUE(platform->dialogs->press("Fine")) << box;
    }
    world().nativeShell->exitGame();
    EXPECT_EQ(platform->application->quitAsked(), platform->device.isPhone()) << "a page has no end";
}

// A page that fails in one thing does all others.
struct FailingPageTest : FailingServiceTest {};
INSTANTIATE_TEST_SUITE_P(Functions, FailingPageTest,
                         testing::Values(std::pair("web", "KLV.data.register"), std::pair("web", "KLV.data.getUsers"),
                                         std::pair("web", "KLV.data.getNonAppFriends")));

TEST_P(FailingPageTest, ThePlayerStillHasFriendsAndTheBankOfThePage) {
    start();
    constexpr std::int64_t untilSilenceCounts = 25000;
    platform->step(untilSilenceCounts);
    EXPECT_THAT(world().highScores->getFriendsHighScores("land001_lvl0001", 5), testing::Not(testing::IsEmpty()));
    world().nativeShell->showInAppProducts("HARD");
    platform->step(1000);
    EXPECT_FALSE(world().viewMaster->isPopupShowing("popupBank")) << "that is the one of phones";
}

// People send it to the support. Keys, tokens and the numbers of the device stay at home; the lines around them are there.
TEST_P(InterruptionTest, LeavesNoSecretInTheLog) {
    startOn(GetParam());
    debug::openLevelsBefore(world(), "land001_lvl0006");
    world().nativeShell->notifications->setUserConsentForNotifications(true);
    platform->dialogs->press("Allow");
    platform->step(1000);
    world().nativeShell->social->facebookConnect({}, {});
    platform->step(1000);
    platform->dialogs->press("Sign in");
    platform->step(10000);

    std::vector<std::string> secrets = {program->context.authKey, "7e57", "02:00:00:00:00:00", "test-device"};
    for (const auto& [key, value] : platform->stores->open("zestoria.userIdSecretPair.secrets", true).all().entries())
        if (base::contains(key, "ecret")) secrets.push_back(value.text());
    EXPECT_GE(secrets.size(), 6u) << "the device's own and the account's";
    platform->step(4100);
    const std::string log = platform->files->read(platform::Folder::storage, "QZ.log").value();
    for (const std::string& secret : secrets) {
        EXPECT_GE(secret.size(), 4u);
        EXPECT_FALSE(base::contains(log, secret)) << log.substr(log.find(secret) - 200, 300);
    }
    for (const char* const line : {"notifications.registerDeviceToken", "REGISTER TOKEN SUCCESS!"}) EXPECT_TRUE(base::contains(log, line));
}

// The words of the game's boxes, and who hears of each button.
TEST_P(InterruptionTest, ShowsItsBoxesOneAfterTheOther) {
    startOn(GetParam());
    std::string heard;
    for (const char* name : {"first ", "second "})
        world().nativeShell->showNativeDialog("exit_app", [&heard, name] { heard += name + std::string("no "); },
                                              {[&heard, name] { heard += name + std::string("yes "); }});
    ASSERT_NE(platform->dialogs->current(), nullptr);
    for (const char* button : {"Yes", "No"}) {
        EXPECT_TRUE(platform->dialogs->press(button));
        platform->step(100);
    }
    EXPECT_EQ(heard, "first yes second no ");
}

TEST(IOSShellTest, KnowsItsModels) {
    EXPECT_EQ(shell::IOSShell::getDeviceName("iPad4,3"), "iPad Air");
    EXPECT_EQ(shell::IOSShell::getDeviceName("iPad9,9"), "iPad9,9");
}

// Most tests of what lies outside are a table of such answers.
TEST(WorldTest, AnswersAreChosen) {
    const auto platform = platform::Platform::headless();
    World world(*platform);
    std::vector<std::string> heard;
    const auto ask = [&] {
        heard = {world.now("log in", 0).text()};
        world.tell("log in", 7, [&](const base::Value& answer) { heard.push_back(answer.text()); });
        platform->step(100);
        return base::join(heard, " ");
    };
    EXPECT_EQ(ask(), "0 7");
    world.answer("log in", atOnce(5), later(14));
    EXPECT_EQ(ask(), "5 14");
    world.answer("log in", never());
    EXPECT_EQ(ask(), "0");
    world.answer("log in", twice("x"));
    EXPECT_EQ(ask(), "0 x x");
    platform->happenings.at("answer")({"log in", "3", "after", "10000", R"({"SN_FACEBOOK":0})"});
    EXPECT_EQ(ask(), "3");
    platform->step(10000);
    EXPECT_EQ(heard.size(), 2u);
    world.answerAsUsual("log in");
    EXPECT_EQ(ask(), "0 7");
}

}  // namespace
}  // namespace outside
