#include "levels/popup_level_fail.h"

#include "kitchen/customers/loot_drops.h"
#include "levels/level_popups.h"
#include "levels/popup_player_frustration.h"
#include "levels/skip_level.h"

namespace levels {
namespace {

// A frame of the drawing, and what it says.
const std::map<kitchen::Closing, std::pair<const char*, const char*>> closings{{kitchen::Closing::time, {"time", "s_fail_time"}},
                                                                               {kitchen::Closing::guests, {"guests", "s_fail_guests"}},
                                                                               {kitchen::Closing::lostGuests, {"lost", "s_fail_lost"}}};

}  // namespace

PopupLevelFail::PopupLevelFail(game::CorvaneContext& context)
    : Popup(context, {.id = "PopupLvlFail", .clip = "test_anim_lvl_failure", .uncalled = true}) {
    buttons_ = {
        {"btn_close", [this] { leave(); }},
        {"s_try_again", [this] { tryAgain(); }},
        {"s_market", [this] { slideOutThenClose(base::on<&PopupLevelFail::goToStore>(this)); }},
    };
}

void PopupLevelFail::show(game::CorvaneContext& context) {
    context.audio->play("snd_level_over_failure");
    getInstance(context).open();
}

void PopupLevelFail::initEveryTime() {
    setupEntry(clips::FindChild::byName<stage::Clip>("popup", clip()), "s_try_again");
    setTextField("txt_lvl_num", levelTitle());
    setTextField("header_txt", "s_fail");
    setupSlots("component_goal_results", "goal_result", "txt_score", goals());
    const kitchen::Kitchen& kitchen = *context_.kitchenController->kitchen();
    const double needed = level().goal.empty() ? 0 : level().goal.front();
    const double earned = kitchen.lootDrops->getAmount("ps_softCash");
    const bool enoughCoins = kitchen.level->getCoinGoalAttained();  // then something else was missing
    setTextField("s_star_goal_fail", enoughCoins ? "s_star_goal_score" : "s_star_goal_fail");
    setupCoinLine("component_star_fail", "s_star_goal_fail", "txt_coin_goal", enoughCoins ? earned : needed);
    const auto [picture, why] = closings.at(kitchen.level->closedBy);
    setFrame("why", picture);
    setTextField("txt_why", why);
    std::string rest = earned > 0 ? "s_fail_coins_stay" : "";
    if (enoughCoins) rest = context_.localization->amountOf("s_last_chance_orders", kitchen.level->ordersMissing());
    setTextField("txt_rest", rest);
}

void PopupLevelFail::tryAgain() {
    isRetry = true;
    PopupPlayerFrustration::isDue(context_) ? PopupPlayerFrustration::show(context_, base::on<&PopupLevelFail::startAgain>(this))
                                            : startAgain();
}

void PopupLevelFail::startAgain() {
    if (!isVisible() || !hasSupplies(base::on<&PopupLevelFail::startAgain>(this))) return;
    slideOutThenClose([this] {
        context_.kitchenController->restartLevel();
        context_.kitchenController->reInit();
    });
}

void PopupLevelFail::leave() {
    isRetry = false;
    slideOutThenClose([this] { PopupPlayerFrustration::isDue(context_) ? PopupPlayerFrustration::show(context_) : goToMap(); });
}

void PopupLevelFail::goToMap() {
    context_.kitchenController->quitToMap();
    suggestStart(context_);
}

void PopupLevelFail::goToStore() {
    leaveForStore(context_);
    suggestStart(context_);
}

void PopupLevelFail::skip() {
    const auto without = [this] { slideOutThenClose(base::on<&PopupLevelFail::goToMap>(this)); };
    if (!skipLevel(context_, clips::FindChild::byName("btn_skip", clip()), base::guarded(this, without))) return;
    context_.kitchenController->kitchen()->level->levelWon = true;
    slideOutThenClose(base::on<&kitchen::KitchenController::quitToMap>(context_.kitchenController));
}

}  // namespace levels
