#include "frame/hashtable.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace frame {

base::Value Hashtable::getObject(std::string_view key, base::Value fallback) const {
    const base::Value& value = content_[key];
    return value.truthy() ? value : fallback;
}

std::string Hashtable::getString(std::string_view key, std::string_view fallback) const {
    std::string text = stored(key);
    return text.empty() ? std::string(fallback) : text;
}

bool Hashtable::getBoolean(std::string_view key, bool fallback) const {
    const std::string text = stored(key);
    return text.empty() ? fallback : text == "true";
}

std::int32_t Hashtable::getInt(std::string_view key, std::int32_t fallback) const {
    const std::string text = stored(key);
    return text.empty() ? fallback : base::parseInt(text);
}

double Hashtable::getNumber(std::string_view key, double fallback) const {
    const std::string text = stored(key);
    return text.empty() || text == "NaN" ? fallback : base::leadingReal(text);
}

void Hashtable::setObject(std::string_view key, const base::Value& value) {
    if (!key.empty()) content_.set(key, value);
}

void Hashtable::setInt(std::string_view key, std::int32_t number) { setObject(key, base::numberToText(std::int64_t{number})); }
void Hashtable::setNumber(std::string_view key, double number) { setObject(key, base::numberToText(number)); }

double Hashtable::incValue(std::string_view key, double increment, double minimum) {
    const double sum = getNumber(key) + increment;
    const double value = std::isnan(sum) ? sum : std::max(minimum, sum);
    setNumber(key, value);
    return value;
}

void Hashtable::reset(base::Value content) { content_ = content.isRecord() ? std::move(content) : base::Value::record(); }

std::vector<std::string> Hashtable::getKeys() const {
    std::vector<std::string> keys;
    for (const auto& [key, value] : content_.entries()) keys.push_back(key);
    return keys;
}

Hashtable Hashtable::clone() const { return Hashtable(base::Value(content_.entries())); }

void SubscribableHashtable::setObject(std::string_view key, const base::Value& value) {
    Hashtable::setObject(key, value);
    dispatcher_.dispatchKeyEvent(key, value);
}

std::int32_t getIntParm(const base::Value& table, std::string_view key, std::int32_t fallback) {
    return table[key].truthy() ? table[key].toInt() : fallback;
}

std::string getStringParm(const base::Value& table, std::string_view key, std::string_view fallback) {
    return table[key].truthy() ? table[key].text() : std::string(fallback);
}

bool getBooleanParm(const base::Value& table, std::string_view key, bool fallback) {
    return table[key].isNone() ? fallback : table[key].truthy();
}

}  // namespace frame
