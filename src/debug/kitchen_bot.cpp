/*
 * Plays levels by reading the kitchen's models and pressing the stage's pointer.
 * `KitchenBot::frame` first lifts the finger and reads the result of a finished level, then turns
 * to the tutorial, a popup or the kitchen. For the kitchen it builds a new `Plan`, which works
 * back from each order to the parts still missing, with the help of `Recipes`, and keeps the
 * single best tap. A plan remembers nothing of the one before, so half-made dishes are recognised
 * again from hands and machines. `playLevel` steps the time and the bot together until there is a
 * result.
 */
#include "debug/kitchen_bot.h"

#include <algorithm>
#include <map>
#include <memory>
#include <stdexcept>
#include <vector>

#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/customer_rows.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "debug/level_jump.h"
#include "frame/key_dispatcher.h"
#include "game/corvane_context.h"
#include "guide/tutorial_controller.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/customers/customer_view.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/machines/machine_kinds.h"
#include "kitchen/machines/machine_view.h"
#include "kitchen/machines/product_factory.h"
#include "kitchen/rules/level_model.h"
#include "levels/popup_special_land_round_complete.h"
#include "levels/special_land_model.h"
#include "platform/platform.h"
#include "screens/view_master.h"

namespace debug {
namespace {

using content::ProductVO;
using kitchen::AbstractMachine;
using kitchen::Product;
using Guest = std::shared_ptr<kitchen::CustomerModel>;

// Of some dishes any kind will do.
bool isAsGoodAs(const Product& product, const Product& wanted) {
    // The tag is looked up on the wanted dish. With it the product's uid is enough, and differing
    // components don't matter.
    return product.equals(wanted) || (wanted.productVO().hasTag("@ignoreComp") && product.productUID() == wanted.productUID());
}

stage::Point middleOf(const stage::DisplayObject& object) {
    // In the coordinates of the stage, where the pointer works. The object must be on the stage.
    const stage::Rect box = object.bounds(*object.stage());
    return {box.x + box.width / 2, box.y + box.height / 2};
}

// What dishes are made of, by the first recipe of each.
class Recipes {
public:
    explicit Recipes(const kitchen::Kitchen& kitchen) : factory_(*kitchen.products), metaData_(*kitchen.context.metaData) {}

    // With the same ingredients as the example where it has them. Others are the first that the level offers.
    std::unique_ptr<Product> make(const std::string& uid, const Product* example) const {
        Product::Components components;
        std::string below;
        // Walks from the dish down to what has no recipe, and collects the component of each row
        // on the way. A stack's lowest part is left out of the walk and becomes the child, made by
        // a call of its own. With the parts A and B, B's components go into the dish and A lies
        // below.
        for (std::vector<std::string> left = {uid}; !left.empty();) {
            const auto& row = metaData_.get<ProductVO>(left.back());
            left.pop_back();
            addComponent(row.component, example, components);
            if (row.baseProduct.empty()) continue;
            const kitchen::Recipe recipe = recipeOf(row);
            const bool isStack = recipe.kind == kitchen::Recipe::Kind::layer;
            if (isStack) below = recipe.parts.front();
            left.insert(left.end(), recipe.parts.begin() + isStack, recipe.parts.end());
        }
        // The example is followed downwards as well: the lower dish takes its ingredients from the
        // example's child, or from the level when there is none.
        return factory_.createProduct(uid, std::move(components),
                                      below.empty() ? nullptr : make(below, example ? example->child() : nullptr));
    }

    // What its last machine needs. Of a stack the lower one first.
    std::vector<std::unique_ptr<Product>> partsOf(const Product& dish) const {
        std::vector<std::unique_ptr<Product>> parts;
        if (dish.productVO().baseProduct.empty()) return parts;
        const kitchen::Recipe recipe = recipeOf(dish.productVO());
        for (const std::string& uid : recipe.parts) {
            // True only for the first part of a stack. With the parts A and B, A is modelled on
            // the dish's child and B on the dish itself. The order of the parts is kept, because
            // `stack` uses it as the place on the machine.
            const bool below = recipe.kind == kitchen::Recipe::Kind::layer && parts.empty();
            parts.push_back(make(uid, below ? dish.child() : &dish));
        }
        return parts;
    }

private:
    static kitchen::Recipe recipeOf(const ProductVO& row) { return kitchen::Recipe(row.baseProduct.front()); }

