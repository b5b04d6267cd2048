// What is offered, for how much, and what advertisements bring.
#include "base/random.h"
#include "commands/player_values.h"
#include "content/power_ups.h"
#include "content/rows/reward_rows.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "frame/key_dispatcher.h"
#include "tests/content/content_fixture.h"

namespace content {
namespace {

using OffersTest = ContentTest;

TEST_F(OffersTest, APowerUpHasItsOwnPriceDuringTheSale) {
    read(R"({"PowerUps": [{"uid": "pu", "purchase_cost": "5*ps_hardCash", "discount_cost": "3*ps_hardCash", "valid_level_types": ["timer"],
                           "unlock_requirement": ["3*highest_level"], "purchase_reward": ["3*pu", "2*pu"]}, {"uid": "plain", "purchase_cost": "1*ps_x"}],
             "Constants": [{"uid": "c_powerup_sale_min_level", "value": "4"},
                           {"uid": "c_powerup_boost_sale_start_end_time", "value": "2030/01/31 12:00:00-1896134400000"}]})");
    const auto& powerUp = metaData.get<PowerUpsVO>("pu");
    const std::int64_t start = 1896091200000;
    EXPECT_FALSE(isPowerUpBoosterSaleAvailable(metaData, 4, start - 1000));
    EXPECT_FALSE(isPowerUpBoosterSaleAvailable(metaData, 3, start));
    EXPECT_TRUE(isPowerUpBoosterSaleAvailable(metaData, 4, start));
    EXPECT_TRUE(isPowerUpBoosterSaleAvailable(metaData, 4, 1896134400000));
    EXPECT_FALSE(isPowerUpBoosterSaleAvailable(metaData, 4, 1896134400001));
    EXPECT_EQ(effectivePrice(powerUp, true), "3*ps_hardCash");
    EXPECT_EQ(effectivePrice(powerUp, false), "5*ps_hardCash");
    EXPECT_EQ(effectivePrice(metaData.get<PowerUpsVO>("plain"), true), "1*ps_x");

    frame::KeyDispatcher dispatcher;
    commands::PlayerValues values(dispatcher);
    ScalarUtil scalars(metaData, values);
    EXPECT_FALSE(isAvailableForLevel(powerUp, scalars, "timer"));
    scalars.setScalar("highest_level", 3);
    EXPECT_TRUE(isAvailableForLevel(powerUp, scalars, "timer"));
    EXPECT_FALSE(isAvailableForLevel(powerUp, scalars, "seat"));
    EXPECT_EQ(getRewardQuantity(powerUp, scalars), "5");
}

TEST_F(OffersTest, AdvertisementsDrawFirstATierAndThenAReward) {
    read(R"({"IncentiveAdPrizeTable": [{"uid": "pt", "rewardTiers": ["10|rare", "30|usual", "0|never"]}],
             "IncentiveAdPrizeTableTier": [{"uid": "rare", "rewards": ["1|5*gem"]}, {"uid": "usual", "rewards": ["1|1*coin"]},
                                           {"uid": "never", "rewards": ["1|car"]}]})");
    base::Random random(1);
    std::map<std::string, int> drawn;
    for (int i = 0; i < 4000; ++i) ++drawn[metaData.get<IncentiveAdPrizeTableVO>("pt").getReward(metaData, random)];
    EXPECT_EQ(drawn.size(), 2u);
    EXPECT_NEAR(drawn["5*gem"], 1000, 120);
}

}  // namespace
}  // namespace content
