#include "store/gacha_machine_controller.h"

#include "analytics/in_game_bi_tracking.h"
#include "base/encoding.h"
#include "base/numbers.h"
#include "commands/player_loader.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/store_rows.h"
#include "frame/gtimer_manager.h"
#include "game/corvane_context.h"
#include "map/hud_view.h"
#include "screens/scalar_display.h"
#include "screens/view_master.h"
#include "store/pay.h"
#include "store/popup_gacha_machine_main.h"
#include "store/popup_gacha_machine_retry.h"

namespace store {

void GachaMachineController::connect() {
    context_.dispatcher->addKeyListener("scalars.ready", [this] { askForTurn(); });  // the answer is there before the map
    context_.dispatcher->addKeyListener(frame::GTimerManager::timeUpdateMinute, base::on<&GachaMachineController::askAgainTomorrow>(this));
    context_.playerLoader->game.gachaRewardRefused = [this] { refused(); };
    context_.nativeShell->backKey[shell::BackKey::gachaRetry] = [this] {
        PopupGachaMachineRetry& popup = PopupGachaMachineRetry::getInstance(context_);
        return popup.isOpen() && (popup.selectItem("s_refresh_game_button"), true);
    };
    const auto open = [this] {  // the analytics count clicks on the web only
        if (context_.webVersion) analytics::InGameBITracking(context_.systemContext).trackGameAction("gacha_on_hud", "modal_shown");
        PopupGachaMachineMain::getInstance(context_).openForPlayer();
    };
    context_.hudView->lead(
        "btn_gacha_machine",
        {.tap = open, .open = [this] { return ableToShowGachaHUDButton(); }, .waiting = [this] { return hasFreeTurn() ? 1 : 0; }});
}

// Each session asks anew: what the last one was still waiting for, the server has counted or not.
void GachaMachineController::askForTurn(base::Callback<void()> told) {
    asking_ = false;
    context_.playerLoader->getGachaMachineTurn(
        [this, told = std::move(told)](const base::Value& turn) {
            context_.log->info("handleGachaMachineTurnData :" + base::writeJson(turn), this);
            popupToBeShown_ = turn["popupToBeShown"].truthy();
            takeIn(turn);
            told();
        },
        "gachaTurn");
}

bool GachaMachineController::isNewDay() const { return resetsAt_ > 0 && context_.serverClock->curServerTimeMS() >= resetsAt_; }

void GachaMachineController::askAgainTomorrow() {
    if (isNewDay() && !PopupGachaMachineMain::getInstance(context_).isOpen()) askForTurn();
}

void GachaMachineController::takeIn(const base::Value& turn) {
    if (turn.size() == 0) return;
    turn_ = turn["turnUID"].text();
    turnNumber_ = turn["turnNumber"].toInt();
    constexpr std::int64_t aMinute = 60;  // where the server doesn't say when the day ends, it is asked again from time to time
    const std::int64_t remaining = turn["remainingTimeToReset"].toInt64();
    resetsAt_ = context_.serverClock->curServerTimeMS() + (remaining > 0 ? remaining : aMinute) * 1000;
}

bool GachaMachineController::ableToShowGachaHUDButton() const {
    const content::MetaData& content = *context_.metaData;
    return content.getConstantsBoolean("c_gacha_flag") && turnNumber_ >= 0 &&
           turnNumber_ <= content.getConstantsNumber("c_total_gacha_turn_number") &&
           context_.viewMaster->game.highestLevel() >= content.getConstantsNumber("c_gacha_level", 5);
}

const content::GachaTurnVO* GachaMachineController::getGachaNextTurn() const {
    return context_.metaData->find<content::GachaTurnVO>(turn_);
}

bool GachaMachineController::hasFreeTurn() const {
    const content::GachaTurnVO* const turn = getGachaNextTurn();
    return turn && !turn->isPaid();
}

void GachaMachineController::callGachaTurnPurchase(stage::DisplayObject* button, base::Callback<void(const Prize& prize)> played) {
    const content::GachaTurnVO& turn = *getGachaNextTurn();
    const auto answered = [this, &turn, played, button = button->shared()](const base::Value& answer) {
        asking_ = false;
        context_.log->info("handleGachaMachineTurnRewardData :" + base::writeJson(answer), this);
        if (answer.size() == 0) return;
        if (turn.isPaid()) {
            take(context_, {turn.purchaseAmout()}, button.get());
            analytics::InGameBITracking(context_.systemContext)
                .trackGachaMachineMoney("turn_0" + std::to_string(turnNumber_), "gacha_cost",
                                        {.currency = turn.currencyType, .amount = -base::toInt32(turn.value)});
        }
        const content::Scalar item{answer["rewardsValue"].number(), answer["key"].text()};
        const base::Hold counter = context_.scalarDisplay->keepStill(item.uid);
        context_.scalarUtil->addScalar(item.uid, item.amount);
        takeIn(answer);
        played({item, counter});
    };
    asking_ = true;
    context_.playerLoader->getGachaMachineReward(turnNumber_, turn.gachaTurnKey, turn.value, answered, "gachaRewards");
}

void GachaMachineController::refused() {
    asking_ = false;
    errorPopupShown_ = true;
    PopupGachaMachineMain::getInstance(context_).close();
    PopupGachaMachineRetry::show(context_);
}

}  // namespace store