    void addComponent(const std::string& uid, const Product* example, Product::Components& components) const {
        const auto fits = [&](const kitchen::ProductComponent& each) { return each.componentUID() == uid; };
        // The example comes before the level's list, and the first match ends the search. A uid
        // found in neither adds nothing.
        for (const auto* const choice : {example ? &example->components() : nullptr, &factory_.getProductComponentsByLevel()}) {
            if (!choice) continue;
            const auto found = std::find_if(choice->begin(), choice->end(), fits);
            if (found != choice->end()) return components.push_back(*found);
        }
    }

    const kitchen::ProductFactory& factory_;
    const content::MetaData& metaData_;
};

// Looks at the kitchen as it is at this moment, and finds what is best done next. Everything that is there counts for one guest only.
class Plan {
public:
    explicit Plan(const kitchen::Kitchen& kitchen) : kitchen_(kitchen), recipes_(kitchen) {}

    void serve(const kitchen::CustomerModel& guest) {
        const kitchen::CustomerOrder& order = guest.currOrder();
        // The main order is looked at before the add-on. When both lead to the same kind of tap,
        // the main order's stays.
        if (!order.mainOrderDone()) serve(guest, *order.mainOrder());
        if (!order.addOnOrderDone()) serve(guest, *order.addOnOrder());
    }

    // What is spoiled goes into the bin when there is time.
    void tidyUp() {
        // `throwAway` is the last of the kinds, so this tap gives way to whatever else has been
        // found.
        const auto& carried = kitchen_.avatar->getAvatarProducts();
        if (std::any_of(carried.begin(), carried.end(), [](const auto& each) { return each->productUID() == "p_BURNED"; }))
            if (const auto place = bin()) consider(throwAway, *place);
    }

    // Starts what others may order next.
    void lookAhead() {
        for (const auto& [uid, weight] : kitchen_.levelRow.orders)
            if (const auto* const row = kitchen_.context.metaData->find<ProductVO>(uid)) {
                // The row serves as the mark for claims here, as there is no ordered product. Each
                // dish has its own, so two of them don't share a machine.
                dish_ = row;
                startCooking(*recipes_.make(uid, nullptr));
            }
    }

    std::optional<stage::Point> nextTap() const {
        // Hands are full and nothing else can be done: something has to go into the bin before
        // anything can be taken. Without a bin there is no tap.
        if (!best_ && handsNeeded_) return bin();
        return best_ ? std::optional(best_->place) : std::nullopt;
    }

private:
    enum Kind { give, cook, put, take, throwAway };  // the best first
    struct Tap {
        Kind kind;
        stage::Point place;
    };

    void consider(Kind kind, stage::Point place) {
        // While only cooking is allowed, other taps are dropped without a trace; they don't set
        // `handsNeeded_` either.
        if (onlyCook_ && kind != cook) return;
        if (kind == take && kitchen_.avatar->areAvatarHandsFull())
            handsNeeded_ = true;
        else if (!best_ || kind < best_->kind)
            best_ = Tap{kind, place};
    }

    void serve(const kitchen::CustomerModel& guest, const Product& ordered) {
        // For a mystery dish something real has to be made. The claims still go by the ordered
        // product, whose address outlives the plan, and not by this copy.
        const auto dish = ordered.isMysteryDish() ? simplestDish() : ordered.clone();
        dish_ = &ordered;
        if (carries(ordered) || bring(*dish)) consider(give, kitchen_.customers->getCustomerView(guest.slot)->orderBubble->middle());
    }

    std::unique_ptr<Product> simplestDish() const {
        // The one with the shortest `defaultWait`, and the first of those that are equal. The
        // level must offer at least one known dish besides the mystery dish.
        const ProductVO* simplest = nullptr;
        for (const auto& [uid, weight] : kitchen_.levelRow.orders)
            if (const auto* const row = kitchen_.context.metaData->find<ProductVO>(uid);
                row && row->uid != "p_MYSTERY_DISH" && (!simplest || row->defaultWait < simplest->defaultWait))
                simplest = row;
        return recipes_.make(simplest->uid, nullptr);
    }

    // A product goes to whoever asks first. A second claim fails even for the same dish, so a dish
    // that needs two of a kind must find two.
    bool claim(const Product& product) { return claims_.emplace(&product, nullptr).second; }
    // A machine may add several things to one dish.
    bool claim(const AbstractMachine& machine) { return claims_.emplace(&machine, dish_).first->second == dish_; }

