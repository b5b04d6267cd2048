#include "store/popup_purchase_prompt.h"

#include "map/worlds.h"

namespace store {

PopupPurchasePrompt::PopupPurchasePrompt(game::CorvaneContext& context)
    : Popup(context, {.id = "popup_purchase_info", .costs = {"purchase_btn"}}) {
    buttons_ = {
        {"btn_close"},
        {"purchase_btn", [this] { slideOutThenClose(offer_.purchase); }, [this] { return canBuy(); }},
    };
}

void PopupPurchasePrompt::show(game::CorvaneContext& context, Offer offer) {
    PopupPurchasePrompt& popup = getInstance(context);
    popup.offer_ = std::move(offer);
    popup.open();
}

bool PopupPurchasePrompt::isHelp() const { return offer_.isSpecialLandHelp && context_.worlds->isSpecialWorld(); }

bool PopupPurchasePrompt::canBuy() const {
    if (isHelp()) return false;
    if (offer_.subType == "special") return offer_.owned >= 1;
    return offer_.subType != "super_reward" || !offer_.cantPurchase;
}

void PopupPurchasePrompt::initEveryTime() {
    const bool isUsed = offer_.subType == "special";
    clips::ViewUtils::showChild(clip(), "txt_qty", canBuy() && !isUsed);
    setTextField("txt_help", isHelp() ? offer_.description : "");  // it has the button's room, too
    if (isHelp()) {
        setTextField("header", "s_title_special_land_tool_tip");
        setTextField("txt_description", "");
        return setIcon("img_container", "img_score_icon");
    }
    setTextField("header", offer_.title);
    setTextField("txt_description", offer_.description);
    setTextField("txt_qty", "x" + offer_.quantity);
    if (!offer_.image.empty()) setIcon("img_container", offer_.image);

    auto* const button = clips::FindChild::byName<stage::Container>("purchase_btn", clip());
    auto* const price = clips::FindChild::byName<stage::Container>("cost_data", button);
    setTextField("txt_amount_old", "", button);
    clips::ViewUtils::showChild(button, "btn_primary_monetization_sale_strike", false);
    clips::ViewUtils::showChild(price, "img_container", !isUsed);
    if (!offer_.cost.empty()) {
        const content::Scalar cost = content::ScalarUtil::splitScalarString(offer_.cost);
        clips::ViewUtils::replaceImgContainerIcon(fetchImgCont(price), context_.scalarUtil->getImageForScalar(cost.uid),
                                                  *context_.assetHash);
        setTextField("amount_txt", formatted(cost.amount), price);
    }
    if (isUsed) setTextField("amount_txt", "s_bazaar_energy_boost_btn", price);
    clips::ViewUtils::alignObjects(clips::ViewUtils::Row::centre, clips::FindChild::byName("up", button),
                                   {isUsed ? nullptr : fetchImgCont(price), clips::FindChild::byName("amount_txt", price)}, 10);
}

}  // namespace store
