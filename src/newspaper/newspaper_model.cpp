/*
 * Answers whether the newspaper may pop up and what it can write about, working each answer out
 * from the content and the player's progress when asked. The land getters build on one another:
 * the next land follows from the current one, and uids with "n_" in front link a land to its
 * newspaper row. connect must run before the asset groups can ask for the pictures of the shelf.
 */
#include "newspaper/newspaper_model.h"

#include <algorithm>

#include "assets/asset_groups.h"
#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "content/rows/newspaper_rows.h"
#include "content/rows/rule_rows.h"
#include "game/corvane_context.h"
#include "map/locations.h"
#include "shell/inative_shell.h"

namespace newspaper {

using content::LandVO;
using content::NewspaperLandVO;
using content::NewspaperTipsVO;

void NewspaperModel::connect() {
    // The list is made anew at each request. The function holds this, so the model has to live as
    // long as it can be called.
    context_.assetGroups->game.newspaperImages = [this] { return boardImages(); };
}

// Of what lies on the shelf of the bulletin board.
std::vector<std::string> NewspaperModel::boardImages() const {
    std::vector<std::string> images;
    for (const auto* const note : context_.metaData->all<content::BulletinBoardVO>()) {
        if (note->type != "Item") continue;
        // The category decides in which table itemId is looked up. Items of other categories, such
        // as s_bulletinboard_pi, add no picture.
        if (note->itemCategory == "s_bulletinboard_appliance")
            images.push_back(context_.metaData->get<content::MachineVO>(note->itemId).imagePath);
        if (note->itemCategory == "s_bulletinboard_powerup")
            images.push_back(context_.metaData->get<content::PowerUpsVO>(note->itemId).image);
    }
    return images;
}

// The bar over the map asks each second; the log hears of changes.
bool NewspaperModel::canPopupBeShown() const {
    const bool enabled = context_.metaData->getConstantsBoolean("c_newspaper_flag");
    const bool reached = context_.mapLocations->highestLevel() >= context_.metaData->getConstantsNumber("c_newspaper_unlock_lvl", 4);
    const bool free = !context_.nativeShell->game.isTutorialShowing();
    const auto word = [](bool value) { return value ? "true" : "false"; };
    const std::string answer =
        std::string("newsPaperEnabled :") + word(enabled) + " levelCondition:" + word(reached) + " tutShown:" + word(free);
    // logged_ starts empty and an answer never is, so the first call always logs. It is mutable
    // because this const method has to remember the text.
    if (answer != logged_) context_.log->info(answer);
    logged_ = answer;
    return enabled && reached && free;
}

const NewspaperTipsVO* NewspaperModel::getTipAndTricksItem() const {
    const auto tips = context_.metaData->all<NewspaperTipsVO>();
    // A random number from 0 up to but not including 1 picks the index: 0.62 with 5 tips gives
    // 3.1, cut to 3. A full 1 would point past the end.
    return tips.empty() ? nullptr : tips[static_cast<std::size_t>(context_.platform->random->next() * static_cast<double>(tips.size()))];
}

const LandVO* NewspaperModel::getCurrentLandName() const { return context_.mapLocations->getLocationByLevel(context_.maxLevel); }

const LandVO* NewspaperModel::getNextLandName() const {
    const LandVO* const land = getCurrentLandName();
    return land ? context_.mapLocations->findNextLocationByLandName(*land) : nullptr;
}

const NewspaperLandVO* NewspaperModel::getNextLandInfo() const {
    const LandVO* const next = getNextLandName();
    // A land with uid land001 has its newspaper row under n_land001. Null if there is no next land
    // or no such row.
    return next ? context_.metaData->find<NewspaperLandVO>("n_" + next->uid) : nullptr;
}

const LandVO* NewspaperModel::getNewLandName() const {
    const NewspaperLandVO* const info = getNewLandInfo();
    // The way back: n_land001 without its first 2 characters is land001. A row without the prefix
    // names no land and gives null.
    return info && info->uid.starts_with("n_") ? context_.mapLocations->getLocationById(info->uid.substr(2)) : nullptr;
}

const NewspaperLandVO* NewspaperModel::getNewLandInfo() const {
    const auto lands = context_.metaData->all<NewspaperLandVO>();
    // The first row marked landNew wins, in the order of the content.
    const auto newest = std::ranges::find_if(lands, &NewspaperLandVO::landNew);
    return newest == lands.end() ? nullptr : *newest;
}

}  // namespace newspaper
