#include "store/popup_gacha_machine_main.h"

#include "analytics/in_game_bi_tracking.h"
#include "content/rows/store_rows.h"
#include "screens/scalar_display.h"
#include "store/pay.h"

namespace store {

using analytics::InGameBITracking;
using analytics::Money;

PopupGachaMachineMain::PopupGachaMachineMain(game::CorvaneContext& context)
    : Popup(context, {.id = "popup_gacha_machine", .clip = "popup_gacha_reward"}), machine_(context.room<GachaMachineController>()) {
    const auto close = [this] {
        const int next = machine_.getCurrentTurnNumber();
        leave(next == turnAtOpening_ ? "gacha_closed_asap" : "gacha_closed_" + turnName(next));
    };
    buttons_ = {{"btn_close_gacha", close, [this] { return mayLeave(); }},
                {"btn_close", close, [] { return false; }},
                {"btn_purchase_gacha", [this] { press(); }, [this] { return step_ == Step::offer || step_ == Step::prize; }}};
}

void PopupGachaMachineMain::openForPlayer() {
    isAskedFor_ = true;
    open();
}

void PopupGachaMachineMain::initFirstTime() {
    newButtonEffects();
    setTextField("txt_play_gacha", "s_free");
    setTextField("txt_ok_gacha", "s_UA_button_yes");
    setTextField("txt_turn_over_gacha", "s_gacha_turn_over");
    clips::ViewUtils::showChild(clip(), "txt_spin_info", false);
}

void PopupGachaMachineMain::initEveryTime() {
    art_ = clips::FindChild::byName<stage::Clip>("mach_anim_gacha", clip());
    art_->addEventListener(stage::events::frameShown, base::on<&PopupGachaMachineMain::frameShown>(this));
    turnAtOpening_ = turn_ = machine_.getCurrentTurnNumber();
    go(Step::offer);
    if (machine_.isAsking()) go(Step::asked);
}

void PopupGachaMachineMain::removeConnections() {
    art_->removeEventListener(stage::events::frameShown, base::on<&PopupGachaMachineMain::frameShown>(this));
    prize_ = {};
    tapped_.reset();
    silence_.stop();
    isAskedFor_ = false;
}

bool PopupGachaMachineMain::mayLeave() const { return step_ == Step::offer || (step_ == Step::asked && !silence_.running()); }

// What stands on the button tells what it does.
void PopupGachaMachineMain::go(Step step) {
    constexpr std::int64_t patience = 10000;
    step_ = step;
    if (step == Step::asked) silence_ = context_.platform->timers->after(patience, [this] { connectButtons(); });
    const content::GachaTurnVO* const turn = machine_.getGachaNextTurn();
    const bool offers = step != Step::prize, isFree = isAskedFor_ && turn && !turn->isPaid();
    description_.costs.assign(offers && !isFree ? 1 : 0, "btn_purchase_gacha");
    const std::pair<const char*, bool> faces[] = {{"cost_data_gacha", offers && turn && turn->isPaid()},
                                                  {"txt_play_gacha", offers && turn && !turn->isPaid()},
                                                  {"txt_turn_over_gacha", offers && !turn},
                                                  {"txt_ok_gacha", !offers}};
    for (const auto& [name, shows] : faces) clips::ViewUtils::showChild(clip(), name, shows);
    if (turn && turn->isPaid()) {
        setTextField("txt_amount_gacha", formatted(turn->value));
        clips::ViewUtils::replaceImgContainerIcon(fetchImgCont(nullptr, "img_container_gacha"),
                                                  context_.scalarUtil->getImageForScalar(turn->currencyType), *context_.assetHash);
    }
    connectButtons();
    if (step == Step::offer) art_->gotoAndPlay("gacha_idle_start");
}

// The back key, too, waits until the prize is there.
bool PopupGachaMachineMain::selectItem(std::string_view name) {
    const bool counts = name == "btn_purchase_gacha" ? step_ == Step::prize || step_ == Step::offer : mayLeave();
    return counts && Popup::selectItem(name);
}

// The button that took the prize takes a price from then on. A tap too many doesn't pay it.
void PopupGachaMachineMain::press() {
    if (step_ == Step::prize) {
        go(Step::offer);
        countAsNew();
    } else if (machine_.isNewDay()) {
        tapped_ = machine_.getGachaNextTurn();
        machine_.askForTurn(base::on<&PopupGachaMachineMain::turnIfStillTheSame>(this));
    } else {
        turn();
    }
}

// It may have become midnight: then the button offers the new day's first turn.
void PopupGachaMachineMain::turnIfStillTheSame() {
    const bool isSame = std::exchange(tapped_, std::nullopt) == machine_.getGachaNextTurn();
    if (isVisible() && step_ == Step::offer) isSame ? turn() : go(Step::offer);
}

void PopupGachaMachineMain::turn() { machine_.getGachaNextTurn() ? play() : leave("gacha_closed_turn_limit_reached"); }

void PopupGachaMachineMain::play() {
    const content::GachaTurnVO& turn = *machine_.getGachaNextTurn();
    if (turn.isPaid() && !canPay(context_, {turn.purchaseAmout()}))
        return InGameBITracking(context_.systemContext).trackGameAction("gacha_out_of_cash", "modal_shown");
    turn_ = machine_.getCurrentTurnNumber();
    auto* const button = clips::FindChild::byName("btn_purchase_gacha", clip());
    machine_.callGachaTurnPurchase(button, base::on<&PopupGachaMachineMain::roll>(this));
    go(Step::asked);
}

void PopupGachaMachineMain::roll(const GachaMachineController::Prize& prize) {
    if (step_ != Step::asked || !isOpen()) return;  // a new session has begun meanwhile: he has it, and sees it on its counter
    prize_ = prize;
    whirls_ = 0;
    step_ = Step::rolls;
    connectButtons();
    context_.audio->play("snd_gacha_roll_start");
    art_->gotoAndPlay("gacha_start");
}

void PopupGachaMachineMain::frameShown() {
    constexpr int bursts = 275, prizeShows = 280, whirls = 3;
    const int frame = art_->currentFrame();
    const auto isAt = [&](const char* label) { return frame == art_->symbol().frameOf(label); };
    if (isAt("gacha_idle_stop"))
        art_->gotoAndPlay("gacha_idle_start");
    else if (isAt("gacha_end") && ++whirls_ < whirls)
        art_->gotoAndPlay("gacha_loop");
    else if (frame == bursts)
        context_.audio->play("snd_level_over_success");
    else if (frame == prizeShows)
        showPrize();
    else if (frame == art_->totalFrames())
        prizeSeen();
}

void PopupGachaMachineMain::showPrize() {
    setTextField("txt_label_gift", formatted(prize_.item.amount));
    setTextField("txt_name_gift", context_.scalarUtil->getTitleForScalar(prize_.item.uid, prize_.item.amount));
    clips::ViewUtils::replaceImgContainerIcon(fetchImgCont(nullptr, "img_container_gacha_gift"),
                                              context_.scalarUtil->getImageForScalar(prize_.item.uid), *context_.assetHash);
}

void PopupGachaMachineMain::prizeSeen() {
    art_->stop();
    const auto [uid, amount] = std::pair(prize_.item.uid, base::toInt32(prize_.item.amount));
    prize_.counter.reset();
    context_.scalarDisplay->updateTextField(
        uid, {},
        {.change = amount, .icon = screens::ScalarDisplay::getResourceImageId(uid), .source = clips::FindChild::byName("gain", clip())});
    const bool isCurrency = !screens::ScalarDisplay::getResourceImageId(uid).empty();
    const Money money{.subtype = isCurrency ? "" : uid, .currency = isCurrency ? uid : "", .amount = amount};
    InGameBITracking(context_.systemContext).trackGameActionGachaMachine(turnName(turn_), "gacha_start", money);
    InGameBITracking(context_.systemContext).trackGachaReward(turnName(turn_), money);
    go(Step::prize);
}

std::string PopupGachaMachineMain::turnName(int turn) { return "turn_0" + std::to_string(turn); }

void PopupGachaMachineMain::leave(const std::string& why) {
    InGameBITracking(context_.systemContext).trackGameAction(why, "modal_closed");
    slideOutThenClose();
}

}  // namespace store