    bool carries(const Product& dish) {
        const auto& carried = kitchen_.avatar->getAvatarProducts();
        // The comparison has to come before the claim, or products that don't fit would be lost to
        // the other guests.
        return std::any_of(carried.begin(), carried.end(), [&](const auto& each) { return isAsGoodAs(*each, dish) && claim(*each); });
    }

    // Finds the next tap that brings the dish into the chef's hands. True when he has it already.
    bool bring(const Product& dish) {
        // Looks in the hands first, then among what the machine has finished, and only then has
        // something made. Only the first case gives true, so callers tap for `give` or `put` when
        // the chef really holds the dish.
        if (carries(dish)) return true;
        AbstractMachine* const machine = makerOf(dish.productVO());
        if (!machine) return false;
        const auto& view = *kitchen_.machines->getMachineViewByVO(machine->machineVO);
        for (std::size_t place = 0; place < machine->finalProducts().size(); ++place)
            if (const auto& product = machine->finalProducts()[place]; product && isAsGoodAs(*product, dish) && claim(*product)) {
                // On a busy machine the finished product can't be fetched yet. It stays claimed
                // and the search ends all the same, so that no second one is made.
                if (!machine->isMachineBusy()) consider(take, view.getCheckmarkFinalProductPos(static_cast<int>(place)));
                return false;
            }
        if (claim(*machine) && !machine->isMachineBusy())
            use(*machine, dish);
        else
            startCooking(dish);
        return false;
    }

    // The machine is at work for others. What goes into it next can be made meanwhile.
    void startCooking(const Product& dish) {
        // The former value is put back and not simply false, since `bring` may come here again for
        // the parts of a part. Otherwise the inner call would lift the limit for the rest of the
        // outer loop.
        const bool before = std::exchange(onlyCook_, true);
        for (const auto& part : recipes_.partsOf(dish)) bring(*part);
        onlyCook_ = before;
    }

    AbstractMachine* makerOf(const ProductVO& row) const {
        const auto* const component = kitchen_.context.metaData->find<content::ComponentVO>(row.component);
        // The component names the type of machine. A dish without a known component is put
        // together on a machine for stacks. Of several machines the first is used, and with none
        // `bring` gives up on the dish.
        const auto machines =
            component ? kitchen_.machines->getMachinesByType(component->machine) : kitchen_.machines->getMachinesByClass("class_layer");
        return machines.empty() ? nullptr : machines.front();
    }

    void use(const AbstractMachine& machine, const Product& dish) {
        if (machine.machineVO.machineClass == "class_origin") return begin(machine, dish);
        if (machine.machineVO.machineClass == "class_layer") return stack(machine, dish);
        // The remaining machines take their parts by hand. One of "class_auto" gets no tap at all.
        if (machine.machineVO.machineClass != "class_auto") add(machine, dish);
    }

    // What needs no cooking goes straight into a hand. There another flavour gives way to it, unless somebody wants that one.
    void begin(const AbstractMachine& machine, const Product& dish) {
        const bool instant = dish.productVO().cookTime < 0;
        // A negative `cookTime` means that the tap itself fills the hand, so it counts as `take`
        // and needs room there. With a `cookTime` of 5 a waiting machine gets `cook`; in another
        // state the tap ranks as `take`.
        Kind kind = instant || machine.state() != AbstractMachine::STATE_WAITING ? take : cook;
        for (const auto& carried : kitchen_.avatar->getAvatarProducts()) {
            if (!instant || !carried->equals(dish, true)) continue;
            if (claims_.contains(carried.get())) return;
            // An exchange needs no free hand. As `put` it isn't held back by `consider` when the
            // hands are full, and it ranks before a plain `take`.
            kind = put;
        }
        consider(kind, button(machine, dish));
    }

    void stack(const AbstractMachine& machine, const Product& dish) {
        const auto parts = recipes_.partsOf(dish);
        for (std::size_t place = 0; place < parts.size(); ++place) {
            const auto& there = machine.pendingProducts()[place];
            // A wrong product is taken off, and an empty place is filled once its part is in hand.
            // With the parts A and B and only A lying there, place 0 needs nothing and `bring` is
            // asked for B alone. The place is also the number of the button.
            if (there ? !there->equals(*parts[place]) : bring(*parts[place])) consider(there ? take : put, button(machine, place));
        }
    }

