#include "levels/popup_level_start_specail_land.h"

#include "levels/special_land_model.h"
#include "screens/scalar_display.h"
#include "store/pay.h"
#include "store/popup_purchase_prompt.h"

namespace levels {

using clips::FindChild::byName;

constexpr const char *tickets = "ps_special_tokens", *startButton = "s_buy_now";

PopupLevelStartSpecailLand::PopupLevelStartSpecailLand(game::CorvaneContext& context)
    : Popup(context, {.id = "popupLevelStartSpecialLand", .clip = "popup_spl_land_level_start"}) {
    buttons_ = {{"btn_close"}, {startButton, [this] { tryToPlay(); }}, {"info_btn", [this] { explain(); }}};
}

void PopupLevelStartSpecailLand::initEveryTime() {
    setTextField("s_spl_land_title", "s_special_land_level_start_title_00" + base::numberToText(level().specialLandSeq));
    showRounds();
    showTickets();
    setNextButton(startButton);
    context_.scalarUtil->setTutScalar("tut_level_start_popup_" + level().uid, 1);
}

void PopupLevelStartSpecailLand::showRounds() {
    const SpecialLandModel::Target target = context_.kitchenController->feasts->targetOf(level());
    setupRounds("component_spl_land_level_rounds", 1, text("s_special_land_round"));
    setTextField("s_lvl_score_txt", target.isOwnBest ? "s_special_land_Total_replay_score" : "s_special_land_Total_score");
    setTextField("s_lvl_score", "0/" + formatted(target.points));
    setTextField("s_lvl_time", text("s_special_land_level_Time") + std::to_string(context_.kitchenController->feasts->timeOf(level())) +
                                   " " + text("s_special_land_secs"));
}

void PopupLevelStartSpecailLand::showTickets() {
    auto* const button = byName<stage::Container>(startButton, clip());
    const std::string picture = context_.scalarUtil->getImageForScalar(tickets);
    setTextField("txt_label", "s_special_land_level_start_button", button);
    setTextField("txt_count", std::to_string(context_.mapLocations->getLevelStartSupplyCost()) + " x", button);
    const double held = context_.scalarUtil->getScalar(tickets);
    setTextField("txt_count", "x" + formatted(held));
    setTextField("txt_token", context_.metaData->getStringFor(held, "s_special_land_Inventory_special_tokens"));
    for (stage::Container* const place : {fetchImgCont(button, "img_token"), fetchImgCont(clip(), "img_token")})
        clips::ViewUtils::replaceImgContainerIcon(place, picture, *context_.assetHash);
}

void PopupLevelStartSpecailLand::tryToPlay() {
    const store::Cost cost{content::ScalarUtil::buildScalarString(context_.mapLocations->getLevelStartSupplyCost(), tickets)};
    if (context_.metaData->getConstantsBoolean("c_special_land_required_tokens", true) &&
        !store::canPay(context_, cost, base::on<&PopupLevelStartSpecailLand::showTickets>(this)))
        return analytics::ZestBIEvents(context_.systemContext).logNotEnoughSpecialToken(level().uid);
    context_.scalarDisplay->updateScalarText(tickets, -context_.mapLocations->getLevelStartSupplyCost(), byName(startButton, clip()));
    closeThenCook();
}

void PopupLevelStartSpecailLand::explain() const {
    store::PopupPurchasePrompt::show(context_,
                                     {.description = context_.kitchenController->feasts->explainRules(), .isSpecialLandHelp = true});
}

}  // namespace levels
