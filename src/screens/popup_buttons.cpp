// The buttons, tabs and texts of popups.
#include <algorithm>

#include "assets/simple_assets.h"
#include "clips/button_states.h"
#include "clips/find_child.h"
#include "clips/recyclable.h"
#include "clips/view_utils.h"
#include "content/meta_data.h"
#include "screens/button_effects.h"
#include "screens/clip_event_handler.h"

namespace screens {

using clips::ButtonState;
using clips::showState;
using clips::FindChild::byName;
using stage::Clip;

namespace {

// Some frame of the symbol has a part of this name.
bool isDrawn(std::string_view name, const stage::Symbol& symbol) {
    // Looks through the placements of the symbol and, by recursion, of each symbol within it. So
    // connectButtons can tell a button that stands on another frame from one that isn't drawn at
    // all.
    return std::any_of(symbol.placements.begin(), symbol.placements.end(), [&](const stage::Placement& part) {
        const auto* const inner = std::get_if<stage::SymbolPart>(&part.content);
        return part.name == name || (inner && isDrawn(name, **inner));
    });
}

}  // namespace

void ClipEventHandler::setTextField(std::string_view name, std::string_view textOrKey, stage::Container* container) const {
    // The last argument lets long texts shrink to fit the field; initButton passes false there
    // when the plate grows instead.
    context_.viewMaster->setText(ClipTexts::fieldOf(byName(name, container ? container : clip())), textOrKey, true);
}

void ClipEventHandler::setIcon(std::string_view name, std::string_view imageKey) const {
    clips::ViewUtils::replaceImgContainerIcon(byName<stage::Container>(name, clip()), imageKey, *context_.assetHash);
}

void ClipEventHandler::addCenteredImage(std::string_view imageKey, stage::Container* container, double scale) const {
    if (!container) return;
    const auto image = clips::RecyclableBitmap::make(imageKey, container, context_.assetHash);
    image->scaleX = image->scaleY = scale;
    // Moving it by half its size puts its middle on the container's origin: a picture of 80 by 60
    // lands at x = -40, y = -30.
    image->x = -image->width() / 2;
    image->y = -image->height() / 2;
}

stage::Container* ClipEventHandler::fetchImgCont(stage::Container* container, std::string_view name) const {
    return byName<stage::Container>(name, container ? container : clip());
}

stage::Container* ClipEventHandler::fetchAndClearImgCont(stage::Container* container, std::string_view name) const {
    stage::Container* const found = fetchImgCont(container, name);
    if (found) found->removeChildren();
    return found;
}

void ClipEventHandler::setFrame(std::string_view name, std::string_view label, stage::Container* container) const {
    if (auto* const part = byName<Clip>(name, container ? container : clip())) part->gotoAndStop(label);
}

// May run again at any time while the clip exists: each run asks `shown` anew, connects what shows
// and disconnects what doesn't. A button without `shown` counts as shown.
void ClipEventHandler::connectButtons() {
    for (const PopupButton& button : buttons_) {
        const bool shown = !button.shown || button.shown();
        auto* const art = byName<Clip>(button.name, clip());
        if (!art) {
            // A button may be missing from the present frame for a good reason, so there is a
            // warning only if it should show and no frame of the symbol has it.
            if (shown && !isDrawn(button.name, clip()->symbol()))
                context_.log->warning(".connectButtons: " + description_.clip + " has no button " + button.name, this);
            continue;
        }
        // centerButtons reads this flag, so the row must be centred after this has run.
        art->visible = shown;
        if (shown)
            connectButton(button.name);
        else
            control_.disconnectItem(*art);
    }
}

Clip* ClipEventHandler::connectButton(std::string_view name, const ButtonOptions& options) {
    auto* const button = byName<Clip>(name, options.container ? options.container : clip());
    if (button)
        connectButton(*button, options);
    else
        context_.log->warning(".connectButton: " + description_.clip + " has no button " + std::string(name), this);
    return button;
}

void ClipEventHandler::connectButton(Clip& button, const ButtonOptions& options) {
    using Tap = PopupMouseControl::Tap;
    if (options.isDefault) setDefaultButton(button.name);
    // With passEvent the tap is reported by object, which tells apart buttons of one name, such as
    // those in the rows of a list; otherwise the name is enough.
    control_.connectButtonWithMovieClip(button, options.passEvent ? Tap::object : Tap::name, options.hover);
    // Connecting also resets the look, so a button that disableButton has greyed comes back to
    // life when it is connected again.
    showState(&button, ButtonState::up);
    if (!options.hideImageAndCost) return;
    for (const char* part : {"img_container", "txt_cost"}) clips::ViewUtils::showChild(&button, part, false);
}

void ClipEventHandler::disconnectButton(std::string_view name, stage::Container* container) {
    control_.removeConnectedButton(name, container ? container : clip());
}

void ClipEventHandler::disableButton(std::string_view name) {
    // The button loses its taps first and its colour last. It has to be connected before this is
    // called, not after, since connectButton would show it as `up` again.
    disconnectButton(name);
    auto* const button = byName<Clip>(name, clip());
    if (pressed_.lock().get() == button) pressed_.reset();  // it stays grey when the finger has gone
    showState(button, ButtonState::disabled);
}

void ClipEventHandler::highlightButton(Clip& button, bool on) { showState(&button, on ? ButtonState::over : ButtonState::up); }

void ClipEventHandler::pressButton(Clip& button) {
    showState(&button, ButtonState::down);
    // Held weakly: the clip may be gone by the time the finger lifts, and releaseButton checks for
    // that.
    pressed_ = std::static_pointer_cast<Clip>(button.shared());
}

void ClipEventHandler::releaseButton() {
    // A button that has left the stage meanwhile is left alone. One that is still there goes to
    // `over` if the mouse is on a button of its name, else to `up`.
    if (const auto button = pressed_.lock(); button && button->stage())
        highlightButton(*button, context_.viewMaster->mouseOverBtn == button->name);
    pressed_.reset();
}

stage::DisplayObject* ClipEventHandler::getBg(const Clip& button) {
    // A button drawn with one plate for each state has `up`; a plainer one has just `bg`. Callers
    // have to expect null when there is neither.
    stage::DisplayObject* const plate = button.childByName("up");
    return plate ? plate : button.childByName("bg");
}

stage::DisplayObject* ClipEventHandler::resizeBg(const Clip& button, double contentWidth) {
    stage::DisplayObject* const plate = getBg(button);
    if (!plate) return nullptr;
    ViewMaster::resizeBg(*plate, contentWidth);
    // The other states are fitted to the plate after it has its new size, so the button doesn't
    // change its width when it lights up or is pressed. States that aren't drawn are skipped.
    for (const char* state : {"over", "down", "off", "bg_mask"})
        if (stage::DisplayObject* const other = button.childByName(state)) ViewMaster::fitTo(*other, *plate);
    return plate;
}

// Fills the fields and the icon first, then lines up those parts that have something to show, and
// widens the plate in between if it follows. The order matters: the widths can be added up only
// when the texts are in, and the row can be centred only on the final plate.
void ClipEventHandler::initButton(Clip* button, const ButtonFace& face) const {
    if (!button) return;
    auto* const label = byName<stage::TextField>("txt_label", button);
    auto* const cost = byName<stage::TextField>("txt_cost", button);
    auto* const icon = byName<stage::Container>("img_container", button);
    for (const auto& [field, text] : {std::pair{label, face.label}, {cost, face.cost}}) {
        if (!field) continue;
        // The field takes the width of its text, which the sum for the plate relies on; without it
        // the plate would follow the width of the empty field.
        if (face.plateFollows) field->setAutoSize(stage::AutoSize::centre);
        context_.viewMaster->setText(field, text, !face.plateFollows);
    }
    if (icon) {
        icon->visible = !face.icon.empty();
        if (icon->visible) clips::ViewUtils::replaceImgContainerIcon(icon, face.icon, *context_.assetHash);
    }

    constexpr double gap = 10;
    std::vector<stage::DisplayObject*> row;
    if (!face.label.empty() && label) row.push_back(label);
    // The icon goes before the label or right after it. The cost is added later and so ends the
    // row: label, icon, cost, or icon, label, cost.
    if (icon && icon->visible) row.insert(face.iconFirst ? row.begin() : row.end(), icon);
    if (!face.cost.empty() && cost) row.push_back(cost);
    // Besides having nothing to align, an empty row would make `row.size() - 1` below wrap around
    // to a huge number.
    if (row.empty()) return;
    if (face.plateFollows) {
        // One gap fewer than there are parts: a label of 80, an icon of 30 and a cost of 40 need 2
        // * 10 + 150 = 170.
        double width = gap * static_cast<double>(row.size() - 1);
        for (const stage::DisplayObject* part : row) width += part->width();
        resizeBg(*button, width);
    }
    if (const stage::DisplayObject* const plate = getBg(*button))
        clips::ViewUtils::alignObjects(clips::ViewUtils::Row::centre, plate, row, gap);
}

Clip* ClipEventHandler::initButton2(std::string_view name, const ButtonFace& face, const ButtonOptions& options) {
    // Connected before it is filled, so the face has the last word on whether the icon shows, even
    // with hideImageAndCost. A missing button gives null, which initButton ignores.
    Clip* const button = connectButton(name, options);
    initButton(button, face);
    return button;
}

void ClipEventHandler::simpleInitButtonHelper(Clip& button, std::string_view label, bool resizeBackground) {
    connectButton(button);
    initButton(&button, {.label = std::string(label), .plateFollows = resizeBackground});
}

Clip* ClipEventHandler::initBasicButton(std::string_view name, ButtonFace face, const ButtonOptions& options) {
    if (face.label.empty()) face.label = name;
    face.iconFirst = true;
    return initButton2(name, face, options);
}

void ClipEventHandler::centerButtons(const std::vector<std::string_view>& names, std::optional<double> gap) const {
    std::vector<stage::DisplayObject*> row;
    // Hidden and missing buttons are left out, so they leave no hole in the row.
    for (const std::string_view name : names)
        if (auto* const button = byName<Clip>(name, clip()); button && button->visible) row.push_back(button);
    const stage::DisplayObject* const border = byName("border", clip());
    // The row is centred on the `border` if the clip has one, because the bounds of the whole clip
    // also take in what sticks out of the frame. Without a gap from the caller the content
    // decides, with 6 as the fallback.
    clips::ViewUtils::alignObjects(clips::ViewUtils::Row::centre, border ? border : clip(), row,
                                   gap ? *gap : context_.metaData->getConstantsNumber("c_button_spacing", 6));
}

void ClipEventHandler::newButtonEffects() { control_.useNewEffects = true; }

// Connects a tab without hover, since its look tells which one is chosen. A tap reaches selectItem
// by name, and the look changes only when setTab is called.
Clip* ClipEventHandler::connectTab(std::string_view name, bool selected, stage::Container* container) {
    auto* const tab = byName<Clip>(name, container ? container : clip());
    if (!tab) return nullptr;
    control_.connectButtonWithMovieClip(*tab, PopupMouseControl::Tap::name, false);
    tabs_.push_back(std::static_pointer_cast<Clip>(tab->shared()));
    if (selected) chosenTab_ = tab;
    showState(tab, selected ? ButtonState::tabDown : ButtonState::tabUp);
    return tab;
}

void ClipEventHandler::setTab(const Clip* chosen) {
    // True when the tab was chosen already; then the looks are set again, but the rollover effect
    // on mobile isn't played a second time. With null, all tabs go up.
    const bool again = chosen == std::exchange(chosenTab_, chosen);
    for (const auto& tab : tabs_) {
        showState(tab.get(), tab.get() == chosen ? ButtonState::tabDown : ButtonState::tabUp);
        if (tab.get() == chosen && !again && context_.mobileVersion)
            ButtonEffects::makeButtonRollover(context_, *tab, control_.useNewEffects);
    }
}

void ClipEventHandler::disconnectTabs() {
    // The list is emptied before the loop, while the exchanged copy keeps the tabs alive until
    // each is disconnected.
    for (const auto& tab : std::exchange(tabs_, {})) control_.disconnectItem(*tab);
}

}  // namespace screens
