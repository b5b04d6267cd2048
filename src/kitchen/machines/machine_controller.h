#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kitchen/kitchen_part.h"
#include "kitchen/machines/machine_touch.h"
#include "kitchen/rules/modifiers.h"

namespace content {
struct MachineButtonVO;
struct MachineVO;
struct PowerUpsVO;
}  // namespace content
namespace stage {
class DisplayObject;
}

namespace kitchen {

class AbstractMachine;
class CustomerOrder;
struct MachineButton;
class MachineView;
class Product;

// The machines of the level: which there are, taps that become actions of the chef, times and bonuses.
class MachineController : public IKitchenObjectController, private IModifierListener {
public:
    // The upgrades in a machine's row, "2*bonus_speed"
    static constexpr const char* BONUS_STAT_SPEED = "bonus_speed";  // seconds that it cooks faster
    static constexpr const char* BONUS_STAT_COIN =
        "bonus_coin";  // for each dish that it has worked on; of the bin: for what is thrown away
    static constexpr const char* BONUS_STAT_BURNTIME = "bonus_burntime";        // seconds more until a dish burns
    static constexpr const char* BONUS_STAT_SERVING = "bonus_serving";          // how often a dish can be taken
    static constexpr const char* BONUS_STAT_PROBABILITY = "bonus_probability";  // of a plate: that the next guest orders what lies there

    explicit MachineController(Kitchen& kitchen);
    ~MachineController() override;

    std::vector<std::string> buildAssetList() override;
    void init(reel::AnimList& animList) override;
    void render(stage::Container* layer) override;
    void connectElement(IKitchenUserControl& userControl) override;
    void selectElement(const TouchData& tapped) override;
    void destroy() override;
    // A machine that is tapped beside its parts stands for its dish, or else for its only ingredient. All places for carried dishes are
    // one. Null: nothing
    TouchData partOf(const TouchData& tapped) const;
    TouchData placeOfDishAt(stage::Point point) const;  // the machine whose dishes lie there, now or later. Null: none

    TouchData meaningOf(const ActionData& errand) const;      // what lies by now where it was tapped. Null: nothing of that machine
    std::int64_t timeToWait(const ActionData& errand) const;  // milliseconds until it is done, where the chef has come too early, or 0
    bool isForStock(const ActionData& errand) const;          // he would wait there, and no guest needs it yet
    bool isUrgent(const ActionData& errand) const;            // it is ready and somebody needs it, or cooks meanwhile
    void doAction(const ActionData& errand);                  // the chef has arrived at one of them
    void showReadyFor(const CustomerOrder& order) const;      // the chef has come without it: it has to be fetched first
    void resetMachines();                                     // the level is over
    void pauseMachineSounds(bool pause);

    // Null when the level has no such machine.
    AbstractMachine* getMachineModelByVO(const content::MachineVO& machine) const;
    MachineView* getMachineViewByVO(const content::MachineVO& machine) const;
    // Where on the stage it has what this was made of
    stage::Point placeOfIngredient(const content::MachineVO& machine, const Product& product) const;
    std::vector<AbstractMachine*> getMachinesByType(std::string_view type) const;
    std::vector<AbstractMachine*> getMachinesByClass(std::string_view machineClass) const;
    std::vector<AbstractMachine*> getMachinesByTag(std::string_view tag) const;
    std::vector<const MachineButton*> getMachineButtonByTag(std::string_view tag) const;  // of the button, or of what it adds

    // Milliseconds for what the machine is making, less what has passed. -1: ready at once; 0 or less: it never burns.
    int getMachineCookTime(const content::MachineVO& machine, std::int64_t timeOffset = 0) const;
    int getMachineBurnTime(const content::MachineVO& machine, std::int64_t timeOffset = 0) const;
    int getMachineServingBonus(const content::MachineVO& machine) const;  // below 0 it can't be used
    int getMachineButtonServingBonus(const content::MachineVO& machine, int buttonIndex) const;
    double getMachineProbabilityBonus(const content::MachineVO& machine) const;
    int getMachineCoinBonus(const Product& product) const;
    int getMachineCoinBonusNoProduct(const content::MachineVO& machine) const;

private:
    struct Machine {
        std::shared_ptr<AbstractMachine> model;
        std::shared_ptr<MachineView> view;
    };
    // What a modifier can lie on
    struct Receiver {
        std::shared_ptr<ModifierList> modifierList;
        std::shared_ptr<stage::DisplayObject> displayObj;
    };

    const Machine* find(const content::MachineVO& machine) const;
    std::vector<const content::MachineVO*> ownedMachines(std::string_view type) const;
    bool isNeeded(const std::string& type) const;
    std::vector<const content::MachineVO*> dressedPlaces() const;
    void addMachines(const std::string& type);
    TouchData ingredientFor(const Machine& machine, const TouchData& tapped) const;
    void refuse(const Machine& machine, stage::Point check) const;
    void findCookTimes();
    template <class Wanted>
    std::vector<AbstractMachine*> machinesThat(Wanted wanted) const;

    void cookPowerUp(bool active, const content::PowerUpsVO& powerUp);
    void burnPowerUp(bool active, const content::PowerUpsVO& powerUp);
    void showPowerUp(bool active, const content::PowerUpsVO& powerUp);

    void modifierActivated(const Modifier& modifier, ModifierData& modifierExtraData) override;
    void modifierDeactivated(const Modifier& modifier, ModifierData& modifierExtraData) override;
    std::vector<Receiver> receiversOf(const Modifier& modifier) const;
    Receiver receiver(const AbstractMachine& machine) const;
    Receiver receiver(const MachineButton& button) const;

    std::vector<Machine> machines_;  // in the order of the land's equipment
    double cookMultiplier_ = 1, burnMultiplier_ = 1;
};

}  // namespace kitchen
