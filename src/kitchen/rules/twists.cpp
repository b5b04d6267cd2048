#include "kitchen/rules/twists.h"

#include <algorithm>
#include <stdexcept>

#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/customer_rows.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/customers/customer_view.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_mode.h"
#include "kitchen/machines/machine.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/machines/machine_view.h"
#include "kitchen/object_effects.h"
#include "kitchen/rules/modifiers.h"
#include "platform/platform.h"
#include "reel/task_anim.h"

namespace kitchen {
namespace {

constexpr const char *randomRange = "random_range=", *interval = "interval=";

// What follows "hearts=" in a condition; the word itself stays out.
std::string after(const std::string& word, std::string_view name) {
    const std::size_t at = word.find(name);
    return at == std::string::npos ? "" : word.substr(at + name.size());
}

// "random_range=0.2-0.5" holds by chance, three times out of ten.
bool isLucky(const std::string& word, base::Random& random) {
    const std::vector<std::string> range = base::split(after(word, randomRange), "-");
    if (range.size() != 2) return true;
    const double drawn = random.next();
    return drawn >= base::leadingReal(range[0]) && drawn <= base::leadingReal(range[1]);
}

// "slot_0&slot_2": somebody sits in all of these seats; "slot_0|slot_2": in one of them.
bool seatsAreTaken(const std::string& word, const CustomerController& customers) {
    const auto taken = [&](const std::string& seat) { return customers.getCustomer(base::parseInt(after(seat, "slot_"))) != nullptr; };
    const bool all = base::contains(word, "&");
    const std::vector<std::string> seats = base::split(word, all ? "&" : "|");
    return all ? std::all_of(seats.begin(), seats.end(), taken) : std::any_of(seats.begin(), seats.end(), taken);
}

bool guestFits(const std::string& word, const base::Object* target, const base::Object* owner, const Kitchen& kitchen) {
    const auto* const guest = dynamic_cast<const CustomerModel*>(target);
    if (!guest) return false;
    if (word == "adjacent") {
        const auto* const neighbour = dynamic_cast<const CustomerModel*>(owner);
        return neighbour && std::abs(neighbour->slot - guest->slot) == 1;
    }
    if (base::contains(word, "hearts=") && !(base::leadingReal(after(word, "hearts=")) <= guest->numberHearts())) return false;
    const std::vector<std::string> guests = base::split(word, "|");
    if (!guests.empty() && kitchen.context.metaData->find<content::CustomerVO>(guests.front()))
        return base::has(guests, guest->customerVO.uid);
    return !base::contains(word, "slot_") || seatsAreTaken(word, *kitchen.customers);
}

bool machineFits(const std::string&, const base::Object* target, const base::Object*, const Kitchen&) {
    return dynamic_cast<const AbstractMachine*>(target);
}

bool alwaysFits(const std::string&, const base::Object*, const base::Object*, const Kitchen&) { return true; }

// "time=0.25": a quarter of the time is left, or less.
bool timeFits(const std::string& word, const base::Object* target, const base::Object*, const Kitchen&) {
    const auto* const mode = dynamic_cast<const KitchenModeTimer*>(target);
    if (!mode || !base::contains(word, "time=")) return mode;
    const double left = 1 - static_cast<double>(mode->gameCurrTime()) / static_cast<double>(mode->gameTotalTime());
    return left <= base::leadingReal(after(word, "time="));
}

// Where the clip of a trigger plays: on its owner. Null: where it says itself.
std::shared_ptr<stage::DisplayObject> bubbleOf(const base::Object* owner, const Kitchen& kitchen) {
    const auto* const guest = dynamic_cast<const CustomerModel*>(owner);
    const auto view = guest ? kitchen.customers->getCustomerView(guest->slot) : nullptr;
    return view ? view->orderBubble->displayObj() : nullptr;
}

std::shared_ptr<stage::DisplayObject> machineOf(const base::Object* owner, const Kitchen& kitchen) {
    const auto* const machine = dynamic_cast<const AbstractMachine*>(owner);
    const auto* const view = machine ? kitchen.machines->getMachineViewByVO(machine->machineVO) : nullptr;
    return view ? view->displayObj() : nullptr;
}

}  // namespace

struct TwistTrigger::Event {
    const char* name;
    bool (*fits)(const std::string& word, const base::Object* target, const base::Object* owner, const Kitchen& kitchen);
    std::shared_ptr<stage::DisplayObject> (*animated)(const base::Object* owner, const Kitchen& kitchen) = nullptr;