    // What lies there in another flavour must be exchanged before anything else.
    void add(const AbstractMachine& machine, const Product& dish) {
        // Starts with all parts and strikes out those that already lie in the machine, one for
        // one, so a part needed twice must be there twice.
        auto missing = recipes_.partsOf(dish);
        for (const auto& there : machine.pendingProducts()) {
            const auto same = std::find_if(missing.begin(), missing.end(), [&](const auto& part) { return there->equals(*part); });
            if (same != missing.end()) {
                missing.erase(same);
                continue;
            }
            // At the first product that doesn't belong, only parts with its uid remain, and the
            // others wait for a later plan. If X and Y are needed and X lies there in another
            // flavour, only X is still brought. If no part has that uid, nothing is put in.
            std::erase_if(missing, [&](const auto& part) { return part->productUID() != there->productUID(); });
            break;
        }
        for (const auto& part : missing)
            if (bring(*part)) consider(put, button(machine, dish));
    }

    // The one that adds what this dish has last got.
    stage::Point button(const AbstractMachine& machine, const Product& dish) const {
        for (std::size_t i = 0; i < machine.machineButtons.size(); ++i)
            if (const auto& component = machine.machineButtons[i].productComponent;
                component && component->componentUID() == dish.productVO().component &&
                dish.containsIngredientOrComponent(component->ingredientUID()))
                return button(machine, i);
        // Where no button adds a component that this dish has, the first one stands for the
        // machine.
        return button(machine, 0);
    }

    stage::Point button(const AbstractMachine& machine, std::size_t index) const {
        const auto& picture = *kitchen_.machines->getMachineViewByVO(machine.machineVO)->buttonObj(index);
        return middleOf(picture);
    }

    // For what nobody wants any more.
    std::optional<stage::Point> bin() const {
        const auto bins = kitchen_.machines->getMachinesByClass("class_remove");
        // A level may have no such machine; then callers get no place and leave things as they
        // are.
        if (bins.empty()) return std::nullopt;
        return kitchen_.machines->getMachineViewByVO(bins.front()->machineVO)->getCheckmarkGlobalPos();
    }

