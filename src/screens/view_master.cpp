#include "screens/view_master.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "clips/control_harness.h"
#include "commands/player_values.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "reel/anim_control.h"
#include "reel/tweens.h"
#include "screens/clip_event_handler.h"
#include "shell/inative_shell.h"

namespace screens {
namespace {

constexpr const char* containerPrefix = "view-top-";

}  // namespace

ViewMaster::ViewMaster(game::CorvaneContext& context) : ClipTexts(context.systemContext), ScreenArt(context), context_(context) {}

// The game ends: nobody needs to hear of it any more.
ViewMaster::~ViewMaster() {
    for (; !views_.empty(); views_.pop_back()) {
        views_.back().harness->destroyListener = nullptr;
        views_.back().harness->destroy();
    }
    context_.systemContext.viewHarness = nullptr;
    popups_.clear();                // they close as they end
    context_.viewMaster = nullptr;  // a spinner that still turns is let go later
}

void ViewMaster::switchView(std::string_view id, const base::Callback<void()>& build, base::Callback<void()> closed) {
    const bool isAnother = !views_.empty() && views_.front().name != containerPrefix + std::string(id);
    if (isAnother) comeOutOfTheDark();
    clearStack();
    const auto container = stage::Container::make();
    context_.playfieldLayer->addChild(container);
    makeView(id, container, nullptr, std::move(closed));
    if (build) build();
}

// Scenes that hide the change themselves play above.
void ViewMaster::comeOutOfTheDark() const {
    const Scrim dark = makeScrim(*context_.introLayer, 1);
    context_.introLayer->setChildIndex(*dark, 0);
    dark->mouseEnabled = false;
    reel::Fade::make(*context_.pauseAnimControl->attachAnimList(dark.get(), dark), 1, 0,
                     {.dur = 350, .easing = reel::EASE_OUT, .killDob = true});
}

void ViewMaster::showPopup(std::string_view id, const base::Callback<void()>& build, base::Callback<void()> closed, double scrimAlpha,
                           bool important) {
    if (isViewShowing(id)) return;
    stage::Container& layer = *(important ? context_.importantPopupLayer : context_.popupLayer);
    const Scrim scrim = scrims_.emplace_back(makeScrim(layer, scrimAlpha));
    const std::string trigger = "tut_popup_shown_" + std::string(id);
    const auto harness = makeView(id, makeScrim(layer, 0), scrim, std::move(closed));
    if (build && !base::guard(harness->topLayer->name, build)) return closeView(*harness);  // a half-built one would lock the player out
    context_.playerDataPersistence->setPlayerScalar(trigger, 1);
}

std::shared_ptr<clips::ControlHarness> ViewMaster::makeView(std::string_view id, std::shared_ptr<stage::Container> container, Scrim scrim,
                                                            base::Callback<void()> closed) {
    const auto harness = std::make_shared<clips::ControlHarness>(context_.systemContext);
    container->name = containerPrefix + std::string(id);
    harness->topLayer = container;
    harness->destroyListener = std::move(closed);
    views_.push_back({harness, container->name, std::move(scrim)});
    context_.systemContext.viewHarness = harness;
    return harness;
}

void ViewMaster::closePopup(std::string_view id, bool force) {
    if (!views_.empty() && (force || popupShowing())) {
        if (!isViewShowing(id, true)) return;
        close(views_.size() - 1);
    }
}

void ViewMaster::closeView(const clips::ControlHarness& harness) {
    for (std::size_t i = 0; i < views_.size(); ++i)
        if (views_[i].harness.get() == &harness) return close(i);
}

void ViewMaster::close(std::size_t index) {
    View view = std::move(views_[index]);
    views_.erase(views_.begin() + static_cast<std::ptrdiff_t>(index));
    if (view.harness->makeCloseSound) context_.audio->play("snd_popup_dismissed");
    view.harness->destroy();
    if (!popupInstances_.empty()) popupInstances_.back()->countAsNew();  // it can be seen again
    if (view.scrim) remove(view.scrim);
    if (views_.empty())
        while (!scrims_.empty()) hideScrim();
    context_.systemContext.viewHarness = views_.empty() ? nullptr : views_.back().harness;
    context_.dispatcher->dispatchKeyEvent("popup_closed", view.name);
}

void ViewMaster::clearStack() {
    while (!views_.empty()) close(views_.size() - 1);
}

void ViewMaster::clearStackUntil(std::string_view id) {
    while (!views_.empty() && !isViewShowing(id, true)) close(views_.size() - 1);
}

bool ViewMaster::isViewShowing(std::string_view id, bool topOnly) const {
    const auto matches = [&](const View& view) { return view.name.find(id) != std::string::npos; };
    return topOnly ? !views_.empty() && matches(views_.back()) : std::any_of(views_.begin(), views_.end(), matches);
}

std::string ViewMaster::getCurrentPopupName() const { return views_.empty() ? std::string() : views_.back().name; }

bool ViewMaster::isCovered(const stage::DisplayObject& object) const {
    return popupShowing() && !views_.back().harness->topLayer->contains(object);
}

ViewMaster::Scrim ViewMaster::makeScrim(stage::Container& layer, double alpha) const {
    const double width = context_.gamePlayableWidth, margin = width / 2 + 5;  // wide enough for the margins of any screen
    const auto scrim = stage::Container::make();
    scrim->drawing.rectangle({-margin, 0, width + 2 * margin, static_cast<double>(context_.gamePlayableHeight)}, 0, alpha);
    scrim->addEventListener(stage::events::click, [&bus = *context_.dispatcher](const stage::Event& event) {
        if (event.target == event.currentTarget) bus.dispatchKeyEvent("scrimClicked");  // and not the popup that it holds
    });
    layer.addChild(scrim);
    return scrim;
}

void ViewMaster::showScrim(double alpha, bool important) {
    scrims_.push_back(makeScrim(*(important ? context_.importantPopupLayer : context_.popupLayer), alpha));
}

void ViewMaster::hideScrim() {
    if (scrims_.empty()) return;
    scrims_.back()->removeFromParent();
    scrims_.pop_back();
}

ViewMaster::Scrim ViewMaster::scrimOf(const clips::ControlHarness& popup) const {
    const auto view = std::find_if(views_.begin(), views_.end(), [&](const View& one) { return one.harness.get() == &popup; });
    return view == views_.end() ? nullptr : view->scrim;
}

ViewMaster::Scrim ViewMaster::scrimBelow(const Scrim& scrim) const {
    const auto above = std::ranges::find(scrims_, scrim);
    return above == scrims_.begin() || above == scrims_.end() ? nullptr : *std::prev(above);
}

void ViewMaster::showOnce(Scrim& scrim) const {
    if (!scrim) scrim = makeScrim(*context_.spinnerLayer, 0.4);
}

void ViewMaster::remove(Scrim& scrim) {
    if (!scrim) return;
    scrim->removeFromParent();
    std::erase(scrims_, scrim);
    scrim.reset();
    if (!scrims_.empty()) scrims_.back()->alpha = 1;
}

void ViewMaster::onPopupActivedHandler(ClipEventHandler& popup) {
    onPopupDeactivedHandler(popup);
    popupInstances_.push_back(&popup);
}

void ViewMaster::onPopupDeactivedHandler(ClipEventHandler& popup) { std::erase(popupInstances_, &popup); }

bool ViewMaster::onBackButtonHandler() {
    if (popupInstances_.empty()) return false;
    if (context_.nativeShell->game.isTutorialShowing()) return true;  // there is something to tap in it
    popupInstances_.back()->selectItem("btn_close");
    return true;
}

}  // namespace screens
