#include "store/popup_watch_and_earn.h"

#include <cstdlib>

#include "content/rows/level_rows.h"
#include "content/rows/reward_rows.h"
#include "services/iad_manager.h"

namespace store {

using analytics::ZestBIEvents;
using clips::FindChild::byName;

namespace {

const content::IncentiveAdPrizeTableVO* prizeTable(const game::CorvaneContext& context) {
    const content::LandVO* const land = context.locationRow();
    return land ? context.metaData->find<content::IncentiveAdPrizeTableVO>(land->incentiveAdPrizeTable) : nullptr;
}

// The first of the first tier stands for them all.
double shownAmount(const game::CorvaneContext& context) {
    const auto* const table = prizeTable(context);
    if (!table || table->rewardTiers.empty()) return 0;
    const auto& tier = context.metaData->get<content::IncentiveAdPrizeTableTierVO>(table->rewardTiers.front().string);
    return tier.rewards.empty() ? 0 : content::ScalarUtil::splitScalarString(tier.rewards.front().string).amount;
}

}  // namespace

PopupWatchAndEarn::PopupWatchAndEarn(game::CorvaneContext& context)
    : Popup(context, {.id = "popupWatchAndEarn", .clip = "popup_watchandearn"}) {
    buttons_ = {
        {"btn_close", [this] { leave(); }},
        {"s_watch_okay", [this] { leave(); }},
        {"s_watch", [this] { watch(); }},
        {"s_watch_more", [this] { watch(); }},
    };
}

// It is the game server that pays.
bool PopupWatchAndEarn::isOffered(const game::CorvaneContext& context) {
    return context.nativeShell->adManager() && context.systemContext.useRealServer && context.incentiveAdsEnabled() && prizeTable(context);
}

void PopupWatchAndEarn::show(game::CorvaneContext& context, std::string_view caller) {
    PopupWatchAndEarn& popup = getInstance(context);
    popup.caller_ = caller;
    popup.open();
}

void PopupWatchAndEarn::initEveryTime() {
    asked_ = false;
    clip()->gotoAndStop("watch");
    connectButtons();
    showReward();
    setDefaultButton("s_watch");
    log(ZestBIEvents::ACTION_MODAL_SHOWN, caller_);
}

void PopupWatchAndEarn::showReward() {
    const int amount = base::toInt32(shownAmount(context_));
    std::string digits = std::to_string(std::abs(amount));
    if (digits.size() < 2) digits.insert(0, "0");
    setFrame("sign", amount < 0 ? "negative" : "positive");
    for (std::size_t i = 0; i < digits.size(); ++i)
        if (auto* const digit = byName<stage::Clip>("number" + std::to_string(i + 1), clip())) {
            digit->gotoAndStop(digits[i] - '0' + 1);
            digit->visible = i > 0 || digits[i] != '0';
        }
}

void PopupWatchAndEarn::watch() {
    if (std::exchange(asked_, true)) return;  // one film at a time
    log("click_watch", caller_);
    const auto* const table = prizeTable(context_);
    if (auto* const films = context_.nativeShell->adManager(); films && table)
        films->showIncentiveAd(table->uid);
    else
        adFinished(context_, false, "s_no_ad_available");
}

void PopupWatchAndEarn::adFinished(game::CorvaneContext& context, bool success, std::string_view failureString) {
    PopupWatchAndEarn& popup = getInstance(context);
    if (!popup.isVisible()) show(context, "");
    if (!popup.clip()) return;
    popup.asked_ = false;
    popup.clip()->gotoAndStop(success ? "success" : "fail");
    context.viewMaster->convertTextFields(popup.clip());
    popup.connectButtons();
    if (success) {
        popup.showReward();
        return popup.log("ad_complete", popup.caller_);
    }
    popup.setTextField("txt_label", context.metaData->getStringValue(failureString, "Sorry, something went wrong"));
    popup.log("no_ad", popup.caller_ + ":" + std::string(failureString));
}

void PopupWatchAndEarn::close(game::CorvaneContext& context) {
    if (PopupWatchAndEarn& popup = getInstance(context); popup.isVisible()) popup.slideOutThenClose();
}

void PopupWatchAndEarn::leave() {
    log(ZestBIEvents::ACTION_MODAL_CLOSED, caller_);
    slideOutThenClose();
}

void PopupWatchAndEarn::log(const char* action, const std::string& message) const {
    ZestBIEvents(context_.systemContext).logPopupInteraction(action, description_.id, message);
}

}  // namespace store
