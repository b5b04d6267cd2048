/*
 * Asks for consent with a yes and a no button, hands the answer to the native notifications, and
 * then tells whoever opened it.
 */
#include "screens/popup_fake_notifications_allow_prompt.h"

#include "services/inotifications.h"
namespace screens {

PopupFakeNotificationsAllowPrompt::PopupFakeNotificationsAllowPrompt(game::CorvaneContext& context)
    : Popup(context, {.id = "mobilFakeUAClip", .clip = "popup_system_UA_sd"}) {
    buttons_ = {
        {"s_fakeUA_button_yes", [this] { answer(true); }},
        {"s_fakeUA_button_no", [this] { answer(false); }},
        {"btn_close", [this] { answer(false); }, [] { return false; }},  // the back key
    };
}

void PopupFakeNotificationsAllowPrompt::show(game::CorvaneContext& context, base::Callback<void()> answered) {
    // Stored before open(), so the callback is in place when a button can be pressed.
    getInstance(context).answered_ = std::move(answered);
    getInstance(context).open();
}

void PopupFakeNotificationsAllowPrompt::answer(bool allowed) {
    context_.nativeShell->notifications->setUserConsentForNotifications(allowed);
    // Closed first, so the callback finds the popup gone and may open another.
    close();
    answered_();
}

}  // namespace screens
