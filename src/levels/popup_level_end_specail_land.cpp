#include "levels/popup_level_end_specail_land.h"

#include "levels/special_land_model.h"

namespace levels {

PopupLevelEndSpecailLand::PopupLevelEndSpecailLand(game::CorvaneContext& context)
    : Popup(context, {.id = "popup_spl_land_round_one_start", .clip = "popup_spl_land_level_end"}) {
    buttons_ = {{"btn_close", [this] { leave(); }}, {"s_buy_now", [this] { leave(); }}};
}

void PopupLevelEndSpecailLand::initEveryTime() {
    const SpecialLandModel& feast = *context_.kitchenController->feasts;
    setTextField("s_spl_land_title", "s_special_land_level_end_title");
    setupRounds("component_spl_land_level_rounds", SpecialLandModel::rounds + 1);
    for (int round = 1; round <= SpecialLandModel::rounds; ++round)
        setTextField("txt_score_" + std::to_string(round), std::to_string(feast.roundScore(round)));
    setTextField("s_lvl_score_txt", "s_special_land_Total_score");
    setTextField("txt_points", feast.explainScore());
    setTextField("s_lvl_score", std::to_string(feast.getRoundScore()) + "/" + std::to_string(feast.getTotalScore()));
    setTextField("s_buy_now", "s_special_land_level_end_button");
    setDefaultButton("s_buy_now");
}

// The map stands at the next feast.
void PopupLevelEndSpecailLand::leave() {
    context_.kitchenController->feasts->logComplete(level());
    if (const auto* const next = context_.mapLocations->findNextLevelRowData(level().uid)) context_.mapLocations->setLevel(next->uid);
    close();
    context_.kitchenController->quitToMap();
}

}  // namespace levels
