#pragma once
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "kitchen/kitchen_part.h"

namespace kitchen {

// What guests leave, until somebody picks it up, and how much of it this level has brought.
class LootDropController : public IKitchenObjectController {
public:
    using IKitchenObjectController::IKitchenObjectController;
    using Totals =
        std::vector<std::pair<std::string, std::int32_t>>;  // the player's value and its amount, in the order of their first drop

    void dropRewards(const std::vector<std::string>& /*rewards*/, int /*slot*/) {}  // "5*ps_softCash"; they fall at the guest's seat
    bool isDropInSlot(int /*slot*/) const { return false; }                         // something still lies there
    std::int32_t getAmount(const std::string& /*type*/) const { return 0; }
    const Totals& getAllLoopDrops() const { return totals_; }
    void setLootDropAmount(const std::string& /*type*/, std::int32_t /*amount*/) {}

private:
    Totals totals_;
};

}  // namespace kitchen
