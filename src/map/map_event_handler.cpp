#include "map/map_event_handler.h"

#include <algorithm>
#include <utility>

#include "frame/hashtable.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"

namespace map {
namespace {

constexpr std::int64_t betweenLooks = 100;  // milliseconds

}  // namespace

MapEventHandler::MapEventHandler(game::CorvaneContext& context) : context_(context) {
    context.viewMaster->game.canClickMap = [this] { return canClickMap(); };
    context.viewMaster->game.addMapShownCallback = [this](base::Callback<void()> callback) { addMapShownCallback(std::move(callback)); };
}

bool MapEventHandler::canClickMap() const { return context_.gameState->getBoolean("canClickMap", true); }

void MapEventHandler::addMapShownCallback(base::Callback<void()> callback) {
    if (std::find(waiting_.begin(), waiting_.end(), callback) != waiting_.end()) return;
    waiting_.push_back(std::move(callback));
    if (waiting_.size() == 1) callNext();
}

void MapEventHandler::callNext() {
    if (context_.viewMaster->isViewShowing("mapView", true)) {
        const auto callback = std::move(waiting_.front());
        waiting_.pop_front();
        callback();
    }
    if (!waiting_.empty()) turn_ = context_.platform->timers->after(betweenLooks, base::on<&MapEventHandler::callNext>(this));
}

}  // namespace map
