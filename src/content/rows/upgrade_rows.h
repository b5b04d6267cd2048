#pragma once
#include <limits>

#include "content/row_data.h"

namespace content {

// Upgrades that are bought one after the other. The player's value of its uid tells how many of them he has.
struct UpgradeSetVO : BaseVO {
    std::string type;                     // "MACHINE" or "INGREDIENT"
    std::vector<std::string> sets;        // the upgrades, in this order
    std::vector<std::string> unlockCost;  // requirements; all must hold
    std::vector<std::string> land;        // those that offer it
    std::string title;
    std::int32_t sortOrder = std::numeric_limits<std::int32_t>::max();

    bool isComplete(double bought) const { return bought >= static_cast<double>(sets.size()); }

    void init(const RowData& row) override {
        row.read("type", type);
        row.read("sets", sets);
        row.read("unlock_cost", unlockCost);
        row.read("land", land);
        row.read("title", title);
        row.read("sort_order", sortOrder);
    }
};

// One step of such a set: it takes what the player has, and gives him something better.
struct UpgradeVO : BaseVO {
    std::vector<std::string> baseItem, nextItem;  // "1*mach_grill"
    std::vector<std::string> reward;              // what comes with it
    std::vector<std::string> cost;                // all of it; or "100*ps_softCash|5*ps_hardCash", one of the two
    std::string title, desc, image;
    std::string purchase = "s_upgrade";  // what its button says

    void init(const RowData& row) override {
        row.read("reward", reward);
        row.read("cost", cost);
        row.read("title", title);
        row.read("desc", desc);
        row.read("image", image);
        row.read("purchase", purchase);
        row.read("base_item", baseItem);
        row.read("next_item", nextItem);
    }
};

// What machines and ingredients can be better at, "bonus_speed", as players read it.
struct BonusStatVO : BaseVO {
    std::string title, icon, suffix;
    double pip = 1;  // how much of it one light of the store stands for

    void init(const RowData& row) override {
        row.read("title", title);
        row.read("icon", icon);
        row.read("suffix", suffix);
        row.read("pip", pip);
    }
};

}  // namespace content
