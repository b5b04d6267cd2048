#pragma once
#include <memory>
#include <string>
#include <vector>

#include "kitchen/kitchen_part.h"

namespace content {
struct LevelsVO;
}

namespace kitchen {

class AvatarController;
class CustomerController;
class KitchenHudController;
class KitchenStateMachine;
class KitchenView;
class LevelController;
class LootDropController;
class MachineController;
class ModifierController;
class ObjectEffectController;
class PowerUpController;
class ProductFactory;
class TwistController;

// One level, from the moment when the player starts it until he has left it: all that is in it belongs to this object and ends with
// it. The result popups still read it.
class Kitchen : public base::Object {
public:
    Kitchen(game::CorvaneContext& context, const content::LevelsVO& levelRow);
    ~Kitchen() override;

    game::CorvaneContext& context;
    const content::LevelsVO& levelRow;
    const std::shared_ptr<reel::AnimList> animList;  // the steps of the level, on `animControl`: a pause freezes them

    const std::shared_ptr<ModifierController> modifiers;  // timed numbers on guests, machines and dishes
    const std::unique_ptr<ProductFactory> products;       // what can be cooked here, and what guests order
    const std::unique_ptr<KitchenView> view;              // the room: layers, door, check marks

    // The parts, in the order in which everything is told to them.
    const std::shared_ptr<ObjectEffectController> effects;
    const std::shared_ptr<TwistController> twists;
    const std::shared_ptr<AvatarController> avatar;
    const std::shared_ptr<MachineController> machines;
    const std::shared_ptr<CustomerController> customers;
    const std::shared_ptr<LootDropController> lootDrops;
    const std::shared_ptr<KitchenHudController> hud;
    const std::shared_ptr<LevelController> level;
    const std::shared_ptr<PowerUpController> powerUps;

    std::shared_ptr<IKitchenUserControl> userControl;  // null until the room shows
    std::shared_ptr<KitchenStateMachine> stateMachine;

    std::vector<std::string> buildAssetList() const;  // all pictures of the level
    void open();                                      // they are there: the room shows, and the level begins
    void clearUserControl();                          // nothing can be tapped and nothing moves any more
    void destroy();                                   // the end of all parts; once

    bool playing() const;  // and not over yet
    void end();            // it is over: nothing more can be cooked

    void selectElement(const std::string& elementType, const TouchData& tapped);  // the player has tapped this
    void doAction(const ActionData& action);                                      // he has arrived there
    // Set by the input when the player himself reaches for a drop: only then a fortune cookie opens.
    bool isTouchedClicked = false;

private:
    template <class Action>
    void eachPart(Action action) const;

    bool ended_ = false;
};

}  // namespace kitchen
