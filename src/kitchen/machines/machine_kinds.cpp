#include "kitchen/machines/machine_kinds.h"

#include <algorithm>
#include <stdexcept>

#include "base/has.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "content/scalar_util.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "guide/grindable_goals_controller.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/machines/machine_controller.h"
#include "map/worlds.h"
#include "reel/anim_list.h"
#include "reel/task_anim.h"
#include "social/leaderboard_model.h"

namespace kitchen {
namespace {

using SharedProduct = std::shared_ptr<Product>;
using Uids = std::vector<std::string>;

constexpr double instantCookTime = -1;

template <class Kind>
std::shared_ptr<AbstractMachine> make(Kitchen& kitchen, const content::MachineVO& machineVO) {
    return std::make_shared<Kind>(kitchen, machineVO);
}

constexpr struct {
    const char* machineClass;
    std::shared_ptr<AbstractMachine> (*make)(Kitchen&, const content::MachineVO&);
} kinds[] = {
    {"class_origin", make<MachineOrigin>},
    {"class_modify", make<MachineModify>},
    {"class_layer", make<MachineLayer>},
    {"class_combine", make<MachineCombine>},
    {"class_combine_deposit", make<MachineCombineDeposit>},
    {"class_storage", make<MachineStorage>},
    {"class_remove", make<MachineRemove>},
    {"class_auto", make<MachineAuto>},
};

// Takes one of them out of the list. False when there is none.
bool takeOne(Uids& uids, const std::string& uid) {
    const auto found = std::find(uids.begin(), uids.end(), uid);
    if (found == uids.end()) return false;
    uids.erase(found);
    return true;
}

// The same thing, or another flavour of it
bool takesPlaceOf(const Product& item, const Product& carried) { return carried.equals(item) || carried.equals(item, true); }

std::unique_ptr<Product> cloneChild(const Product& product) { return product.child() ? product.child()->clone() : nullptr; }

}  // namespace

std::shared_ptr<AbstractMachine> makeMachine(Kitchen& kitchen, const content::MachineVO& machineVO) {
    for (const auto& kind : kinds)
        if (machineVO.machineClass == kind.machineClass) return kind.make(kitchen, machineVO);
    throw std::invalid_argument("MachineFactory.makeMachine machine_class " + machineVO.machineClass + " is unsupported");
}

// Origin

void MachineOrigin::doActionWaiting(Tap tap) {
    const auto* const button = buttonOf(tap);
    if (!button || !button->productComponent) return;
    const Rows& products = factory.getProductsMadeFromComponent(button->productComponent->componentUID());
    if (products.empty()) return;
    productComponent_ = button->productComponent->filledBy(machineVO);
    operate(products);
}

void MachineOrigin::makeFinalProducts() {
    final_.clear();
    for (const auto* const row : matchedProducts()) final_.push_back(factory.createProduct(row->uid, {*productComponent_}));
    servingsLeft_ = kitchen.machines->getMachineServingBonus(machineVO);
}

AbstractMachine::Products MachineOrigin::nextDishes() const {
    if (!cooking().running()) return AbstractMachine::nextDishes();
    Products dishes;
    for (const auto* const row : matchedProducts()) dishes.push_back(factory.createProduct(row->uid, {*productComponent_}));
    return dishes;
}

bool MachineOrigin::isInstant() const {
    return !final_.empty() && final_.front() && final_.front()->productVO().cookTime == instantCookTime;
}

void MachineOrigin::ready() {
    if (!isInstant()) return AbstractMachine::ready();
    tryGiveAvatarProduct(nullptr);
    reset();
}

void MachineOrigin::tryGiveAvatarProduct(Tap tap) {
    const int place = lastFinalProduct();
    if (place < 0) return;
    const SharedProduct product = final_[place];
    if (product->productVO().cookTime == instantCookTime) return giveInstantItem(place);
    if (!avatar.giveAvatarProduct(product)) return;

    if (--servingsLeft_ > 0) {
        final_[place] = product->clone();
        return tellChanged();
    }
    final_[place] = nullptr;
    collectedProduct();
    if (plainButtonOf(tap)) doActionWaiting(tap);
}

void MachineOrigin::giveInstantItem(int place) {
    const SharedProduct product = std::exchange(final_[place], nullptr);
    const AbstractMachine::Products carried = avatar.getAvatarProducts();
    for (std::size_t hand = carried.size(); hand-- > 0;) {
        if (!takesPlaceOf(*product, *carried[hand])) continue;
        if (carried[hand]->equals(*product) && avatar.hasJustMoved(*carried[hand])) return;
        avatar.putBack(*carried[hand], kitchen.machines->placeOfIngredient(machineVO, *carried[hand]));
        if (carried[hand]->equals(*product)) return;
        avatar.giveAvatarProduct(product, hand == 0);
        return collectedProduct();
    }
    avatar.giveAvatarProduct(product);
}

// Modify

// Toppings come in any order, unless somebody waits for the dish as it is.
AbstractMachine::Rows MachineModify::productsWith(const MachineButtonTouchData& button, const Product& product) const {
    if (!button.productComponent) return {};
    const std::string& added = button.productComponent->componentUID();
    const Rows rows = factory.getProductsMadeOf(product.productVO(), added);
    return rows.empty() && !kitchen.customers->somebodyWants(product) ? factory.getProductsInOtherOrder(product.productVO(), added) : rows;
}

// Somebody waits for the dish with this on it.
bool MachineModify::isOrderedWith(const MachineButtonTouchData& button, const Product& dish) const {
    const Rows rows = productsWith(button, dish);
    return !rows.empty() && kitchen.customers->somebodyWants(*dishesOf(rows, dish, *button.productComponent).front());
}

// Or may order it so while nobody waits for it as it is.
bool MachineModify::pleasesSomebody(const MachineButtonTouchData& button, const Product& dish) const {
    const Rows rows = productsWith(button, dish);
    return isOrderedWith(button, dish) || (!rows.empty() && factory.isOnMenu(rows.front()->uid) && !kitchen.customers->somebodyWants(dish));
}

// Somebody waits for it as it is, and nobody for it with this.
bool MachineModify::spoilsOrder(const MachineButtonTouchData& button, const Product& dish) const {
    return kitchen.customers->somebodyWants(dish) && !pleasesSomebody(button, dish);
}

// What is ordered so comes first, then what it belongs on. But what somebody waits for as it is stays so while another one can take it.
SharedProduct MachineModify::carriedFor(const MachineButtonTouchData& button) const {
    if (SharedProduct ordered = findCarried([&](const Product& carried) { return isOrderedWith(button, carried); })) return ordered;
    const auto isNext = [&](const Product& carried) {
        return button.productComponent && !factory.getProductsMadeOf(carried.productVO(), button.productComponent->componentUID()).empty();
    };
    SharedProduct first = findCarried(isNext);
    if (!first) first = findCarried([&](const Product& carried) { return !productsWith(button, carried).empty(); });
    if (!first || !spoilsOrder(button, *first)) return first;
    const SharedProduct other = findCarried([&](const Product& carried) { return pleasesSomebody(button, carried); });
    return other ? other : first;
}

void MachineModify::addProduct(const MachineButtonTouchData& button, SharedProduct product) {
    const Rows rows = productsWith(button, *product);
    product_ = std::move(product);
    added_ = button.productComponent->filledBy(machineVO);
    operate(rows);
}

void MachineModify::doActionWaiting(Tap tap) {
    const auto* const button = buttonOf(tap);
    if (!button || isMachineBusy()) return;
    if (const SharedProduct carried = carriedFor(*button)) addProduct(*button, avatar.removeAvatarProduct(*carried));
}

AbstractMachine::Products MachineModify::dishesOf(const Rows& products, const Product& from, const ProductComponent& added) const {
    Product::Components components = from.components();
    components.push_back(added);
    Products made;
    for (const auto* const row : products) made.push_back(factory.createProduct(row->uid, components, cloneChild(from)));
    return made;
}

void MachineModify::makeFinalProducts() {
    final_ = dishesOf(matchedProducts(), *product_, *added_);
    product_ = nullptr;
}

// On a machine that never has more than one button the dish stands for it, too, if the chef brings what shall go in there.
const MachineButtonTouchData* MachineModify::addingButtonOf(Tap tap) const {
    const auto* const button = buttonOf(tap);
    if (!isDish(tap)) return button;
    const SharedProduct carried = machineVO.buttons.size() == 1 ? carriedFor(*button) : nullptr;
    return carried && isNextFor(*button, *carried) ? button : nullptr;
}

// Who has a free hand wants the dish, and keeps what guests may order as it is. But if another one of these is ordered, it follows.
bool MachineModify::isNextFor(const MachineButtonTouchData& button, const Product& carried) const {
    if (avatar.areAvatarHandsFull()) return !spoilsOrder(button, carried);
    if (!factory.isOnMenu(carried.productUID())) return true;
    if (kitchen.customers->somebodyWants(carried)) return false;
    const SharedProduct next = dishesOf(productsWith(button, carried), carried, *button.productComponent).front();
    const auto isReady = [&](const SharedProduct& dish) { return dish && dish->equals(*next); };
    return kitchen.customers->countWhoNeed(*next) > std::ranges::count_if(final_, isReady);
}

// What he puts in leaves one free.
bool MachineModify::hasHandFor(Tap tap) const {
    const auto* const button = addingButtonOf(tap);
    return AbstractMachine::hasHandFor(tap) || (button && carriedFor(*button));
}

// Then the chef needn't pick it up first.
bool MachineModify::takesWhatLiesThere(const MachineButtonTouchData& button) const {
    if (countFinalProducts() != 1) return false;
    const Product& lying = *final_[lastFinalProduct()];
    const SharedProduct carried = carriedFor(button);
    if (!carried) return canGive(lastFinalProduct()) && pleasesSomebody(button, lying);
    if (isOrderedWith(button, *carried)) return false;
    return isOrderedWith(button, lying) || (spoilsOrder(button, *carried) && pleasesSomebody(button, lying));
}

void MachineModify::tryGiveAvatarProduct(Tap tap) {
    if (const auto* const button = addingButtonOf(tap)) {
        if (avatar.areAvatarHandsFull() && countFinalProducts() > 1) return;
        SharedProduct product;
        if (takesWhatLiesThere(*button)) {
            product = std::exchange(final_[lastFinalProduct()], nullptr);
        } else if (const SharedProduct carried = carriedFor(*button)) {
            product = avatar.removeAvatarProduct(*carried);
        }
        if (product) {
            for (int place; (place = lastFinalProduct()) >= 0;) avatar.giveAvatarProduct(std::exchange(final_[place], nullptr));
            collectedProduct();
            return addProduct(*button, std::move(product));
        }
        const bool cooks = !matchedProducts().empty() && matchedProducts().front()->cookTime > 0;
        if (machineButtons.size() > 1 && !cooks) return;  // it wants another topping
    }
    if (tap) giveFinalProduct(finalProductOf(tap));
}

// Layer

MachineLayer::MachineLayer(Kitchen& kitchen, const content::MachineVO& machineVO) : AbstractMachine(kitchen, machineVO) {
    pending_.assign(machineButtons.size(), nullptr);
    if (machineButtons.empty() || !machineButtons.front().productComponent) return;
    const Rows& own = factory.getProductsMadeFromComponent(machineButtons.front().productComponent->componentUID());
    if (!own.empty()) makeable_ = own.front();
}

bool MachineLayer::fits(const Product& product, int place) const {
    const auto means = [&](const std::string& part) {
        const auto* const alias = kitchen.context.metaData->find<content::ProductAliasVO>(part);
        return part == product.productUID() || (alias && base::has(alias->productList, product.productUID()));
    };
    for (const auto* const row : factory.getLayeredProductList())
        for (const std::string& text : row->baseProduct) {
            const Recipe recipe(text);
            if (recipe.kind == Recipe::Kind::layer && recipe.parts.size() <= machineButtons.size() &&
                place < static_cast<int>(recipe.parts.size()) && means(recipe.parts[place]))
                return true;
        }
    return false;
}

const AbstractMachine::Rows& MachineLayer::stacksOn(const Product& carried) const {
    static const Rows none;
    return makeable_ ? factory.findStackedProductVOs({carried.productUID(), makeable_->uid}) : none;
}

AbstractMachine::Wanted MachineLayer::wantedBy(const MachineButtonTouchData& button) const {
    return [this, &button](const Product& carried) {
        return button.productComponent ? !stacksOn(carried).empty() : fits(carried, button.buttonIdx);
    };
}

void MachineLayer::layer(const MachineButtonTouchData& button, SharedProduct below) {
    const Rows rows = stacksOn(*below);
    pending_ = {std::move(below), factory.createProduct(makeable_->uid, {*button.productComponent})};
    operate(rows);
}

void MachineLayer::doActionWaiting(Tap tap) {
    const auto* const button = buttonOf(tap);
    if (!button || isMachineBusy()) return;
    if (!button->productComponent) return tapPlace(button->buttonIdx);
    if (SharedProduct carried = takeCarried(wantedBy(*button))) layer(*button, std::move(carried));
}

int MachineLayer::placeNear(int tapped, bool isFree) const {
    if (!pending_[tapped] == isFree) return tapped;
    const auto other = std::ranges::find_if(pending_, [&](const auto& lying) { return !lying == isFree; });
    return other == pending_.end() ? -1 : static_cast<int>(other - pending_.begin());
}

// Who brings something for the dish puts it in, wherever he taps. Who brings nothing takes out what lies there, and whoever has no free
// hand exchanges it.
void MachineLayer::tapPlace(int tapped) {
    const int free = placeNear(tapped, true), taken = placeNear(tapped, false);
    if (SharedProduct carried = free < 0 ? nullptr : takeCarried([&](const Product& each) { return fits(each, free); })) {
        pending_[free] = std::move(carried);
        operateWhenStacked();
    } else if (taken >= 0 && avatar.giveAvatarProduct(pending_[taken])) {
        pending_[taken] = nullptr;
    } else if (taken >= 0 && avatar.areAvatarHandsFull()) {
        const auto isOther = [&](const Product& each) { return fits(each, taken) && !avatar.hasJustMoved(each); };
        if (SharedProduct carried = takeCarried(isOther)) avatar.giveAvatarProduct(std::exchange(pending_[taken], std::move(carried)));
    }
    tellChanged();
}

void MachineLayer::operateWhenStacked() {
    Uids stack;
    for (const SharedProduct& product : pending_) {
        if (!product) break;
        stack.push_back(product->productUID());
    }
    if (const Rows& rows = factory.findStackedProductVOs(stack); !rows.empty()) operate(rows);
}

void MachineLayer::makeFinalProducts() {
    final_.clear();
    for (const auto* const row : matchedProducts()) {
        std::vector<std::unique_ptr<Product>> layers;
        for (const SharedProduct& product : pending_)
            if (product) layers.push_back(product->clone());
        final_.push_back(factory.createStackedProduct(std::move(layers), row));
    }
    emptied();
}

void MachineLayer::tryGiveAvatarProduct(Tap tap) {
    const auto* const button = plainButtonOf(tap);
    if (!button) return AbstractMachine::tryGiveAvatarProduct(tap);
    if (countFinalProducts() > 1) return;
    SharedProduct carried = takeCarried(wantedBy(*button));
    if (!carried) {  // he has come to a place for what stands there
        if (!button->productComponent) giveFinalProduct(lastFinalProduct());
        return;
    }
    if (!giveFinalProduct(lastFinalProduct())) reset();
    if (button->productComponent) return layer(*button, std::move(carried));
    pending_[button->buttonIdx] = std::move(carried);
    tellChanged();
}

// Combine

MachineCombine::MachineCombine(Kitchen& kitchen, const content::MachineVO& machineVO) : AbstractMachine(kitchen, machineVO) {
    for (const auto* const row : factory.getCombineProductList()) {
        const auto* const component = kitchen.context.metaData->find<content::ComponentVO>(row->component);
        if (!component || component->machine != machineVO.type) continue;
        for (const std::string& text : row->baseProduct)
            if (const Recipe recipe(text); recipe.kind == Recipe::Kind::combine) recipes_.push_back({row, recipe.parts});
    }
}

bool MachineCombine::hasAll(const Combination& recipe) const {
    Uids missing = recipe.parts;
    for (const SharedProduct& deposited : pending_) takeOne(missing, deposited->productUID());
    if (!pending_.empty() && missing.size() == recipe.parts.size()) return false;
    for (const SharedProduct& carried : avatar.getAvatarProducts()) takeOne(missing, carried->productUID());
    return missing.empty();
}

bool MachineCombine::isPartOf(const Combination& recipe, const Product& carried) const {
    if (!base::has(recipe.parts, carried.productUID())) return false;
    const auto is = [&](const SharedProduct& deposited) { return deposited->productUID() == carried.productUID(); };
    const auto belongs = [&](const SharedProduct& deposited) { return base::has(recipe.parts, deposited->productUID()); };
    return pending_.empty() ||
           (std::none_of(pending_.begin(), pending_.end(), is) && std::any_of(pending_.begin(), pending_.end(), belongs));
}

bool MachineCombine::canSwap(const Product& carried) const {
    return std::any_of(pending_.begin(), pending_.end(),
                       [&](const SharedProduct& deposited) { return deposited->productUID() == carried.productUID(); });
}

MachineCombine::Step MachineCombine::chooseStep() const {
    const auto& carried = avatar.getAvatarProducts();
    if (carried.empty()) return {};
    for (const Combination& recipe : recipes_)
        if (hasAll(recipe)) return {.complete = &recipe};
    for (const SharedProduct& product : carried)
        for (const Combination& recipe : recipes_)
            if (isPartOf(recipe, *product)) return {.deposit = product};
    for (const SharedProduct& product : carried)
        if (canSwap(*product)) return {.swap = product};
    return {};
}

void MachineCombine::carryOut(const Step& step, const MachineButtonTouchData& button) {
    if (step.complete) return combine(*step.complete, button);
    if (step.deposit) pending_.push_back(avatar.removeAvatarProduct(*step.deposit));
    if (step.swap) {
        const SharedProduct carried = avatar.removeAvatarProduct(*step.swap);
        const auto same = std::find_if(pending_.rbegin(), pending_.rend(),
                                       [&](const SharedProduct& deposited) { return deposited->productUID() == carried->productUID(); });
        avatar.giveAvatarProduct(*same);
        pending_.erase(std::next(same).base());
        pending_.push_back(carried);
    }
    tellChanged();
}

void MachineCombine::combine(const Combination& recipe, const MachineButtonTouchData& button) {
    Uids missing = recipe.parts;
    for (const SharedProduct& deposited : pending_) takeOne(missing, deposited->productUID());
    const Products carried = avatar.getAvatarProducts();
    for (const SharedProduct& product : carried)
        if (takeOne(missing, product->productUID())) pending_.push_back(avatar.removeAvatarProduct(*product));

    Product::Components components;
    for (const SharedProduct& part : pending_) components.insert(components.end(), part->components().begin(), part->components().end());
    if (button.productComponent) components.push_back(button.productComponent->filledBy(machineVO));
    pending_.clear();
    final_ = {factory.createProduct(recipe.product->uid, std::move(components))};
    operate({recipe.product});
}

bool MachineCombine::addProductFromMachinePart(const MachineButtonTouchData& button) {
    const Step step = isMachineBusy() ? Step() : chooseStep();
    if (step) carryOut(step, button);
    return static_cast<bool>(step);
}

void MachineCombine::doActionWaiting(Tap tap) {
    if (const auto* const button = buttonOf(tap)) addProductFromMachinePart(*button);
}

// One tap takes the dish, and puts the next one in or completes it where it can. That counts as one collection. Who taps the dish itself
// and has a free hand keeps what a guest waits for.
void MachineCombine::tryGiveAvatarProduct(Tap tap) {
    const auto* const button = buttonOf(tap);
    const int place = lastFinalProduct();
    if (!button) return AbstractMachine::tryGiveAvatarProduct(tap);
    if (place < 0) return;
    if (avatar.areAvatarHandsFull() && !chooseStep()) return;
    const bool keepsAll = isDish(tap) && !avatar.areAvatarHandsFull() &&
                          carriesOne([this](const Product& carried) { return kitchen.customers->somebodyWants(carried); });
    const SharedProduct dish = std::exchange(final_[place], nullptr);
    collectedProduct();
    if (!keepsAll) addProductFromMachinePart(*button);
    avatar.giveAvatarProduct(dish);
}

void MachineCombineDeposit::doActionWaiting(Tap tap) {
    const auto* const button = buttonOf(tap);
    if (!button || addProductFromMachinePart(*button)) return;
    for (const SharedProduct& deposited : pending_)
        if (avatar.giveAvatarProduct(deposited)) return reset();
}

bool MachineCombineDeposit::canSwap(const Product& carried) const {
    return avatar.areAvatarHandsFull() && MachineCombine::canSwap(carried);
}

// Storage

const Product* MachineStorage::freeProduct() const { return isProductOrdered_ || final_.empty() ? nullptr : final_.front().get(); }

double MachineStorage::orderProbability() const { return kitchen.machines->getMachineProbabilityBonus(machineVO); }

SharedProduct MachineStorage::takeSpare() {
    const SharedProduct spare = findSpare(false);
    return spare ? avatar.removeAvatarProduct(*spare) : nullptr;
}

void MachineStorage::doActionWaiting(Tap) {
    const SharedProduct product = takeSpare();
    if (!product) return;
    final_ = {product};
    isProductOrdered_ = false;
    setState(STATE_READY);
}

void MachineStorage::doActionReady(Tap) {
    if (!avatar.areAvatarHandsFull()) return avatar.giveAvatarProduct(final_.front()) ? reset() : void();
    avatar.giveAvatarProduct(std::exchange(final_.front(), takeSpare()));
    setState(STATE_READY);
}

// Remove

void MachineRemove::doActionWaiting(Tap) {
    penaltyTotal_ = 0;
    Products thrown = avatar.getAvatarProducts();
    if (thrown.empty()) return;
    const auto isBurned = [](const SharedProduct& product) { return product->isBurned(); };
    if (std::any_of(thrown.begin(), thrown.end(), isBurned))
        std::erase_if(thrown, [&](const SharedProduct& product) { return !isBurned(product); });
    else
        thrown = {findSpare(true)};

    thrown_ = thrown.front();
    kitchen.context.audio->play("snd_trash_can");
    for (auto product = thrown.rbegin(); product != thrown.rend(); ++product) throwAway(**product);
    if (kitchen.context.worlds->isSpecialWorld()) return;
    kitchen.context.scalarUtil->setTutScalar("tut_use_machine_" + machineVO.uid, 1);
    if (penaltyTotal_ < 0) kitchen.context.playerLoader->kitchenCommands.throwAwayCommand(penaltyTotal_);
    kitchen.context.room<social::LeaderboardModel>().count("use", "trash");
}

void MachineRemove::doAgain(Tap tap) {
    const auto isLikeIt = [this](const Product& carried) {
        return thrown_ && carried.equals(*thrown_) && kitchen.customers->countWhoNeed(carried) == 0;
    };
    if (carriesOne(isLikeIt)) doAction(tap);
}

void MachineRemove::throwAway(const Product& product) {
    avatar.removeAvatarProduct(product);
    throwAway_ = true;
    if (kitchen.context.worlds->isSpecialWorld()) return;  // there it is free
    kitchen.context.grindableGoals->trackTrashProduct(product);
    constexpr const char* coins = "ps_softCash";
    const int before = kitchen.lootDrops->getAmount(coins);
    const int after = std::max(0, before + kitchen.machines->getMachineCoinBonusNoProduct(machineVO));
    penaltyTotal_ += after - before;
    kitchen.lootDrops->setLootDropAmount(coins, after);
}

// Auto

void MachineAuto::begin() {
    AbstractMachine::begin();
    reel::TaskAnim::make(*animList_, {.wait = 1})->addTask(base::on<&MachineAuto::cookAgain>(this));
}

void MachineAuto::doActionWaiting(Tap) {
    const Product::Components offered = factory.getProductComponentsByLevel(machineVO.type);
    if (offered.empty()) return;
    if (offered.size() > 1)
        throw std::logic_error("MachineAuto._doActionWaiting too many ingredients found for machine class " + machineVO.type);
    const Rows& products = factory.getProductsMadeFromComponent(offered.front().componentUID());
    if (products.empty() || isMachineBusy()) return;
    final_ = {factory.createProduct(products.front()->uid, {offered.front().filledBy(machineVO)})};
    operate(products);
}

void MachineAuto::tryGiveAvatarProduct(Tap tap) {
    if (giveFinalProduct(finalProductOf(tap))) cookAgain();
}

}  // namespace kitchen
