#include "kitchen/machines/machine_controller.h"

#include <algorithm>
#include <cmath>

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
#include "guide/tutorial_controller.h"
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

namespace kitchen {
namespace {

// The amount of an upgrade that the machine has, "2*bonus_speed".
double stat(const content::MachineVO& machine, std::string_view name, double otherwise) {
    for (const std::string& entry : machine.bonusStats)
        if (base::contains(entry, name)) return content::ScalarUtil::splitScalarString(entry).amount;
    return otherwise;
}

// Of the chef, at a machine that is as good as done. Whoever taps the same again soon, or has tapped it before it began, may only be
// impatient.
constexpr std::int64_t patience = 1500, patienceWithNext = 800;

bool hasTag(const MachineButton& button, std::string_view tag) {
    const auto& component = button.productComponent;
    return button.buttonData.hasTag(tag) || (component && (component->ingredientVO->hasTag(tag) || component->componentVO->hasTag(tag)));
}

// Of all that can be tapped on a machine without buttons.
bool meanTheSame(const TouchData& one, const TouchData& other, const AbstractMachine& machine) {
    const auto* const touch = dynamic_cast<const MachineTouchData*>(one.get());
    return one == other || (touch && &touch->appVO == &machine.machineVO && machine.machineButtons.empty());
}

bool areTwoIngredients(const TouchData& one, const TouchData& other) {
    const auto buttonOf = [](const TouchData& data) {
        return AbstractMachine::plainButtonOf(dynamic_cast<const MachineTouchData*>(data.get()));
    };
    return one != other && buttonOf(one) && buttonOf(other);
}

stage::Point placeOfDish(const AbstractMachine& machine) {
    const content::MachineVO& row = machine.machineVO;
    return {row.location.x + row.finishProductLocation[0].x, row.location.y + row.finishProductLocation[0].y};
}

// What he will do with this machine. Null: it is another one that he goes to.
const MachineTouchData* tapOn(const AbstractMachine& machine, const ActionData& errand) {
    const auto* const touch = dynamic_cast<const MachineTouchData*>(errand.touchData.get());
    return touch && &touch->appVO == &machine.machineVO ? touch : nullptr;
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
    if (const TouchData dish = machine ? dishInstead(*machine, tapped) : nullptr) return selectElement(dish);
    constexpr std::int64_t soon = 2000;
    const std::int64_t now = context.platform->time->sinceStart();
    const stage::Point finger = context.stage->pointer();
    const bool isSamePlace = stage::Tap::areNear(std::exchange(lastPlace_, finger), finger);
    const TouchData before = std::exchange(lastMeant_, nullptr);
    const bool isSoon = now - std::exchange(lastTappedAt_, now) < soon;
    if (!machine) return;
    if (ignores(tapped)) {
        if (stage::Tap::areNear(context.stage->pressedAt(), finger)) showWhatBelongs(*machine);
        return;
    }
    MachineView& view = *machine->view;
    const auto* const button = dynamic_cast<const MachineButtonTouchData*>(touch);
    const auto* const product = dynamic_cast<const FinalProductMachineButtonTouchData*>(touch);

    TouchData action = tapped;
    stage::Point check;
    TouchData otherwise;
    bool isFreePlace = false;
    if (product || dynamic_cast<const FinalProductMachineTouchData*>(touch)) {
        const int place = product ? product->finalProductIndex : 0;
        check = view.getCheckmarkFinalProductPos(place);
        view.selectFinalProduct(place);
    } else if (button) {
        isFreePlace = machine->model->seemsFree(*button);
        if (isFreePlace) {
            action = freePlace(*machine, tapped, kitchen.avatar->errands());
            otherwise = view.lyingAt(context.stage->pointer());
            if (!kitchen.avatar->isAvatarBusy()) action = freeOrLying(*machine, action, otherwise);
        }
        const int index = static_cast<const MachineButtonTouchData&>(*action).buttonIdx;
        check = view.getButtonCheckmarkGlobalPos(index);
        view.selectMachineButton(index);
        action = ingredientFor(*machine, action);
    } else if (view.isEntireMachineTouchable(meansDish(*machine->model, tapped))) {
        check = view.getCheckmarkGlobalPos();
    } else {
        check = view.getButtonCheckmarkGlobalPos(0);
        view.selectMachineButton(0);
        action = view.buttonTouchData(0);
    }
    if (!isFreePlace) otherwise = ifUnexpected(*machine, tapped, action);
    AvatarController& chef = *kitchen.avatar;
    const stage::Point place = touch->appVO.avatarLocation;
    const bool isImpatient = isSoon && meanTheSame(before, action, *machine->model);
    const std::int64_t latest = chef.timeTo(place) + (isImpatient ? patienceWithNext : patience);
    const auto* const meant = static_cast<const MachineTouchData*>(action.get());
    const bool isInVain = !chef.isAvatarBusy() && machine->model->cooking().running() && !machine->model->answersOnceDone(meant);
    if (isInVain || (isCertain(*machine->model) && !machine->model->answers(meant, latest))) {
        lastMeant_ = action;
        kitchen.userControl->forgetLastTap();  // he may try it again at once
        const auto* const last = dynamic_cast<const MachineTouchData*>(before.get());
        const bool comesFromAnother = last && &last->appVO != &touch->appVO;  // then he isn't only impatient
        return refuse(*machine, check, action, comesFromAnother);
    }
    context.audio->play("snd_click_generic");
    chef.actionQueue().addGoToAction(action, place, check);
    if (ActionData* const errand = chef.newestErrand(action)) {
        errand->toldAt = context.animControl->time;
        errand->isFreePlace = isFreePlace;
        errand->otherwise = otherwise;
        // Who taps a whole machine in the same place again is only impatient.
        const bool meansDish = AbstractMachine::isDish(meant) || (!AbstractMachine::plainButtonOf(meant) && !isSamePlace);
        errand->isToCome = meansDish && (machine->model->state() <= AbstractMachine::STATE_WORKING || willBeMadeAnew(*machine->model));
    }
    lastMeant_ = action;
}

// Of a machine that has no dish yet, or not any more: one that lies there, or beside it, by the time the chef comes. But strokes only
// sweep up.
TouchData MachineController::dishInstead(const Machine& machine, const TouchData& tapped) const {
    const stage::Point place = context.stage->pointer();
    if (ignores(tapped)) return stage::Tap::areNear(context.stage->pressedAt(), place, stage::Tap::slip) ? dishToComeAt(place) : nullptr;
    return AbstractMachine::isDish(static_cast<const MachineTouchData*>(tapped.get())) ? movedOn(machine) : nullptr;
}

bool MachineController::ignores(const TouchData& tapped) const {
    const auto* const touch = dynamic_cast<const MachineTouchData*>(tapped.get());
    const bool isPart = dynamic_cast<const MachineButtonTouchData*>(touch) || dynamic_cast<const FinalProductMachineTouchData*>(touch);
    if (!touch || isPart) return false;
    const Machine& machine = *find(touch->appVO);
    return machine.model->machineButtons.size() != 1 && !machine.view->isEntireMachineTouchable(meansDish(*machine.model, tapped));
}

// It goes on with what the first has begun, or will have when the chef is there.
void MachineController::tapAgain(const TouchData& tapped) {
    const auto* const touch = dynamic_cast<const MachineTouchData*>(tapped.get());
    const TouchData meant = lastMeant_;
    if (!touch || !meant) return;
    if (ActionData* const errand = kitchen.avatar->newestErrand(meant)) {
        errand->isTwice = true;
        return;
    }
    const Machine* const machine = find(touch->appVO);
    const bool isThere = kitchen.avatar->timeTo(touch->appVO.avatarLocation) == 0;
    if (machine && isThere) machine->model->doAgain(static_cast<const MachineTouchData*>(meant.get()));
}

TouchData MachineController::dishToComeAt(stage::Point point) const {
    for (const Machine& machine : machines_)
        if (const TouchData dish = machine.view->finalProductAt(point))
            if (const TouchData meant = dishesLeft(*machine.model) > 0 ? dish : movedOn(machine)) return meant;
    return nullptr;
}

// Cheese goes on a burger that lies on the board, and then it lies on the other half. Whoever is ahead of the chef taps it where it was.
TouchData MachineController::movedOn(const Machine& from) const {
    if (dishesLeft(*from.model) > 0) return nullptr;
    constexpr double board = 230;
    const std::vector<ActionData> errands = kitchen.avatar->errands();
    for (auto errand = errands.rbegin(); errand != errands.rend(); ++errand) {
        const auto* const tap = dynamic_cast<const MachineTouchData*>(errand->touchData.get());
        if (!tap) continue;
        if (&tap->appVO == &from.model->machineVO) return nullptr;
        const Machine& to = *find(tap->appVO);
        if (!AbstractMachine::plainButtonOf(tap) || to.model->dishesAtOnce() == 0 || dishesLeft(*to.model) == 0) continue;
        const stage::Point before = placeOfDish(*from.model), now = placeOfDish(*to.model);
        if (before.y == now.y && now.x > before.x && now.x - before.x < board)
            return to.view->finalProductAt(to.view->getCheckmarkFinalProductPos(0));
    }
    return nullptr;
}

void MachineController::explainPlace(stage::Point point) const {
    if (kitchen.avatar->getAvatarProducts().empty() || context.tutorials->isShowing()) return;
    for (const Machine& machine : machines_) {
        if (!machine.view->finalProductAt(point)) continue;
        if (std::ranges::any_of(kitchen.avatar->errands(), [&](const ActionData& errand) { return tapOn(*machine.model, errand); })) return;
        refuse(machine, point);
        return showWhatBelongs(machine);
    }
}

void MachineController::showWhatBelongs(const Machine& machine) {
    for (std::size_t i = 0; i < machine.model->machineButtons.size(); ++i) machine.view->selectMachineButton(static_cast<int>(i));
}

// What the chef has yet to do may change the answer. But a machine at work goes on with it until he touches it.
bool MachineController::isCertain(const AbstractMachine& machine) const {
    if (!kitchen.avatar->isAvatarBusy()) return true;
    return machine.state() == AbstractMachine::STATE_WORKING &&
           std::ranges::none_of(kitchen.avatar->errands(), [&](const ActionData& errand) { return tapOn(machine, errand); });
}

// How many will lie there once the chef has done all that he has been told: what he puts in becomes dishes, and otherwise he takes one.
int MachineController::dishesLeft(const AbstractMachine& machine) const {
    int dishes = machine.dishes(), missing = machine.partsMissing();
    for (const ActionData& errand : kitchen.avatar->errands()) {
        const auto* const tap = tapOn(machine, errand);
        if (!tap) continue;
        if (!AbstractMachine::plainButtonOf(tap) || dishes > 1)
            dishes = std::max(dishes - 1, 0);
        else if (--missing <= 0)
            dishes = machine.dishesAtOnce();
    }
    return dishes;
}

// Guests only take something. What becomes of a machine that is at work, or that he has been at before, nobody knows.
std::optional<std::vector<std::shared_ptr<Product>>> MachineController::mayCarryThen() const {
    AbstractMachine::Products all = kitchen.avatar->getAvatarProducts();
    std::vector<const AbstractMachine*> visited;
    for (const ActionData& errand : kitchen.avatar->errands()) {
        const auto* const tap = dynamic_cast<const MachineTouchData*>(errand.touchData.get());
        if (!tap) continue;
        const AbstractMachine* const machine = getMachineModelByVO(tap->appVO);
        if (errand.isTwice || machine->isMachineBusy() || base::has(visited, machine)) return std::nullopt;
        visited.push_back(machine);
        const AbstractMachine::Products more = machine->mayGive(tap);
        all.insert(all.end(), more.begin(), more.end());
    }
    return all;
}

// Of a whole machine: as long as there will be one. Who taps it again at once is only impatient.
bool MachineController::meansDish(const AbstractMachine& machine, const TouchData& tapped) const {
    if (machine.machineButtons.size() > 1) return !machine.gathers() || !willHaveGone(machine);
    return dishesLeft(machine) > 0 || kitchen.avatar->newestErrand(tapped);
}

// He fetches what lies there now, and puts the next one on.
bool MachineController::willBeMadeAnew(const AbstractMachine& machine) const {
    bool isFetched = false;
    for (const ActionData& errand : kitchen.avatar->errands()) {
        const auto* const tap = tapOn(machine, errand);
        if (!tap) continue;
        if (isFetched && AbstractMachine::plainButtonOf(tap)) return true;
        isFetched |= !AbstractMachine::plainButtonOf(tap);
    }
    return false;
}

bool MachineController::willHaveGone(const TouchData& tapped) const {
    const auto* const dish = dynamic_cast<const FinalProductMachineButtonTouchData*>(tapped.get());
    return dish && willHaveGone(*find(dish->appVO)->model);
}

// Who taps there again at once is impatient, and who comes back later is anxious: both still mean the dish.
bool MachineController::willHaveGone(const AbstractMachine& machine) const {
    constexpr std::int64_t later = 1000;
    const std::vector<ActionData> errands = kitchen.avatar->errands();
    const auto told =
        std::find_if(errands.rbegin(), errands.rend(), [&](const ActionData& errand) { return tapOn(machine, errand) != nullptr; });
    if (told == errands.rbegin() || told == errands.rend()) return false;
    return context.animControl->time - told->toldAt < later && dishesLeft(machine) == 0;
}

// Who taps a free place means any of them: the one for which the chef has been sent least often, and of several the first. So what is
// tapped first lies below, whichever half of the bowl the finger meets.
TouchData MachineController::freePlace(const Machine& machine, const TouchData& tapped, const std::vector<ActionData>& errands) {
    const auto& lying = machine.model->pendingProducts();
    const auto sent = [&](int place) { return std::ranges::count(errands, machine.view->buttonTouchData(place), &ActionData::touchData); };
    int best = -1;
    for (int place = 0; place < static_cast<int>(lying.size()); ++place)
        if (!lying[place] && (best < 0 || sent(place) < sent(best))) best = place;
    return best < 0 ? tapped : machine.view->buttonTouchData(best);
}

// Who brings nothing for a dish that lacks its last part means what he has tapped there.
TouchData MachineController::freeOrLying(const Machine& machine, const TouchData& free, const TouchData& lying) {
    return lying && !machine.model->answers(static_cast<const MachineTouchData*>(free.get())) ? lying : free;
}

// When the chef comes, a dish will have gone, or a new one will lie there: if he had a free hand for it, and what it is made of. This is
// what the tap means if he hadn't. Null: it means the same. Who taps a waffle twice, say, wants it and then a new one; but if both hands
// were full, it still lies there, and the second tap means it, too.
TouchData MachineController::ifUnexpected(const Machine& machine, const TouchData& tapped, const TouchData& meant) const {
    const AbstractMachine& model = *machine.model;
    const MachineView& view = *machine.view;
    const bool isThere = model.dishes() > 0, willBeThere = dishesLeft(model) > 0;
    const bool meansIngredient = AbstractMachine::plainButtonOf(static_cast<const MachineTouchData*>(meant.get()));
    if (isThere == willBeThere || isThere != meansIngredient || model.state() == AbstractMachine::STATE_WORKING) return nullptr;
    if (!isThere) {
        const bool isOne = model.machineButtons.size() == 1;
        return isOne && !kitchen.avatar->newestErrand(view.buttonTouchData(0)) ? view.buttonTouchData(0) : nullptr;
    }
    if (dynamic_cast<const MachineButtonTouchData*>(tapped.get())) return view.finalProductAt(context.stage->pointer());
    return view.isEntireMachineTouchable(true) ? tapped : nullptr;
}

// Nothing comes of a tap. Who does what a lesson shows him hears no "no", unless he has no hand for it, nor does who has asked twice for
// what has just begun, unless he has tapped the dish that is to come.
void MachineController::refuse(const Machine& machine, stage::Point check, const TouchData& asked, bool isToCome) const {
    const AbstractMachine& model = *machine.model;
    const bool isWorking = model.state() == AbstractMachine::STATE_WORKING;
    if (isWorking) machine.view->showThatItIsBusy();
    const bool isRepeated =
        model.hasJustBegun() && !model.machineButtons.empty() && !isToCome && !areTwoIngredients(machine.view->lastTouchData, asked);
    const bool lacksHand =
        kitchen.avatar->areAvatarHandsFull() && AbstractMachine::isDish(static_cast<const MachineTouchData*>(asked.get()));
    if ((context.tutorials->isShowing() && !lacksHand) || isRepeated) return;
    if (isWorking) context.scalarUtil->setTutScalar("tut_kitchen_too_early", 1);
    context.audio->play("snd_error");
    kitchen.view->showDropped(check);
}

// A twist may mix up the ingredients of a machine.
TouchData MachineController::ingredientFor(const Machine& machine, const TouchData& tapped) const {
    base::Random& random = *context.platform->random;
    const int buttons = static_cast<int>(machine.model->machineButtons.size());
    if (buttons < 2 || random.next() >= machine.model->modifierList->getModifierValue("random_ingredient", -1)) return tapped;
    const int own = static_cast<const MachineButtonTouchData&>(*tapped).buttonIdx;
    return machine.view->buttonTouchData((own + random.randomValue(1, buttons - 1)) % buttons);
}

bool MachineController::hasBegunSince(std::int64_t moment, const AbstractMachine& machine) const {
    const std::int64_t passed = context.animControl->time - moment;
    return moment > 0 && machine.state() == AbstractMachine::STATE_WORKING && machine.cooking().elapsed() < passed;
}

std::int64_t MachineController::timeLeft(const AbstractMachine& machine, const ActionData& action) const {
    if (!machine.cooking().running()) return 0;
    const std::int64_t left = std::max<std::int64_t>(1, machine.cooking().timeLeft());
    return left <= (hasBegunSince(action.toldAt, machine) ? patienceWithNext : patience) ? left : 0;
}

std::int64_t MachineController::timeToWait(const ActionData& action) const {
    const auto* const tapped = dynamic_cast<const MachineTouchData*>(action.touchData.get());
    const AbstractMachine* const machine = tapped ? getMachineModelByVO(tapped->appVO) : nullptr;
    return machine && machine->answersOnceDone(tapped) ? timeLeft(*machine, action) : 0;
}

// Where the dish has gone that was tapped, what the chef has brought for the next one is meant.
TouchData MachineController::meantNow(const Machine& machine, const ActionData& action) {
    if (action.isFreePlace) return freeOrLying(machine, freePlace(machine, action.touchData, {}), action.otherwise);
    const AbstractMachine& model = *machine.model;
    const bool isEmpty = model.state() == AbstractMachine::STATE_WAITING;
    const bool wasToBeEmpty = AbstractMachine::plainButtonOf(static_cast<const MachineTouchData*>(action.touchData.get()));
    if (action.otherwise && isEmpty != wasToBeEmpty) return action.otherwise;
    if (!isEmpty || model.machineButtons.size() != 1) return action.touchData;
    const TouchData onlyButton = machine.view->buttonTouchData(0);
    return model.bringsNext(static_cast<const MachineTouchData*>(onlyButton.get())) ? onlyButton : action.touchData;
}

void MachineController::doAction(const ActionData& action) {
    const auto* const tapped = dynamic_cast<const MachineTouchData*>(action.touchData.get());
    const Machine* const found = tapped ? find(tapped->appVO) : nullptr;
    if (!found) return;
    const Machine machine = *found;  // the level may end meanwhile
    const TouchData meant = meantNow(machine, action);
    const auto* const touch = static_cast<const MachineTouchData*>(meant.get());
    // Whoever has tapped a dish twice doesn't mean the ingredient that comes along with it.
    if (AbstractMachine::isDish(touch) && machine.model->state() == AbstractMachine::STATE_WAITING) return;
    const bool answers = machine.model->answers(touch);
    if (!answers) {
        refuse(machine, action.checkGlobalPos, meant, action.isToCome);
        if (lastMeant_ == action.touchData) lastMeant_ = nullptr;
    }
    machine.view->lastTouchData = meant;
    // What has been put in since the tap is no reason to drop all that waits, nor is a dish for which he has no free hand.
    const bool isNext = !AbstractMachine::plainButtonOf(touch) && hasBegunSince(action.toldAt, *machine.model);
    if (isNext || timeLeft(*machine.model, action) > 0) return;
    machine.model->doAction(touch);
    // A lesson that has begun with that may be about what lies there.
    if (action.isTwice && answers && !context.tutorials->isShowing()) machine.model->doAgain(touch);
    machine.view->doAction();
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
