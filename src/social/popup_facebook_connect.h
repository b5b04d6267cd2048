#pragma once
#include "screens/popup.h"

namespace social {

// Whether the player wants to play with friends, and what the first login brings. `finished`: once, when it is over, whatever came of it.
class PopupFacebookConnect : public screens::Popup<PopupFacebookConnect> {
public:
    explicit PopupFacebookConnect(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, base::Callback<void()> finished = {});

private:
    void initEveryTime() override;
    void leave();

    base::Once<> finished_;
};

}  // namespace social
