/*
 * Reads the short texts in which content writes costs, rewards and requirements, and applies them
 * to the player's values. splitScalarString turns such a text into an amount and a uid; checks,
 * spending, rewards and purchases build on it. An amount that can't be read travels as NaN, and
 * spending, rewarding and buying refuse it before it reaches a value. Pictures and names are
 * looked up in the content rows instead, one type of row after the other.
 */
#include "content/scalar_util.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <stdexcept>

#include "base/log.h"
#include "base/numbers.h"
#include "base/ordered_map.h"
#include "base/text.h"
#include "commands/player_values.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/reward_rows.h"
#include "content/rows/rule_rows.h"
#include "content/rows/upgrade_rows.h"

namespace content {
namespace {

// How a requirement compares the player's value with its amount. The first sign that is found counts, so those of two
// characters come before their parts.
struct Comparison {
    std::string_view sign;
    // The player's value comes first and the written amount second, so "5<ps_supplies" asks for
    // value < 5, although the text has them the other way round.
    bool (*holds)(double value, double amount);
};
bool isAtLeast(double value, double amount) { return static_cast<double>(base::toInt64(value)) >= amount; }  // only whole units count
// The order matters: were "=" tried before "<=", the text "5<=ps_supplies" would be split at "="
// and leave "5<" as its amount.
const Comparison comparisons[] = {
    {ScalarUtil::SCALAR_DELIMETER, isAtLeast},
    {ScalarUtil::SCALAR_DELIMETER_LESSTHANEQUAL, [](double value, double amount) { return value <= amount; }},
    {ScalarUtil::SCALAR_DELIMETER_GREATERTHANEQUAL, isAtLeast},
    {ScalarUtil::SCALAR_DELIMETER_NOTEQUAL, [](double value, double amount) { return value != amount; }},
    {ScalarUtil::SCALAR_DELIMETER_EQUAL, [](double value, double amount) { return value == amount; }},
    {ScalarUtil::SCALAR_DELIMETER_LESSTHAN, [](double value, double amount) { return value < amount; }},
    {ScalarUtil::SCALAR_DELIMETER_GREATERTHAN, [](double value, double amount) { return value > amount; }},
};

}  // namespace

ScalarUtil::ScalarUtil(const MetaData& metaData, commands::IPlayerDataPersistence& values) : metaData_(metaData), values_(values) {}

double ScalarUtil::getScalar(std::string_view uid) const { return values_.getPlayerScalar(uid); }

std::string ScalarUtil::getString(std::string_view uid) const { return values_.getPlayerString(uid); }

// An empty uid is ignored, so an empty reward text, which splits into 0 of "", changes nothing.
void ScalarUtil::setScalar(std::string_view uid, double value, bool persist) {
    if (!uid.empty()) values_.setPlayerScalar(uid, value, persist);
}

void ScalarUtil::setString(std::string_view uid, std::string_view text, bool persist) {
    if (!uid.empty()) values_.setPlayerString(uid, text, persist);
}

void ScalarUtil::setScalars(const std::vector<std::string>& uids, double value, bool persist) {
    for (const std::string& uid : uids) setScalar(uid, value, persist);
}

// Neither this nor subtractScalar has a lower limit; whoever must not go below zero checks before.
void ScalarUtil::addScalar(std::string_view uid, double amount, bool persist) { setScalar(uid, getScalar(uid) + amount, persist); }

bool ScalarUtil::hasScalar(std::string_view requirement) const {
    const auto* comparison = std::find_if(std::begin(comparisons), std::end(comparisons),
                                          [&](const Comparison& each) { return base::contains(requirement, each.sign); });
    // Without any sign the text counts as "*", and its amount is then 0 or NaN.
    if (comparison == std::end(comparisons)) comparison = comparisons;
    const Scalar wanted = splitScalarString(requirement, comparison->sign);
    return comparison->holds(getScalar(wanted.uid), wanted.amount);
}

bool ScalarUtil::hasScalars(const std::vector<std::string>& requirements) const {
    return std::all_of(requirements.begin(), requirements.end(), [this](const std::string& each) { return hasScalar(each); });
}

bool ScalarUtil::spendScalars(const std::vector<std::string>& costs, bool persist) {
    // Costs of the same value are summed first: "5*ps_softCash" and "6*ps_softCash" need 11
    // together, so a player with 8 is refused, although he could pay either one alone.
    base::OrderedMap<double> sums;
    for (const std::string& text : costs) {
        const Scalar cost = splitScalarString(text);
        sums[cost.uid] += cost.amount;
    }
    // All sums are checked before the first is taken, so a refusal leaves every value as it was.
    // The negated >= also refuses a NaN sum, which a plain < would let through.
    for (const auto& [uid, sum] : sums)
        if (!(getScalar(uid) >= sum)) return false;
    for (const auto& [uid, sum] : sums) subtractScalar(uid, sum, persist);
    return true;
}

std::string ScalarUtil::getScalarCostDifference(std::string_view cost) const {
    const Scalar needed = splitScalarString(cost);
    // A price that can't be read comes back whole, so that it counts as lacking; compared as NaN,
    // it would look paid.
    if (std::isnan(needed.amount)) return std::string(cost);
    const double value = getScalar(needed.uid);
    return value < needed.amount ? buildScalarString(needed.amount - value, needed.uid) : "";
}

std::vector<std::string> ScalarUtil::getScalarsCostDifference(const std::vector<std::string>& costs) const {
    std::vector<std::string> missing;
    for (const std::string& cost : costs)
        if (std::string difference = getScalarCostDifference(cost); !difference.empty()) missing.push_back(std::move(difference));
    return missing;
}

void ScalarUtil::rewardScalar(std::string_view reward, bool persist) {
    const Scalar given = splitScalarString(reward);
    // Adding NaN would turn the player's value itself into NaN and lose what he had.
    if (std::isnan(given.amount))
        base::Trace::write(base::LogLevel::error, "a reward without a readable amount was left out: " + std::string(reward));
    else
        addScalar(given.uid, given.amount, persist);
}

void ScalarUtil::rewardScalars(const std::vector<std::string>& rewards, bool persist) {
    for (const std::string& reward : rewards) rewardScalar(reward, persist);
}

double ScalarUtil::getScalarTotals(const std::vector<std::string>& list, std::string_view uid) const { return totals(list, uid, 0); }

// Adds up the entries that contain the uid and goes into those that name a reward group. With
// "5*ps_supplies" and a group that holds "3*ps_supplies", the total is 8. An entry with the uid
// but without a sign adds 0.
double ScalarUtil::totals(const std::vector<std::string>& list, std::string_view uid, int depth) const {
    constexpr int deepest = 8;  // ends groups that contain themselves
    double total = 0;
    for (const std::string& entry : list) {
        const std::size_t sign = entry.find(SCALAR_DELIMETER);
        if (isScalarOfUID(entry, uid))
            total += sign == std::string::npos ? 0 : base::wholeNumber(entry.substr(0, sign));
        else if (const auto* group = metaData_.find<RewardGroupVO>(entry); group && depth < deepest)
            total += totals(group->reward, uid, depth + 1);
    }
    return total;
}

// The first type of row that knows the uid decides, even if its image is empty; machines are asked
// last.
std::string ScalarUtil::getImageForScalar(std::string_view uid) const {
    if (const auto* row = metaData_.find<PlayerScalarVO>(uid)) return row->rewardImage;
    if (const auto* row = metaData_.find<RewardGroupVO>(uid)) return row->image;
    if (const auto* row = metaData_.find<PowerUpsVO>(uid)) return row->image;
    return metaData_.get<MachineVO>(uid).imagePath;
}

std::string ScalarUtil::getTitleForScalar(std::string_view uid, double amount) const {
    if (const auto* row = metaData_.find<PlayerScalarVO>(uid)) return metaData_.getStringFor(amount, row->title);
    if (const auto* row = metaData_.find<PowerUpsVO>(uid)) return row->title;
    for (const auto* const set : metaData_.all<UpgradeSetVO>()) {  // a machine is called like those that it can become
        // Only the first upgrade of a set is looked at, as its base item is what the player has
        // before he buys any of the set.
        const auto* const better = set->sets.empty() ? nullptr : metaData_.find<UpgradeVO>(set->sets.front());
        if (better && !better->baseItem.empty() && isScalarOfUID(better->baseItem.front(), uid)) return set->title;
    }
    return "";
}

std::string ScalarUtil::getUnitForScalar(std::string_view uid) const {
    const std::string& unit = metaData_.get<PlayerScalarVO>(uid).unit;
    return unit.empty() ? getTitleForScalar(uid) : unit;
}

// Gives the item first and then takes the price. It doesn't check whether the player can pay, and
// both texts must be readable before anything changes.
void ScalarUtil::purchaseScalar(std::string_view item, std::string_view cost, const stage::DisplayObject* source, bool doLogging) {
    const Scalar bought = splitScalarString(item), price = splitScalarString(cost);
    if (std::isnan(bought.amount) || std::isnan(price.amount)) {
        base::Trace::write(base::LogLevel::error, "nothing is bought for a price that can't be read: " + std::string(cost));
        return;
    }
    addScalar(bought.uid, bought.amount);
    const std::int32_t whole = base::toInt32(price.amount);
    // When showChange is connected, nothing here takes the price; the callback gets it as a
    // negative change. Otherwise it is taken at once and stops at zero: 7.8 less 5 leaves 2, and 3
    // less 5 leaves 0.
    if (showChange)
        showChange(price.uid, -whole, source);
    else
        setScalar(price.uid, std::max(0.0, std::trunc(getScalar(price.uid)) - whole));
    if (tellPurchase) tellPurchase(bought, price, doLogging);
}

Scalar ScalarUtil::splitScalarString(std::string_view text, std::string_view sign) {
    const std::size_t at = text.find(sign);
    if (at == std::string_view::npos) {
        // A space or a leading digit shows that an amount was meant, so the result is NaN and not
        // 0, which would make the price free. A bare uid such as "ps_softCash" gets 0.
        const bool hasLostItsSign = base::contains(text, " ") || (!text.empty() && text[0] >= '0' && text[0] <= '9');  // "5 ps_hardCash"
        return {hasLostItsSign ? std::numeric_limits<double>::quiet_NaN() : 0, std::string(text)};
    }
    const std::string_view uid = text.substr(at + sign.size());
    // Only a second sign of the same kind throws: "1*2*ps_softCash" does.
    if (base::contains(uid, sign))
        throw std::invalid_argument("ScalarUtil.getScalarValueFromArray array length should be 2: " + std::string(text));
    return {base::wholeNumber(text.substr(0, at)), std::string(uid)};
}

std::string ScalarUtil::buildScalarString(double amount, std::string_view uid) {
    return base::numberToText(amount) + SCALAR_DELIMETER + std::string(uid);
}

bool ScalarUtil::isScalarOfUID(std::string_view text, std::string_view uid) { return base::contains(text, uid); }

}  // namespace content
