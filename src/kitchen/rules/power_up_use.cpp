// How the player uses a power-up: whom it is meant for, and what doesn't go together.
#include <algorithm>
#include <array>

#include "content/rows/rule_rows.h"
#include "game/corvane_context.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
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

bool PowerUpController::usePowerup(const content::PowerUpsVO& powerUp) {
    if (isOneOf(wands, &powerUp) || isOneOf(freezes, &powerUp)) {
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
    if (!isOneOf(wands, &powerUp) && !isOneOf(freezes, &powerUp)) activePowerup = &powerUp;
    usePowerup(powerUp);
}

void PowerUpController::highLightCustomers(const content::PowerUpsVO& powerUp) {
    if (powerUp.uid == "pu_heart_freeze" && !kitchen.customers->isHeartFreezePowerUpApplicable()) return;
    powerupClicked = &powerUp;
    pauseForChoice_ = context.kitchenController->pause();
    setupSpeechBubble(powerUp);
    kitchen.customers->blinkCustomers(powerUp.uid);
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
    if (isOneOf(wands, &powerUp)) {
        guests.startMagicWandAnim(*customer, powerUp);
        guests.startCustomerServeAction(*customer, powerUp);
    } else if (!isPowerUpActive(powerUp.uid)) {
        guests.freezeCustomerHeartMeter(*customer, powerUp.duration);
        activatePowerup(powerUp);
    }
}

}  // namespace kitchen
