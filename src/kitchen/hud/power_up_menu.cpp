#include "kitchen/hud/power_up_menu.h"

#include <algorithm>

#include "assets/simple_assets.h"
#include "base/has.h"
#include "base/numbers.h"
#include "clips/find_child.h"
#include "clips/recyclable.h"
#include "clips/view_utils.h"
#include "content/meta_data.h"
#include "content/power_ups.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "content/scaling.h"
#include "frame/number_utils.h"
#include "game/corvane_context.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/hud/hud_parts.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_input.h"
#include "kitchen/rules/power_up_controller.h"
#include "map/worlds.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "screens/clip_texts.h"
#include "stage/tap.h"

namespace kitchen {
namespace {

using clips::FindChild::byName;
using clips::FindChild::numbered;

constexpr int noPowerUp = 1000;  // a tap on the board itself
constexpr const char *menuButton = "btn_powerup", *closing = "btn_powerup_close", *heldIcon = "in_game_powerup";

void showIcon(const game::CorvaneContext& context, const content::PowerUpsVO& powerUp, const stage::Clip& button) {
    clips::ViewUtils::replaceImgContainerIcon(byName<stage::Container>("img_container", &button), powerUp.image, *context.assetHash);
}

}  // namespace

PowerUpMenu::PowerUpMenu(Kitchen& kitchen, stage::Container& layer)
    : kitchen_(kitchen),
      powerUps_(content::powerUpsFor(kitchen.context, kitchen.levelRow, "powerup", true)),
      button_(showAtTop(kitchen.context, "powerup_btn", menuButton, layer, kitchen.context.systemContext.gamePlayableWidth)),
      menu_(showAtTop(kitchen.context, "powerup_btn_menu", "powerup_menu", layer, kitchen.context.systemContext.gamePlayableWidth)),
      places_(numbered(menuButton, menu_.get())) {
    for (std::size_t i = 0; i < places_.size(); ++i) showLocked(kitchen.context, "powerup", i, *places_[i]);
    if (menu_) {
        menu_->visible = false;
        screens::ClipTexts(kitchen.context.systemContext).convertTextFields(menu_.get(), true);
    }
    refresh();
}

void PowerUpMenu::connectElement(IKitchenUserControl& userControl) {
    if (button_) userControl.ConnectElement(button_, ctHUD, std::make_shared<HudTouchData>(menuButton));
}

double PowerUpMenu::held(const content::PowerUpsVO& powerUp) const { return kitchen_.context.scalarUtil->getScalar(powerUp.uid); }

void PowerUpMenu::refresh() {
    const game::CorvaneContext& context = kitchen_.context;
    const bool sale = content::isPowerUpBoosterSaleAvailable(context);
    for (std::size_t i = 0; i < std::min(places_.size(), powerUps_.size()); ++i) {
        const content::PowerUpsVO& powerUp = *powerUps_[i];
        const bool owned = held(powerUp) > 0 || powerUp.uid == "pu_super_magic_wand";
        // The art calls coins hard and gems soft.
        const bool forCoins = content::ScalarUtil::isScalarSoftCurrency(content::effectivePrice(powerUp, sale));
        places_[i]->gotoAndStop(owned ? "owned" : forCoins ? "buy_hardCurrency" : "buy_softCurrency");
        clips::ViewUtils::showChild(places_[i], "btn_notification_dot", owned);
        if (auto* const amount = byName<stage::TextField>("txt_powerup_qty", places_[i]); amount && owned)
            amount->setText(base::numberToText(held(powerUp)));
        showIcon(context, powerUp, *places_[i]);
        showWhetherOfUse(context, powerUp, *places_[i]);
    }
}

void PowerUpMenu::growFromCorner() const {
    const double size = content::Scaling::getUIScale(kitchen_.context.systemContext);
    menu_->scaleX = menu_->scaleY = size / 2;
    reel::Scale::make(*kitchen_.context.pauseAnimControl->attachAnimList(this, menu_), size / 2, size,
                      {.dur = 150, .easing = reel::EASE_OUT});
}

void PowerUpMenu::open(bool now) {
    if (!menu_ || now == opened()) return;
    menu_->visible = now;
    if (now) {
        refresh();
        growFromCorner();
        takeTaps();
        countAsNew();
    } else {
        for (const int button : std::exchange(buttons_, {})) kitchen_.userControl->DisconnectElement(button);
        if (const auto beside = std::exchange(beside_, nullptr)) beside->removeFromParent();
    }
    pause_ = now ? kitchen_.context.kitchenController->pause(KitchenController::Shows::dimmed) : nullptr;
}

void PowerUpMenu::takeTaps() {
    stage::Container& layer = *menu_->parent();
    const game::CorvaneContext& context = kitchen_.context;
    beside_ = clips::RecyclableShape::make(nullptr, "rect", 0, 0, context.gamePlayableWidth, context.gamePlayableHeight);
    layer.addChildAt(beside_, layer.childIndex(*menu_));
    const auto connect = [this](const std::shared_ptr<stage::DisplayObject>& object, const std::string& button, int index = 0) {
        buttons_.push_back(kitchen_.userControl->ConnectElement(object, ctHUD, std::make_shared<HudTouchData>(button, index)));
    };
    connect(beside_, closing);
    connect(menu_, menuButton + std::string("_none"), noPowerUp);
    if (auto* const cross = byName("btn_close", menu_.get())) connect(cross->shared(), closing);
    for (std::size_t i = 0; i < places_.size(); ++i) {
        places_[i]->buttonMode = true;
        connect(places_[i]->shared(), menuButton + std::to_string(i + 1), static_cast<int>(i));
    }
}

void PowerUpMenu::countAsNew() {
    reel::AnimControl& control = *kitchen_.context.pauseAnimControl;
    countsFrom_ = control.time + stage::toNotice;
    reel::TaskAnim::make(*control.attachAnimList(this, menu_))->addTask(base::on<&PowerUpMenu::showWhatCounts>(this));
    showWhatCounts();
}

// A wand waits for a guest, and can be taken back. True: look again in the next frame.
bool PowerUpMenu::showWhatCounts() const {
    const bool isSeen = kitchen_.context.pauseAnimControl->time >= countsFrom_;
    for (std::size_t i = 0; i < std::min(places_.size(), powerUps_.size()); ++i)
        places_[i]->counts = isSeen || held(*powerUps_[i]) <= 0 || PowerUpController::needsCustomer(*powerUps_[i]);
    return !isSeen;
}

bool PowerUpMenu::selectElement(const HudTouchData& touched) {
    if (!touched.button.starts_with(menuButton)) return false;
    const game::CorvaneContext& context = kitchen_.context;
    const bool isSpecialLand = context.worlds->isSpecialWorld();
    if (touched.button == menuButton) {
        if (isSpecialLand) context.scalarUtil->setTutScalar("tut_ingame_powerup_click_" + kitchen_.levelRow.uid, 1);
        open(!opened());
    } else if (touched.button == closing) {
        open(false);
    } else if (touched.index < static_cast<int>(powerUps_.size())) {
        const content::PowerUpsVO& powerUp = *powerUps_[touched.index];
        if (!places_[touched.index]->counts)
            countsFrom_ = std::max(countsFrom_, context.pauseAnimControl->time + stage::toLookUp);
        else
            isSpecialLand ? chooseInSpecialLand(powerUp) : choose(powerUp);
    }
    return true;
}

void PowerUpMenu::choose(const content::PowerUpsVO& powerUp) {
    if (held(powerUp) > 0)
        fire(powerUp);
    else if (!powerUp.cantPurchase)
        sell(powerUp);
}

// There one is sold only to those who have none at all.
void PowerUpMenu::chooseInSpecialLand(const content::PowerUpsVO& powerUp) {
    const bool hasAny = std::any_of(powerUps_.begin(), powerUps_.end(), [this](const auto* each) { return held(*each) > 0; });
    if (!hasAny) return sell(powerUp);
    if (held(powerUp) > 0) fire(powerUp);
}

// What has started by itself waits for the level to go on.
void PowerUpMenu::sell(const content::PowerUpsVO& powerUp) {
    sellPowerUp(kitchen_.context, powerUp, base::guarded(this, [this, &powerUp] { held(powerUp) <= 0 ? open(false) : countAsNew(); }));
}

void PowerUpMenu::fire(const content::PowerUpsVO& powerUp) {
    open(false);
    kitchen_.powerUps->usePowerup(powerUp);
}

HeldPowerUps::HeldPowerUps(Kitchen& kitchen, const stage::Clip& hud, std::shared_ptr<stage::Container> effects)
    : kitchen_(kitchen), effects_(std::move(effects)), powerUps_(kitchen.context.metaData->all<content::PowerUpsVO>()) {
    std::erase_if(powerUps_, [&](const content::PowerUpsVO* each) {
        return !each->showInHUD || !content::isAvailableForLevel(*each, *kitchen.context.scalarUtil, kitchen.levelRow.limitType);
    });
    for (stage::Clip* const place : numbered("powerup", byName<stage::Container>("in_game_powerups", &hud))) {
        place->visible = false;
        places_.push_back({std::static_pointer_cast<stage::Clip>(place->shared())});
    }
    if (kitchen.context.stage->fingers) makeRoom();
    refresh();
}

HeldPowerUps::~HeldPowerUps() {
    for (Place& place : places_) hide(place);
}

// They spread evenly between the pause button and the machines, which stand lower on high screens.
void HeldPowerUps::makeRoom() const {
    constexpr double low = 1152, fromPauseButton = 116;
    const double way = std::min(160.0, 127 + (kitchen_.context.stage->stageHeight() - low) / 10);
    const double scale = content::Scaling::getUIScale(kitchen_.context.systemContext);
    for (std::size_t i = 0; i < places_.size(); ++i) places_[i].clip->y = (way * static_cast<double>(i + 1) - fromPauseButton) / scale;
}

double HeldPowerUps::held(const content::PowerUpsVO& powerUp) const { return kitchen_.context.scalarUtil->getScalar(powerUp.uid); }

// Its own, or one that nothing has had yet.
HeldPowerUps::Place* HeldPowerUps::placeFor(const content::PowerUpsVO& powerUp) {
    for (const auto* const owner : {&powerUp, static_cast<const content::PowerUpsVO*>(nullptr)})
        if (const auto place = std::ranges::find(places_, owner, &Place::powerUp); place != places_.end()) return &*place;
    return nullptr;
}

void HeldPowerUps::refresh() {
    for (Place& place : places_)
        if (place.powerUp && held(*place.powerUp) <= 0) hide(place);
    for (const auto* const powerUp : powerUps_) {
        Place* const place = held(*powerUp) > 0 ? placeFor(*powerUp) : nullptr;
        if (!place) continue;
        place->powerUp = powerUp;
        show(*place);
    }
    guestsChanged();
}

void HeldPowerUps::guestsChanged() const {
    for (const Place& place : places_)
        if (place.tappable != 0) showWhetherOfUse(kitchen_.context, *place.powerUp, *place.clip);
}

void HeldPowerUps::show(Place& place) {
    const game::CorvaneContext& context = kitchen_.context;
    const content::PowerUpsVO& powerUp = *place.powerUp;
    stage::Clip& icon = *place.clip;
    if (place.tappable == 0) {
        icon.visible = true;
        showIcon(context, powerUp, icon);
        const auto index = static_cast<int>(&place - places_.data());
        place.tappable = kitchen_.userControl->ConnectElement(place.clip, ctHUD, std::make_shared<HudTouchData>(heldIcon, index));
        if (powerUp.type == "powerup" && base::has(powerUp.modifier, "patience"))
            place.heartBeat = playAround(icon, "heart_beating", *effects_, context);
    }
    frame::NumberUtils::showNumberDigitMovieclip(&icon, "number", false);
    if (held(powerUp) > 1) frame::NumberUtils::setNumberDigitMovieclip(base::toInt32(held(powerUp)), &icon, "number", false);
}

void HeldPowerUps::hide(Place& place) {
    if (place.tappable == 0) return;
    place.clip->visible = false;
    kitchen_.userControl->DisconnectElement(std::exchange(place.tappable, 0));
    const auto heartBeat = std::exchange(place.heartBeat, nullptr);
    if (!heartBeat) return;
    heartBeat->destroyDob();
    heartBeat->destroy(kitchen_.context.animControl);
}

void HeldPowerUps::selectElement(const HudTouchData& touched) {
    if (touched.button != heldIcon || touched.index >= static_cast<int>(places_.size())) return;
    if (const Place& place = places_[touched.index]; place.tappable != 0) kitchen_.powerUps->usePowerup(*place.powerUp);
}

}  // namespace kitchen
