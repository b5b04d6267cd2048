#include "kitchen/rules/modifiers.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "base/has.h"
#include "base/numbers.h"
#include "base/random.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "reel/task_anim.h"

namespace kitchen {
namespace {

using Values = std::vector<double>;

// How several amounts become one.
struct Operation {
    std::string_view name;
    double (*combine)(const Values& values);
};
const Operation operations[] = {
    {"+", [](const Values& values) { return std::accumulate(values.begin(), values.end(), 0.0); }},
    {"-", [](const Values& values) { return std::accumulate(values.begin(), values.end(), 0.0, std::minus<>()); }},
    {"*", [](const Values& values) { return std::accumulate(values.begin(), values.end(), 1.0, std::multiplies<>()); }},
    {">", [](const Values& values) { return *std::max_element(values.begin(), values.end()); }},
    {"<", [](const Values& values) { return *std::min_element(values.begin(), values.end()); }},
    {"average",
     [](const Values& values) { return std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size()); }},
};

// One of the words in "rand(a,b,c)", or the text as it is.
std::string chooseTarget(const std::string& target, base::Random& random) {
    constexpr std::string_view opening = "rand(";
    const std::size_t from = target.find(opening), to = target.rfind(')');
    if (from == std::string::npos || to == std::string::npos || to <= from + opening.size()) return target;
    const std::string choices = target.substr(from + opening.size(), to - from - opening.size());
    return base::contains(choices, " ") ? target : random.randomElement(base::split(choices, ","));
}

content::Scalar readEffect(const std::string& effect) {
    return base::contains(effect, content::ScalarUtil::SCALAR_DELIMETER) ? content::ScalarUtil::splitScalarString(effect)
                                                                         : content::Scalar{1, effect};
}

}  // namespace

ModifierList::ModifierList(const content::MetaData& metaData, Changed activated, Changed deactivated)
    : metaData_(metaData), activated_(std::move(activated)), deactivated_(std::move(deactivated)) {}

void ModifierList::addModifier(const std::string& modifierKey, double value, base::Hold effect) {
    Amounts& amounts = amounts_[modifierKey];
    amounts.values.push_back(value);
    if (effect) amounts.effect = std::move(effect);
    activated_(modifierKey);
}

void ModifierList::removeModifier(const std::string& modifierKey, double value) {
    if (Amounts* const amounts = amounts_.find(modifierKey)) {
        Values& values = amounts->values;
        if (value == noValue)
            values.clear();
        else if (const auto found = std::find(values.begin(), values.end(), value); found != values.end())
            values.erase(found);
        if (values.empty()) amounts->effect = nullptr;
    }
    deactivated_(modifierKey);
}

const Values& ModifierList::getModifierValueList(std::string_view modifierKey) const {
    static const Values none;
    const Amounts* const amounts = amounts_.find(modifierKey);
    return amounts ? amounts->values : none;
}

double ModifierList::getModifierValue(std::string_view modifierKey, double defaultValue) const {
    const Values& values = getModifierValueList(modifierKey);
    const std::string& name = metaData_.get<content::ModifierRuleVO>(modifierKey).operation;
    const auto* const operation =
        std::find_if(std::begin(operations), std::end(operations), [&](const Operation& each) { return each.name == name; });
    if (values.empty() || operation == std::end(operations)) return defaultValue;
    return operation->combine(values) * (name == "*" && values.size() == 1 ? defaultValue : 1);
}

void ModifierData::add(const std::shared_ptr<ModifierList>& list, const Modifier& modifier, base::Hold effect) {
    extraData.push_back(list);
    list->addModifier(modifier.modifierKey, modifier.modifierValue, std::move(effect));
}

void ModifierData::removeFromAll(const Modifier& modifier) {
    for (const auto& each : std::exchange(extraData, {}))
        if (const auto list = each.lock()) list->removeModifier(modifier.modifierKey, modifier.modifierValue);
}

void ModifierController::registerModifierListener(const std::string& modifierKey, IModifierListener* listener) {
    Listeners& listeners = listeners_[modifierKey];
    if (!base::has(listeners, listener)) listeners.push_back(listener);
}

void ModifierController::unregisterModifierListener(const std::string& modifierKey, IModifierListener* listener) {
    std::erase(listeners_[modifierKey], listener);
}

void ModifierController::registerModifierListeners(const std::vector<std::string>& modifierKeys, IModifierListener* listener) {
    for (const std::string& key : modifierKeys) registerModifierListener(key, listener);
}

void ModifierController::unregisterModifierListeners(const std::vector<std::string>& modifierKeys, IModifierListener* listener) {
    for (const std::string& key : modifierKeys) unregisterModifierListener(key, listener);
}

void ModifierController::modifyObject(const std::vector<std::string>& modifierEffects, double modifierDuration,
                                      const std::vector<std::string>& targets, const std::string& modifierAnimID,
                                      const std::shared_ptr<const base::Object>& callerObject) {
    std::vector<std::string> chosen;
    for (const std::string& target : targets) chosen.push_back(chooseTarget(target, random_));
    if (chosen.empty()) chosen.push_back("any");

    for (const std::string& effect : modifierEffects) {
        const content::Scalar amount = readEffect(effect);
        const auto running =
            std::make_shared<Running>(Running{{.modifierKey = amount.uid, .modifierValue = amount.amount}, chosen, callerObject});
        if (&effect == &modifierEffects.front()) running->modifier.modifierAnimID = modifierAnimID;
        tell(*running, &IModifierListener::modifierActivated);
        const auto end = [this, running] { tell(*running, &IModifierListener::modifierDeactivated); };
        if (modifierDuration == 0)
            end();
        else if (modifierDuration > 0)
            reel::TaskAnim::make(animList_, {.wait = base::toInt64(modifierDuration * 1000)})
                ->addTask(base::guarded(this, end), "end of " + effect);
    }
}

void ModifierController::tell(Running& running, Happened happened) {
    const auto caller = running.caller.lock();
    running.modifier.callerObject = caller.get();
    const std::string& key = running.modifier.modifierKey;
    const auto found = listeners_.find(base::contains(key, "@") ? "@" : key);
    if (found == listeners_.end()) return;
    const Listeners& present = found->second;
    for (std::size_t target = 0; target < running.targets.size(); ++target) {
        running.modifier.target = running.targets[target];
        const Listeners listeners = present;  // they may come and go meanwhile
        for (auto each = listeners.rbegin(); each != listeners.rend(); ++each)
            if (base::has(present, *each)) ((*each)->*happened)(running.modifier, running.data[{*each, target}]);
    }
}

}  // namespace kitchen
