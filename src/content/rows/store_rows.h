#pragma once
#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "content/row_data.h"

namespace content {

// What a store sells for real money. Its tags name the stores and the environment that have it.
struct InAppPurchaseVO : BaseVO {
    std::string productId;  // in the store
    std::string image, descr, descr2;
    std::vector<std::string> reward;  // "500*ps_hardCash"; of the first one come
    std::int32_t currencyAmount = 0;
    std::string currencyType;  // one of the player's values, or a bundle
    std::int32_t sortOrder = 0;
    std::string premiumPrice;  // in US dollars
    std::string normalPrice;   // crossed out beside it

    std::int32_t saleCurrencyAmount = 0;  // instead, while a sale runs; 0: not on sale
    std::int32_t saleSortOrder = 0;
    std::string saleBestDeal;  // "Y"

    std::string newPayer;                // "Y": only for those who have never paid
    std::int32_t oldCurrencyAmount = 0;  // what such a deal gives otherwise

    std::int32_t bonusAmount = 0;
    bool mostPopular = false, bestDeal = false;
    std::string rewardBoost;  // a power-up for the energy, which comes with it

    void init(const RowData& row) override {
        row.read("product_id", productId);
        row.read("image", image);
        row.read("descr", descr);
        row.read("descr2", descr2);
        row.read("reward", reward);
        if (!reward.empty()) {
            const std::vector<std::string> parts = base::split(reward[0], "*");
            currencyAmount = base::parseInt(parts[0]);
            if (parts.size() > 1) currencyType = parts[1];
        }
        row.read("sort_order", sortOrder);
        row.read("premium_price", premiumPrice);
        row.read("normal_price", normalPrice);
        row.read("sale_currency_amount", saleCurrencyAmount);
        row.read("sale_sort_order", saleSortOrder);
        row.read("best_deal", saleBestDeal);
        row.read("new_payer", newPayer);
        row.read("currencyAmount", oldCurrencyAmount);
        row.read("bonus_amount", bonusAmount);
        const auto callouts = row.getArray("bank_callouts");
        const auto says = [&](const char* word) {
            return std::any_of(callouts.begin(), callouts.end(),
                               [word](const std::string& callout) { return base::contains(callout, word); });
        };
        mostPopular = says("mostPopular");
        bestDeal = says("bestDeal");
        row.read("apply_boost", rewardBoost);
    }
};

// Several things for one price. A product whose first reward names such a row is this bundle.
struct MobileBundlesVO : BaseVO {
    std::string descr, descr2;                               // its title and its badge
    std::vector<std::string> reward, rewardStrings, images;  // what is in it, its names, its pictures
    std::string startDateTime, endDateTime;                  // when it is offered; " every 28 days" behind the end brings it back
    std::vector<std::string> qualifier;  // to whom, by the money they have spent: "spent=10|50", "spent=50", "nonpayer". Empty: to all

    void init(const RowData& row) override {
        row.read("descr", descr);
        row.read("descr2", descr2);
        row.read("reward", reward);
        row.read("reward_strings", rewardStrings);
        row.read("images", images);
        for (auto [column, field] : {std::pair{"start_date_time", &startDateTime}, std::pair{"end_date_time", &endDateTime}}) {
            row.read(column, *field);
            std::erase(*field, '"');
        }
        row.read("qualifier", qualifier);
    }
};

// One turn of the prize machine, the first one of a day first.
struct GachaTurnVO : BaseVO {
    double value = 0;  // its price
    std::string currencyType, gachaTurnKey;
    std::vector<std::string> rewards;  // of which the game server draws one by weight, "45|5*ps_supplies"

    bool isPaid() const { return value > 0 && currencyType != "free"; }
    std::string purchaseAmout() const { return base::numberToText(value) + "*" + currencyType; }

    void init(const RowData& row) override {
        row.read("value", value);
        row.read("currency_type", currencyType);
        row.read("gacha_turn_key", gachaTurnKey);
        row.read("rewards", rewards);
    }
};

}  // namespace content
