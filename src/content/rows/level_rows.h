#pragma once
#include <cmath>

#include "content/row_data.h"

namespace content {

// A kitchen level, "land001_lvl0003".
struct LevelsVO : BaseVO {
    // How the level ends
    std::string limitType;  // "seat" and "timer_seat": after so many customers. "timer": when time is up. The "lose" types:
                            // after too many failed customers, "lose_limit" also after `limitMax` served ones
    std::int32_t time = 0;  // seconds, 0 without end; not for "seat"
    std::int32_t limit = 0, limitMax = 0;

    // What it takes and gives
    std::vector<double> goal;            // coins for one, two and three stars; in a special world those of the round
    std::vector<std::string> orderGoal;  // "N*ingredient": serve so many products with it
    std::vector<std::string> firstTimeReward;
    std::vector<std::string> powerups;

    // Who comes and what they order
    std::vector<WeightedUid> customers;
    std::vector<std::string> customerSpawnList;  // who comes first
    std::vector<WeightedUid> orders;             // products, or "main+addOn"
    std::vector<WeightedUid> ingredients;
    std::vector<WeightedUid> multProb;  // orders of one visit, "2|10"
    std::int32_t openSeats = 0;
    stage::Point arrivalTimeMinMax;  // seconds between two customers, least and most
    double patienceMod = 1;
    double impDecay = 0.5, impDecayRate = 3;       // "lose" types: patience shrinks by this factor with each so many customers
    std::optional<stage::Point> heartRangeMinMax;  // of the heart gauge's maximum
    std::int32_t coinAutoPickup = 0;               // seconds until coins jump into the till by themselves

    // Rules of its own: each trigger with the effect at the same place
    std::vector<std::string> twistTrigger, twistEffect;

    // After some defeats the level pays more. -1: never, or as large as the others make it.
    std::int32_t lossesForRewardMultiplier = -1, additionalLossesForLargerMultiplier = -1, levelLossesCap = -1;
    double easyModePercentIncrease = -1;

    // Its place on the map
    std::int32_t levelSeq = -1;  // among all levels, from 1
    std::string world;           // "" is the normal one
    std::string internalLoad;    // special worlds: the level of the next round
    bool visibility = false;     // special worlds: has a dot
    double roundSeq = -1;        // special worlds: 1, 2 or 3
    double specialLandSeq = 0;   // special worlds: the number on its dot

    void init(const RowData& row) override {
        row.read("limit_type", limitType);
        row.read("time", time);
        row.read("limit", limit);
        row.read("limit_max", limitMax);
        row.read("goal", goal);
        row.read("order_goal", orderGoal);
        row.read("first_time_reward", firstTimeReward);
        row.read("powerups", powerups);
        row.read("customers", customers);
        row.read("customer_spawn_list", customerSpawnList);
        row.read("orders", orders);
        row.read("ingredients", ingredients);
        row.read("mult_prob", multProb);
        row.read("open_seats", openSeats);
        row.read("arrival_time", arrivalTimeMinMax);
        row.read("patience_mod", patienceMod);
        row.read("imp_decay", impDecay);
        row.read("imp_decay_rate", impDecayRate);
        row.read("heart_range", heartRangeMinMax);
        row.read("coin_auto_pickup", coinAutoPickup);
        row.read("twist_trigger", twistTrigger);
        row.read("twist_effect", twistEffect);
        row.read("losses_for_reward_multiplier", lossesForRewardMultiplier);
        row.read("additional_losses_for_larger_multiplier", additionalLossesForLargerMultiplier);
        row.read("level_losses_cap", levelLossesCap);
        row.read("easy_mode_percent_increase", easyModePercentIncrease);
        row.read("level_seq", levelSeq);
        row.read("world", world);
        row.read("Internal_load", internalLoad);
        row.read("Visibility", visibility);
        row.read("round_seq", roundSeq);
        if (roundSeq == 0 || std::isnan(roundSeq)) roundSeq = -1;
        row.read("special_land_level_seq", specialLandSeq);
    }
};

// A place on the map with its kitchen and its levels.
struct LandVO : BaseVO {
    std::string descr;  // its name
    std::string goal;   // the next land; the last one names none
    std::string world;  // "" is the normal one
    std::vector<std::string> levels;
    std::vector<std::string> locationUnlockReward;
    std::string incentiveAdPrizeTable = "pt_energy";

    // The kitchen
    std::vector<std::string> equipTypes;  // machine types, in order
    std::string kitchenImage, kitchenBgImage, kitchenFgImage;

    // The map. All lands of the normal world have the same number of panels.
    std::vector<std::string> panels;      // a picture each
    std::vector<std::string> panelAnims;  // clips over them
    bool useUniversalAnim = false;
    std::string dotLocationFramelabel;         // which dots and gates of the dot template
    stage::Point staffPos, staffPortraitsPos;  // shift the staffing gate and the star gate
    std::vector<std::string> reel;             // scene scripts; one of them plays
    std::string icon;

    // Side goals
    std::vector<std::string> grindableGoals;
    std::string grindableGoalIcon;

    void init(const RowData& row) override {
        row.read("descr", descr);
        row.read("goal", goal);
        row.read("world", world);
        row.read("levels", levels);
        row.read("location_unlock_reward", locationUnlockReward);
        row.read("incentiveAdPrizeTable", incentiveAdPrizeTable);
        row.read("equip_types", equipTypes);
        row.read("kitchen_image", kitchenImage);
        row.read("kitchen_bg_image", kitchenBgImage);
        row.read("kitchen_fg_image", kitchenFgImage);
        row.read("panels", panels);
        row.read("panel_anims", panelAnims);
        row.read("use_universal_anim", useUniversalAnim);
        row.read("dot_location_framelabel", dotLocationFramelabel);
        row.read("staff_pos", staffPos);
        row.read("staff_portraits_pos", staffPortraitsPos);
        row.read("reel", reel);
        row.read("icon", icon);
        row.read("grindable_goals", grindableGoals);
        row.read("grindable_goal_icon", grindableGoalIcon);
    }
};

// Keeps the way to a level shut. Gates stand before the first level of a panel.
struct GateVO : BaseVO {
    std::string levelBlocked;

    void init(const RowData& row) override { row.read("level_blocked", levelBlocked); }
};

// Opens for star tokens.
struct StarGatesVO : GateVO {
    std::int32_t tokensReq = 0;

    void init(const RowData& row) override {
        GateVO::init(row);
        row.read("tokens_req", tokensReq);
    }
};

// Opens when enough friends or hired cooks help, or by itself after some hours.
struct StaffGatesVO : GateVO {
    std::int32_t staffCount = 0;  // at most three
    std::int32_t timer = 0;       // hours
    std::int32_t timerCost = 0;   // gems for one cook

    void init(const RowData& row) override {
        GateVO::init(row);
        row.read("staff_count", staffCount);
        row.read("timer", timer);
        row.read("timer_cost", timerCost);
    }
};

}  // namespace content
