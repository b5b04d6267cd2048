#include "shell/native_shell.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "frame/system_context.h"
#include "frame/web_connection_tester.h"
#include "reel/anim_control.h"
#include "shell/mobile_shell.h"

namespace shell {
namespace {

struct ShellTest : testing::Test {
    std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    frame::SystemContext context{*platform};
    DesktopShell shell{context};
    std::string heard;

    void SetUp() override {
        context.nativeShell = &shell;
        shell.initialize();
        shell.game.pauseLevel = [this] { heard += "pause "; };
        shell.game.returnedToMap = [this] { heard += "map "; };
    }
    void focus(std::initializer_list<bool> changes) {
        for (const bool inForeground : changes) platform->application->focusChanged(inForeground);
    }
};

TEST_F(ShellTest, ComingBackAlwaysLeavesTheGameRunning) {
    for (const auto& changes : {std::initializer_list<bool>{false, true},
                                {false, false, true},
                                {false, true, true, false, true},
                                {true, false, false, false, true, true}}) {
        focus(changes);
        EXPECT_FALSE(context.animControl->isPaused());
    }
    focus({false});
    EXPECT_TRUE(context.animControl->isPaused());
    focus({true});
    heard.clear();
    shell.game.isLevelPlaying = [] { return true; };
    focus({false, true});
    EXPECT_EQ(heard, "pause ");

    const base::Hold popup = context.animControl->pause();
    focus({false, false, true});
    EXPECT_TRUE(context.animControl->isPaused()) << "whoever has paused it still does";
    EXPECT_EQ(heard, "pause pause ") << "the level knows whether its popup is open";
}

TEST_F(ShellTest, ALevelWaitsForWhoeverHasTurnedThePhoneUpright) {
    platform->application->stoodUp.call();
    EXPECT_EQ(heard, "") << "on the map";
    shell.game.isLevelPlaying = [] { return true; };
    platform->application->stoodUp.call();
    EXPECT_EQ(heard, "pause ");
}

TEST_F(ShellTest, ComparesVersionsByTheirNumbers) {
    for (const auto& [app, required, highest] :
         {std::tuple{"2.10.0", "2.9.9", "2.10.0"}, {"1.2", "1.2.5", "1.2"}, {"1.4.0", "1.10.0", "1.10.0"}})
        EXPECT_EQ(shell.getHighestVersion(app, required), highest);
    EXPECT_EQ(context.appVersion, "gp.1.0.0");
}

// Also in a lesson, which has no pause.
TEST_F(ShellTest, TheLevelStandsStillBelowAMessage) {
    shell.game.isLevelPlaying = shell.game.isTutorialShowing = [] { return true; };
    const base::Callback<void()> again = [] {};
    context.connectionTester->tell(again, "cant_save");
    EXPECT_TRUE(context.animControl->isPaused());
    EXPECT_EQ(heard, "");
    context.connectionTester->answered(again);
    EXPECT_FALSE(context.animControl->isPaused());
}

TEST_F(ShellTest, TellsOnceThatThereIsNoNetwork) {
    platform->network.force(false);
    for (const char* name : {"a", "b"})
        context.connectionTester->testConnection([this, name] { heard += std::string("online ") + name + " "; },
                                                 [this, name] { heard += std::string("offline ") + name + " "; });
    EXPECT_EQ(platform->dialogs->current()->title, "No Connection");
    platform->dialogs->press("Retry");
    platform->step(20);
    EXPECT_EQ(heard, "offline a offline b ");
    platform->network.force(true);
    platform->dialogs->press("Retry");
    platform->step(20);
    EXPECT_EQ(heard, "offline a offline b online a online b ");
    EXPECT_EQ(platform->dialogs->current(), nullptr);
}

TEST_F(ShellTest, MutesForAnotherProgramAndPutsThePlayersChoicesBack) {
    MobileAudioManager audio(context);
    shell.game.muteMusic = [this](bool mute) { context.musicMuted = mute; };
    shell.game.muteSounds = [this](bool mute) { context.soundsMuted = mute; };
    context.musicMuted = true;
    audio.muteAll();
    audio.muteAll();
    EXPECT_TRUE(context.musicMuted && context.soundsMuted);
    audio.restoreAudioSettings();
    EXPECT_TRUE(context.musicMuted);
    EXPECT_FALSE(context.soundsMuted);
}

TEST_F(ShellTest, TheFirstWhoWantsTheBackKeyGetsIt) {
    bool story = true;
    shell.backKey[BackKey::map] = [this] { return heard += "map ", true; };
    shell.backKey[BackKey::story] = [&] { return story && (heard += "story ", true); };
    shell.backKey.handleBackButton();
    story = false;
    shell.backKey.handleBackButton();
    EXPECT_EQ(heard, "story map ");
}

// One that fails is reported, and the others follow.
TEST_F(ShellTest, StartsTheServicesOfAPhoneEveryFourthFrame) {
    struct Phone : MobileShell {
        using MobileShell::MobileShell;
        std::deque<Step> startSteps() override {
            const auto step = [this] { started.push_back(frame); };
            return {{"one", step}, {"broken", [] { throw std::runtime_error("expected in this test"); }}, {"missing", {}}, {"last", step}};
        }
        void deactivateAudio() override {}
        int frame = 0;
        std::vector<int> started;
    };
    Phone phone(context, AppStoreConsts::iTunes);
    phone.initialize();
    for (phone.frame = 1; phone.frame < 60; ++phone.frame) context.stage->advance(17);
    EXPECT_THAT(phone.started, testing::ElementsAre(8, 20)) << "the shell itself comes first";
}

TEST_F(ShellTest, QuitsTheProgram) {
    shell.exitGame();
    EXPECT_TRUE(platform->application->quitAsked());
}

}  // namespace
}  // namespace shell
