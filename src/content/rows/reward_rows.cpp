/*
 * Draws an advertisement's prize in two steps through one helper: the string drawn first is the
 * key of the row whose rewards the second draw uses.
 */
#include "content/rows/reward_rows.h"

#include "base/weighted_table.h"
#include "content/meta_data.h"

namespace content {
namespace {

std::string draw(const std::vector<NumberStringValue>& entries, base::Random& random) {
    base::WeightedTable table;
    // The number of an entry is its weight.
    for (const NumberStringValue& entry : entries) table.addItem(entry.string, entry.number);
    return table.getRandomItem(random);
}

}  // namespace

std::string IncentiveAdPrizeTableVO::getReward(const MetaData& metaData, base::Random& random) const {
    // Must come first, since its result picks the next table.
    const std::string tier = draw(rewardTiers, random);
    return draw(metaData.get<IncentiveAdPrizeTableTierVO>(tier).rewards, random);
}

}  // namespace content
