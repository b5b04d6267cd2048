// The buttons, tabs and texts of popups.
#include <algorithm>

#include "assets/simple_assets.h"
#include "frame/button_states.h"
#include "frame/find_child.h"
#include "frame/view_utils.h"
#include "screens/button_effects.h"
#include "screens/clip_event_handler.h"

namespace screens {

using frame::ButtonState;
using frame::showState;
using frame::FindChild::byName;
using stage::Clip;

void ClipEventHandler::setText(std::string_view name, std::string_view textOrKey) const {
    context_.viewMaster->setText(ClipTexts::fieldOf(byName(name, clip())), textOrKey, true);
}

void ClipEventHandler::setIcon(std::string_view name, std::string_view imageKey) const {
    frame::ViewUtils::replaceImgContainerIcon(byName<stage::Container>(name, clip()), imageKey, *context_.assetHash);
}

void ClipEventHandler::connectButtons() {
    for (const PopupButton& button : buttons_) {
        auto* const art = byName<Clip>(button.name, clip());
        if (!art) continue;
        art->visible = !button.shown || button.shown();
        if (art->visible)
            connectButton(button.name);
        else
            control_.disconnect(*art);
    }
}

Clip* ClipEventHandler::connectButton(std::string_view name, stage::Container* container) {
    auto* const button = byName<Clip>(name, container ? container : clip());
    if (!button) return nullptr;
    control_.connectButton(*button);
    showState(button, ButtonState::up);
    return button;
}

void ClipEventHandler::disconnectButton(std::string_view name, stage::Container* container) {
    if (auto* const button = byName<Clip>(name, container ? container : clip())) control_.disconnect(*button);
}

void ClipEventHandler::disableButton(std::string_view name) {
    disconnectButton(name);
    showState(byName<Clip>(name, clip()), ButtonState::disabled);
}

void ClipEventHandler::highlightButton(Clip& button, bool on) { showState(&button, on ? ButtonState::over : ButtonState::up); }

void ClipEventHandler::pressButton(Clip& button) {
    showState(&button, ButtonState::down);
    pressed_ = std::static_pointer_cast<Clip>(button.shared());
}

void ClipEventHandler::releaseButton() {
    if (const auto button = pressed_.lock(); button && button->stage())
        highlightButton(*button, context_.viewMaster->mouseOverBtn == button->name);
    pressed_.reset();
}

void ClipEventHandler::setFace(Clip* button, const ButtonFace& face) const {
    if (!button) return;
    auto* const label = byName<stage::TextField>("txt_label", button);
    auto* const cost = byName<stage::TextField>("txt_cost", button);
    auto* const icon = byName<stage::Container>("img_container", button);
    for (const auto& [field, text] : {std::pair{label, face.label}, {cost, face.cost}}) {
        if (!field) continue;
        if (face.plateFollows) field->setAutoSize(stage::AutoSize::centre);
        context_.viewMaster->setText(field, text, !face.plateFollows);
    }
    if (icon) {
        icon->visible = !face.icon.empty();
        if (icon->visible) frame::ViewUtils::replaceImgContainerIcon(icon, face.icon, *context_.assetHash);
    }

    constexpr double gap = 10;
    std::vector<stage::DisplayObject*> row;
    if (!face.label.empty() && label) row.push_back(label);
    if (icon && icon->visible) row.insert(face.iconFirst ? row.begin() : row.end(), icon);
    if (!face.cost.empty() && cost) row.push_back(cost);
    stage::DisplayObject* plate = button->childByName("up");
    if (!plate) plate = button->childByName("bg");
    if (!plate || row.empty()) return;
    if (face.plateFollows) {
        double width = gap * static_cast<double>(row.size() - 1);
        for (const stage::DisplayObject* part : row) width += part->width();
        ViewMaster::resizeBg(*plate, width);
        for (const char* state : {"over", "down", "off", "bg_mask"})
            if (stage::DisplayObject* const other = button->childByName(state)) ViewMaster::fitTo(*other, *plate);
    }
    frame::ViewUtils::alignObjects(frame::ViewUtils::Row::centre, plate, row, gap);
}

void ClipEventHandler::centerButtons(const std::vector<std::string_view>& names, double gap) const {
    std::vector<stage::DisplayObject*> row;
    for (const std::string_view name : names)
        if (auto* const button = byName<Clip>(name, clip()); button && button->visible) row.push_back(button);
    const stage::DisplayObject* const border = byName("border", clip());
    frame::ViewUtils::alignObjects(frame::ViewUtils::Row::centre, border ? border : clip(), row, gap);
}

Clip* ClipEventHandler::connectTab(std::string_view name, bool selected) {
    auto* const tab = byName<Clip>(name, clip());
    if (!tab) return nullptr;
    control_.connectButton(*tab, PopupMouseControl::Tap::name, false);
    tabs_.push_back(std::static_pointer_cast<Clip>(tab->shared()));
    if (selected) chosenTab_ = tab;
    showState(tab, selected ? ButtonState::tabDown : ButtonState::tabUp);
    return tab;
}

void ClipEventHandler::setTab(const Clip* chosen) {
    const bool again = chosen == std::exchange(chosenTab_, chosen);
    for (const auto& tab : tabs_) {
        showState(tab.get(), tab.get() == chosen ? ButtonState::tabDown : ButtonState::tabUp);
        if (tab.get() == chosen && !again && context_.mobileVersion) ButtonEffects::makeButtonRollover(context_, *tab);
    }
}

void ClipEventHandler::disconnectTabs() {
    for (const auto& tab : std::exchange(tabs_, {})) control_.disconnect(*tab);
}

}  // namespace screens
