#pragma once
#include "screens/popup.h"

namespace screens {

// Shows a reward that came with a link or a notification, as soon as its picture is there. `closed` comes in any case.
class PopupVobiSplashPage : public Popup<PopupVobiSplashPage> {
public:
    explicit PopupVobiSplashPage(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, std::string_view imageKey, int quantity, base::Callback<void()> closed = {});

private:
    void initEveryTime() override;
    void showLoaded();

    std::string imageKey_;
    int quantity_ = 0;
    base::Callback<void()> closed_;
};

}  // namespace screens
