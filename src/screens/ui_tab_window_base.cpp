#include "screens/ui_tab_window_base.h"

namespace screens {

stage::Clip* UITabWindowBase::connectButton(std::string_view name, stage::Container* container) {
    stage::Clip* const button = parent_.connectButton(name, {.container = container ? container : clip_});
    if (button) connected_.push_back(button->shared());
    return button;
}

void UITabWindowBase::connectRowData(stage::DisplayObject& object, const content::BaseVO& row) {
    parent_.control().connectRowData(object, row);
    connected_.push_back(object.shared());
}

void UITabWindowBase::disconnect(stage::DisplayObject& object) {
    parent_.control().disconnectRowData(object);
    parent_.control().disconnect(object);
    std::erase(connected_, object.shared());
}

void UITabWindowBase::destroy() {
    while (!connected_.empty()) disconnect(*connected_.back());
}

}  // namespace screens
