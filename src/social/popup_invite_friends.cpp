#include "social/popup_invite_friends.h"

#include "social/invite_tab_component.h"
#include "social/isocial_networks.h"

namespace social {

PopupInviteFriends::PopupInviteFriends(game::CorvaneContext& context)
    : Popup(context, {.id = "inviteFriends", .clip = "popup_social_invitePrompt"}) {
    buttons_ = {{"btn_close", [this] { leave(); }, [this] { return !isNewUser_; }, "invite_close_click"},
                {"s_btn_invite", [this] { invite(); }, {}, "invite_button_click"}};
}

void PopupInviteFriends::show(game::CorvaneContext& context, bool isNewUser, base::Callback<void()> finished) {
    constexpr const char* lastShown = "ps_invite_popup_last_shown_ts";
    constexpr double day = 86400;
    PopupInviteFriends& popup = getInstance(context);
    const auto now = static_cast<double>(context.serverClock->curServerTime());
    const bool connected = context.nativeShell->social->facebookConnected();
    if (popup.isOpen() || !connected || (!isNewUser && context.scalarUtil->getScalar(lastShown) + day > now)) return finished();
    if (!isNewUser) context.scalarUtil->setScalar(lastShown, now, true);
    popup.isNewUser_ = isNewUser;
    popup.finished_ = std::move(finished);
    popup.open();
}

void PopupInviteFriends::initEveryTime() {
    newButtonEffects();
    setDefaultButton("s_btn_invite");
}

void PopupInviteFriends::invite() {
    inviteFriends(context_, base::guarded(this, [this] { leave(); }));
}

void PopupInviteFriends::leave() {
    slideOutThenClose(base::guarded(this, [this] { finished_(); }));
}

}  // namespace social
