#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kitchen/customers/customer_order.h"
#include "kitchen/customers/customer_state.h"
#include "kitchen/rules/twists.h"
#include "reel/anim_base.h"

namespace content {
struct CustomerVO;
}
namespace game {
class CorvaneContext;
}

namespace kitchen {

class CustomerView;
class Kitchen;
class ModifierList;

// One guest during one visit: what he has ordered, how much patience he has left, and what he leaves behind. He is a step of the level;
// when that ends, he is gone and his seat is free.
class CustomerModel : public reel::AnimBase {
public:
    using Orders = std::vector<std::unique_ptr<CustomerOrder>>;

    CustomerModel(Kitchen& kitchen, const content::CustomerVO& customerVO, Orders orders, int slot, std::shared_ptr<CustomerView> view);

    const content::CustomerVO& customerVO;
    const int slot;                              // his seat, from 0
    std::shared_ptr<ModifierList> modifierList;  // null once he has been served: nothing concerns him any more
    double heartDropChanceMult = 1;

    CustomerState customerOrderState() const { return state_; }
    bool isWaiting() const { return state_ == STATE_POSTORDER || state_ == STATE_ANGRY; }
    bool isServed() const { return !modifierList; }
    bool canBeServed() const { return isWaiting() || state_ == STATE_LEAVING_FAILURE; }
    bool canBeServedByWand() const { return canBeServed() && !currOrder().mainOrderDone(); }  // it brings no drink alone
    bool canBeFrozen() const { return isWaiting() && heartStatus_ != "freeze" && heartStatus_ != "glass"; }

    // Orders, in the order in which they are served
    CustomerOrder& currOrder() const { return *orders_[current_]; }
    const Orders& getCustomerOrders() const { return orders_; }
    void doAction();      // the chef has arrived, and hands over what fits
    bool serveOrder();    // a power-up serves the order. False when there was nothing to serve
    void orderChanged();  // shows it
    void logProductsOrdered() const;

    // Patience is a factor: all hearts together last as long as his dishes are worth, times this.
    double getCustomerPatience() const { return patience_; }
    void setCustomerPatience(double patience, bool resetOrderTime = false);  // `resetOrderTime`: all hearts are full again
    void multiplyPatience(double factor);  // power-ups do this to his own patience; all hearts are full again
    double numberHearts() const { return numberHearts_; }
    double maxHearts() const;

    // How the hearts look: "", "green", "glass" or "freeze"
    const std::string& heartStatus() const { return heartStatus_; }
    void setHeartStatus(const std::string& status);
    void freezeHearts(double seconds);                                          // none is lost meanwhile
    void keepHeart(std::int64_t milliseconds) { nextUpdate_ += milliseconds; }  // so much longer

    std::vector<std::string> rewards() const;  // what he leaves when he has been served, "18*ps_softCash"
    void cheatHeartGem() { cheatHeartGem_ = true; }

private:
    void start() override;
    bool step() override;
    void finish() override;

    void enter(CustomerState state);
    void nextUpdateTime(double delay) { nextUpdate_ = time() + static_cast<std::int64_t>(delay); }
    void triggerTwist(const char* trigger);
    void decide();
    void order();
    void tellTutorials() const;
    void wait();
    bool isAngry() const;
    void celebrated();
    void leaveServed();
    void leaveAngry();
    void countForLeaderboard() const;

    double customerDefaultPatience() const;
    double totalWait() const;
    double heartTickTime() const;
    void restartHeartTick(double left = 1);  // so much of a half heart
    void renderHearts();
    void thaw();

    bool handOver(const std::shared_ptr<Product>& product);
    void giveGift(const Product& gift);
    // Land goals count each order when it is served, the leaderboard a guest when he has celebrated, and the level when he has left.
    void orderCompleted();
    void nextOrder();
    void allServed();

    // Rewards, `customer_rewards.cpp`
    void dropRewards();
    int mysteryBonus() const;
    void addHeartGem(std::vector<std::string>& rewards) const;
    void addFortuneCookie(std::vector<std::string>& rewards) const;

    // Modifiers
    void applyOnce(const std::string& reward);
    void modifierActivated(const std::string& modifierKey);
    void modifierDeactivated(const std::string& modifierKey);
    void addHearts(double hearts);
    void changePatience();

    Kitchen& kitchen_;
    game::CorvaneContext& context_;
    const std::shared_ptr<CustomerView> view_;
    const Orders orders_;
    std::size_t current_ = 0;
    std::string servedProduct_;  // the last dish that the chef has handed over
    Twists twists_;

    CustomerState state_ = STATE_IDLE;
    std::int64_t nextUpdate_ = 0;
    double numberHearts_, patience_, patienceFactor_ = 1;
    std::string heartStatus_, statusBeforeFreeze_;
    bool cheatHeartGem_ = false;
};

}  // namespace kitchen
