#include "map/map_event_handler.h"

#include <utility>

#include "frame/hashtable.h"
#include "game/corvane_context.h"
#include "map/map_view.h"
#include "screens/view_master.h"

namespace map {

MapEventHandler::MapEventHandler(game::CorvaneContext& context)
    : context_(context), queue_(*context.platform->timers, [this] { return rests(); }) {
    context.viewMaster->game.canClickMap = [this] { return canClickMap(); };
    context.viewMaster->game.addMapShownCallback = [this](base::Callback<void()> callback) { addMapShownCallback(std::move(callback)); };
}

bool MapEventHandler::canClickMap() const { return context_.gameState->getBoolean("canClickMap", true); }

// A level that opens its kitchen has the map on top for a moment, but no taps count any more.
bool MapEventHandler::rests() const {
    return context_.viewMaster->isViewShowing("mapView", true) && !context_.mapView->isBeingBuilt() && canClickMap();
}

}  // namespace map
