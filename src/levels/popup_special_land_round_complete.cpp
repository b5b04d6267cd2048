#include "levels/popup_special_land_round_complete.h"

#include "levels/special_land_model.h"

namespace levels {

PopupSpecialLandRoundComplete::PopupSpecialLandRoundComplete(game::CorvaneContext& context)
    : Popup(context, {.id = "popup_spl_land_round_one_start", .clip = "popup_spl_land_round"}) {
    const auto goOn = [this] { slideOutThenClose(base::on<&PopupSpecialLandRoundComplete::tryToPlay>(this)); };
    buttons_ = {{"btn_close", goOn}, {"s_buy_now", goOn}};
}

const content::LevelsVO* PopupSpecialLandRoundComplete::nextLevel() const {
    return context_.metaData->find<content::LevelsVO>(level().internalLoad);
}

void PopupSpecialLandRoundComplete::initEveryTime() {
    const SpecialLandModel& feast = *context_.kitchenController->feasts;
    const int next = base::toInt32(level().roundSeq) + 1;
    setTextField("s_spl_land_title", text("s_special_land_round") + " " + std::to_string(next));
    setupRounds("component_spl_land_level_rounds", next);
    auto* const course = clips::FindChild::byName<stage::Container>("round_" + std::to_string(next), clip());
    clips::ViewUtils::showChild(course, "select_arrow", false);  // there is only one way on
    setTextField("s_lvl_score_txt", "s_special_land_Total_score");
    setTextField("txt_points", feast.explainScore());
    setTextField("s_lvl_score", formatted(feast.getRoundScore()) + "/" + formatted(feast.getTotalScore()));

    const auto saved = context_.kitchenController->endTimeExtra / 1000;
    const std::string time = std::to_string((nextLevel() ? *nextLevel() : level()).time);
    setTextField("s_lvl_round_time_txt", "s_special_land_Round_Time");
    setTextField("s_lvl_round_time",
                 time + (saved > 0 ? " + " + std::to_string(saved) : "") + " " + text("s_special_land_Round_time_secs"));
    setTextField("s_buy_now", "s_special_land_Round_button_001");
    setNextButton("s_buy_now");
}

void PopupSpecialLandRoundComplete::tryToPlay() {
    context_.kitchenController->feasts->logComplete(level());
    const content::LevelsVO* const next = nextLevel();
    if (!next) return context_.kitchenController->quitToMap();
    context_.mapLocations->setLevel(next->uid);
    context_.kitchenController->init();
}

}  // namespace levels
