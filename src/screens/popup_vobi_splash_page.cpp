#include "screens/popup_vobi_splash_page.h"

#include "assets/asset_groups.h"

namespace screens {

PopupVobiSplashPage::PopupVobiSplashPage(game::CorvaneContext& context)
    : Popup(context, {.id = "popupVobiSplashPage", .clip = "popup_vobi_feedback"}) {
    buttons_ = {
        {"btn_close", [this] { slideOutThenClose(); }},
        {"s_continue_to_game", [this] { slideOutThenClose(); }},
    };
    setNextButton("s_continue_to_game");
}

void PopupVobiSplashPage::show(game::CorvaneContext& context, std::string_view imageKey, int quantity, base::Callback<void()> closed) {
    PopupVobiSplashPage& popup = getInstance(context);
    popup.imageKey_ = imageKey;
    popup.quantity_ = quantity;
    popup.closed_ = std::move(closed);
    context.systemContext.assetGroups->loadAssets({popup.imageKey_}, base::on<&PopupVobiSplashPage::showLoaded>(&popup),
                                                  assets::Spinner::scrim);
}

void PopupVobiSplashPage::showLoaded() {
    afterClose(std::exchange(closed_, nullptr));
    open();
}

void PopupVobiSplashPage::initEveryTime() {
    addToContainer(*context_.introLayer);
    setIcon("reward_image", imageKey_);
    setTextField("reward_amount", formatted(quantity_));
}

}  // namespace screens
