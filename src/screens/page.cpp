/*
 * Helps a page to fill the named parts of its clip and to connect buttons, tabs and row data to
 * the mouse control. Where no container is given, names are looked up in the page's own clip. What
 * gets connected is also kept here in lists of shared pointers, so that it can be disconnected
 * later even if it has left the clip by then. Connecting and disconnecting should therefore go
 * through these methods, which keep the lists and the control in step.
 */
#include "screens/page.h"

#include <algorithm>
#include <utility>

#include "assets/simple_assets.h"
#include "clips/button_states.h"
#include "clips/find_child.h"
#include "clips/recyclable.h"
#include "clips/view_utils.h"
#include "content/meta_data.h"
#include "screens/button_effects.h"

namespace screens {

using clips::ButtonState;
using clips::showState;
using clips::FindChild::byName;
using stage::Clip;

namespace {

// Some frame of the symbol has a part of this name.
bool isDrawn(std::string_view name, const stage::Symbol& symbol) {
    // A placement counts by its own name or by any name inside its symbol, however deeply nested.
    return std::any_of(symbol.placements.begin(), symbol.placements.end(), [&](const stage::Placement& part) {
        const auto* const inner = std::get_if<stage::SymbolPart>(&part.content);
        return part.name == name || (inner && isDrawn(name, **inner));
    });
}

}  // namespace

// Only what no frame has: the others come and go.
void Page::reportMissing(std::string_view what, std::string_view name, const stage::Container* container) const {
    const auto* const art = dynamic_cast<const Clip*>(container);
    // A plain container has no symbol to look into, so a missing part is reported there at once.
    if (!container || (art && isDrawn(name, art->symbol()))) return;
    const std::string place = art ? art->symbol().linkageName : container->name;
    // The insertion succeeds just the first time, so each pair of place and name is logged once,
    // however often the page asks for it.
    if (reported_.insert(place + "." + std::string(name)).second)
        context_.log->warning("." + std::string(what) + ": " + place + " has no " + std::string(name), this);
}

std::string Page::formatted(double amount) const { return context_.viewMaster->getNumberFormatter().number(amount); }

void Page::setTextField(std::string_view name, std::string_view textOrKey, stage::Container* container) const {
    if (!container) container = clip();
    if (auto* const field = ClipTexts::fieldOf(byName(name, container)))
        context_.viewMaster->setText(field, textOrKey, true);
    else
        reportMissing("setTextField", name, container);
}

void Page::setIcon(std::string_view name, std::string_view imageKey, stage::Container* container) const {
    clips::ViewUtils::replaceImgContainerIcon(byName<stage::Container>(name, container ? container : clip()), imageKey,
                                              *context_.assetHash);
}

void Page::addCenteredImage(std::string_view imageKey, stage::Container* container, double scale) const {
    if (!container) return;
    const auto image = clips::RecyclableBitmap::make(imageKey, container, context_.assetHash);
    image->scaleX = image->scaleY = scale;
    // Puts the centre on the origin of the container: a width of 80 gives x -40. The scale is set
    // before the size is read.
    image->x = -image->width() / 2;
    image->y = -image->height() / 2;
}

stage::Container* Page::fetchImgCont(stage::Container* container, std::string_view name) const {
    return byName<stage::Container>(name, container ? container : clip());
}

stage::Container* Page::fetchAndClearImgCont(stage::Container* container, std::string_view name) const {
    stage::Container* const found = fetchImgCont(container, name);
    if (found) found->removeChildren();
    return found;
}

void Page::setFrame(std::string_view name, std::string_view label, stage::Container* container) const {
    if (auto* const part = byName<Clip>(name, container ? container : clip())) part->gotoAndStop(label);
}

// A button without a condition counts as shown. Hidden ones are disconnected too, so a later run
// can take back what an earlier one has connected. A missing part is reported only if it ought to
// show.
void Page::connectButtons() {
    for (const PageButton& button : buttons_) {
        const bool shown = !button.shown || button.shown();
        auto* const art = byName<Clip>(button.name, clip());
        if (!art && shown) reportMissing("connectButtons", button.name, clip());
        if (!art) continue;
        art->visible = shown;
        if (shown)
            connectButton(button.name);
        else
            disconnectButton(button.name);
    }
}

// False tells the caller that the page has no such button. A button without an action closes the
// page.
bool Page::pressOwnButton(std::string_view name) {
    const auto button = std::ranges::find(buttons_, name, &PageButton::name);
    if (button == buttons_.end()) return false;
    // Without a clue of its own, "btn_goals" would leave "btn_goals_click".
    context_.addClue(button->clue.empty() ? button->name + "_click" : button->clue);
    button->action ? button->action() : slideOutThenClose();
    return true;
}

Clip* Page::connectButton(std::string_view name, const ButtonOptions& options) {
    auto* const button = byName<Clip>(name, options.container ? options.container : clip());
    if (button)
        connectButton(*button, options);
    else
        reportMissing("connectButton", name, options.container ? options.container : clip());
    return button;
}

void Page::connectButton(Clip& button, const ButtonOptions& options) {
    using Tap = PopupMouseControl::Tap;
    if (options.isDefault) setDefaultButton(button.name);
    control().connectButtonWithMovieClip(button, options.passEvent ? Tap::object : Tap::name, options.hover);
    // The shared pointer keeps the button alive until it is disconnected, even if a frame change
    // removes it from the clip.
    connected_.push_back(button.shared());
    showState(&button, ButtonState::up);
    if (!options.hideImageAndCost) return;
    for (const char* part : {"img_container", "txt_cost"}) clips::ViewUtils::showChild(&button, part, false);
}

void Page::disconnectButton(std::string_view name, stage::Container* container) {
    const Clip* const button = control().removeConnectedButton(name, container ? container : clip());
    // The control tells which button it has let go; with null nothing is erased, since the list
    // holds real buttons.
    std::erase_if(connected_, [&](const auto& one) { return one.get() == button; });
}

void Page::disconnectAllButtons() {
    // An entry is dropped after the control has let go of it, so the object lives through that
    // call.
    for (; !connected_.empty(); connected_.pop_back()) control().disconnectItem(*connected_.back());
}

void Page::connectRowData(stage::DisplayObject& object, const content::BaseVO& row) {
    control().connectRowData(object, row);
    // Remembered for `disconnectAllRowData`, which could not find the object by name.
    withRow_.push_back(object.shared());
}

void Page::disconnectRowData(stage::DisplayObject& object) {
    control().disconnectRowData(object);
    std::erase(withRow_, object.shared());
}

void Page::disconnectAllRowData() {
    for (; !withRow_.empty(); withRow_.pop_back()) control().disconnectRowData(*withRow_.back());
}

void Page::disableButton(std::string_view name) {
    disconnectButton(name);
    control().releaseButton();  // it stays grey when the finger has gone
    // The grey state comes last, so that nothing done by the two calls above can replace it.
    showState(byName<Clip>(name, clip()), ButtonState::disabled);
}

// "up" goes before "bg"; a button with neither gives null, which callers must expect.
stage::DisplayObject* Page::getBg(const Clip& button) {
    stage::DisplayObject* const plate = button.childByName("up");
    return plate ? plate : button.childByName("bg");
}

stage::DisplayObject* Page::resizeBg(const Clip& button, double contentWidth) {
    stage::DisplayObject* const plate = getBg(button);
    if (!plate) return nullptr;
    ViewMaster::resizeBg(*plate, contentWidth);
    // The plates of the other states take the size of the new one, else the button would change
    // its size when pressed or switched off.
    for (const char* state : {"over", "down", "off", "bg_mask"})
        if (stage::DisplayObject* const other = button.childByName(state)) ViewMaster::fitTo(*other, *plate);
    return plate;
}

// Fills the parts that the button has, then centres those in use on the plate. Parts that are
// absent are passed over.
void Page::initButton(Clip* button, const ButtonFace& face) const {
    if (!button) return;
    auto* const label = byName<stage::TextField>("txt_label", button);
    auto* const cost = byName<stage::TextField>("txt_cost", button);
    auto* const icon = byName<stage::Container>("img_container", button);
    for (const auto& [field, text] : {std::pair{label, face.label}, {cost, face.cost}}) {
        if (!field) continue;
        // Set before the text, because the width of the field is added up below to size the plate.
        if (face.plateFollows) field->setAutoSize(stage::AutoSize::centre);
        context_.viewMaster->setText(field, text, !face.plateFollows);
    }
    if (icon) {
        // A face without an icon hides the container, which then takes no room in the row either.
        icon->visible = !face.icon.empty();
        if (icon->visible) clips::ViewUtils::replaceImgContainerIcon(icon, face.icon, *context_.assetHash);
    }

    constexpr double gap = 10;
    std::vector<stage::DisplayObject*> row;
    if (!face.label.empty() && label) row.push_back(label);
    // Only the label can be in the row by now, so the icon goes before or after it, and the cost
    // follows both.
    if (icon && icon->visible) row.insert(face.iconFirst ? row.begin() : row.end(), icon);
    if (!face.cost.empty() && cost) row.push_back(cost);
    // Also guards the subtraction below: the size is unsigned, and 0 - 1 would wrap to a huge
    // number of gaps.
    if (row.empty()) return;
    if (face.plateFollows) {
        // Parts of 60, 30 and 40 have two gaps between them: 20 + 130 makes 150.
        double width = gap * static_cast<double>(row.size() - 1);
        for (const stage::DisplayObject* part : row) width += part->width();
        resizeBg(*button, width);
    }
    if (const stage::DisplayObject* const plate = getBg(*button))
        clips::ViewUtils::alignObjects(clips::ViewUtils::Row::centre, plate, row, gap);
}

Clip* Page::initButton2(std::string_view name, const ButtonFace& face, const ButtonOptions& options) {
    // Connecting comes first, so an icon in the face shows again even where `hideImageAndCost` has
    // just hidden its container.
    Clip* const button = connectButton(name, options);
    initButton(button, face);
    return button;
}

void Page::simpleInitButtonHelper(Clip& button, std::string_view label, bool resizeBackground) {
    connectButton(button);
    initButton(&button, {.label = std::string(label), .plateFollows = resizeBackground});
}

Clip* Page::initBasicButton(std::string_view name, ButtonFace face, const ButtonOptions& options) {
    // The name doubles as the text or key of the label. The icon goes first here whatever the face
    // says.
    if (face.label.empty()) face.label = name;
    face.iconFirst = true;
    return initButton2(name, face, options);
}

void Page::centerButtons(const std::vector<std::string_view>& names, std::optional<double> gap) const {
    std::vector<stage::DisplayObject*> row;
    // Missing and hidden buttons are left out, so the others close up. This needs the visibility
    // to be settled before.
    for (const std::string_view name : names)
        if (auto* const button = byName<Clip>(name, clip()); button && button->visible) row.push_back(button);
    const stage::DisplayObject* const border = byName("border", clip());
    // A gap of 0 counts as given; the constant is read only when there is none.
    clips::ViewUtils::alignObjects(clips::ViewUtils::Row::centre, border ? border : clip(), row,
                                   gap ? *gap : context_.metaData->getConstantsNumber("c_button_spacing", 6));
}

Clip* Page::connectTab(std::string_view name, bool selected, stage::Container* container) {
    auto* const tab = byName<Clip>(name, container ? container : clip());
    if (!tab) return nullptr;
    control().connectTab(*tab);
    tabs_.push_back(std::static_pointer_cast<Clip>(tab->shared()));
    // A bare pointer, used for comparison; `tabs_` is what keeps the tab alive.
    if (selected) chosenTab_ = tab;
    showState(tab, selected ? ButtonState::tabDown : ButtonState::tabUp);
    return tab;
}

void Page::setTab(const Clip* chosen) {
    // Compares with the former choice while storing the new one. Choosing the same tab again sets
    // the states but plays no effect, and null leaves all tabs up.
    const bool again = chosen == std::exchange(chosenTab_, chosen);
    for (const auto& tab : tabs_) {
        showState(tab.get(), tab.get() == chosen ? ButtonState::tabDown : ButtonState::tabUp);
        if (tab.get() == chosen && !again && context_.mobileVersion)
            ButtonEffects::makeButtonRollover(context_, *tab, control().useNewEffects);
    }
}

void Page::disconnectTabs() {
    chosenTab_ = nullptr;
    // The list is emptied before the first tab is disconnected, while the loop holds the old
    // pointers until it ends.
    for (const auto& tab : std::exchange(tabs_, {})) control().disconnectItem(*tab);
}

}  // namespace screens
