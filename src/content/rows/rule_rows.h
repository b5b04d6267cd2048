#pragma once
#include "content/row_data.h"

namespace content {

// Something that happens in a kitchen, and after it the effect that its owner pairs with it.
struct TwistTriggerVO : BaseVO {
    std::string trigger;                               // "customer_serve", "machine_finish", …
    std::vector<std::string> triggerTarget = {"any"};  // conditions; all must hold
    std::int32_t triggerCount = 1;                     // at every so-manieth time
    std::int32_t triggerMax = 0;                       // at most so often; 0: always
    std::string triggerAnim;
    std::vector<std::string> validLevelTypes;  // empty: all

    void init(const RowData& row) override {
        row.read("trigger", trigger);
        row.read("trigger_target", triggerTarget);
        row.read("trigger_step_count", triggerCount);
        row.read("trigger_count_max", triggerMax);
        row.read("trigger_anim", triggerAnim);
        row.read("valid_level_types", validLevelTypes);
    }
};

struct TwistEffectVO : BaseVO {
    std::vector<std::string> effect;  // modifiers, "2*patience" or "patience"
    std::vector<std::string> effectTarget = {"any"};
    double effectDuration = 0;  // seconds; 0: on and off at once, below: for good
    std::string effectAnim;

    void init(const RowData& row) override {
        row.readListOrText("effect", effect);
        row.read("effect_target", effectTarget);
        row.read("effect_duration", effectDuration);
        row.read("effect_anim", effectAnim);
    }
};

// How several values of one modifier become one. The uid is the modifier, such as "patience".
struct ModifierRuleVO : BaseVO {
    std::string operation = "+";  // "+", "-", "*", ">", "<" or "average"

    void init(const RowData& row) override { row.read("operation", operation); }
};

// A boost for the next levels or a power-up for this one. The player's value of its uid tells how many there are.
struct PowerUpsVO : BaseVO {
    std::string type;                   // "boost": chosen before a level; "powerup": used in it
    std::string subType;                // "special", "super_reward", "specialland_powerups"
    std::vector<std::string> modifier;  // what it switches on and off
    double bonusAmt = 0;
    std::int32_t duration = 0;                 // seconds; of a boost: levels
    std::vector<std::string> validLevelTypes;  // empty: all
    std::vector<std::string> unlockRequirement;

    // Its sale. The price of the moment is effectivePrice().
    std::string purchaseCost, discountCost;
    std::vector<std::string> purchaseReward;
    bool cantPurchase = false, autoActivate = false;
    bool isTemporary = false;  // free and never told to the server

    std::string title, descr, image, clipAnim;
    bool showInHUD = false;

    // What the bulletin board sells, see `newspaper/board_sale.h`
    std::string currency = "ps_softCash", descr2;
    std::int32_t cost = 0, qtyPerBuy = 0;
    std::string equipType;        // of a machine: the player's value that names the one in its place
    std::int32_t upgradeSeq = 0;  // likewise: 1 is the first of its kind

    void init(const RowData& row) override {
        row.read("type", type);
        row.read("subtype", subType);
        row.read("modifier", modifier);
        row.read("bonus_amount", bonusAmt);
        row.read("duration", duration);
        row.read("valid_level_types", validLevelTypes);
        row.read("unlock_requirement", unlockRequirement);
        row.read("purchase_cost", purchaseCost);
        row.read("discount_cost", discountCost);
        row.read("purchase_reward", purchaseReward);
        row.read("cant_purchase", cantPurchase);
        row.read("auto_activate", autoActivate);
        row.read("is_temporary", isTemporary);
        row.read("title", title);
        row.read("descr", descr);
        row.read("image", image);
        row.read("clip_anim", clipAnim);
        row.read("show_in_hud", showInHUD);
        row.read("currency", currency);
        row.read("descr2", descr2);
        row.read("cost", cost);
        row.read("qty_per_buy", qtyPerBuy);
        row.read("equip_type", equipType);
        row.read("upgrade_seq", upgradeSeq);
    }
};

}  // namespace content
