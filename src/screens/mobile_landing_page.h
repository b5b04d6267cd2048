#pragma once
#include "screens/popup.h"

namespace screens {

// The first page of the game, where the content asks for one: play, or connect to Facebook first. It goes when the map or the kitchen
// shows.
class MobileLandingPage : public Popup<MobileLandingPage> {
public:
    explicit MobileLandingPage(game::CorvaneContext& context);
    // Each is called once. `loggedIn` comes when the session has begun anew with the other account.
    static void show(game::CorvaneContext& context, base::Callback<void()> play, base::Callback<void()> loggedIn);

private:
    void initEveryTime() override;
    void switchAccount();
    bool showsFacebook() const;

    base::Once<> play_, loggedIn_;
};

}  // namespace screens
