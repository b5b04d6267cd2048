#include "content/ad_prizes.h"

#include "content/meta_data.h"
#include "content/rows/reward_rows.h"
#include "frame/weighted_table.h"

namespace content {
namespace {

std::string draw(const std::vector<NumberStringValue>& entries, base::Random& random) {
    frame::WeightedTable table;
    for (const NumberStringValue& entry : entries) table.addItem(entry.string, entry.number);
    return table.getRandomItem(random);
}

}  // namespace

std::string drawAdPrize(const MetaData& metaData, std::string_view table, base::Random& random) {
    const std::string tier = draw(metaData.get<IncentiveAdPrizeTableVO>(table).rewardTiers, random);
    return draw(metaData.get<IncentiveAdPrizeTableTierVO>(tier).rewards, random);
}

}  // namespace content
