// How the player uses a power-up: whom it is meant for, and what doesn't go together.
#include <algorithm>
#include <array>

#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "content/meta_data.h"
#include "content/rows/rule_rows.h"
#include "content/scaling.h"
#include "frame/find_child.h"
#include "frame/view_utils.h"
#include "game/corvane_context.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/rules/power_up_controller.h"

namespace kitchen {
namespace {

using Kind = std::array<std::string_view, 2>;
constexpr Kind wands{"pu_magic_wand", "pu_sp_magic_wand"}, freezes{"pu_heart_freeze", "pu_sp_heart_freeze"},
    blasts{"pu_heart_blast", "pu_sp_heart_blast"};

bool isOneOf(const Kind& kind, const content::PowerUpsVO* powerUp) {
    return powerUp && std::find(kind.begin(), kind.end(), powerUp->uid) != kind.end();
}

}  // namespace

bool PowerUpController::needsCustomer(const content::PowerUpsVO& powerUp) { return isOneOf(wands, &powerUp) || isOneOf(freezes, &powerUp); }

bool PowerUpController::usePowerup(const content::PowerUpsVO& powerUp) {
    if (needsCustomer(powerUp)) {
        highLightCustomers(powerUp);
        return true;
    }
    if (powerUp.uid != "pu_super_magic_wand") return activatePowerup(powerUp);
    if (kitchen.customers->serveCustomersFirstOrder()) activatePowerup(powerUp);
    return false;
}

void PowerUpController::fireFromMenu(const content::PowerUpsVO& powerUp) {
    if (isOneOf(freezes, &powerUp) && (isOneOf(blasts, activePowerup) || isPowerUpActive(powerUp.uid))) return;
    if (isOneOf(blasts, &powerUp) && !kitchen.customers->isHeartFreezePowerUpApplicable()) return;
    if (!needsCustomer(powerUp)) activePowerup = &powerUp;
    usePowerup(powerUp);
}

void PowerUpController::highLightCustomers(const content::PowerUpsVO& powerUp) {
    if (powerUp.uid == "pu_heart_freeze" && !kitchen.customers->isHeartFreezePowerUpApplicable()) return;
    powerupClicked = &powerUp;
    pauseForChoice_ = context.kitchenController->pause();
    setupSpeechBubble(powerUp);
    kitchen.customers->blinkCustomers(powerUp.uid);
}

// In the middle of the screen, below the guests.
void PowerUpController::setupSpeechBubble(const content::PowerUpsVO& powerUp) {
    onPowerupCustomerServed();
    speechBubble_ = context.uiFactory->getNewMovieClip("tutorial_speech_magicwand");
    if (!speechBubble_) return;
    const std::string kind = isOneOf(wands, &powerUp) ? "magic_wand" : "heart_freeze", text = "s_instr_pu_" + kind;
    speechBubble_->gotoAndStop("LEFT");
    speechBubble_->mouseEnabled = speechBubble_->mouseChildren = false;
    speechBubble_->scaleX = speechBubble_->scaleY = content::Scaling::getUIScale(context.systemContext);
    frame::ViewUtils::setText(context.systemContext, speechBubble_.get(), "speech_text",
                              context.metaData->getStringValue(text, "Select a customer!"));
    const std::string character = context.metaData->getConstantsString("c_" + kind + "_character");
    frame::ViewUtils::replaceImgContainerIcon(frame::FindChild::byName<stage::Container>("character_image", speechBubble_.get()), character,
                                              *context.assetHash);
    constexpr double down = 76;
    const frame::SystemContext& screen = context.systemContext;
    speechBubble_->x = (screen.gamePlayableWidth - speechBubble_->width()) / 2;
    speechBubble_->y = (screen.gamePlayableHeight - speechBubble_->height()) / 2 + down;
    kitchen.view->fullScreenLayer->addChild(speechBubble_);
}

void PowerUpController::onPowerupCustomerServed() {
    if (speechBubble_) speechBubble_->removeFromParent();
    speechBubble_ = nullptr;
}

void PowerUpController::stopAskingForCustomer() {
    kitchen.customers->stopBlinkCustomers();
    onPowerupCustomerServed();
    kitchen.customers->changeAllOrderBubbleBorder(false);
    powerupClicked = nullptr;
    pauseForChoice_ = nullptr;
}

// Whoever hasn't ordered yet, or has frozen hearts already, is no choice: the power-up goes on waiting.
void PowerUpController::useOnCustomer(const std::shared_ptr<CustomerTouchData>& customer) {
    CustomerController& guests = *kitchen.customers;
    if (!customer || !guests.getCustomer(customer->slot) || guests.customerOrderState(*customer) <= STATE_PREORDER) return;
    const content::PowerUpsVO& powerUp = *powerupClicked;
    const std::string hearts = guests.heartStatus(*customer);
    if (powerUp.uid == "pu_heart_freeze" && (hearts == "freeze" || hearts == "glass")) return;

    if (!activePowerup || activePowerup->uid != "pu_heart_blast") activePowerup = &powerUp;
    stopAskingForCustomer();
    guests.startMagicWandAnim(*customer, powerUp);
    if (isOneOf(wands, &powerUp)) {
        guests.startCustomerServeAction(*customer, powerUp);
    } else if (!isPowerUpActive(powerUp.uid)) {
        guests.freezeCustomerHeartMeter(*customer, powerUp.duration);
        activatePowerup(powerUp);
    }
}

}  // namespace kitchen
