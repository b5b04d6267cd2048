#pragma once
#include "screens/popup.h"

namespace social {

// Asks once a day whether to invite friends.
class PopupInviteFriends : public screens::Popup<PopupInviteFriends> {
public:
    explicit PopupInviteFriends(game::CorvaneContext& context);
    // `isNewUser`: whenever it is wanted, and without a cross. `finished`: it has closed, or there was nothing to ask.
    static void show(game::CorvaneContext& context, bool isNewUser = false, base::Callback<void()> finished = {});

private:
    void initEveryTime() override;
    void invite();
    void leave();

    bool isNewUser_ = false;
    platform::Timers::Timer cross_;
    base::Once<> finished_;
};

}  // namespace social
