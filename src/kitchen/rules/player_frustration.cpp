#include "kitchen/rules/player_frustration.h"

#include <algorithm>

#include "base/numbers.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "map/locations.h"

namespace kitchen {

int PlayerFrustration::getLevelLosses(std::string_view level) const {
    return base::toInt32(context_.scalarUtil->getScalar(getLevelLossesScalarId(level)));
}

void PlayerFrustration::addLevelLosses(std::string_view level) const {
    context_.scalarUtil->addScalar(getLevelLossesScalarId(level), 1, true);
}

double PlayerFrustration::getFrustrationMultiplier(std::string_view level) const {
    const auto& row = context_.metaData->get<content::LevelsVO>(level);
    const int first = row.lossesForRewardMultiplier, further = row.additionalLossesForLargerMultiplier;
    const int losses = std::min(getLevelLosses(level), row.levelLossesCap > 0 ? row.levelLossesCap : first + further);
    if (context_.mapLocations->starsOf(level) > 0 || first <= 0 || getLevelLosses(level) < first) return 0;
    const int steps = further > 0 ? std::max(0, losses - first) / further : 0;
    return row.easyModePercentIncrease * (1 + steps);
}

}  // namespace kitchen
