/*
 * Asks the player to connect with Facebook and shows the reward for it. Closing, declining and a
 * successful login all go through leave, which slides the popup out and then calls finished_. A
 * failed login leaves this popup open while logInOrSaySo reports it.
 */
#include "social/popup_facebook_connect.h"

#include "social/invite_tab_component.h"
#include "social/popup_facebook_connect_feedback.h"

namespace social {

PopupFacebookConnect::PopupFacebookConnect(game::CorvaneContext& context)
    : Popup(context, {.id = "fbConnect", .clip = "popup_social_fbConnect"}) {
    buttons_ = {{"btn_close", [this] { leave(); }, {}, "fbConnect_close_click"},
                {"s_fbconnect_no_thanks", [this] { leave(); }, {}, "fbConnect_button_no_click"},
                {"s_fbconnect_connect", [this] { logInOrSaySo(*this, [this] { leave(); }); }, {}, "fbConnect_button_click"}};
}

void PopupFacebookConnect::show(game::CorvaneContext& context, base::Callback<void()> finished) {
    PopupFacebookConnect& popup = getInstance(context);
    // If the popup is already up, the new caller is told at once, and the finished_ of the earlier
    // caller stays untouched.
    if (popup.isOpen() || context.viewMaster->isPopupShowing("fbConnect")) return finished();
    popup.finished_ = std::move(finished);
    popup.open();
}

void PopupFacebookConnect::initEveryTime() {
    newButtonEffects();
    setIcon("img_container", connectBonusPicture(context_));
    setTextField("reward_amount", "x" + std::to_string(connectBonus(context_)));
    setDefaultButton("s_fbconnect_connect");
}

void PopupFacebookConnect::leave() {
    slideOutThenClose(base::guarded(this, [this] { finished_(); }));
}

}  // namespace social
