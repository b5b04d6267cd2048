#include "kitchen/kitchen.h"

#include "base/log.h"
#include "clips/control_harness.h"
#include "content/rows/level_rows.h"
#include "game/corvane_context.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/hud/kitchen_hud.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_input.h"
#include "kitchen/kitchen_state_machine.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/machines/product_factory.h"
#include "kitchen/object_effects.h"
#include "kitchen/rules/level_model.h"
#include "kitchen/rules/modifiers.h"
#include "kitchen/rules/player_frustration.h"
#include "kitchen/rules/power_up_controller.h"
#include "kitchen/rules/twists.h"
#include "reel/anim_control.h"
#include "screens/view_master.h"

namespace kitchen {

IKitchenObjectController::IKitchenObjectController(Kitchen& kitchen) : Part(kitchen), kitchen(kitchen), context(kitchen.context) {}

Kitchen::Kitchen(game::CorvaneContext& context, const content::LevelsVO& levelRow)
    : context(context),
      levelRow(levelRow),
      animList(context.animControl->attachAnimList(this, nullptr, true)),
      modifiers(std::make_shared<ModifierController>(*animList, *context.platform->random)),
      products(std::make_unique<ProductFactory>(context, levelRow)),
      view(std::make_unique<KitchenView>(context)),
      effects(std::make_shared<ObjectEffectController>(*this)),
      twists(std::make_shared<TwistController>(*this)),
      avatar(std::make_shared<AvatarController>(*this)),
      machines(std::make_shared<MachineController>(*this)),
      customers(std::make_shared<CustomerController>(*this)),
      lootDrops(std::make_shared<LootDropController>(*this)),
      hud(std::make_shared<KitchenHudController>(*this)),
      level(std::make_shared<LevelController>(*this)),
      powerUps(std::make_shared<PowerUpController>(*this)) {
    products->bonuses.getMachineCoinBonus = [this](const Product& product) { return machines->getMachineCoinBonus(product); };
    products->bonuses.getChainBonus = [this](const CustomerOrder& order) { return level->getChainBonus(order); };
    products->bonuses.getFrustrationMultiplier = [this] {
        return PlayerFrustration(this->context).getFrustrationMultiplier(this->levelRow.uid);
    };
}

Kitchen::~Kitchen() { destroy(); }

// The order in which everything is told to the parts.
template <class Action>
void Kitchen::eachPart(Action action) const {
    IKitchenObjectController* const parts[] = {effects.get(),   twists.get(), avatar.get(), machines.get(), customers.get(),
                                               lootDrops.get(), hud.get(),    level.get(),  powerUps.get()};
    for (IKitchenObjectController* const part : parts) action(*part);
}

std::vector<std::string> Kitchen::buildAssetList() const {
    std::vector<std::string> pictures;
    const auto add = [&](const std::vector<std::string>& more) { pictures.insert(pictures.end(), more.begin(), more.end()); };
    eachPart([&](IKitchenObjectController& part) { add(part.buildAssetList()); });
    add(view->buildAssetList());
    add(products->getProductAssets());
    return pictures;
}

void Kitchen::open() {
    context.viewMaster->switchView("kitchenView");
    userControl = makeUserControl(*this);
    eachPart([&](IKitchenObjectController& part) { part.init(*animList); });
    stateMachine = animList->add(std::make_shared<KitchenStateMachine>(*this));
    stateMachine->listener = base::on<&KitchenController::quitToMap>(context.kitchenController);  // it gave up: nothing would end the level
    view->init(*context.systemContext.viewHarness->topLayer);
    userControl->Reset();
    view->render(avatar->actionQueue().actionQueueLimit());
    // Machines choose their layers themselves.
    machines->render(nullptr);
    avatar->render(view->layerPlayerAvatar.get());
    customers->render(view->layerCustomers.get());
    lootDrops->render(view->layerLootDrop.get());
    hud->render(view->hudLayer.get());
    powerUps->render(view->fullScreenLayer.get());
    effects->render(view->twistLayer.get());
    eachPart([&](IKitchenObjectController& part) { part.connectElement(*userControl); });
}

void Kitchen::clearUserControl() {
    if (userControl) userControl->ClearUserControl();
    animList->destroy(this);
}

void Kitchen::destroy() {
    if (std::exchange(ended_, true)) return;
    if (stateMachine) stateMachine->destroy(this);
    eachPart([](IKitchenObjectController& part) { base::guard("end of the kitchen", [&] { part.destroy(); }); });
    clearUserControl();
}

bool Kitchen::playing() const { return !ended_ && userControl && !level->getLevelEnded(); }

void Kitchen::end() {
    powerUps->stopAskingForCustomer();
    level->setLevelEnded();
    avatar->actionQueue().clearAllActions();
    if (avatar->waits()) avatar->stop();
    machines->resetMachines();
}

void Kitchen::selectElement(const std::string& elementType, const TouchData& tapped) {
    if (powerUps->powerupClicked) {
        if (elementType == ctCustomerBubble) return powerUps->useOnCustomer(std::dynamic_pointer_cast<CustomerTouchData>(tapped));
        if (elementType != ctHUD) return powerUps->askAgain();
        // Whatever the player taps there takes the question back; a power-up asks its own.
        const auto* const asked = powerUps->powerupClicked;
        hud->selectElement(tapped);
        if (powerUps->powerupClicked == asked) powerUps->stopAskingForCustomer();
        return;
    }
    if (elementType == ctMachine || elementType == ctMachineButton) machines->selectElement(tapped);
    if (elementType == ctCustomerBubble) customers->selectElement(tapped);
    if (elementType == ctDoober) lootDrops->selectElement(tapped);
    if (elementType == ctHUD) hud->selectElement(tapped);
}

void Kitchen::doAction(const ActionData& action) {
    if (dynamic_cast<const MachineTouchData*>(action.touchData.get())) return machines->doAction(action);
    if (dynamic_cast<const CustomerTouchData*>(action.touchData.get())) return customers->doAction(action);
    throw std::logic_error("Unknown touch data type for ACTION_GOTO");
}

}  // namespace kitchen
