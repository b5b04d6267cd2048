#include "localserver/devices.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "localserver/commands.h"

namespace localserver {
namespace {

using base::Value;

enum class Kind { amount, energy, other };

Value sum(const Value& one, const Value& other) { return base::toInt64(std::trunc(one.number()) + other.number()); }

bool isLess(const Value& one, const Value& other) {
    const double a = one.number(), b = other.number();
    return std::isnan(a) || std::isnan(b) ? one.text() < other.text() : a < b;
}

Value merged(const Value& told, const Value& believed, const Value& here, Kind kind);

// "0|2|1": the scores of the levels, or a collection, which begins with its state.
std::string mergedPlaces(const Value& told, const Value& believed, const Value& here, Kind kind) {
    std::vector<std::string> mine = base::split(told.text(), "|"), before = base::split(believed.text(), "|"),
                             theirs = base::split(here.text(), "|");
    const std::size_t count = std::max(mine.size(), theirs.size());
    for (auto* const places : {&mine, &before, &theirs}) places->resize(count, "0");
    for (std::size_t i = 0; i < count; ++i) mine[i] = merged(mine[i], before[i], theirs[i], i == 0 ? Kind::other : kind).text();
    return base::join(mine, "|");
}

Value merged(const Value& told, const Value& believed, const Value& here, Kind kind) {
    if (Value::looselyEqual(told, believed)) return here;  // the device has changed nothing
    const auto hasPlaces = [](const Value& value) {
        const std::string text = value.text();
        return base::contains(text, "|") && text.find_first_not_of("0123456789|") == text.npos;
    };
    if (hasPlaces(told) || (hasPlaces(here) && !told.text().empty())) return mergedPlaces(told, believed, here, kind);
    if (kind == Kind::other) return isLess(told, believed) || isLess(here, told) ? told : here;
    const double sum = std::max(0.0, told.number() + here.number() - believed.number());
    return base::toInt64(kind == Kind::energy ? std::min(sum, std::max(told.number(), here.number())) : sum);
}

Kind kindOf(const Content& content, const std::string& key) {
    if (key == "ps_supplies") return Kind::energy;
    for (const char* const sheet : {"PlayerScalar", "PowerUps", "Collections"})
        if (content.sheet(sheet).has(key)) return Kind::amount;
    return Kind::other;
}

}  // namespace

// A player has some hundred values, of some hundred letters at most. Whoever sends far more would only fill the disk, and let all others
// wait.
bool Device::takeRoom(const std::string& key, const Value& value, const Value& before) {
    constexpr std::int64_t most = 1 << 16, mostOfAll = 1 << 20;
    const auto length = [&](const Value& one) {
        return one.isNone() ? 0 : static_cast<std::int64_t>(key.size() + one.text().size()) + Records::overhead;
    };
    if (!length_) length_ = records_.lengthOf(player);
    const std::int64_t all = *length_ + length(value) - length(before);
    const bool fits = length(value) <= most && all <= std::max(mostOfAll, *length_);
    if (fits) length_ = all;
    return fits;
}

void Device::tell(const std::string& key, const Value& value, std::int64_t time) {
    const Value believed = records_.believed(player, id, key), here = records_.value(player, key);
    if (!takeRoom(key, value, here)) {
        if (!std::exchange(hasComplained_, true))
            base::Trace::write(base::LogLevel::warning,
                               "Game server: the value " + key.substr(0, 40) + " of " + player + " is too long to be kept.");
        return;
    }
    const Value told = missing_.has(key) ? sum(value, missing_[key]) : value;
    if (!isForgotten_) isForgotten_ = records_.hasForgotten(player, id);
    if (*isForgotten_) {
        records_.keep(player, key, merged(told, {}, here, Kind::other), time, id);
        return;
    }
    const Value result = believed == here ? told : merged(told, believed, here, kindOf(content_, key));
    if (records_.keep(player, key, result, time, id)) records_.believe(player, id, key, told);
}

void Device::takeAlong(const std::string& other, std::int64_t now) {
    for (const auto& [key, value] : records_.values(other).entries())
        records_.keep(player, key, merged(value, {}, records_.value(player, key), Kind::other), now);
}

void Device::hear(const Value& answer) {
    Value credited = Value::record();
    addCredits(credited, answer);
    for (const auto& [key, amount] : credited.entries()) records_.believe(player, id, key, sum(records_.believed(player, id, key), amount));
}

void Device::addCredits(Value& sums, const Value& answer) {
    const auto add = [&](const Value& credited) {
        for (const auto& [key, amount] : credited.entries()) sums.set(key, sum(sums[key], amount));
    };
    add(answer["credited"]);
    for (const Value& message : answer["messages"]["credited"].items()) add(message["message"]);
}

}  // namespace localserver
