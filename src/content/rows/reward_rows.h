#pragma once
#include "content/row_data.h"

namespace base {
class Random;
}

namespace content {

class MetaData;

// One of the player's values, "ps_softCash": how it looks and what a unit costs.
struct PlayerScalarVO : BaseVO {
    std::string rewardImage;
    std::string title, unit;  // texts: "Gems" over a window, "gems" behind an amount
    double cost = 0;
    std::string currency;
    bool deviceSpecific = false;  // each device has its own

    void init(const RowData& row) override {
        row.read("reward_image", rewardImage);
        row.read("title", title);
        row.read("unit", unit);
        row.read("cost", cost);
        row.read("currency", currency);
        row.read("device_specific", deviceSpecific);
    }
};

// Several rewards under one name.
struct RewardGroupVO : BaseVO {
    std::vector<std::string> reward;
    std::string image;

    void init(const RowData& row) override {
        row.read("reward", reward);
        row.read("image", image);
    }
};

// What fortune cookies hold and collections are made of.
struct PrizesVO : BaseVO {
    std::string title, desc, image;
    std::string scalar;
    double quantity = 0;

    void init(const RowData& row) override {
        row.read("title", title);
        row.read("descr", desc);
        row.read("image", image);
        row.read("scalar", scalar);
        row.read("quantity", quantity);
    }
};

// What watching an advertisement may bring: a tier is drawn by weight, then a reward of it.
struct IncentiveAdPrizeTableVO : BaseVO {
    std::vector<NumberStringValue> rewardTiers;

    std::string getReward(const MetaData& metaData, base::Random& random) const;  // draws one, "5*ps_supplies"
    void init(const RowData& row) override { row.read("rewardTiers", rewardTiers); }
};
struct IncentiveAdPrizeTableTierVO : BaseVO {
    std::vector<NumberStringValue> rewards;

    void init(const RowData& row) override { row.read("rewards", rewards); }
};

// The reward of a link that the game was opened with; the uid is the link's event.
struct VobiRewardsVO : BaseVO {
    std::string scalar, image;
    std::int32_t quantity = 0;

    void init(const RowData& row) override {
        row.read("scalar", scalar);
        row.read("image", image);
        row.read("quantity", quantity);
    }
};

}  // namespace content
