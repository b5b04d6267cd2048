#pragma once
#include "screens/popup.h"

namespace social {

// Asks whether to log in or out where there is no present for it, and says how it went. `finished` comes once, when the popup has closed.
class PopupFacebookConnectFeedback : public screens::Popup<PopupFacebookConnectFeedback> {
public:
    static constexpr const char *LOGIN_CONFIRM = "loginConfirm", *LOGIN_SUCCESS = "loginSuccess", *LOGIN_FAILURE = "loginFailure",
                                *LOGOUT_CONFIRM = "logoutConfirm", *LOGOUT_SUCCESS = "logoutSuccess", *LOGOUT_FAILURE = "logoutFailure",
                                *GC_LOGGED_IN = "gcLoggedIn";

    explicit PopupFacebookConnectFeedback(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, std::string_view state, base::Callback<void()> finished = {});

private:
    void initEveryTime() override;
    void removeConnections() override;
    void become(std::string_view state);
    void act();
    void leave();
    void leaveWithApp();

    std::string state_;
    bool waits_ = false;  // for a network: its answer changes what stands here
    base::Once<> finished_;
};

// Signs the player in for a popup, which stays open meanwhile; a spinner turns as long as it does. False when nobody can be asked.
bool logIn(screens::ClipEventHandler& popup, base::Callback<void(bool connected)> ended);
// The same, and a message says so when it doesn't work. `connected`: the player is in, perhaps after another try from there.
void logInOrSaySo(screens::ClipEventHandler& popup, base::Callback<void()> connected);

}  // namespace social
