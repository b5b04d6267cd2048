#include "levels/skip_level.h"

#include "analytics/zest_bi_events.h"
#include "base/numbers.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen_controller.h"
#include "map/locations.h"
#include "map/map_level_dots.h"
#include "screens/scalar_display.h"
#include "store/pay.h"

namespace levels {

bool offersSkip(const game::CorvaneContext& context) {
    const content::LevelsVO* const level = context.levelRow();
    return level && context.metaData->getConstantsBoolean("c_skip_level_enabled") &&
           level->levelSeq == context.mapLocations->highestLevel() && context.mapLocations->starsOf(level->uid) < 1 &&
           context.scalarUtil->getScalar("ps_fails") >= context.metaData->getConstantsNumber("c_level_fail_attempt");
}

std::string skipPrice(const game::CorvaneContext& context) {
    return context.metaData->getConstantsString("c_skip_level_cost", "25*ps_hardCash");
}

bool skipLevel(game::CorvaneContext& context, const stage::DisplayObject* source, base::Callback<void()> left) {
    content::ScalarUtil& scalars = *context.scalarUtil;
    const std::string price = skipPrice(context);
    if (!store::canPay(context, {price}, std::move(left))) return false;
    const content::LevelsVO& level = *context.levelRow();
    const content::Scalar cost = content::ScalarUtil::splitScalarString(price);
    const int stars = base::toInt32(context.metaData->getConstantsNumber("c_skip_level_stars", 1));
    if (stars > 0 && context.mapLocations->starsOf(level.uid) == 0) scalars.rewardScalars(level.firstTimeReward);
    store::take(context, {price}, source);
    context.scalarDisplay->changeScalarAdd("ps_star_tokens", stars, source, 0);
    context.playerLoader->skipLevel(level.uid);
    analytics::ZestBIEvents(context.systemContext)
        .logSkipLevel(level.uid, cost.uid, base::toInt32(cost.amount), base::toInt32(scalars.getScalar(cost.uid)),
                      context.mapLocations->highestLevel(), context.kitchenController->attemptCount);
    scalars.setScalar("ps_fails", 0, true);
    scalars.setScalar(level.uid + "_stars", stars, true);
    context.levelDots->skipLevelDot(level.uid);
    context.mapLocations->unlockNextLevel(level);
    return true;
}

}  // namespace levels