    static const Event& named(const std::string& name) {
        static constexpr Event events[] = {
            {"customer_spawn", guestFits, bubbleOf},
            {"customer_angry", guestFits, bubbleOf},
            {"customer_fail", guestFits, bubbleOf},
            {"customer_serve", guestFits, bubbleOf},
            {"machine_start", machineFits, machineOf},
            {"machine_finish", machineFits, machineOf},
            {"machine_collect", machineFits, machineOf},
            {"level_start", alwaysFits},
            {"level_ending", alwaysFits},
            {"level_time", timeFits},
            {"random_time", alwaysFits},  // by itself, after its own waits
        };
        for (const Event& event : events)
            if (event.name == name) return event;
        throw std::runtime_error("TwistController._createTriggerClass, unsupported trigger: " + name);
    }
    bool isRandomTime() const { return std::string_view(name) == "random_time"; }
};

TwistTrigger::TwistTrigger(Kitchen& kitchen, const content::TwistTriggerVO& triggerVO, const content::TwistEffectVO& effectVO,
                           const std::shared_ptr<const base::Object>& owner)
    : twistTriggerVO(triggerVO), twistEffectVO(effectVO), kitchen_(kitchen), event_(Event::named(triggerVO.trigger)), owner_(owner) {}

void TwistTrigger::begin() {
    if (!event_.isRandomTime()) return;
    for (const std::string& word : twistTriggerVO.triggerTarget)
        if (base::contains(word, interval)) intervals_ = base::split(after(word, interval), "-");
    waitForNext();
}

void TwistTrigger::end() {
    ended_ = true;
    if (timer_) timer_->destroy();
}

void TwistTrigger::waitForNext() {
    if (ended_ || intervals_.empty()) return;
    const double seconds = base::leadingReal(intervals_[interval_]);
    timer_ = reel::TaskAnim::make(*kitchen_.animList, {.wait = base::toInt64(seconds * 1000)});
    timer_->addTask(base::on<&TwistTrigger::waited>(this));
}

void TwistTrigger::waited() {
    if (interval_ + 1 < intervals_.size()) ++interval_;
    waitForNext();
    triggerTwist(nullptr);
}

// It has counted before it fires: its effect may let the same thing happen again.
void TwistTrigger::triggerTwist(const std::shared_ptr<base::Object>& target) {
    const bool isUsedUp = twistTriggerVO.triggerMax > 0 && fired_ >= twistTriggerVO.triggerMax;
    if (isUsedUp || !isValid(target.get()) || ++steps_ < twistTriggerVO.triggerCount) return;
    steps_ = 0;
    ++fired_;
    fire();
}

bool TwistTrigger::isValid(const base::Object* target) const {
    const std::vector<std::string>& words = twistTriggerVO.triggerTarget;
    return std::all_of(words.begin(), words.end(), [&](const std::string& word) { return holds(word, target); });
}

bool TwistTrigger::holds(const std::string& word, const base::Object* target) const {
    const auto owner = owner_.lock();
    if (!event_.fits(word, target, owner.get(), kitchen_)) return false;
    if (base::contains(word, randomRange)) return isLucky(word, *kitchen_.context.platform->random);
    if (event_.isRandomTime()) return true;
    return word == "self" ? target == owner.get() : word != "other" || target != owner.get();
}

void TwistTrigger::fire() const {
    const auto owner = owner_.lock();
    const auto animated = event_.animated ? event_.animated(owner.get(), kitchen_) : nullptr;
    if (!twistTriggerVO.triggerAnim.empty() && !event_.isRandomTime() && (animated || !event_.animated))
        kitchen_.effects->applyEffect(twistTriggerVO.triggerAnim, animated, false);
    if (!twistEffectVO.effect.empty())
        kitchen_.modifiers->modifyObject(twistEffectVO.effect, twistEffectVO.effectDuration, twistEffectVO.effectTarget,
                                         twistEffectVO.effectAnim, owner);
    kitchen_.context.scalarUtil->setTutScalar("tut_twist_" + twistEffectVO.uid, 1);
}

Twists TwistController::registerTwists(const std::vector<std::string>& triggers, const std::vector<std::string>& effects,
                                       const std::shared_ptr<base::Object>& owner) {
    if (triggers.empty() || effects.empty()) return {};
    const auto fail = [](const std::string& what) { throw std::runtime_error("TwistController.registerTwists, " + what); };
    if (triggers.size() != effects.size()) fail("trigger/effect count mismatch");
    Twists made;
    for (std::size_t i = 0; i < triggers.size(); ++i) {
        const auto* const trigger = context.metaData->find<content::TwistTriggerVO>(triggers[i]);
        const auto* const effect = context.metaData->find<content::TwistEffectVO>(effects[i]);
        if (!trigger) fail("TwistTrigger " + triggers[i] + " does not exist");
        if (!effect) fail("TwistEffect " + effects[i] + " does not exist");
        const std::vector<std::string>& types = trigger->validLevelTypes;
        if (!types.empty() && !base::has(types, kitchen.levelRow.limitType)) continue;
        made.push_back(std::make_shared<TwistTrigger>(kitchen, *trigger, *effect, owner));
        twists_.push_back(made.back());
        made.back()->begin();
    }
    return made;
}

void TwistController::unregisterTwists(Twists& twists) {
    for (const auto& twist : twists) {
        twist->end();
        std::erase(twists_, twist);
    }
    twists.clear();
}

void TwistController::triggerTwist(std::string_view trigger, const std::shared_ptr<base::Object>& target) {
    Twists told;
    for (const auto& twist : twists_)
        if (twist->twistTriggerVO.trigger == trigger) told.push_back(twist);
    for (const auto& twist : told)
        if (!twist->ended()) twist->triggerTwist(target);
}

void TwistController::destroy() {
    for (const auto& twist : twists_) twist->end();
    twists_.clear();
}

}  // namespace kitchen
