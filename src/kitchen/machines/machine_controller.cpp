#include "kitchen/machines/machine_controller.h"

#include <algorithm>

#include "base/has.h"
#include "base/numbers.h"
#include "base/random.h"
#include "base/text.h"
#include "clips/recyclable.h"
#include "content/anim_util.h"
#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "frame/ilog.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_input.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/machines/machine_kinds.h"
#include "kitchen/machines/machine_view.h"
#include "kitchen/machines/product_view.h"
#include "kitchen/object_effects.h"
#include "kitchen/rules/power_up_controller.h"
#include "map/locations.h"
#include "reel/anim_control.h"
#include "reel/anim_list.h"
#include "stage/stage.h"
#include "stage/tap.h"

namespace kitchen {
namespace {

// The amount of an upgrade that the machine has, "2*bonus_speed".
double stat(const content::MachineVO& machine, std::string_view name, double otherwise) {
    for (const std::string& entry : machine.bonusStats)
        if (base::contains(entry, name)) return content::ScalarUtil::splitScalarString(entry).amount;
    return otherwise;
}

bool hasTag(const MachineButton& button, std::string_view tag) {
    const auto& component = button.productComponent;
    return button.buttonData.hasTag(tag) || (component && (component->ingredientVO->hasTag(tag) || component->componentVO->hasTag(tag)));
}

}  // namespace

MachineController::MachineController(Kitchen& kitchen) : IKitchenObjectController(kitchen) {}

MachineController::~MachineController() = default;

// The machines of the level

std::vector<const content::MachineVO*> MachineController::ownedMachines(std::string_view type) const {
    std::vector<const content::MachineVO*> owned = context.metaData->all<content::MachineVO>();
    std::erase_if(owned, [&](const auto* row) { return row->type != type || context.scalarUtil->getScalar(row->uid) < 1; });
    return owned;
}

// One whose ingredients the level doesn't use isn't set up.
bool MachineController::isNeeded(const std::string& type) const {
    const auto components = context.metaData->all<content::ComponentVO>();
    const bool addsSomething = std::any_of(components.begin(), components.end(), [&](const auto* row) { return row->machine == type; });
    return !addsSomething || !kitchen.products->getProductComponentsByLevel(type).empty();
}

// Where there is room for a machine that isn't set up. All grades of one stand in the same place, each with a row of its own.
std::vector<const content::MachineVO*> MachineController::dressedPlaces() const {
    std::vector<const content::MachineVO*> places;
    const auto isTaken = [&](const content::MachineVO& row) {
        return std::any_of(places.begin(), places.end(),
                           [&](const auto* other) { return other->type == row.type && other->location == row.location; });
    };
    for (const auto* const row : context.metaData->all<content::MachineVO>())
        if (!row->dressing.empty() && base::has(context.locationRow()->equipTypes, row->type) && !isTaken(*row) &&
            !(isNeeded(row->type) && !ownedMachines(row->type).empty()))
            places.push_back(row);
    return places;
}

std::vector<std::string> MachineController::buildAssetList() {
    std::vector<std::string> pictures;
    const auto add = [&](const std::string& key) {
        if (!key.empty()) pictures.push_back(key);
    };
    const auto addAnim = [&](const std::string& anim) {
        if (!anim.empty()) add(content::AnimUtil::getAnimAsset(*context.metaData, anim));
    };
    for (const auto* const place : dressedPlaces()) add(place->dressing);
    add(smokeImage);
    for (const std::string& type : context.locationRow()->equipTypes) {
        const Product::Components offered = kitchen.products->getProductComponentsByLevel(type);
        for (const auto* const machine : ownedMachines(type)) {
            add(machine->imagePath);
            addAnim(machine->anim);
            for (std::size_t i = 0; i < machine->buttons.size(); ++i) {
                const auto& button = context.metaData->get<content::MachineButtonVO>(machine->buttons[i]);
                if (i >= offered.size()) {
                    add(button.imagePath);
                    continue;
                }
                add(parseProductImageKey(button.imagePath, offered[i]));
                add(parseProductImageKey(offered[i].ingredientVO->imagePath, offered[i]));
                addAnim(button.anim);
            }
        }
    }
    return pictures;
}

void MachineController::init(reel::AnimList& animList) {
    for (const std::string& type : context.locationRow()->equipTypes) addMachines(type);
    findCookTimes();
    for (const Machine& machine : machines_) {
        animList.add(machine.view);
        machine.model->begin();
    }

    using PowerUp = const content::PowerUpsVO&;
    const auto listen = [this](const char* modifier, void (MachineController::*heard)(bool, PowerUp)) {
        const auto with = [&](bool active) {
            return [this, heard, active](std::string_view, PowerUp row) { (this->*heard)(active, row); };
        };
        kitchen.powerUps->registerForPowerup(modifier, base::guarded(this, with(true)), base::guarded(this, with(false)));
    };
    listen("cook_time", &MachineController::cookPowerUp);
    listen("burn_time", &MachineController::burnPowerUp);
    listen("spoil_time", &MachineController::showPowerUp);
    kitchen.modifiers->registerModifierListeners(
        {"mod_bonus_probability", "mod_bonus_serving", "cook_time", "burn_time", "instant_burn", "random_ingredient", "@"}, this);
    kitchen.products->holdingPlates = [this] {
        std::vector<IHoldingPlate*> plates;
        for (AbstractMachine* const machine : getMachinesByClass("class_storage")) plates.push_back(dynamic_cast<IHoldingPlate*>(machine));
        return plates;
    };
}

void MachineController::addMachines(const std::string& type) {
    const std::vector<const content::MachineVO*> owned = ownedMachines(type);
    if (owned.empty()) return context.log->info("The user doesn't have the machine of type " + type, this);
    if (!isNeeded(type)) return;
    for (const auto* const row : owned) {
        const auto model = makeMachine(kitchen, *row);
        machines_.push_back({model, std::make_shared<MachineView>(kitchen, *model)});
    }
}

void MachineController::findCookTimes() {
    for (const auto* const product : context.metaData->all<content::ProductVO>()) {
        const auto* const component = context.metaData->find<content::ComponentVO>(product->component);
        if (!component || product->cookTime <= 0) continue;
        for (const Machine& machine : machines_)
            if (machine.model->machineVO.type == component->machine) machine.view->hasCookTime = true;
    }
}

// Machines at the back stand behind the chef.
void MachineController::render(stage::Container*) {
    for (const auto* const place : dressedPlaces()) {
        const auto picture =
            clips::RecyclableBitmap::makeScaled(context, place->dressing, kitchen.view->layerKitchenFront.get(), place->dressing);
        picture->x = place->location.x, picture->y = place->location.y;
    }
    const double backEnds = context.metaData->getConstantsNumber("c_appliance_layer_back_max_y", 850);
    for (const Machine& machine : machines_) {
        const content::MachineVO& row = machine.model->machineVO;
        const bool back = row.layerOverride == "bg" || (row.layerOverride != "fg" && row.location.y < backEnds);
        (back ? kitchen.view->layerKitchenBack : kitchen.view->layerKitchenFront)->addChild(machine.view->displayObj());
    }
}

void MachineController::connectElement(IKitchenUserControl& userControl) {
    for (const Machine& machine : machines_) machine.view->connectElement(userControl);
}

void MachineController::destroy() {
    for (const Machine& machine : machines_) machine.view->destroy();
    for (const Machine& machine : machines_) machine.model->destroy();
    machines_.clear();
}

void MachineController::resetMachines() {
    for (const Machine& machine : machines_) machine.model->reset();
}

void MachineController::pauseMachineSounds(bool pause) {
    for (const Machine& machine : machines_) machine.model->pauseSound(pause);
}

// Taps

void MachineController::selectElement(const TouchData& tapped) {
    const auto* const touch = dynamic_cast<const MachineTouchData*>(tapped.get());
    const Machine* const machine = touch ? find(touch->appVO) : nullptr;
    if (!machine) return;
    MachineView& view = *machine->view;
    stage::Point check = view.getCheckmarkGlobalPos();
    const TouchData part = partOf(tapped);
    if (const auto* const dish = dynamic_cast<const FinalProductMachineButtonTouchData*>(part.get())) {
        check = view.getCheckmarkFinalProductPos(dish->finalProductIndex);
        view.selectFinalProduct(dish->finalProductIndex);
    } else if (tapped == view.wholeTouchData() && view.hasPlaceForDishAt(context.stage->pointer())) {
        check = view.getCheckmarkFinalProductPos(0);  // it may be there when he comes
    } else if (const auto* const button = dynamic_cast<const MachineButtonTouchData*>(part.get())) {
        check = view.getButtonCheckmarkGlobalPos(button->buttonIdx);
        view.selectMachineButton(button->buttonIdx);
    }
    context.audio->play("snd_click_generic");
    kitchen.avatar->actionQueue().addGoToAction(tapped, touch->appVO.avatarLocation, check, context.stage->pointer());
}

TouchData MachineController::partOf(const TouchData& tapped) const {
    const auto* const touch = dynamic_cast<const MachineTouchData*>(tapped.get());
    const auto* const button = AbstractMachine::plainButtonOf(touch);
    if (!touch || AbstractMachine::isDish(touch) || (button && button->productComponent)) return tapped;
    const MachineView& view = *getMachineViewByVO(touch->appVO);
    if (!button && view.isEntireMachineTouchable()) return tapped;
    const auto& buttons = getMachineModelByVO(touch->appVO)->machineButtons;
    return button || buttons.size() == 1 || !buttons.front().productComponent ? view.buttonTouchData(0) : nullptr;
}

TouchData MachineController::placeOfDishAt(stage::Point point) const {
    for (const Machine& machine : machines_)
        if (machine.view->hasPlaceForDishAt(point)) return machine.view->wholeTouchData();
    return nullptr;
}

TouchData MachineController::meaningOf(const ActionData& errand) const {
    const auto* const told = dynamic_cast<const MachineTouchData*>(errand.touchData.get());
    if (!told || !errand.finger) return errand.touchData;
    const TouchData meant = partOf(kitchen.userControl->machineAt(*errand.finger));
    return meant && &static_cast<const MachineTouchData&>(*meant).appVO == &told->appVO ? meant : nullptr;
}

// Who only taps twice means no second dish.
std::int64_t MachineController::timeToWait(const ActionData& errand) const {
    const auto* const touch = dynamic_cast<const MachineTouchData*>(errand.touchData.get());
    const Machine* const machine = touch ? find(touch->appVO) : nullptr;
    if (!machine || !machine->model->cooking().running() || !machine->model->hasHandFor(touch)) return 0;
    const auto* const button = AbstractMachine::plainButtonOf(touch);
    const bool isTray = button && button->productComponent && machine->view->hasTrays();
    const bool isInVain = (errand.done && (isTray || errand.isDoubleTap)) || machine->model->useOfNext() == AbstractMachine::Use::none;
    return isInVain ? 0 : std::max<std::int64_t>(1, machine->model->cooking().timeLeft());
}

bool MachineController::isForStock(const ActionData& errand) const {
    const auto* const touch = dynamic_cast<const MachineTouchData*>(errand.touchData.get());
    return timeToWait(errand) > 0 && find(touch->appVO)->model->useOfNext() == AbstractMachine::Use::stock;
}

bool MachineController::isUrgent(const ActionData& errand) const {
    const auto* const touch = dynamic_cast<const MachineTouchData*>(errand.touchData.get());
    const Machine* const machine = touch ? find(touch->appVO) : nullptr;
    if (!machine) return false;
    const auto* const button = AbstractMachine::plainButtonOf(touch);
    if (machine->model->state() == AbstractMachine::STATE_WAITING && button && button->productComponent) {
        const auto cooksAlone = [](const content::ProductVO* dish) { return dish->baseProduct.empty() && dish->cookTime > 0; };
        return std::ranges::any_of(kitchen.products->getProductsMadeFromComponent(button->productComponent->componentUID()), cooksAlone);
    }
    const bool isReady = timeToWait(errand) == 0 && kitchen.avatar->getAvatarProducts().empty();  // else he could only spoil a plan
    return isReady && machine->model->useOfNext() == AbstractMachine::Use::order;
}

void MachineController::doAction(const ActionData& errand) {
    const auto& told = static_cast<const MachineTouchData&>(*errand.touchData);
    const Machine* const found = find(told.appVO);
    if (!found) return;
    const Machine machine = *found;  // the level may end meanwhile
    const TouchData meant = errand.done ? errand.done : meaningOf(errand);
    if (!meant) return refuse(machine, errand.checkGlobalPos);
    const TouchData mixedUp = machine.view->lastTouchData = ingredientFor(machine, meant);
    const auto* const touch = static_cast<const MachineTouchData*>(mixedUp.get());
    if (errand.done)
        machine.model->doAgain(touch);
    else if (!machine.model->doAction(touch))
        return refuse(machine, errand.checkGlobalPos);
    machine.view->doAction();
}

// The player sees why: how far the machine is, or what belongs there.
void MachineController::refuse(const Machine& machine, stage::Point check) const {
    if (machine.model->state() == AbstractMachine::STATE_WORKING) {
        machine.view->showThatItIsBusy();
    } else if (machine.model->state() == AbstractMachine::STATE_WAITING) {
        for (std::size_t i = 0; i < machine.model->machineButtons.size(); ++i) machine.view->selectMachineButton(static_cast<int>(i));
    }
    context.audio->play("snd_error");
    kitchen.view->showDropped(check);
}

void MachineController::showReadyFor(const CustomerOrder& order) const {
    constexpr int hops = 4;  // the player still looks at the guest
    for (const Machine& machine : machines_) {
        const auto& dishes = machine.model->finalProducts();
        for (std::size_t i = 0; i < dishes.size(); ++i)
            if (dishes[i] && order.wants(*dishes[i])) machine.view->selectFinalProduct(static_cast<int>(i), hops);
    }
}

// A twist may mix up the ingredients of a machine.
TouchData MachineController::ingredientFor(const Machine& machine, const TouchData& tapped) const {
    const auto* const button = AbstractMachine::plainButtonOf(static_cast<const MachineTouchData*>(tapped.get()));
    base::Random& random = *context.platform->random;
    const int buttons = static_cast<int>(machine.model->machineButtons.size());
    if (!button || buttons < 2 || random.next() >= machine.model->modifierList->getModifierValue("random_ingredient", -1)) return tapped;
    return machine.view->buttonTouchData((button->buttonIdx + random.randomValue(1, buttons - 1)) % buttons);
}

// Who is where

const MachineController::Machine* MachineController::find(const content::MachineVO& machine) const {
    const auto found =
        std::find_if(machines_.begin(), machines_.end(), [&](const Machine& each) { return &each.model->machineVO == &machine; });
    return found == machines_.end() ? nullptr : &*found;
}

AbstractMachine* MachineController::getMachineModelByVO(const content::MachineVO& machine) const {
    const Machine* const found = find(machine);
    return found ? found->model.get() : nullptr;
}

MachineView* MachineController::getMachineViewByVO(const content::MachineVO& machine) const {
    const Machine* const found = find(machine);
    return found ? found->view.get() : nullptr;
}

stage::Point MachineController::placeOfIngredient(const content::MachineVO& machine, const Product& product) const {
    const Machine* const found = find(machine);
    if (!found) return {};
    const auto& buttons = found->model->machineButtons;
    for (std::size_t i = 0; i < buttons.size(); ++i)
        if (const auto& own = buttons[i].productComponent; own && product.containsIngredientOrComponent(own->ingredientUID(), ""))
            return found->view->getButtonCheckmarkGlobalPos(static_cast<int>(i));
    return found->view->getCheckmarkGlobalPos();
}

template <class Wanted>
std::vector<AbstractMachine*> MachineController::machinesThat(Wanted wanted) const {
    std::vector<AbstractMachine*> found;
    for (const Machine& machine : machines_)
        if (wanted(*machine.model)) found.push_back(machine.model.get());
    return found;
}

std::vector<AbstractMachine*> MachineController::getMachinesByType(std::string_view type) const {
    return machinesThat([&](const AbstractMachine& machine) { return machine.machineVO.type == type; });
}

std::vector<AbstractMachine*> MachineController::getMachinesByClass(std::string_view machineClass) const {
    return machinesThat([&](const AbstractMachine& machine) { return machine.machineVO.machineClass == machineClass; });
}

std::vector<AbstractMachine*> MachineController::getMachinesByTag(std::string_view tag) const {
    return machinesThat([&](const AbstractMachine& machine) { return machine.machineVO.hasTag(tag); });
}

std::vector<const MachineButton*> MachineController::getMachineButtonByTag(std::string_view tag) const {
    std::vector<const MachineButton*> found;
    for (const Machine& machine : machines_)
        for (const MachineButton& button : machine.model->machineButtons)
            if (hasTag(button, tag)) found.push_back(&button);
    return found;
}

// Times and bonuses

int MachineController::getMachineCookTime(const content::MachineVO& machine, std::int64_t timeOffset) const {
    const AbstractMachine* const model = getMachineModelByVO(machine);
    if (!model || model->matchedProducts().empty()) return 0;
    const content::ProductVO& product = *model->matchedProducts().front();
    if (product.cookTime == -1) return -1;
    const double left = (product.cookTime - stat(machine, BONUS_STAT_SPEED, 0)) * 1000 - static_cast<double>(timeOffset);
    return base::toInt32(std::max(0.0, left) * cookMultiplier_ * model->modifierList->getModifierValue("cook_time", 1));
}

int MachineController::getMachineBurnTime(const content::MachineVO& machine, std::int64_t timeOffset) const {
    const AbstractMachine* const model = getMachineModelByVO(machine);
    if (!model || model->matchedProducts().empty() || model->matchedProducts().front()->burnTime == 0) return 0;
    const double time = model->matchedProducts().front()->burnTime + stat(machine, BONUS_STAT_BURNTIME, 0);
    return base::toInt32((time * 1000 - static_cast<double>(timeOffset)) * burnMultiplier_ *
                         model->modifierList->getModifierValue("burn_time", 1));
}

int MachineController::getMachineServingBonus(const content::MachineVO& machine) const {
    const AbstractMachine* const model = getMachineModelByVO(machine);
    return base::toInt32(stat(machine, BONUS_STAT_SERVING, 1) *
                         (model ? model->modifierList->getModifierValue("mod_bonus_serving", 1) : 1));
}

int MachineController::getMachineButtonServingBonus(const content::MachineVO& machine, int buttonIndex) const {
    const AbstractMachine* const model = getMachineModelByVO(machine);
    if (!model || buttonIndex >= static_cast<int>(model->machineButtons.size())) return 1;
    return base::toInt32(model->machineButtons[buttonIndex].modifierList->getModifierValue("mod_bonus_serving", 1));
}

double MachineController::getMachineProbabilityBonus(const content::MachineVO& machine) const {
    const AbstractMachine* const model = getMachineModelByVO(machine);
    return std::min(
        1.0, stat(machine, BONUS_STAT_PROBABILITY, 0.5) * (model ? model->modifierList->getModifierValue("mod_bonus_probability", 1) : 1));
}

int MachineController::getMachineCoinBonus(const Product& product) const {
    int coins = 0;
    for (const ProductComponent& component : product.components())
        if (component.machineVO) coins = base::toInt32(coins + stat(*component.machineVO, BONUS_STAT_COIN, 0));
    return coins + (product.child() ? getMachineCoinBonus(*product.child()) : 0);
}

int MachineController::getMachineCoinBonusNoProduct(const content::MachineVO& machine) const {
    return base::toInt32(stat(machine, BONUS_STAT_COIN, 0));
}

// Power-ups change what is running at once, modifiers only what begins later. Of two the later one counts, until one of them ends.

void MachineController::cookPowerUp(bool active, const content::PowerUpsVO& powerUp) {
    cookMultiplier_ = active ? powerUp.bonusAmt : 1;
    showPowerUp(active, powerUp);
    for (const Machine& machine : machines_) machine.model->onCookTimeUpdated();
}

void MachineController::burnPowerUp(bool active, const content::PowerUpsVO& powerUp) {
    burnMultiplier_ = active ? powerUp.bonusAmt : 1;
    showPowerUp(active, powerUp);
    for (const Machine& machine : machines_) machine.model->onBurnTimeUpdated();
}

void MachineController::showPowerUp(bool active, const content::PowerUpsVO& powerUp) {
    for (const Machine& machine : machines_) active ? machine.view->activatePowerUp(powerUp) : machine.view->deactivatePowerUp(powerUp);
}

void MachineController::modifierActivated(const Modifier& modifier, ModifierData& modifierExtraData) {
    for (const Receiver& each : receiversOf(modifier)) {
        base::Hold shown;
        if (!modifier.modifierAnimID.empty() && !each.modifierList->hasModifier(modifier.modifierKey))
            if (const auto effect = kitchen.effects->applyEffect(modifier.modifierAnimID, each.displayObj))
                shown = base::whenAllLetGo([effects = kitchen.effects, effect] { effects->removeEffect(effect); });
        modifierExtraData.add(each.modifierList, modifier, std::move(shown));
    }
}

void MachineController::modifierDeactivated(const Modifier& modifier, ModifierData& modifierExtraData) {
    modifierExtraData.removeFromAll(modifier);
}

// The first way to read the target that fits decides.
std::vector<MachineController::Receiver> MachineController::receiversOf(const Modifier& modifier) const {
    const std::string& target = modifier.target;
    const auto* const caller = dynamic_cast<const AbstractMachine*>(modifier.callerObject);
    const auto these = [&](const std::vector<AbstractMachine*>& machines) {
        std::vector<Receiver> receivers;
        for (const AbstractMachine* const machine : machines) receivers.push_back(receiver(*machine));
        return receivers;
    };
    const auto oneOf = [&](const std::vector<AbstractMachine*>& machines) {
        return machines.empty() ? std::vector<Receiver>() : these({context.platform->random->randomElement(machines)});
    };
    const auto all = [](const AbstractMachine&) { return true; };
    const auto others = [&](const AbstractMachine& machine) { return &machine != caller; };
    if (target == "any") return these(machinesThat(all));
    if (target == "other") return these(machinesThat(others));
    if (target == "rand") return oneOf(machinesThat(all));
    if (target == "rand_other") return oneOf(machinesThat(others));
    if (target == "self") return caller ? std::vector{receiver(*caller)} : std::vector<Receiver>();
    if (const auto* const row = context.metaData->find<content::MachineVO>(target)) {
        const AbstractMachine* const machine = getMachineModelByVO(*row);
        return machine ? std::vector{receiver(*machine)} : std::vector<Receiver>();
    }
    if (const auto ofType = getMachinesByType(target); !ofType.empty()) return these(ofType);
    std::vector<Receiver> receivers;
    for (const MachineButton* const button : getMachineButtonByTag(target)) receivers.push_back(receiver(*button));
    if (!receivers.empty()) return receivers;
    if (const auto tagged = getMachinesByTag(target); !tagged.empty()) return these(tagged);
    // Or what another modifier has marked.
    for (const Machine& machine : machines_) {
        if (machine.model->modifierList->hasModifier(target)) {
            receivers.push_back(receiver(*machine.model));
            continue;
        }
        for (const MachineButton& button : machine.model->machineButtons)
            if (button.modifierList->hasModifier(target)) receivers.push_back(receiver(button));
    }
    return receivers;
}

MachineController::Receiver MachineController::receiver(const AbstractMachine& machine) const {
    return {machine.modifierList, getMachineViewByVO(machine.machineVO)->badgePlace()};
}

MachineController::Receiver MachineController::receiver(const MachineButton& button) const {
    for (const Machine& machine : machines_)
        for (std::size_t i = 0; i < machine.model->machineButtons.size(); ++i)
            if (&machine.model->machineButtons[i] == &button) return {button.modifierList, machine.view->buttonObj(i)};
    return {button.modifierList, nullptr};
}

}  // namespace kitchen
