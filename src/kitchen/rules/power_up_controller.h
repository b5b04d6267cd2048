#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/hold.h"
#include "kitchen/kitchen_part.h"

namespace content {
struct PowerUpsVO;
}

namespace kitchen {

// The power-ups that run in this level. What can be bought and chosen outside of it too is `power_up_shop.h`.
class PowerUpController : public IKitchenObjectController {
public:
    using IKitchenObjectController::IKitchenObjectController;
    using Heard = base::Callback<void(std::string_view modifier, const content::PowerUpsVO& powerUp)>;

    // Hears when a power-up with this modifier ("cook_time", "avatar_speed") starts and ends. Until the level ends.
    void registerForPowerup(const std::string& /*modifier*/, Heard /*activated*/, Heard /*deactivated*/ = {}) {}

    bool activatePowerup(const content::PowerUpsVO& /*powerUp*/) { return false; }  // fires it: true when it was fired
    bool purchasePowerUp(const content::PowerUpsVO& /*powerUp*/) { return false; }  // buys one, which is free while a level gives it
    bool isPowerUpActive(std::string_view /*uid*/) const { return false; }          // it runs; a frozen heart never counts
    bool isBoostAnimRunning() const { return false; }
    bool isPowerUpAnimRunning() const { return false; }
    void setupSpeechBubble(const content::PowerUpsVO& /*powerUp*/) {}  // asks the player to choose a guest,
    void onPowerupCustomerServed() {}                                  // and stops asking

    // The player wants to use one, `power_up_use.cpp`. `activatePowerup` fires at once; these ask first for a guest where it is meant
    // for one. The level stands still until the player has tapped him, or anything of the display.
    bool usePowerup(const content::PowerUpsVO& powerUp);
    void fireFromMenu(const content::PowerUpsVO& powerUp);  // not when hearts are frozen and filled at the same time
    void useOnCustomer(const std::shared_ptr<CustomerTouchData>& customer);
    void stopAskingForCustomer();

    const content::PowerUpsVO* powerupClicked = nullptr;  // waits for a guest. Null: none does
    const content::PowerUpsVO* activePowerup = nullptr;   // was fired last; null again when it ends

private:
    void highLightCustomers(const content::PowerUpsVO& powerUp);

    base::Hold pauseForChoice_;
};

}  // namespace kitchen
