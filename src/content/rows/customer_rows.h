#pragma once
#include "content/row_data.h"

namespace content {

struct CustomerVO : BaseVO {
    std::string anim;         // with "_idle", "_angry" and "_happy": Anims uids
    double decisiveness = 0;  // seconds from sitting down to ordering
    double patienceMulti = 1;
    std::string tipPercent;                // "10", or "5-20": from no hearts left to all of them
    std::vector<WeightedUid> orderPref;    // products, ingredients or "main+addOn"; 0 or less: never
    std::vector<WeightedUid> secretPref;   // what the mystery dish should have been
    std::vector<WeightedUid> multProb;     // orders of one visit, "2|10"
    std::vector<WeightedUid> specialProb;  // prizes, drawn with the chance `fortuneProb`
    double fortuneProb = 0;
    std::vector<std::string> twistTrigger, twistEffect;

    void init(const RowData& row) override {
        row.read("anim", anim);
        row.read("decisiveness", decisiveness);
        row.read("patience_multi", patienceMulti);
        row.read("tip_percent", tipPercent);
        row.read("order_pref", orderPref);
        row.read("secret_pref", secretPref);
        row.read("mult_prob", multProb);
        row.read("special_prob", specialProb);
        row.read("fortune_prob", fortuneProb);
        row.read("twist_trigger", twistTrigger);
        row.read("twist_effect", twistEffect);
    }
};

// What falls from served customers: coins, hearts, gems, fortune cookies. Pictures and amounts are chosen by the first entry
// whose number is at least the amount, else by the last.
struct DooberVO : BaseVO {
    std::string scalar;                   // the player's value that it carries
    double autoCollectTime = 0;           // seconds; -1: the level tells
    std::string collectLocation = "0|0";  // where it flies: a place, or a part of the kitchen's display
    std::vector<NumberStringValue> dooberImages, collectImage;
    std::vector<stage::Point> collectAmount;  // x: the amount, y: how many pieces fly
    stage::Point spawnOffset;
    bool showCloud = false;
    std::string soundDropped, soundPickup, soundFly;

    void init(const RowData& row) override {
        row.read("scalar", scalar);
        row.read("auto_collect_time", autoCollectTime);
        row.read("collect_location", collectLocation);
        row.read("doober_image", dooberImages);
        row.read("collect_image", collectImage);
        row.read("collect_amount", collectAmount);
        row.read("spawn_offset", spawnOffset);
        row.read("show_cloud", showCloud);
        row.read("sound_drop", soundDropped);
        row.read("sound_pickup", soundPickup);
        row.read("sound_fly", soundFly);
    }
};

}  // namespace content
