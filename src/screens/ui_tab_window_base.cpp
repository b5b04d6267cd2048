#include "screens/ui_tab_window_base.h"

#include "clips/find_child.h"

namespace screens {

stage::Clip* UITabWindowBase::connectButton(std::string_view name, stage::Container* container) {
    stage::Clip* const button = parent_.connectButton(name, {.container = container ? container : clip_});
    if (button) buttons_.push_back(button->shared());
    return button;
}

void UITabWindowBase::diconnectButton(std::string_view name, stage::Container* container) {
    if (auto* const button = clips::FindChild::byName<stage::Clip>(name, container ? container : clip_)) disconnectButton(*button);
}

void UITabWindowBase::disconnectButton(stage::DisplayObject& button) {
    parent_.control().disconnectItem(button);
    std::erase(buttons_, button.shared());
}

void UITabWindowBase::connectRowData(stage::DisplayObject& object, const content::BaseVO& row) {
    parent_.control().connectRowData(object, row);
    rows_.push_back(object.shared());
}

void UITabWindowBase::disconnectRowData(stage::DisplayObject& object) {
    parent_.control().disconnectRowData(object);
    std::erase(rows_, object.shared());
}

void UITabWindowBase::disconnectAllButtons() {
    while (!buttons_.empty()) disconnectButton(*buttons_.back());
}

void UITabWindowBase::disconnectAllRowData() {
    while (!rows_.empty()) disconnectRowData(*rows_.back());
}

void UITabWindowBase::destroy() {
    disconnectAllButtons();
    disconnectAllRowData();
}

}  // namespace screens
