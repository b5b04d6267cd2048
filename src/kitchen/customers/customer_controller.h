#pragma once
#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "base/callback.h"
#include "kitchen/kitchen_part.h"
#include "stage/geometry.h"

namespace content {
struct PowerUpsVO;
}

namespace kitchen {

class CustomerModel;
class CustomerView;

// The guests: who comes, where they sit, and what power-ups and twists do to them.
class CustomerController : public IKitchenObjectController {
public:
    using IKitchenObjectController::IKitchenObjectController;

    // A new guest, who arrives after the level's delay or at once. Gives the seat, or -1 when nobody may come. `spawnCallback` hears the
    // seat when the guest has sat down. `preferred`: a guest's uid or tag.
    int makeCustomer(bool /*instantSpawn*/ = false, base::Callback<void(int slot)> /*spawnCallback*/ = {},
                     const std::string& /*preferred*/ = {}) {
        return -1;
    }
    void spawnWaitingCustomers(int /*maxAmount*/ = std::numeric_limits<int>::max()) {}  // so many arrive at once, the others stay away
    void destroyCustomer(int /*slot*/) {}                                               // the seat is free again
    void doAction(const ActionData& /*action*/) {}                                      // the chef has arrived at a guest

    int customerSlotsUsed() const { return 0; }     // seats that are taken, or promised to somebody on the way
    int customerCreatedTotal() const { return 0; }  // asked for in this level,
    int customersAppearTotal() const { return 0; }  // sat down,
    int customersServed() const { return 0; }       // were served,
    int customersFailed() const { return 0; }       // or left in anger
    int totalCustomersOrder() const { return 0; }

    std::shared_ptr<CustomerModel> getCustomer(int /*slot*/) const { return nullptr; }  // null: the seat is free
    std::shared_ptr<CustomerView> getCustomerView(int /*slot*/) const { return nullptr; }
    double getCustomerPatience(int /*slot*/) const { return 1; }
    void setCustomerPatience(int /*slot*/, double /*patience*/, bool /*resetOrderTime*/ = false) {}
    stage::Point getCustomerDooberCoordinate(int /*slot*/) const { return {}; }  // on the stage: where the seat's drops start

    // Power-ups and twists, `customer_powers.cpp`
    void forceOrderGoalProduct(int /*slot*/ = -1) {}  // somebody orders what an open goal of the level wants
    bool isHeartFreezePowerUpApplicable() const { return false; }
    void blinkCustomers() {}  // the player is to choose one
    void stopBlinkCustomers() {}
    void changeAllOrderBubbleBorder(bool /*enable*/ = true) {}
    std::string heartStatus(const CustomerTouchData& /*customer*/) const { return {}; }
    int customerOrderState(const CustomerTouchData& /*customer*/) const { return 0; }
    void startMagicWandAnim(const CustomerTouchData& /*customer*/, const content::PowerUpsVO& /*wand*/) {}
    bool startCustomerServeAction(const CustomerTouchData& /*customer*/, const content::PowerUpsVO& /*wand*/) { return false; }
    void freezeCustomerHeartMeter(const CustomerTouchData& /*customer*/, double /*seconds*/) {}
    bool serveCustomersFirstOrder() { return false; }
    void postPowerUpAnim() {}
    void addToBaronessCustomer(CustomerModel& /*customer*/) {}
    void removeFromBaronessCustomer(CustomerModel& /*customer*/) {}
    bool isBaronessCustomerPresent() const { return false; }
};

}  // namespace kitchen
