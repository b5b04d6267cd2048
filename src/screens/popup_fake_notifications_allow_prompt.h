#pragma once
#include "screens/popup.h"

namespace screens {

// The game's own question, before that of the device, whether it may send notifications. `answered` comes when the popup has closed.
class PopupFakeNotificationsAllowPrompt : public Popup<PopupFakeNotificationsAllowPrompt> {
public:
    explicit PopupFakeNotificationsAllowPrompt(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, base::Callback<void()> answered = {});

private:
    void answer(bool allowed);

    base::Once<> answered_;
};

}  // namespace screens
