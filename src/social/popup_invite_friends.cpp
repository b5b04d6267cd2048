#include "social/popup_invite_friends.h"

#include "commands/server_clock.h"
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

// The page's dialog answers for both buttons. Should it say nothing, the cross comes back.
void PopupInviteFriends::invite() {
    if (context_.platform->page->available()) {
        constexpr std::int64_t untilCross = 1500;
        disconnectButton("s_btn_invite");
        clips::ViewUtils::showChild(clip(), "btn_close", false);
        cross_ = context_.platform->timers->after(untilCross, [this] { clips::ViewUtils::showChild(clip(), "btn_close", !isNewUser_); });
    }
    inviteFriends(context_, base::guarded(this, [this] { leave(); }));
}

void PopupInviteFriends::leave() {
    slideOutThenClose(base::guarded(this, [this] { finished_(); }));
}

}  // namespace social
