#include "store/purchase.h"

#include <algorithm>
#include <cmath>

#include "assets/simple_assets.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "content/rows/reward_rows.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"
#include "store/pay.h"

namespace store {

using content::ScalarUtil;

Pack makePack(const game::CorvaneContext& context, std::string_view value, int amount, double share) {
    constexpr double inexact = 1e-6;  // 100 units at 0.07 cost 7, not 8
    const auto& row = context.metaData->get<content::PlayerScalarVO>(value);
    return {{static_cast<double>(amount), std::string(value)},
            {std::max(0.0, std::ceil(row.cost * share * amount - inexact)), row.currency}};
}

bool buy(game::CorvaneContext& context, const Pack& pack, const stage::DisplayObject* source) {
    const std::string cost = ScalarUtil::buildScalarString(pack.cost.amount, pack.cost.uid);
    if (!canPay(context, {cost})) return false;
    context.scalarUtil->purchaseScalar(ScalarUtil::buildScalarString(pack.item.amount, pack.item.uid), cost, source, false);
    return true;
}

void showPrice(const game::CorvaneContext& context, stage::Container* button, const content::Scalar& cost) {
    const screens::ViewMaster& views = *context.viewMaster;
    clips::ViewUtils::replaceImgContainerIcon(clips::FindChild::byName<stage::Container>("img_container", button),
                                              context.scalarUtil->getImageForScalar(cost.uid), *context.assetHash);
    views.setTextField("txt_amount", views.getNumberFormatter().number(cost.amount), button, true);
    views.setTextField("txt_amount_old", "", button);
    clips::ViewUtils::showChild(button, "btn_primary_monetization_sale_strike", false);
}

void showCost(const game::CorvaneContext& context, const std::vector<std::string>& cost, stage::Container* panel,
              const stage::DisplayObject* room) {
    constexpr double between = 5;
    const screens::ViewMaster& views = *context.viewMaster;
    std::vector<stage::DisplayObject*> tags;
    for (const auto& [part, currency] : {std::pair{"soft_currency", "ps_softCash"}, {"hard_currency", "ps_hardCash"}}) {
        const double amount = context.scalarUtil->getScalarTotals(cost, currency);
        auto* const tag = clips::FindChild::byName<stage::Container>(part, panel);
        if (!tag) continue;
        tag->visible = amount != 0;
        tag->mouseEnabled = tag->mouseChildren = false;
        if (!tag->visible) continue;
        clips::ViewUtils::replaceImgContainerIcon(clips::FindChild::byName<stage::Container>("img_container", tag),
                                                  context.scalarUtil->getImageForScalar(currency), *context.assetHash);
        views.setTextField("txt_label", views.getNumberFormatter().number(amount), tag, true);
        tags.push_back(tag);
    }
    if (!room) return;
    double width = -between;
    for (const stage::DisplayObject* const tag : tags) width += tag->width() / tag->scaleX + between;
    for (stage::DisplayObject* const tag : tags) tag->scaleX = tag->scaleY = std::min(1.0, room->width() / width);
    clips::ViewUtils::alignObjects(clips::ViewUtils::Row::centre, room, tags, between);
}

}  // namespace store
