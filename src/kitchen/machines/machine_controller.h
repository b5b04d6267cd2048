#pragma once
#include <memory>
#include <string_view>
#include <vector>

#include "kitchen/kitchen_part.h"

namespace content {
struct MachineVO;
}

namespace kitchen {

class AbstractMachine;
class MachineView;
class Product;

// The machines of the level: taps that become actions of the chef, times and bonuses.
class MachineController : public IKitchenObjectController {
public:
    using IKitchenObjectController::IKitchenObjectController;

    void doAction(const ActionData& /*action*/) {}  // the chef has arrived at one of them
    void resetMachines() {}                         // the level is over
    void pauseMachineSounds(bool /*pause*/) {}

    MachineView* getMachineViewByVO(const content::MachineVO& /*machine*/) const { return nullptr; }
    std::vector<AbstractMachine*> getMachinesByClass(std::string_view /*machineClass*/) const { return {}; }
    double getMachineProbabilityBonus(const content::MachineVO& /*machine*/) const { return 0; }
    int getMachineCoinBonus(const Product& /*product*/) const { return 0; }
};

}  // namespace kitchen
