#include "levels/popup_level_entry.h"

#include "clips/control_harness.h"
#include "content/rows/rule_rows.h"
#include "levels/skip_level.h"
#include "store/popup_buy_supplies.h"

namespace levels {

using clips::FindChild::byName;
using clips::ViewUtils::alignObjects;
using clips::ViewUtils::Row;

constexpr const char* skipButton = "btn_skip";

PopupLevelEntry::PopupLevelEntry(game::CorvaneContext& context, screens::PopupDescription description)
    : PopupLevelBase(context, std::move(description)), boosts_(*this, context, boostRules(context)) {
    description_.costs = {skipButton};  // it takes gems at once
}

bool PopupLevelEntry::selectItem(std::string_view name) {
    if (!PopupLevelBase::selectItem(name)) return false;
    name == skipButton ? skip() : boosts_.selectItem(name);
    return true;
}

void PopupLevelEntry::setupEntry(stage::Clip* body, const char* cook) {
    if (!body) return;
    const bool mayBeSkipped = offersSkip(context_);
    body->gotoAndStop(mayBeSkipped ? 2 : 1);
    if (mayBeSkipped) showSkip();
    showEnergy(byName<stage::Clip>(cook, body));
    constexpr double gap = 36;
    std::vector<stage::DisplayObject*> buttons;
    for (const char* const name : {"s_market", cook, skipButton})
        if (auto* const button = byName(name, body); button && button->visible) buttons.push_back(button);
    alignObjects(Row::centre, byName("align_container", body), buttons, gap);
    setNextButton(cook);
    boosts_.show(clip());
    context_.systemContext.viewHarness->addKeyListener("scalar_updated", base::on<&PopupLevelEntry::valueChanged>(this));
    showFriends();
}

void PopupLevelEntry::showSkip() {
    stage::Clip* const button = connectButton(skipButton);
    const content::Scalar price = content::ScalarUtil::splitScalarString(skipPrice(context_));
    clips::ViewUtils::replaceImgContainerIcon(fetchImgCont(button), context_.scalarUtil->getImageForScalar(price.uid), *context_.assetHash);
    setTextField("txt_label", formatted(price.amount), byName<stage::Container>("cost", button));
}

// Beside the label; the first level costs none.
void PopupLevelEntry::showEnergy(stage::Clip* cook) const {
    if (!cook) return;
    const int energy = context_.mapLocations->getLevelStartSupplyCost();
    auto* const cost = byName<stage::Container>("cost", cook);
    setTextField("txt_btn", cook->name, cook);
    context_.viewMaster->showDob(cost, energy > 0);
    setTextField("txt_energy", formatted(energy), cost);
    constexpr double gap = 24;
    std::vector<stage::DisplayObject*> row{byName("txt_btn", cook)};
    if (energy > 0) row.push_back(cost);
    alignObjects(Row::centre, getBg(*cook), row, gap);
}

void PopupLevelEntry::valueChanged(const std::string&, const base::Value& change) {
    if (context_.metaData->find<content::PowerUpsVO>(change["uid"].text())) boosts_.show(clip());
}

bool PopupLevelEntry::hasSupplies(base::Callback<void()> filled) const {
    if (!context_.metaData->getConstantsBoolean("c_require_supplies", true) || context_.mapLocations->hasEnoughSupplies()) return true;
    store::PopupBuySupplies::show(context_, std::move(filled));
    analytics::ZestBIEvents(context_.systemContext).logNotEnoughSupplies(level().uid);
    return false;
}

}  // namespace levels
