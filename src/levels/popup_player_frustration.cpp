#include "levels/popup_player_frustration.h"

#include "content/power_ups.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/power_up_shop.h"
#include "levels/level_popups.h"
#include "map/hud_view.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "store/popup_purchase_prompt.h"
#include "store/purchase.h"

namespace levels {

using analytics::ZestBIEvents;
using clips::FindChild::byName;

namespace {

// Whatever the level allows and the player can keep.
std::vector<const content::PowerUpsVO*> whatHelps(const game::CorvaneContext& context) {
    std::vector<const content::PowerUpsVO*> helps;
    for (const std::string& uid : context.levelRow()->powerups)
        if (const auto* const row = context.metaData->find<content::PowerUpsVO>(uid); row && !row->isTemporary) helps.push_back(row);
    return helps;
}

}  // namespace

PopupPlayerFrustration::PopupPlayerFrustration(game::CorvaneContext& context)
    : Popup(context, {.id = "PopupLvlPlayerFrustration", .clip = "popup_player_frustration"}) {
    buttons_ = {
        {"btn_close", [this] { leave(); }},
        {"s_buy", [this] { buy(); }},
        {"info_btn", [this] { explain(); }},
        {"s_more_options", {}, [] { return false; }},  // there is no store yet
    };
}

bool PopupPlayerFrustration::isDue(const game::CorvaneContext& context) {
    const auto constant = [&](const char* uid, double usual) { return base::toInt32(context.metaData->getConstantsNumber(uid, usual)); };
    const int level = context.levelRow()->levelSeq, defeats = base::toInt32(context.scalarUtil->getScalar("ps_fails"));
    const int first = constant("c_player_frustration_recommend_fail_count", 5);
    const int every = constant("c_player_frustration_recommend_frequency", 2);
    return level == context.mapLocations->highestLevel() && level >= constant("c_player_frustration_lowest_level_seq", 10) &&
           defeats >= first && every > 0 && (defeats - first) % every == 0;
}

void PopupPlayerFrustration::show(game::CorvaneContext& context, base::Callback<void()> goOn) {
    PopupPlayerFrustration& popup = getInstance(context);
    popup.goOn_ = std::move(goOn);
    popup.offer_ = context.platform->random->randomElement(whatHelps(context));
    popup.offer_ ? popup.open() : popup.goOn();
}

std::string PopupPlayerFrustration::price() const {
    return content::effectivePrice(*offer_, content::isPowerUpBoosterSaleAvailable(context_));
}

void PopupPlayerFrustration::initEveryTime() {
    clip()->gotoAndStop("powerup");
    clips::ViewUtils::replaceImgContainerIcon(fetchImgCont(fetchImgCont(nullptr, "powerup_1")), offer_->image, *context_.assetHash);
    setTextField("desc_txt", offer_->title);
    setTextField("txt_description", offer_->descr);
    setTextField("txt_qty", "x" + content::getRewardQuantity(*offer_, *context_.scalarUtil));
    showPrice();
    setDefaultButton("s_buy");
    money_ = context_.kitchenController->pause(kitchen::KitchenController::Shows::noDisplay);
    context_.hudView->displayInventoryOverPopup(*clip(), false, true);
    affordable_ = context_.scalarUtil->hasScalar(price());
    log(ZestBIEvents::ACTION_MODAL_SHOWN);
}

void PopupPlayerFrustration::showPrice() const {
    constexpr double betweenButtons = 22;
    centerButtons({"s_more_options", "s_buy"}, betweenButtons);
    store::showCost(context_, {price()}, clip(), byName("align_container", clip()));
}

void PopupPlayerFrustration::buy() {
    if (!kitchen::purchasePowerUp(context_, *offer_)) return;
    if (offer_->type == "boost") context_.kitchenController->addPurchasedBoost(*offer_);
    log(ZestBIEvents::ACTION_MODAL_ACCEPTED);
    leave();
}

void PopupPlayerFrustration::explain() {
    store::PopupPurchasePrompt::show(context_, {.cost = price(),
                                                .image = offer_->image,
                                                .title = offer_->title,
                                                .description = offer_->descr,
                                                .quantity = content::getRewardQuantity(*offer_, *context_.scalarUtil),
                                                .purchase = [this] { buy(); }});
}

void PopupPlayerFrustration::leave() {
    log(ZestBIEvents::ACTION_MODAL_CLOSED);
    slideOutThenClose([this] { goOn(); });
}

void PopupPlayerFrustration::goOn() {
    if (const auto next = std::exchange(goOn_, nullptr)) return next();
    context_.kitchenController->quitToMap();
    if (offer_) context_.mapEvents->addMapShownCallback([this] { showStart(context_); });
}

void PopupPlayerFrustration::log(const char* action) const {
    ZestBIEvents(context_.systemContext)
        .logPopupInteraction(action, description_.id, "Powerup:" + offer_->uid, affordable_ ? "true" : "false");
}

}  // namespace levels
