#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/hold.h"
#include "base/value.h"
#include "content/power_ups.h"
#include "kitchen/kitchen_part.h"
#include "kitchen/rules/power_up_shop.h"

namespace stage {
class Clip;
}

namespace kitchen {

class PowerUpShows;

// The boosts and power-ups that help in this level. How they are bought and chosen is in `power_up_shop.h`.
class PowerUpController : public IKitchenObjectController {
public:
    explicit PowerUpController(Kitchen& kitchen);
    ~PowerUpController() override;

    void init(reel::AnimList& animList) override;
    void destroy() override;

    // Hears when one with this modifier ("cook_time", "avatar_speed") starts and ends. Until the level ends.
    using Heard = base::Callback<void(std::string_view modifier, const content::PowerUpsVO& powerUp)>;
    void registerForPowerup(const std::string& modifier, Heard activated, Heard deactivated = {});
    // What all that run multiply it by, or those of one type alone; 1 when there is none.
    double bonus(std::string_view modifier, std::string_view type = {}) const;

    // Fires one that the player has: true when it was fired. One that runs already costs nothing. See also `usePowerup`.
    // `served`: the dishes of the golden wand, see `power_up_shows.h`.
    bool activatePowerup(const content::PowerUpsVO& powerUp, const std::map<int, stage::Point>& served = {});
    bool purchasePowerUp(const content::PowerUpsVO& powerUp) {
        return kitchen::purchasePowerUp(context, powerUp, content::priceNow(context, powerUp));
    }
    void takeBackAfterLevel(const content::PowerUpsVO& powerUp) { temporary_.push_back(&powerUp); }
    bool isPowerUpActive(std::string_view uid) const;  // it runs; a frozen heart never counts
    bool somethingShows() const;                       // a card of a boost, or a power-up, now or next
    bool letsTapsThrough() const;                         // the kitchen stands still, but hears taps

    std::vector<std::string> usedBoosts, usedPowerups;  // in this level; uids, one after the other

    // The player wants to use one, `power_up_use.cpp`. `activatePowerup` fires at once; this asks first for a guest where it is meant
    // for one. The level stands still until the player has tapped him, or anything of the display. Nothing happens where it wouldn't
    // help.
    bool wouldHelp(const content::PowerUpsVO& powerUp) const;
    static bool needsCustomer(const content::PowerUpsVO& powerUp);
    static bool servesOrFreezes(const content::PowerUpsVO& powerUp);  // at once. All others run for their time
    void usePowerup(const content::PowerUpsVO& powerUp);
    void useOnCustomer(const std::shared_ptr<CustomerTouchData>& customer);
    void askAgain();  // he has tapped something else, while all stands still
    void stopAskingForCustomer();

    const content::PowerUpsVO* powerupClicked = nullptr;  // waits for a guest. Null: none does

private:
    struct Listener {
        std::string modifier;
        Heard activated, deactivated;
    };
    void tell(const content::PowerUpsVO& powerUp, Heard Listener::*happened) const;
    void end(const content::PowerUpsVO& powerUp);
    void startBoosts();
    bool useBoost(const content::PowerUpsVO& boost);
    void countUse(const content::PowerUpsVO& powerUp, std::vector<std::string>& used);
    void valueChanged(const std::string& key, const base::Value& change);
    void lootCollected(const std::string& key, const base::Value& loot);

    void wandHasSwung(const content::PowerUpsVO& wand, bool served);
    void pauseForChoice();
    void setupSpeechBubble(const content::PowerUpsVO& powerUp);  // asks the player to choose a guest,
    void onPowerupCustomerServed();                              // and stops asking
    void fadeInSpeechBubble();

    const std::unique_ptr<PowerUpShows> shows_;
    std::vector<Listener> listeners_;
    std::vector<const content::PowerUpsVO*> running_, temporary_;
    std::shared_ptr<stage::Clip> speechBubble_;
    base::Hold pauseForChoice_;
    int wandsSwinging_ = 0;  // each is spent when it has served
};

}  // namespace kitchen
