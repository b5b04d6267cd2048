#include "screens/popup_notice.h"

namespace screens {

PopupNotice::PopupNotice(game::CorvaneContext& context)
    : Popup(context, {.id = "mobileUpdateClip", .clip = "popup_system_update", .important = true}) {
    buttons_ = {
        {"btn_close", [this] { dismiss(); }, [this] { return notice_.canClose; }, "notice_close_click"},
        {"s_system_update_continue", [this] { press(); }, [this] { return !notice_.button.empty(); }, "notice_continue_click"},
    };
    setNextButton("s_system_update_continue");
}

void PopupNotice::show(game::CorvaneContext& context, Notice notice) {
    PopupNotice& popup = getInstance(context);
    if (popup.isForcedUpdate()) return;
    // What must be told waits until the player has read what is there.
    if (popup.isVisible() && notice.isForcedUpdate) return popup.afterClose([&context, notice] { show(context, notice); });
    if (popup.isVisible()) return;
    popup.notice_ = std::move(notice);
    popup.open();
}

void PopupNotice::initEveryTime() {
    setTextField("s_system_update_title", notice_.title);
    setTextField("s_system_update_desc", notice_.body);
    setTextField("s_system_update_continue", notice_.button);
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
