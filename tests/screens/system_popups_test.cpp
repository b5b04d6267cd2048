// The popups between player and system, with their real art.
#include "assets/display_object_factory.h"
#include "assets/simple_assets.h"
#include "base/encoding.h"
#include "base/text.h"
#include "commands/player_data_shared_object.h"
#include "commands/server_clock.h"
#include "commands/server_communication_manager.h"
#include "frame/mobile_context.h"
#include "frame/native_dialog_manager.h"
#include "map/map_event_handler.h"
#include "screens/mobile_landing_page.h"
#include "screens/popup_fake_notifications_allow_prompt.h"
#include "screens/popup_mobile_credits.h"
#include "screens/popup_mobile_exit_game_confirm.h"
#include "screens/popup_mobile_settings.h"
#include "screens/popup_mobile_update.h"
#include "screens/popup_notice.h"
#include "screens/popup_rate_game.h"
#include "screens/popup_system_feedback.h"
#include "screens/popup_tamberly_tos.h"
#include "screens/shell_link.h"
#include "screens_fixture.h"

namespace screens {
namespace {

struct SystemPopupTest : ScreensTest {
    void SetUp() override {
        static const auto art = [this] {
            const std::string file = "deploy_ipad1/art/popup/ui_popup_common.art";
            return stage::Library::read(platform->files->read(platform::Folder::package, file).value(), file);
        }();
        system.dobFactory->addLibrary(art);
        system.mobileContext->config = base::parseJson(platform->files->read(platform::Folder::package, "config-app.json").value());
        system.mobileContext->nativeDialogManager->setup(
            base::parseJson(platform->files->read(platform::Folder::package, "native_dialog.json").value()), "en_US");
        system.serverClock->reset(now());
        views.switchView("mapView");
        connectShell(game);
    }
    std::int64_t now() const { return platform->time->sinceEpoch() / 1000; }
    std::string opened() const { return static_cast<platform::HeadlessApplication&>(*platform->application).opened; }
    void press(const char* name, std::int64_t after = 600) {
        platform->step(after);
        auto* const button = clips::FindChild::byName(name, game.topLayer.get());
        ASSERT_TRUE(button && button->visible) << name;
        platform->stage->pointerMoved(button->toGlobal({0, 0}));
        platform->step(50);
        tap(button->toGlobal({0, 0}));
    }
    std::string text(const char* name) const {
        const auto* const field = clips::FindChild::byName<stage::TextField>(name, game.topLayer.get());
        return field ? field->text() : "(missing)";
    }
    std::string labelOf(const char* button) const {
        const auto* const part = clips::FindChild::byNameAsDisplayObjectContainer(button, game.topLayer.get());
        const auto* const field = clips::FindChild::byName<stage::TextField>("txt_label", part);
        return field && part->visible ? field->text() : "(missing)";
    }
};

TEST_F(SystemPopupTest, SettingsSwitchSoundsAndCloseWithTheCredits) {
    system.assetHash->putBitmapData("img_shine", stage::Picture::whole(std::make_shared<stage::Pixels>(130, 150, 0x80ffffff)));
    PopupMobileSettings::show(game);
    platform->step(600);
    const auto* const button = clips::FindChild::byName("btn_sound_on", game.topLayer.get());
    const stage::Rect place = button->bounds(*game.stage);
    press("btn_sound_on");
    EXPECT_TRUE(system.soundsMuted);
    EXPECT_EQ(values.getPlayerScalar("ps_sounds_muted"), 1);
    press("btn_sound_off");
    EXPECT_FALSE(system.soundsMuted);
    EXPECT_EQ(button->bounds(*game.stage), place) << "it doesn't jump about";
    EXPECT_EQ(labelOf("s_settings_gpgs_button"), "(missing)");
    press("s_settings_rate_button");
    EXPECT_EQ(opened(), "https://zestoria.example/rate");
    press("s_settings_info_button");
    platform->step(600);
    EXPECT_EQ(views.numHarness(), 3u);
    shell.backKey.handleBackButton();
    platform->step(700);
    EXPECT_EQ(views.numHarness(), 1u);
}

TEST_F(SystemPopupTest, SettingsOfferFriendsOnceSomebodyBringsThem) {
    const auto offersFriends = [&] {
        PopupMobileSettings::show(game);
        const bool offers = labelOf("s_settings_facebook_btn") != "(missing)";
        views.clearStackUntil("mapView");
        return offers;
    };
    EXPECT_FALSE(offersFriends());
    system.dispatcher->addKeyListener("login.facebook", [](const std::string&, const base::Value&) {});
    EXPECT_TRUE(offersFriends());
}

TEST_F(SystemPopupTest, SettingsWaitForThePlayerAtADesk) {
    map::MapEventHandler mapEvents(game);
    game.mapEvents = &mapEvents;
    shell.initialize();
    for (const auto& [device, stays] : {std::pair{"desktop", true}, {"android", false}}) {
        platform->device.name = device;
        PopupMobileSettings::show(game);
        platform->step(600);
        platform->application->focusChanged(false);
        platform->application->focusChanged(true);
        platform->step(700);
        EXPECT_EQ(PopupMobileSettings::getInstance(game).isVisible(), stays) << device;
        views.clearStackUntil("mapView");
    }
}

TEST_F(SystemPopupTest, TheBackKeyAsksOnTheMapWhetherToLeave) {
    shell.backKey.handleBackButton();
    platform->step(700);
    EXPECT_TRUE(PopupMobileExitGameConfirm::getInstance(game).isVisible());
    shell.backKey.handleBackButton();
    EXPECT_TRUE(views.scrimStack().empty()) << "the map is light again at once";
    EXPECT_FALSE(PopupMobileExitGameConfirm::getInstance(game).isVisible());
    platform->step(700);
    EXPECT_EQ(views.numHarness(), 1u);
    PopupMobileExitGameConfirm::show(game);
    press("s_android_exit_button_quit");
    EXPECT_TRUE(platform->application->quitAsked());
}

TEST_F(SystemPopupTest, TheSupportMailArrivesWhole) {
    platform->device.manufacturer = "Pots & Pans #5\n100% steel";
    system.playerId = "17";
    PopupMobileCredits::show(game);
    platform->step(600);
    EXPECT_EQ(labelOf("s_credits_support_button"), "(missing)") << "nobody would read it";
    views.clearStackUntil("mapView");
    platform->step(600);
    base::Value configuration = system.mobileContext->config["SystemConfiguration"];
    configuration.set("SUPPORT_EMAIL", "support@zestoria.example");
    PopupMobileCredits::show(game);
    press("s_credits_support_button");
    EXPECT_EQ(opened(), "") << "the player is asked first";
    ASSERT_TRUE(platform->dialogs->press("Yes"));
    platform->step(20);
    const auto parts = base::split(opened(), "&");
    ASSERT_EQ(parts.size(), 2u) << opened();
    EXPECT_EQ(parts[0], "mailto:support@zestoria.example?subject=Zestoria");
    const std::string body = *base::uriDecode(parts[1].substr(std::string("body=").size()));
    EXPECT_TRUE(body.starts_with("\n\n---"));
    EXPECT_TRUE(base::contains(body, "\nUser ID: 17\n"));
    EXPECT_TRUE(base::contains(body, "\nDevice Model: Pots & Pans #5\n100% steel\nDevice OS: Linux\n")) << body;
    EXPECT_TRUE(body.ends_with("Enter your message here:\n"));
}

TEST_F(SystemPopupTest, NobodyGetsAroundAForcedUpdate) {
    PopupMobileUpdate::show(game, PopupMobileUpdate::FORCED_UPDATE, "Title", "Body", "https://store.example/app");
    EXPECT_EQ(labelOf("s_system_update_title") + text("s_system_update_desc"), "TitleBody");
    platform->step(600);
    shell.backKey.handleBackButton();
    press("s_system_update_continue");
    EXPECT_EQ(opened(), "https://store.example/app");
    platform->step(1000);
    EXPECT_TRUE(PopupNotice::getInstance(game).isForcedUpdate());

    views.clearStackUntil("mapView");
    PopupMobileUpdate::show(game);
    platform->step(600);
    shell.backKey.handleBackButton();
    press("s_system_update_continue");
    platform->step(1000);
    EXPECT_TRUE(PopupNotice::getInstance(game).isForcedUpdate()) << "also where the content knows no store";

    views.clearStackUntil("mapView");
    PopupMobileUpdate::show(game, PopupMobileUpdate::PASSIVE_UPDATE);
    EXPECT_FALSE(PopupNotice::getInstance(game).isForcedUpdate());
    press("btn_close");
    platform->step(700);
    EXPECT_EQ(views.numHarness(), 1u);
    PopupMobileUpdate::show(game, PopupMobileUpdate::MESSAGE, "s_none", "s_nothing");
    EXPECT_EQ(labelOf("s_system_update_title"), "s_none");
    press("s_system_update_continue");
    platform->step(100);
    PopupMobileUpdate::show(game);  // while the message slides out
    EXPECT_TRUE(PopupNotice::getInstance(game).isForcedUpdate());
}

TEST_F(SystemPopupTest, TheOtherThumbOpensNoSupportThatTakesThePlaceOfAnAnswer) {
    game.viewMaster->switchView("mapView");
    PopupRateGame::show(game);
    platform->step(1000);
    press("s_rate_game_no");
    press("s_rate_game_no_report_issue");
    platform->step(1000);
    EXPECT_TRUE(PopupRateGame::getInstance(game).isVisible());
    press("s_rate_game_no_report_issue");
    platform->step(1000);
    EXPECT_FALSE(PopupRateGame::getInstance(game).isOpen());
}

TEST_F(SystemPopupTest, TheRatePromptCountsOnWhenTheGameStartsAgain) {
    commands::ServerCommunicationManager server(system, game);
    for (int week = 0; week < 7; ++week) {
        // What was kept on the device is there again, and nothing else.
        commands::PlayerDataSharedObject kept(system, server.playerCommandManager);
        ViewMaster again(game);
        game.viewMaster = &again;
        game.playerDataPersistence = &kept;
        again.switchView("mapView");
        system.serverClock->reset(now() + week * 604800);
        PopupRateGame::show(game);
        EXPECT_EQ(kept.getPlayerScalar("ps_rate_game_popup_times_shown"), std::min(week, 4));
        EXPECT_EQ(kept.getPlayerScalar("ps_rate_game_rated_game"), week < 5 ? 0 : 1);
        EXPECT_EQ(again.numHarness(), week < 5 ? 2u : 1u) << week;
        if (week >= 5) continue;
        EXPECT_EQ(clips::FindChild::byName("s_rate_game_yes", game.topLayer.get()) != nullptr, week == 0);
        const std::string later = week == 0 ? "(missing)" : week < 4 ? "s_rate_game_yes_maybe_later" : "s_rate_game_yes_pass";
        EXPECT_EQ(labelOf("s_rate_game_yes_maybe_later"), later);
        press(week % 2 ? "s_rate_game_yes_maybe_later" : "btn_close");
        platform->step(700);
        PopupRateGame::show(game);
        EXPECT_EQ(again.numHarness(), 1u) << "not twice in a week";
    }
    game.viewMaster = &views;
}

TEST_F(SystemPopupTest, AToastGoesAloneAfterAWhile) {
    PopupSystemFeedback::show(game, PopupSystemFeedback::MSG_GIFT_SENT);
    platform->step(1000);
    PopupMobileExitGameConfirm::show(game);
    platform->step(1400);
    EXPECT_EQ(views.numHarness(), 3u);
    platform->step(800);
    EXPECT_EQ(views.getCurrentPopupName(), "view-top-popup_system_quitAndroid");
    EXPECT_EQ(views.numHarness(), 2u);
    EXPECT_EQ(views.scrimStack().size(), 1u);
}

TEST_F(SystemPopupTest, TermsAreAcceptedOnceForEachAccount) {
    std::string sent;
    platform->http->bind("http://game.invalid/", [&](const platform::HttpRequest& request) {
        sent += request.field("batch");
        return platform::Http::LocalAnswer();
    });
    system.parameters = system.mobileContext->config["parameters"];
    commands::ServerCommunicationManager server(system, game);
    server.start();
    game.serverCommunicationManager = &server;
    bool wentOn = false;
    EXPECT_TRUE(PopupTamberlyTOS::tryShow(game, [&] { wentOn = true; }));
    press("s_tamberly_terms");
    platform->step(400);
    shell.backKey.handleBackButton();
    platform->step(700);
    EXPECT_EQ(views.numHarness(), 2u) << "there is no way back";
    press("s_tamberly_continue");
    EXPECT_FALSE(wentOn);
    platform->step(700);
    EXPECT_TRUE(wentOn);
    EXPECT_EQ(views.numHarness(), 1u);
    EXPECT_TRUE(base::contains(sent, "player.tos.respond")) << sent;
    values.setPlayerScalar("TOSAccepted", 1);
    EXPECT_FALSE(PopupTamberlyTOS::tryShow(game));
}

TEST_F(SystemPopupTest, TheAnswerAboutNotificationsComesOnce) {
    int answers = 0;
    PopupFakeNotificationsAllowPrompt::show(game, [&] { ++answers; });
    press("s_fakeUA_button_yes");
    EXPECT_EQ(answers, 1);
    EXPECT_EQ(views.numHarness(), 1u);
}

TEST_F(SystemPopupTest, TheLandingPagePlaysOnce) {
    int plays = 0;
    MobileLandingPage::show(game, [&] { ++plays; }, {});
    press("s_landing_page_play");
    press("s_landing_page_play");
    EXPECT_EQ(plays, 1);
    views.switchView("kitchenView");
    platform->step(500);
    EXPECT_EQ(game.introLayer->childCount(), 0u);
}

}  // namespace
}  // namespace screens
