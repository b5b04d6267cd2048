/*
 * Runs one popup through the states of logging in and out, and offers two login helpers to other
 * popups. The table gives each state its texts and its button; become switches the open popup from
 * one to the next, and act starts the network call whose answer leads to another become. waits_
 * marks a call under way, and finished_ belongs to whoever asked and runs when the matter is over.
 * Both must survive the app being left in the middle of a call, which is why become also handles a
 * closed popup.
 */
#include "social/popup_facebook_connect_feedback.h"

#include <algorithm>

#include "assets/spinner_hold.h"
#include "social/isocial_networks.h"
#include "social/soma/soma_controller.h"

namespace social {
namespace {

using Question = PopupFacebookConnectFeedback;

constexpr const char *actButton = "btn_fb", *okay = "s_fbconnect_logout_feedback_button";

// The button decides what a press does: actButton leads to act and its network call, okay only
// leaves. The label is the text put on that button.
struct State {
    std::string_view name;
    const char *title, *text, *button, *label;
};
constexpr State states[] = {
    {Question::LOGIN_CONFIRM, "s_fbconnect_logout_confirm_title", "s_fbconnect_connect_confirm_nobonus_des", actButton,
     "s_fbconnect_try_again_button"},
    {Question::LOGIN_SUCCESS, "s_fbconnect_success_title", "s_fbconnect_success_des", okay, okay},
    {Question::LOGIN_FAILURE, "s_fbconnect_try_again_title", "s_fbconnect_try_again_des", actButton, "s_fbconnect_try_again_button"},
    {Question::LOGOUT_CONFIRM, "s_fbconnect_logout_confirm_title", "s_fbconnect_logout_confirm_des", actButton,
     "s_fbconnect_logout_confirm_button"},
    {Question::LOGOUT_SUCCESS, "s_fbconnect_logout_feedback_title", "s_fbconnect_logout_feedback_des", okay, okay},
    {Question::LOGOUT_FAILURE, "s_fbconnect_try_again_title", "s_fbconnect_try_again_des", okay, okay},
    {Question::GC_LOGGED_IN, "s_gamecenter_connect_title", "s_gamecenter_connect_des", okay, "s_gamecenter_connect_button"},
};

}  // namespace

PopupFacebookConnectFeedback::PopupFacebookConnectFeedback(game::CorvaneContext& context)
    : Popup(context, {.id = "fbConnectFeedback", .clip = "popup_social_fbFeedback"}) {
    buttons_ = {{"btn_close", [this] { leave(); }, {}, "fbConnectFeedback_close_click"},
                {actButton, [this] { act(); }, {}, "fbConnectFeedback_fbButton_click"},
                {okay, [this] { leave(); }, {}, "fbConnectFeedback_logoutButton_click"}};
}

void PopupFacebookConnectFeedback::show(game::CorvaneContext& context, std::string_view state, base::Callback<void()> finished) {
    PopupFacebookConnectFeedback& popup = getInstance(context);
    popup.finished_();  // of whoever asked before
    popup.finished_ = std::move(finished);
    // An open popup changes in place. A closed one needs state_ set before open, because
    // initEveryTime reads it.
    if (popup.isOpen()) return popup.become(state);
    popup.state_ = state;
    popup.open();
}

void PopupFacebookConnectFeedback::initEveryTime() {
    newButtonEffects();
    if (context_.platform->device.isPhone())
        context_.platform->application->deactivated.add(base::on<&PopupFacebookConnectFeedback::leaveWithApp>(this));
    become(state_);
}

void PopupFacebookConnectFeedback::removeConnections() {
    // Reset at closing, so a call that was under way doesn't block the button the next time the
    // popup opens.
    waits_ = false;
    context_.platform->application->deactivated.remove(base::on<&PopupFacebookConnectFeedback::leaveWithApp>(this));
}

void PopupFacebookConnectFeedback::become(std::string_view name) {
    state_ = name;
    waits_ = false;
    if (!isOpen()) {  // it has closed with the app, and whoever has asked still waits
        // A success needs no more words, so the caller simply goes on. Any other state opens the
        // popup again, and initEveryTime comes back here with the same state: a LOGIN_FAILURE that
        // arrives after the app was left is thus still shown. Without a waiting caller nothing
        // happens.
        if (finished_) state_ == LOGIN_SUCCESS || state_ == LOGOUT_SUCCESS ? finished_() : open();
        return;
    }
    // The name has to be one of the table's, since the search result is used without a check.
    const State& state = *std::ranges::find(states, name, &State::name);
    setTextField("txt_title", state.title);
    setTextField("txt_label", state.text, clip());
    // Just one of the two buttons is visible. The names are compared as text, not as pointers.
    for (const char* const button : {actButton, okay})
        clips::FindChild::byName(button, clip())->visible = button == std::string_view(state.button);
    setTextField(state.button, state.label);
    setDefaultButton(state.button);
}

void PopupFacebookConnectFeedback::act() {
    // A second press during a call is ignored, so two logins or logouts can't overlap.
    if (waits_) return;
    // Only LOGOUT_CONFIRM logs out; the other states with this button log in. waits_ takes the
    // return value, so if no call has begun the button stays usable.
    if (state_ == LOGOUT_CONFIRM)
        waits_ = context_.nativeShell->social->logoutOfFBNetwork(
            base::guarded(this, [this](SOMAStatus status) { become(status.succeeded() ? LOGOUT_SUCCESS : LOGOUT_FAILURE); }));
    else
        waits_ = logIn(*this, [this](bool connected) { become(connected ? LOGIN_SUCCESS : LOGIN_FAILURE); });
}

void PopupFacebookConnectFeedback::leave() {
    slideOutThenClose(base::guarded(this, [this] { finished_(); }));
}

// The player has turned to something else: what should follow doesn't, unless a network still answers.
void PopupFacebookConnectFeedback::leaveWithApp() {
    // With no call under way the caller is forgotten before closing. During a call finished_
    // stays, and become uses it when the answer comes.
    if (!waits_) finished_.clear();
    close();
}

// Starts a Facebook login with a spinner over the popup. Returns false if none has begun; then no
// spinner shows and ended isn't called from here.
bool logIn(screens::ClipEventHandler& popup, base::Callback<void(bool)> ended) {
    const game::CorvaneContext& context = popup.context();
    const auto spinner = std::make_shared<assets::SpinnerHold>();
    // Builds the callback for either outcome. The inner function copies the shared spinner and
    // ended, so it can run long after logIn has returned.
    const auto end = [&](bool connected) {
        return base::guarded(&popup, [spinner, ended, connected] {
            spinner->hide();
            ended(connected);
        });
    };
    if (!context.nativeShell->social->facebookConnect(end(true), end(false))) return false;
    spinner->show(context, {.limit = patienceWithPeople});
    // Closing the popup takes the spinner away too, even if the network hasn't answered yet.
    popup.afterClose([spinner] { spinner->hide(); });
    return true;
}

void logInOrSaySo(screens::ClipEventHandler& popup, base::Callback<void()> connected) {
    game::CorvaneContext& context = popup.context();
    logIn(popup, [&popup, &context, connected = std::move(connected)](bool isIn) {
        if (isIn) return connected();
        if (!popup.isOpen()) return;  // the player has turned to something else
        // Runs when the feedback popup is done, however the player left it. It therefore asks
        // whether he is signed in now: a second try that worked leads to connected, a dismissed
        // popup to nothing.
        const auto triedAgain = [&context, connected] {
            if (context.nativeShell->social->isFacebookLoggedIn()) connected();
        };
        PopupFacebookConnectFeedback::show(context, PopupFacebookConnectFeedback::LOGIN_FAILURE, base::guarded(&popup, triedAgain));
    });
}

}  // namespace social
