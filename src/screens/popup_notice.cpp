#include "screens/popup_notice.h"

namespace screens {

PopupNotice::PopupNotice(game::CorvaneContext& context)
    : Popup(context, {.id = "mobileUpdateClip", .clip = "popup_system_update", .important = true}) {
    buttons_ = {
        {"btn_close", [this] { dismiss(); }, [this] { return notice_.canClose; }},
        {"s_system_update_continue", [this] { press(); }, [this] { return !notice_.button.empty(); }},
    };
}

void PopupNotice::show(game::CorvaneContext& context, Notice notice) {
    PopupNotice& popup = getInstance(context);
    if (popup.isOpen()) return;
    popup.notice_ = std::move(notice);
    popup.open();
}

void PopupNotice::initEveryTime() {
    setText("s_system_update_title", notice_.title);
    setText("s_system_update_desc", notice_.body);
    setText("s_system_update_continue", notice_.button);
}

// Also by the back key, where there is no cross.
void PopupNotice::dismiss() {
    if (!isForcedUpdate()) slideOutThenClose(notice_.closed);
}

void PopupNotice::press() {
    if (notice_.address.empty() && !isForcedUpdate())
        slideOutThenClose(notice_.continued);
    else
        context_.platform->application->openAddress(notice_.address);
}

}  // namespace screens
