#include "debug/placement_tool_util.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/machines/machine.h"
#include "kitchen/machines/machine_controller.h"

namespace debug {
namespace {

constexpr const char* labels[] = {"location", "uid", "coords"};
constexpr const char* nothingSelected = "NO ITEM SELECTED";

std::shared_ptr<stage::TextField> makeLabel(std::string_view text = {}) {
    const auto label = stage::TextField::make(text, {.font = "Arial", .size = 26, .colour = 0});
    label->background = 0xffffff;
    label->setAutoSize(stage::AutoSize::left);
    return label;
}

}  // namespace

void PlacementToolUtil::setPlacementOn(bool on) {
    clear();
    if (catcher_) catcher_->removeFromParent();
    if (panel_) panel_->removeFromParent();
    catcher_ = panel_ = nullptr;
    kitchen_ = nullptr;
    if (!on) return;
    catcher_ = stage::Container::make("placement");
    catcher_->addEventListener(stage::events::mouseDown, base::on<&PlacementToolUtil::pressed>(this));
    catcher_->addEventListener(stage::events::mouseMove, base::on<&PlacementToolUtil::moved>(this));
    panel_ = stage::Container::make("placement_texts");
    for (const char* const name : labels) {
        const auto label = makeLabel();
        label->name = name;
        label->y = 34 * static_cast<double>(panel_->childCount());
        panel_->addChild(label);
    }
    context_.topLayer->addChild(catcher_);
    context_.topLayer->addChild(panel_);
    context_.topLayer->addChild(context_.debugLayer);  // the console stays above
    if (context_.kitchenController->inKitchen()) kitchen_ = context_.kitchenController->pause();
    showTexts();
}

void PlacementToolUtil::clear() {
    if (const auto object = current_.object.lock()) object->filters.clear();
    current_ = {};
    if (panel_) showTexts();
}

// Buttons lie on machines, and the chef before both.
PlacementToolUtil::Item PlacementToolUtil::itemAt(const stage::Point& point) const {
    if (!context_.kitchenController->inKitchen()) return {};
    const auto meets = [&](const std::string& name) -> stage::DisplayObject* {
        stage::DisplayObject* const object = clips::FindChild::byName(name, context_.topLayer.get());
        return object && object->hitTestPixel(point) ? object : nullptr;
    };
    if (auto* const chef = meets("avatar")) return {chef->shared(), "Avatar"};
    Item found;
    for (const auto* machine : context_.metaData->all<content::MachineVO>()) {
        const auto* const model = context_.kitchenController->kitchen()->machines->getMachineModelByVO(*machine);
        if (!model) continue;
        for (const kitchen::MachineButton& button : model->machineButtons)
            if (auto* const object = meets(button.buttonData.uid)) {
                const stage::Point& written = button.buttonData.buttonOffset;
                return {object->shared(), "Machine Button UID = " + button.buttonData.uid, {object->x - written.x, object->y - written.y}};
            }
        if (auto* const object = meets(machine->uid)) found = {object->shared(), "Machine UID = " + machine->uid};
    }
    return found;
}

void PlacementToolUtil::choose(const stage::Point& point) {
    Item item = itemAt(point);
    const auto object = item.object.lock();
    if (!object) return;
    if (object != current_.object.lock()) {
        clear();
        current_ = std::move(item);
        object->filters = {stage::Filter::glow(0xff00ff00, 4, 4, 10)};
    }
    const stage::Point here = object->parent()->toLocal(point);
    grip_ = {here.x - object->x, here.y - object->y};
    showTexts();
}

void PlacementToolUtil::pressed(stage::Event& event) {
    event.stopPropagation();
    choose(event.position);
}

void PlacementToolUtil::moved(stage::Event& event) {
    const auto object = current_.object.lock();
    if (!event.buttonDown || !object || !object->parent()) return;
    const stage::Point here = object->parent()->toLocal(event.position);
    object->x = std::round(here.x - grip_.x);
    object->y = std::round(here.y - grip_.y);
    showTexts();
}

void PlacementToolUtil::nudge(double x, double y) {
    const auto object = current_.object.lock();
    if (!placementOn() || !object) return;
    object->x += x;
    object->y += y;
    showTexts();
}

stage::Point PlacementToolUtil::place() const {
    const auto object = current_.object.lock();
    return object ? stage::Point{object->x - current_.offset.x, object->y - current_.offset.y} : stage::Point{};
}

// From where to where each machine reaches, or what stands there instead: all else is free.
void PlacementToolUtil::showPlaces() const {
    catcher_->removeChildren();
    catcher_->drawing.clear();
    catcher_->drawing.rectangle({0, 0, context_.stage->stageWidth(), context_.stage->stageHeight()}, 0, 0);
    if (!context_.kitchenController->inKitchen()) return;
    const stage::Container& room = *context_.kitchenController->kitchen()->view->layerKitchenFront;
    for (const std::string& type : context_.locationRow()->equipTypes) {
        const auto machines = context_.metaData->all<content::MachineVO>();
        const auto first = std::ranges::find(machines, type, &content::MachineVO::type);
        const auto* picture = clips::FindChild::byName(type, context_.topLayer.get());
        const std::string& name = picture ? picture->parent()->name : (*first)->dressing;
        if (!picture) picture = clips::FindChild::byName(name, context_.topLayer.get());
        if (!picture) continue;
        const stage::Rect place = picture->bounds(room), frame = picture->bounds(*catcher_);
        catcher_->drawing.border(frame, 0x00ff00, 4);
        const auto label =
            makeLabel(fmt::format("{}\n{:.0f}|{:.0f}\n{:.0f}|{:.0f}", name, place.x, place.y, place.right(), place.bottom()));
        label->x = frame.x, label->y = frame.y;
        catcher_->addChild(label);
    }
}

void PlacementToolUtil::showTexts() const {
    showPlaces();
    const auto write = [&](const char* name, const std::string& text) { panel_->child<stage::TextField>(name)->setText(text); };
    const content::LandVO* const land = context_.locationRow();
    write("location", land ? "Location UID = " + land->uid + "Level UID = " + context_.currLevel : "Location: ");
    const bool chosen = !current_.object.expired();
    write("uid", chosen ? current_.said : nothingSelected);
    write("coords", chosen ? fmt::format("COORDS = (x={}, y={})", base::toInt32(place().x), base::toInt32(place().y)) : nothingSelected);
}

}  // namespace debug
