#pragma once
#include "content/row_data.h"

namespace content {

// A picture key may hold a component in parentheses, "img_(c_bun)_whole": the `imagePostFix` of the ingredient that fills the
// component takes its place.

// A machine model. The player owns it when the value of its uid is at least 1.
struct MachineVO : BaseVO {
    std::string type;  // models of one type take the same place in a kitchen
    std::string machineClass;
    std::vector<std::string> buttons;
    std::vector<std::string> bonusStats;  // upgrades, "2*bonus_speed"
    double operateDelay = 0;              // seconds between the tap that fills it and its work
    std::vector<std::string> twistTrigger, twistEffect;

    // Where it stands, and what stands on it
    stage::Point location, avatarLocation, checkmarkPos, animPosition;
    std::vector<stage::Point> finishProductLocation, pendingProductLocation;
    std::string layerOverride;  // "bg" or "fg"

    // How it looks and sounds
    std::string imagePath, anim, soundUID;
    std::string dressing;  // the picture that takes its place in levels that don't need it
    bool animHideImage = false, showProgressBars = true;

    void init(const RowData& row) override {
        row.read("type", type);
        row.read("machine_class", machineClass);
        row.read("buttons", buttons);
        row.read("bonus_stat", bonusStats);
        row.read("operate_delay", operateDelay);
        row.read("twist_trigger", twistTrigger);
        row.read("twist_effect", twistEffect);
        row.read("location", location);
        row.read("avatar_location", avatarLocation);
        row.read("checkmark_pos", checkmarkPos);
        row.read("anim_position", animPosition);
        row.read("finish_product_location", finishProductLocation);
        row.read("pending_product_location", pendingProductLocation);
        row.read("layer_override", layerOverride);
        row.read("image_path", imagePath);
        row.read("dressing", dressing);
        row.read("anim", anim);
        row.read("sound_uid", soundUID);
        row.read("anim_hide_image", animHideImage);
        row.read("show_progress_bar", showProgressBars);
    }
};

// What people tap on a machine, one for each component that it adds.
struct MachineButtonVO : BaseVO {
    stage::Point buttonOffset;
    std::string imagePath;  // "": the picture of the ingredient
    std::string anim;
    std::optional<stage::Point> checkmarkPos;

    void init(const RowData& row) override {
        row.read("button_offset", buttonOffset);
        row.read("image_path", imagePath);
        row.read("anim", anim);
        row.read("checkmark_pos", checkmarkPos);
    }
};

// A part of a dish that an ingredient fills: the bun, the filling, the topping.
struct ComponentVO : BaseVO {
    std::int32_t order = 0;  // drawn lowest first; -1: only alone
    std::string imagePath;
    std::string machine;    // the type that adds it
    bool checkTop = false;  // drawn only where there is a picture; the top one of a stack has its own, "…_top"

    void init(const RowData& row) override {
        row.read("order", order);
        row.read("image_path", imagePath);
        row.read("machine", machine);
        row.read("check_top", checkTop);
    }
};

// The player's value of its uid is its upgrade level, from 0.
struct IngredientVO : BaseVO {
    std::string component;
    std::string imagePostFix, imagePath;
    bool renderLast = false;               // above all others
    std::vector<std::string> rewardGroup;  // by upgrade level: what it adds to a dish's price
    std::vector<std::string> bonusStats;   // by upgrade level: what the store shows as gain

    void init(const RowData& row) override {
        row.read("component", component);
        row.read("image_postfix", imagePostFix);
        row.read("image_path", imagePath);
        row.read("render_last", renderLast);
        row.read("reward_group", rewardGroup);
        row.read("bonus_stat", bonusStats);
    }
};

// A dish, or something on the way to one.
struct ProductVO : BaseVO {
    std::string component;                 // what it adds to its base product
    std::vector<std::string> baseProduct;  // recipes: "p_patty", "combine(p_a:p_b)" or "layer(p_a:p_b)"
    std::vector<std::string> destroyedComponents, hiddenComponents;
    double defaultWait = 0;  // seconds of patience that the order is worth
    double cookTime = 0;     // seconds; -1: ready at once
    double burnTime = 0;     // seconds until it burns in the machine; 0: never
    std::vector<std::string> reward;
    std::vector<std::string> images;  // instead of the pictures of its components
    std::string icon, descr;          // of the finished dish, where it is spoken of

    void init(const RowData& row) override {
        row.read("component", component);
        row.read("base_product", baseProduct);
        row.read("destroyed_components", destroyedComponents);
        row.read("hidden_components", hiddenComponents);
        row.read("default_wait", defaultWait);
        row.read("cook_time", cookTime);
        row.read("burn_time", burnTime);
        row.read("reward", reward);
        row.read("images", images);
        row.read("icon", icon);
        row.read("descr", descr);
    }
};

// One name for several products, in recipes and orders.
struct ProductAliasVO : BaseVO {
    std::vector<std::string> productList;

    void init(const RowData& row) override { row.read("product_list", productList); }
};

}  // namespace content
