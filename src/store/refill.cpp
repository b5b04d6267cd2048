#include "store/refill.h"

#include <algorithm>

#include "analytics/zest_bi_events.h"
#include "base/numbers.h"
#include "content/meta_data.h"
#include "content/timed_resources.h"
#include "game/corvane_context.h"
#include "map/locations.h"

namespace store {

Pack makeRefill(const game::CorvaneContext& context) {
    const char* const supply = context.mapLocations->getLevelStartSupplyType();
    const int usual = base::toInt32(context.metaData->getConstantsNumber("c_supplies_max", 50)), full = context.timedResources->max();
    const int missing = std::max(0, full - base::toInt32(context.scalarUtil->getScalar(supply)));
    return makePack(context, supply, missing, full > 0 ? usual / static_cast<double>(full) : 1);
}

bool buyRefill(game::CorvaneContext& context, const stage::DisplayObject* source) {
    const Pack refill = makeRefill(context);
    if (refill.item.amount == 0 || !buy(context, refill, source)) return false;
    context.timedResources->saveUpdateTime();
    const auto value = [&](const content::Scalar& scalar) { return base::toInt32(context.scalarUtil->getScalar(scalar.uid)); };
    analytics::ZestBIEvents(context.systemContext)
        .logBuySuppliesForCash(refill.cost.uid, base::toInt32(refill.cost.amount), value(refill.cost), base::toInt32(refill.item.amount),
                               value(refill.item), context.mapLocations->highestLevel());
    return true;
}

}  // namespace store
