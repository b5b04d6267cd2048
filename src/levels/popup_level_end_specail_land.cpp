#include "levels/popup_level_end_specail_land.h"

#include "levels/special_land_model.h"

namespace levels {

PopupLevelEndSpecailLand::PopupLevelEndSpecailLand(game::CorvaneContext& context)
    : Popup(context, {.id = "popup_spl_land_round_one_start", .clip = "popup_spl_land_level_end"}) {
    buttons_ = {{"btn_close", [this] { leave(); }}, {"s_buy_now", [this] { leave(); }}};
}

void PopupLevelEndSpecailLand::initEveryTime() {
    const SpecialLandModel& feast = *context_.kitchenController->feasts;
    const bool won = context_.kitchenController->kitchen()->level->levelWon;
    setTextField("s_spl_land_title", won ? "s_special_land_level_end_title" : "s_special_land_lost_title");
    setupRounds("component_spl_land_level_rounds", won ? SpecialLandModel::rounds + 1 : 0);
    for (int round = 1; round <= SpecialLandModel::rounds; ++round)
        setTextField("txt_score_" + std::to_string(round), formatted(feast.roundScore(round)));
    setTextField("s_lvl_score_txt", "s_special_land_Total_score");
    setTextField("txt_points", won ? explainVictory() : explainDefeat());
    setTextField("s_lvl_score", formatted(feast.getRoundScore()) + "/" + formatted(feast.getTotalScore()));
    setTextField("s_buy_now", "s_special_land_level_end_button");
    setNextButton("s_buy_now");
}

// A feast brings points, and the last one prizes for all of them.
std::string PopupLevelEndSpecailLand::explainVictory() const {
    const SpecialLandModel& feast = *context_.kitchenController->feasts;
    return feast.prizesAwait() ? text("s_special_land_won_desc") : feast.explainScore();
}

std::string PopupLevelEndSpecailLand::explainDefeat() const {
    const SpecialLandModel& feast = *context_.kitchenController->feasts;
    const int missing = std::max(1, feast.getTotalScore() - feast.getRoundScore());  // the same again is no win
    return base::replaceFirst(text("s_special_land_lost_desc"), "{*points*}", formatted(missing));
}

// The map stands at the next feast.
void PopupLevelEndSpecailLand::leave() {
    context_.kitchenController->feasts->logComplete(level());
    if (const auto* const next = context_.mapLocations->findNextLevelRowData(level().uid)) context_.mapLocations->setLevel(next->uid);
    close();
    context_.kitchenController->quitToMap();
}

}  // namespace levels
