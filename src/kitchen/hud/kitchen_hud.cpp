#include "kitchen/hud/kitchen_hud.h"

#include <map>
#include <string_view>

#include "assets/ui_factory.h"
#include "clips/find_child.h"
#include "clips/recyclable.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/scaling.h"
#include "frame/key_dispatcher.h"
#include "game/corvane_context.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/hud/hud_parts.h"
#include "kitchen/hud/mode_info.h"
#include "kitchen/hud/power_up_menu.h"
#include "kitchen/hud/score.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_input.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/rules/level_model.h"
#include "kitchen/rules/power_up_controller.h"
#include "map/worlds.h"
#include "reel/task_anim.h"

namespace kitchen {
namespace {

constexpr const char *lootEvent = "loot_collected", *purchasedEvent = "powerup_purchased", *activatedEvent = "powerup_activated";
constexpr double effectSize = 0.27;  // so that a burst fits around a coin, and a beating heart around an icon

}  // namespace

KitchenHudController::KitchenHudController(Kitchen& kitchen) : IKitchenObjectController(kitchen) {}
KitchenHudController::~KitchenHudController() = default;

void KitchenHudController::init(reel::AnimList& animList) {
    context.dispatcher->addKeyListener(lootEvent, base::on<&KitchenHudController::lootCollected>(this));
    for (const char* const event : {purchasedEvent, activatedEvent})
        context.dispatcher->addKeyListener(event, base::on<&KitchenHudController::powerUpsChanged>(this));
    constexpr std::int64_t soon = 100;
    reel::TaskAnim::make(animList, {.wait = soon, .loop = true})->addTask(base::on<&KitchenHudController::guestsChanged>(this));
}

const char* KitchenHudController::frameOfLevel() const {
    static const std::map<std::string_view, const char*> frames{
        {"timer", "time"}, {"timer_seat", "custNtime"}, {"lose", "lose"}, {"lose_timer", "loseNtime"}, {"lose_limit", "loseNcust"},
    };
    const std::string& type = kitchen.levelRow.limitType;
    if (type == "timer_seat" && context.worlds->isSpecialWorld()) return "SpecialLandcustNtime";
    const auto frame = frames.find(type);
    return frame == frames.end() ? "customer" : frame->second;
}

void KitchenHudController::render(stage::Container* layer) {
    clip_ = context.uiFactory->getMovieClip("hud_kitchen");
    if (!clip_) return;
    clip_->scaleX = clip_->scaleY = content::Scaling::getUIScale(context.systemContext);
    const auto* const ground = clips::FindChild::byName("bg", clip_.get());
    const double room = context.systemContext.gamePlayableWidth - (ground ? ground->width() * clip_->scaleX : 0);
    clip_->x = room * context.metaData->getConstantsNumber("c_kitchen_hud_alignment", 0.625);
    clip_->y = content::Scaling::getKitchenOffsetY(context.systemContext);
    showAtTop(context, "kitchen_awning", "awning", *kitchen.view->twistLayer, 0);  // part of the room: it stays when the display hides
    layer->addChild(clip_);
    clip_->gotoAndStop(frameOfLevel());
    effects_ = clips::RecyclableSprite::makeScaled(context, clip_.get(), "hud_effects");
    effects_->scaleX = effects_->scaleY = effects_->scaleX * effectSize;
    effects_->mouseEnabled = effects_->mouseChildren = false;

    coins_ = std::make_shared<CoinMeter>(context, *clip_, kitchen.level->coinGoals());
    hearts_ = std::make_shared<HeartGauge>(context, *clip_, kitchen.level->heartGaugeMax());
    modeInfo_ = std::make_shared<ModeInfo>(context, *clip_);
    goals_ = std::make_shared<OrderGoalsView>(context, *clip_, kitchen.level->orderGoals());
    menu_ = std::make_shared<PowerUpMenu>(kitchen, *layer);
    pauseButton_ = showAtTop(context, "pause_btn", pauseButton, *layer, 0);
    heldPowerUps_ = std::make_shared<HeldPowerUps>(kitchen, *clip_, effects_);
    lootCollected();
}

void KitchenHudController::connectElement(IKitchenUserControl& userControl) {
    if (!clip_) return;
    menu_->connectElement(userControl);
    if (pauseButton_) userControl.ConnectElement(pauseButton_, ctHUD, std::make_shared<HudTouchData>(pauseButton));
}

// What doesn't show hears nothing. While the menu is open, only the menu does.
void KitchenHudController::selectElement(const TouchData& tapped) {
    const auto* const touched = dynamic_cast<const HudTouchData*>(tapped.get());
    if (!touched || !menu_ || !kitchen.view->hudLayer->visible || menu_->selectElement(*touched) || menu_->opened()) return;
    if (touched->button == pauseButton)
        context.kitchenController->pauseGame();
    else
        heldPowerUps_->selectElement(*touched);
}

void KitchenHudController::destroy() {
    context.dispatcher->removeKeyListener(lootEvent, base::on<&KitchenHudController::lootCollected>(this));
    for (const char* const event : {purchasedEvent, activatedEvent})
        context.dispatcher->removeKeyListener(event, base::on<&KitchenHudController::powerUpsChanged>(this));
    coins_ = nullptr;
    hearts_ = nullptr;
    modeInfo_ = nullptr;
    goals_ = nullptr;
    menu_ = nullptr;
    heldPowerUps_ = nullptr;
    if (effects_) effects_->removeFromParent();
    effects_ = nullptr;
}

void KitchenHudController::lootCollected() {
    if (hearts_) hearts_->show(kitchen.lootDrops->getAmount("ps_customerHearts"));
    if (coins_) coins_->show(kitchen.lootDrops->getAmount("ps_softCash"));
}

void KitchenHudController::powerUpsChanged() {
    if (menu_) menu_->refresh();
    if (heldPowerUps_) heldPowerUps_->refresh();
}

void KitchenHudController::guestsChanged() {
    if (heldPowerUps_) heldPowerUps_->guestsChanged();
}

void KitchenHudController::updateOrderGoals() {
    if (goals_) goals_->update(kitchen.level->orderGoals());
}

void KitchenHudController::doOrderGoalPulse(const OrderGoal& orderGoal) {
    if (goals_) goals_->pulse(orderGoal);
}

void KitchenHudController::updateHudCustomerAmount(int amount) {
    if (modeInfo_) modeInfo_->showAmount(amount);
}

void KitchenHudController::updateHudCustomerLimit(int amount) {
    if (modeInfo_) modeInfo_->showLimit(amount);
}

void KitchenHudController::updateHudTimerPercentage(double share) {
    if (modeInfo_) modeInfo_->showTime(share);
}

void KitchenHudController::updateExtraGameTimeAnim(bool play) {
    if (modeInfo_) modeInfo_->showExtraTime(play);
}

void KitchenHudController::playCoinHit() {
    if (coins_ && coins_->icon()) playAround(*coins_->icon(), "coin_hit", *effects_, context);
}

bool KitchenHudController::powerupMenuOpened() const { return menu_ && menu_->opened(); }

bool KitchenHudController::closePowerupMenu() {
    const bool opened = powerupMenuOpened();
    if (opened) menu_->open(false);
    return opened;
}

}  // namespace kitchen
