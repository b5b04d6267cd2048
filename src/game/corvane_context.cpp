#include "game/corvane_context.h"

#include "assets/asset_tracker.h"
#include "base/numbers.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"

namespace game {

CorvaneContext::CorvaneContext(frame::SystemContext& systemContext) : Services(systemContext), systemContext(systemContext) {
    systemContext.gameContext = this;
}

const content::LevelsVO* CorvaneContext::levelRow() const { return metaData ? metaData->find<content::LevelsVO>(currLevel) : nullptr; }

void CorvaneContext::setLocationRow(const content::LandVO* land) {
    if (!land || land == locationRow_) return;
    if (locationRow_) assetTracker->flushAssets(locationRow_->uid);
    locationRow_ = land;
    dispatcher->dispatchKeyEvent("map.location.changed", land->uid);
}

void CorvaneContext::addClue(std::string_view clue) {
    constexpr std::size_t most = 5;
    if (clues_.size() == most) clues_.erase(clues_.begin());
    clues_.push_back("[" + base::numberToText(platform->time->sinceStart()) + "] " + std::string(clue));
}

std::string CorvaneContext::getClueString() const { return base::join(clues_, ", "); }

}  // namespace game
