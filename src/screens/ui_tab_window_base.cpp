#include "screens/ui_tab_window_base.h"

namespace screens {

void UITabWindowBase::init(stage::Clip& clip) {
    clip_ = std::static_pointer_cast<stage::Clip>(clip.shared());
    connectButtons();
    initEveryTime();
}

void UITabWindowBase::destroy() {
    if (!clip_) return;
    removeConnections();
    disconnectTabs();
    disconnectAllButtons();
    disconnectAllRowData();
    clip_ = nullptr;
}

}  // namespace screens
