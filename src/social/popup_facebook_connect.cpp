#include "social/popup_facebook_connect.h"

#include "social/invite_tab_component.h"
#include "social/isocial_networks.h"
#include "social/popup_facebook_connect_feedback.h"

namespace social {

PopupFacebookConnect::PopupFacebookConnect(game::CorvaneContext& context)
    : Popup(context, {.id = "fbConnect", .clip = "popup_social_fbConnect"}) {
    buttons_ = {{"btn_close", [this] { leave(); }, {}, "fbConnect_close_click"},
                {"s_fbconnect_no_thanks", [this] { leave(); }, {}, "fbConnect_button_no_click"},
                {"s_fbconnect_connect", [this] { connect(); }, {}, "fbConnect_button_click"}};
}

void PopupFacebookConnect::show(game::CorvaneContext& context, base::Callback<void()> finished) {
    PopupFacebookConnect& popup = getInstance(context);
    if (popup.isOpen() || context.viewMaster->isPopupShowing("fbConnect")) return finished();
    popup.finished_ = std::move(finished);
    popup.open();
}

void PopupFacebookConnect::initEveryTime() {
    newButtonEffects();
    setTextField("reward_amount", "x" + std::to_string(connectBonus(context_)));
    setDefaultButton("s_fbconnect_connect");
}

void PopupFacebookConnect::connect() {
    const auto triedAgain = [this] {
        if (context_.nativeShell->social->isFacebookLoggedIn()) leave();
    };
    const auto failed = [this, triedAgain] {
        if (!isOpen()) return;  // the player has turned to something else
        PopupFacebookConnectFeedback::show(context_, PopupFacebookConnectFeedback::LOGIN_FAILURE, base::guarded(this, triedAgain));
    };
    context_.nativeShell->social->facebookConnect(base::guarded(this, [this] { leave(); }), base::guarded(this, failed));
}

void PopupFacebookConnect::leave() {
    slideOutThenClose(base::guarded(this, [this] { finished_(); }));
}

}  // namespace social