    const kitchen::Kitchen& kitchen_;
    const Recipes recipes_;
    std::map<const void*, const void*> claims_;  // what is there, and the dish that it is for
    // Only the address counts and is never followed, so that products and rows can both stand
    // here.
    const void* dish_ = nullptr;
    std::optional<Tap> best_;
    bool onlyCook_ = false, handsNeeded_ = false;
};

std::optional<stage::Point> findDrop(const kitchen::Kitchen& kitchen) {
    // A drop on the floor is recognised by its clip, which bears the uid of its row. The first one
    // found is enough, as there is one tap at a time.
    for (const auto* const row : kitchen.context.metaData->all<content::DooberVO>())
        if (const auto* const drop = clips::FindChild::byName(row->uid, kitchen.view->layerCustomers.get())) return middleOf(*drop);
    return std::nullopt;
}

}  // namespace

KitchenBot::KitchenBot(game::CorvaneContext& context, Manner manner) : context_(context), manner_(manner) {
    context_.dispatcher->addKeyListener("avatar_anim_finish", base::on<&KitchenBot::levelOver>(this));
}

// In `playLevel` the context lives on after the bot, so the dispatcher must not keep a listener
// bound to it.
KitchenBot::~KitchenBot() { context_.dispatcher->removeKeyListener("avatar_anim_finish", base::on<&KitchenBot::levelOver>(this)); }

void KitchenBot::frame() {
    // Stands before all the early returns, so that the finger also goes up while a tutorial shows
    // or the bot is waiting.
    if (fingerDown_ > 0 && --fingerDown_ == 0) context_.stage->pointerReleased(context_.stage->pointer());
    // The kitchen kept from the last frame of play is read, whatever the controller holds by now.
    // Both members are emptied with it, so each ending is read once.
    if (std::exchange(over_, false) && kitchen_) readResult(*std::exchange(kitchen_, nullptr));
    // Comes before the check of `nextTap_`, because `learn` has to move that time on itself.
    if (context_.tutorials->isShowing()) return learn();
    if (context_.platform->time->sinceStart() < nextTap_) return;
    if (levels::PopupSpecialLandRoundComplete::getInstance(context_).isOpen()) return decline();  // that leads on
    if (!context_.kitchenController->playing()) return;
    // Shares ownership, so the kitchen still exists when the end of the level is read in a later
    // frame.
    kitchen_ = std::static_pointer_cast<kitchen::Kitchen>(context_.kitchenController->kitchen()->shared_from_this());
    context_.viewMaster->popupShowing() ? decline() : play(*kitchen_);
}

void KitchenBot::readResult(const kitchen::Kitchen& kitchen) {
    const bool isRound = !kitchen.levelRow.world.empty();
    // Until the last round no result is set, so `playLevel` goes on through the rounds between.
    if (isRound && kitchen.levelRow.roundSeq < levels::SpecialLandModel::rounds) return;
    result_ = {.coins = isRound ? context_.kitchenController->feasts->getRoundScore() : kitchen.lootDrops->getAmount("ps_softCash"),
               .stars = kitchen.level->starsEarned(),
               .served = kitchen.customers->customersServed(),
               .lost = kitchen.customers->customersFailed(),
               .won = kitchen.level->levelWon};
}

void KitchenBot::play(const kitchen::Kitchen& kitchen) {
    // A level in play has no result yet; this clears the one of the level before.
    result_.reset();
    std::optional<stage::Point> next;
    if (!kitchen.avatar->isAvatarBusy()) {
        std::vector<Guest> guests = kitchen.customers->getCustomerModels();
        // Empty places go first, as the sorting below reads every guest.
        std::erase_if(guests, [](const Guest& guest) { return !guest || !guest->isWaiting(); });
        // Those with the fewest hearts come first, and equals keep their order. This order decides
        // who gets a product or machine that several could use, since `Plan` lets the first claim
        // win.
        std::stable_sort(guests.begin(), guests.end(),
                         [](const Guest& one, const Guest& other) { return one->numberHearts() < other->numberHearts(); });
        Plan plan(kitchen);
        for (std::size_t i = 0; i < guests.size() && i < static_cast<std::size_t>(manner_.guestsAtOnce); ++i) plan.serve(*guests[i]);
        plan.tidyUp();
        if (manner_.looksAhead) plan.lookAhead();
        next = plan.nextTap();
    }
    // Collecting comes last, when the plan has found nothing or the chef is busy.
    if (!next && manner_.looksAhead) next = findDrop(kitchen);
    if (next) tap(*next);
}

// Does what the tutorial shows, once it has read it.
void KitchenBot::learn() {
    constexpr std::int64_t reading = 1500;
    const std::int64_t now = context_.platform->time->sinceStart();
    const auto* const next = clips::FindChild::byName("next_btn", context_.tutLayer.get());
    // A visible "next_btn" is preferred to the frame that marks what should be tapped.
    const auto* const lesson = next && next->visible ? next : clips::FindChild::byName("border", context_.tutLayer.get());
    if (!lesson)
        nextTap_ = now + reading;
    else if (now >= nextTap_)
        tap(middleOf(*lesson));
}

// It buys nothing, and asks for no last chance.
void KitchenBot::decline() {
    constexpr std::int64_t untilItHasGone = 2000;
    // `frame` waits for this time before it declines again, so one popup doesn't get the key in
    // every frame.
    nextTap_ = context_.platform->time->sinceStart() + untilItHasGone;
    context_.stage->keyPressed(stage::keys::back, 0);
    context_.stage->keyReleased(stage::keys::back, 0);
}

// Down in one frame and up two frames later, as a quick finger does.
void KitchenBot::tap(stage::Point point) {
    nextTap_ = context_.platform->time->sinceStart() + manner_.betweenTaps;
    fingerDown_ = 2;
    // Applied once, before both calls, so that the finger moves and presses at the same point.
    // `frame` later lifts it wherever the pointer is then.
    if (slip) point = slip(point);
    context_.stage->pointerMoved(point);
    context_.stage->pointerPressed(point);
}

KitchenBot::Result playLevel(game::CorvaneContext& context, const std::string& uid, KitchenBot::Manner manner) {
    // Twenty minutes of the game's own time, 1200000 milliseconds or about 70600 frames of 17,
    // however fast they are computed.
    constexpr int frame = 17, longest = 20 * 60 * 1000;
    jumpToLevel(context, uid);
    KitchenBot bot(context, manner);
    for (int played = 0; !bot.result(); played += frame) {
        if (played > longest) throw std::runtime_error(uid + " doesn't end.");
        context.platform->step(frame);
        bot.frame();
    }
    // A copy, since the bot and its result end with this function.
    return *bot.result();
}

}  // namespace debug
