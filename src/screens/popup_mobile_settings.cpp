#include "screens/popup_mobile_settings.h"

#include "clips/button_states.h"
#include "clips/control_harness.h"
#include "frame/mobile_context.h"
#include "screens/popup_fake_notifications_allow_prompt.h"
#include "screens/popup_mobile_credits.h"
#include "screens/sound_switches.h"
#include "services/inotifications.h"
#include "social/isocial_networks.h"

namespace screens {

PopupMobileSettings::PopupMobileSettings(game::CorvaneContext& context)
    : Popup(context, {.id = "popupMobileSettings", .clip = "popup_settings"}) {
    const auto never = [] { return false; };
    const auto turn = [this](void (*turnTo)(game::CorvaneContext&, bool), bool on) { return [this, turnTo, on] { turnTo(context_, on); }; };
    buttons_ = {
        {"btn_close", [this] { closePopup(); }},
        {"btn_sound_on", turn(switchSounds, false), [this] { return soundsAreOn(context_); }},
        {"btn_sound_off", turn(switchSounds, true), [this] { return !soundsAreOn(context_); }},
        {"btn_music_on", turn(switchMusic, false), [this] { return musicIsOn(context_); }},
        {"btn_music_off", turn(switchMusic, true), [this] { return !musicIsOn(context_); }},
        {"s_settings_info_button", [this] { PopupMobileCredits::show(context_); }},
        {"s_settings_rate_button", [this] { context_.nativeShell->rateMe(); }, [this] { return context_.nativeShell->appStore; }},
        {"s_settings_notifications", [this] { askForNotifications(); }, [this] { return hasNotifications(); }},
        {"s_settings_facebook_btn", [this] { slideOutThenClose([bus = context_.dispatcher] { bus->dispatchKeyEvent("login.facebook"); }); },
         [this] { return hasFacebook(); }},
        {"s_settings_gamecenter_button", [this] { logInToGameCenter(); }, [this] { return hasGameCenter(); }},
        {"s_settings_gpgs_button", {}, never},
        {"s_settings_amazon_button", {}, never},
    };
}

void PopupMobileSettings::initEveryTime() {
    showButtons();
    context_.systemContext.viewHarness->addKeyListener(soundSwitched, base::on<&PopupMobileSettings::showButtons>(this));
    if (context_.nativeShell->social->isFacebookLoggedIn()) setTextField("s_settings_facebook_btn", "s_settings_disconnect");
}

void PopupMobileSettings::showButtons() {
    connectButtons();
    const bool notified = context_.nativeShell->notifications->isPushNotificationEnabled();
    setTextField("txt_notification", notified ? "s_settings_notifications_enabled" : "s_settings_notifications_disabled");
    auto* const bell = clips::FindChild::byName<stage::Clip>("s_settings_notifications", clip());
    if (!notified) clips::showState(bell, clips::ButtonState::disabled);  // it can be tapped all the same
    centerButtons({"btn_sound_on", "btn_sound_off", "s_settings_notifications", "btn_music_on", "btn_music_off"},
                  hasNotifications() ? 12 : 40);
    placeLinks();
}

// Below the friends, or in their place.
void PopupMobileSettings::placeLinks() {
    constexpr double row = 102.5;
    const auto* const friends = clips::FindChild::byName("s_settings_facebook_btn", clip());
    for (const char* const link : {"s_settings_rate_button", "s_settings_info_button"})
        if (auto* const button = clips::FindChild::byName(link, clip()); button && friends)
            button->y = friends->y + (friends->visible ? row : 0);
    const bool tall = hasFacebook() || hasGameCenter();
    setFrame("panel", tall ? "tall" : "low");
    constexpr double howMuchTaller = 1000.0 / 826;
    if (auto* const border = clips::FindChild::byName("border", clip())) border->scaleY = tall ? howMuchTaller : 1;
    centerButtons({"s_settings_rate_button", "s_settings_info_button"}, 17);
}

void PopupMobileSettings::closePopup() {
    if (!isOpen()) return;
    context_.viewMaster->clearStackUntil("popupMobileSettings");
    slideOutThenClose();
}

bool PopupMobileSettings::hasNotifications() const {
    const base::Value& config = context_.systemContext.mobileContext->config["pushNotifications"];
    const shell::AppStore* const store = context_.nativeShell->appStore;
    return context_.platform->device.isPhone() && store && config[store->suffix]["enabled"].truthy() &&
           context_.metaData->getConstantsBoolean("c_teak_notification") && context_.isNotificationsEnabled();
}

// Where the device itself says otherwise than the player, its own settings open.
void PopupMobileSettings::askForNotifications() {
    PopupFakeNotificationsAllowPrompt::show(context_, [this] {
        shell::INativeShell& shell = *context_.nativeShell;
        if (shell.notifications->getUserConsent() != shell.notifications->isPushNotificationEnabled())
            shell.notifications->openPushNotificationSettings();
        close();
    });
}

// Whoever logs in closes this popup when it is done.
void PopupMobileSettings::logInToGameCenter() {
    context_.dispatcher->dispatchKeyEvent("login.gamecenter", base::Value::record({{"finisher", shared_from_this()}}));
}

bool PopupMobileSettings::hasGameCenter() const {
    return context_.systemContext.isPlayerAgeQualified() && context_.nativeShell->social->isGCEnabled();
}

bool PopupMobileSettings::hasFacebook() const {
    return context_.dispatcher->hasKeyListener("login.facebook") && context_.systemContext.isPlayerAgeQualified() &&
           context_.viewMaster->game.isNormalWorld();
}

}  // namespace screens
