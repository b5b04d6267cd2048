#pragma once
#include <memory>

#include "kitchen/kitchen_part.h"

namespace stage {
class Clip;
}

namespace kitchen {

class CoinMeter;
class HeartGauge;
class HeldPowerUps;
class ModeInfo;
class OrderGoal;
class OrderGoalsView;
class PowerUpMenu;

// What the player reads while playing: coins and stars, hearts, goals, the clock, power-ups, the pause button.
//
// The clips are the same objects in every level. Each opening sets all that it shows; what a level adds to them goes with it.
class KitchenHudController : public IKitchenObjectController {
public:
    explicit KitchenHudController(Kitchen& kitchen);
    ~KitchenHudController() override;

    void init(reel::AnimList& animList) override;
    void render(stage::Container* layer) override;
    void connectElement(IKitchenUserControl& userControl) override;
    void selectElement(const TouchData& tapped) override;
    void destroy() override;

    // Before the display shows, and once the level has ended, these do nothing.
    void updateOrderGoals();
    void doOrderGoalPulse(const OrderGoal& orderGoal);
    void updateHudCustomerAmount(int amount);  // guests still to come, or failures still allowed
    void updateHudCustomerLimit(int amount);   // guests still to serve
    void updateHudTimerPercentage(double share);
    void updateExtraGameTimeAnim(bool play);
    void playCoinHit();  // a coin has arrived
    bool powerupMenuOpened() const;
    bool closePowerupMenu();  // false: it wasn't open

private:
    const char* frameOfLevel() const;
    void lootCollected();
    void powerUpsChanged();
    void guestsChanged();

    std::shared_ptr<stage::Clip> clip_, pauseButton_;
    std::shared_ptr<stage::Container> effects_;  // where the effects of the display play
    std::shared_ptr<CoinMeter> coins_;
    std::shared_ptr<HeartGauge> hearts_;
    std::shared_ptr<ModeInfo> modeInfo_;
    std::shared_ptr<OrderGoalsView> goals_;
    std::shared_ptr<PowerUpMenu> menu_;
    std::shared_ptr<HeldPowerUps> heldPowerUps_;
};

}  // namespace kitchen
