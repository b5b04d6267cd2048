// How the player uses a power-up: whom it is meant for, and what doesn't go together.
#include <algorithm>
#include <array>

#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "base/has.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "content/meta_data.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "content/scaling.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/rules/power_up_controller.h"
#include "kitchen/rules/power_up_shows.h"
#include "levels/popup_pause.h"
#include "reel/anim_control.h"
#include "reel/tweens.h"

namespace kitchen {
namespace {

using Kind = std::array<std::string_view, 2>;
constexpr Kind wands{"pu_magic_wand", "pu_sp_magic_wand"}, freezes{"pu_heart_freeze", "pu_sp_heart_freeze"},
    blasts{"pu_heart_blast", "pu_sp_heart_blast"};
constexpr const char* goldenWand = "pu_super_magic_wand";

bool isOneOf(const Kind& kind, const content::PowerUpsVO& powerUp) { return base::has(kind, powerUp.uid); }

}  // namespace

bool PowerUpController::needsCustomer(const content::PowerUpsVO& powerUp) { return isOneOf(wands, powerUp) || isOneOf(freezes, powerUp); }

bool PowerUpController::servesOrFreezes(const content::PowerUpsVO& powerUp) { return needsCustomer(powerUp) || powerUp.uid == goldenWand; }

bool PowerUpController::wouldHelp(const content::PowerUpsVO& powerUp) const {
    if (isPowerUpActive(powerUp.uid)) return false;  // once is enough
    // Those who are on the way come at once.
    if (base::has(powerUp.modifier, "customer_spawn") && !kitchen.customers->hasEmptyChair()) return false;
    const bool isFreeze = isOneOf(freezes, powerUp);
    if ((isFreeze || isOneOf(blasts, powerUp)) && !kitchen.customers->isHeartFreezePowerUpApplicable()) return false;
    // Hearts aren't frozen and filled at the same time.
    return !isFreeze || std::none_of(blasts.begin(), blasts.end(), [this](auto uid) { return isPowerUpActive(uid); });
}

void PowerUpController::usePowerup(const content::PowerUpsVO& powerUp) {
    const bool wasAsking = powerupClicked == &powerUp;
    stopAskingForCustomer();
    if (wasAsking) return;  // the second tap takes it back
    CustomerController& guests = *kitchen.customers;
    const bool isWand = isOneOf(wands, powerUp);
    if (context.scalarUtil->getScalar(powerUp.uid) - (isWand ? wandsSwinging_ : 0) < 1) return;
    const auto refuse = [this] { context.audio->play("snd_error"); };
    if (!wouldHelp(powerUp)) return refuse();

    if (!needsCustomer(powerUp)) {
        PowerUpShows::Served served;
        if (powerUp.uid == goldenWand) {
            served = guests.serveCustomersFirstOrder();
            if (served.empty()) return refuse();
        }
        activatePowerup(powerUp, served);
        return;
    }
    powerupClicked = &powerUp;
    setupSpeechBubble(powerUp);
    guests.blinkCustomers(isWand ? &CustomerModel::canBeServedByWand : &CustomerModel::canBeFrozen,
                          base::on<&PowerUpController::pauseForChoice>(this));
}

// As long as nobody has ordered, the level goes on, or it would wait for ever.
void PowerUpController::pauseForChoice() {
    if (powerupClicked && !pauseForChoice_) pauseForChoice_ = context.kitchenController->pause();
}

// In the middle of the screen, below the guests.
void PowerUpController::setupSpeechBubble(const content::PowerUpsVO& powerUp) {
    onPowerupCustomerServed();
    speechBubble_ = context.uiFactory->getNewMovieClip("tutorial_speech_magicwand");
    if (!speechBubble_) return;
    const std::string kind = isOneOf(wands, powerUp) ? "magic_wand" : "heart_freeze", text = "s_instr_pu_" + kind;
    speechBubble_->gotoAndStop("LEFT");
    speechBubble_->mouseEnabled = speechBubble_->mouseChildren = false;
    speechBubble_->scaleX = speechBubble_->scaleY = content::Scaling::getUIScale(context.systemContext);
    clips::ViewUtils::setText(context.systemContext, speechBubble_.get(), "speech_text",
                              context.metaData->getStringValue(text, "Select a customer!"));
    const std::string character = context.metaData->getConstantsString("c_" + kind + "_character");
    clips::ViewUtils::replaceImgContainerIcon(clips::FindChild::byName<stage::Container>("character_image", speechBubble_.get()), character,
                                              *context.assetHash);
    constexpr double down = 76;
    const frame::SystemContext& screen = context.systemContext;
    speechBubble_->x = (screen.gamePlayableWidth - speechBubble_->width()) / 2;
    speechBubble_->y = (screen.gamePlayableHeight - speechBubble_->height()) / 2 + down;
    kitchen.view->checkLayer->addChild(speechBubble_);
    fadeInSpeechBubble();
}

void PowerUpController::fadeInSpeechBubble() {
    speechBubble_->alpha = 0;
    reel::Fade::make(*context.pauseAnimControl->attachAnimList(this, speechBubble_), 0, 1, {.dur = 200});
}

void PowerUpController::askAgain() {
    if (!pauseForChoice_ || !speechBubble_) return;
    context.audio->play("snd_error");
    fadeInSpeechBubble();
}

void PowerUpController::onPowerupCustomerServed() {
    if (speechBubble_) speechBubble_->removeFromParent();
    speechBubble_ = nullptr;
}

void PowerUpController::stopAskingForCustomer() {
    kitchen.customers->stopBlinkCustomers();
    onPowerupCustomerServed();
    powerupClicked = nullptr;
    pauseForChoice_ = nullptr;
}

// Whoever can't be helped is no choice: the power-up goes on waiting.
void PowerUpController::useOnCustomer(const std::shared_ptr<CustomerTouchData>& customer) {
    const auto guest = customer ? kitchen.customers->getCustomer(customer->slot) : nullptr;
    const content::PowerUpsVO& powerUp = *powerupClicked;
    const bool isWand = isOneOf(wands, powerUp);
    if (!guest || !(isWand ? guest->canBeServedByWand() : guest->canBeFrozen())) return askAgain();
    stopAskingForCustomer();
    levels::PopupPause::flag = true;
    kitchen.customers->startMagicWandAnim(*customer, powerUp);
    if (isWand) {
        ++wandsSwinging_;
        const auto swung = [this, &powerUp](bool served) { wandHasSwung(powerUp, served); };
        kitchen.customers->startCustomerServeAction(*customer, base::guarded(this, swung));
    } else if (activatePowerup(powerUp)) {
        guest->freezeHearts(powerUp.duration);
    }
}

void PowerUpController::wandHasSwung(const content::PowerUpsVO& wand, bool served) {
    --wandsSwinging_;
    if (served) activatePowerup(wand);
}

}  // namespace kitchen
