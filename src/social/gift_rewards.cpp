/*
 * Finds the content's row for the item that the request names and rewards that row's quantity of
 * its value; an item without a row gives nothing.
 */
#include "social/gift_rewards.h"

#include "content/rows/social_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "social/soma/soma_request.h"

namespace social {

void creditGift(game::CorvaneContext& context, const SOMARequest& gift) {
    const auto* const row = context.metaData->find<content::GiftsVO>("gift_" + gift.requestTypeSpecificID);
    if (row) context.scalarUtil->rewardScalar(content::ScalarUtil::buildScalarString(row->quantity, row->scalar), true);
}

}  // namespace social
