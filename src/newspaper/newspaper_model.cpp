#include "newspaper/newspaper_model.h"

#include <algorithm>

#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/newspaper_rows.h"
#include "game/corvane_context.h"
#include "map/locations.h"
#include "shell/inative_shell.h"

namespace newspaper {

using content::LandVO;
using content::NewspaperLandVO;
using content::NewspaperTipsVO;

// The bar over the map asks each second; the log hears of changes.
bool NewspaperModel::canPopupBeShown() const {
    const bool enabled = context_.metaData->getConstantsBoolean("c_newspaper_flag");
    const bool reached =
        context_.mapLocations->highestLevel() >= context_.metaData->getConstantsNumber("c_newspaper_unlock_lvl", 4);
    const bool free = !context_.nativeShell->game.isTutorialShowing();
    const auto word = [](bool value) { return value ? "true" : "false"; };
    const std::string answer =
        std::string("newsPaperEnabled :") + word(enabled) + " levelCondition:" + word(reached) + " tutShown:" + word(free);
    if (answer != logged_) context_.log->info(answer);
    logged_ = answer;
    return enabled && reached && free;
}

const NewspaperTipsVO* NewspaperModel::getTipAndTricksItem() const {
    const auto tips = context_.metaData->all<NewspaperTipsVO>();
    return tips.empty() ? nullptr : tips[static_cast<std::size_t>(context_.platform->random->next() * static_cast<double>(tips.size()))];
}

const LandVO* NewspaperModel::getNextLandName() const {
    const LandVO* const land = context_.mapLocations->getLocationByLevel(context_.maxLevel);
    return land ? context_.mapLocations->findNextLocationByLandName(*land) : nullptr;
}

const NewspaperLandVO* NewspaperModel::getNextLandInfo() const {
    const LandVO* const next = getNextLandName();
    return next ? context_.metaData->find<NewspaperLandVO>("n_" + next->uid) : nullptr;
}

const LandVO* NewspaperModel::getNewLandName() const {
    const NewspaperLandVO* const info = getNewLandInfo();
    return info && info->uid.starts_with("n_") ? context_.mapLocations->getLocationById(info->uid.substr(2)) : nullptr;
}

const NewspaperLandVO* NewspaperModel::getNewLandInfo() const {
    const auto lands = context_.metaData->all<NewspaperLandVO>();
    const auto newest = std::ranges::find_if(lands, &NewspaperLandVO::landNew);
    return newest == lands.end() ? nullptr : *newest;
}

}  // namespace newspaper
