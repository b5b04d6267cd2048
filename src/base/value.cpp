#include "base/value.h"

#include <cmath>
#include <limits>
#include <stdexcept>

#include "base/numbers.h"

namespace base {
namespace {
const Value nothing;
}

bool Value::truthy() const {
    switch (kind()) {
        case Kind::none: return false;
        case Kind::flag: return std::get<bool>(data_);
        case Kind::integer: return std::get<std::int64_t>(data_) != 0;
        case Kind::real: return std::get<double>(data_) != 0 && !std::isnan(std::get<double>(data_));
        case Kind::text: return !std::get<std::string>(data_).empty();
        default: return true;
    }
}

double Value::number() const {
    switch (kind()) {
        case Kind::none: return 0;
        case Kind::flag: return std::get<bool>(data_) ? 1 : 0;
        case Kind::integer: return static_cast<double>(std::get<std::int64_t>(data_));
        case Kind::real: return std::get<double>(data_);
        case Kind::text: return wholeNumber(std::get<std::string>(data_));
        default: return std::numeric_limits<double>::quiet_NaN();
    }
}

std::int32_t Value::toInt() const {
    if (kind() == Kind::integer) return static_cast<std::int32_t>(std::get<std::int64_t>(data_));
    return toInt32(number());
}

std::int64_t Value::toInt64() const {
    if (kind() == Kind::integer) return std::get<std::int64_t>(data_);
    return base::toInt64(number());
}

std::string_view Value::textView() const {
    const auto* text = std::get_if<std::string>(&data_);
    return text ? std::string_view(*text) : std::string_view();
}

std::string Value::text() const {
    switch (kind()) {
        case Kind::flag: return std::get<bool>(data_) ? "true" : "false";
        case Kind::integer: return numberToText(std::get<std::int64_t>(data_));
        case Kind::real: return numberToText(std::get<double>(data_));
        case Kind::text: return std::get<std::string>(data_);
        case Kind::list: {
            std::string joined;
            for (std::size_t i = 0; i < size(); ++i) joined += (i > 0 ? "," : "") + item(i).text();
            return joined;
        }
        default: return {};
    }
}

std::string Value::textOr(std::string_view fallback) const { return isNone() ? std::string(fallback) : text(); }

const Value& Value::operator[](std::string_view key) const& {
    const Value* const found = entries().find(key);
    return found ? *found : nothing;
}

const Value& Value::item(std::size_t index) const { return index < items().size() ? items()[index] : nothing; }

bool Value::has(std::string_view key) const { return entries().contains(key); }

std::size_t Value::size() const { return isList() ? items().size() : entries().size(); }

Value& Value::set(std::string_view key, Value value) {
    mutableEntries()[key] = std::move(value);
    return *this;
}

bool Value::erase(std::string_view key) { return isRecord() && mutableEntries().erase(key); }

Value& Value::push(Value value) {
    mutableItems().push_back(std::move(value));
    return *this;
}

const Value::List& Value::items() const& {
    static const List none;
    return isList() ? *std::get<std::shared_ptr<List>>(data_) : none;
}

const Value::Record& Value::entries() const& {
    static const Record none;
    return isRecord() ? *std::get<std::shared_ptr<Record>>(data_) : none;
}

Value::List& Value::mutableItems() {
    if (isNone()) *this = Value(List());
    if (!isList()) throw std::logic_error("This value is no list: " + text());
    return *std::get<std::shared_ptr<List>>(data_);
}

Value::Record& Value::mutableEntries() {
    if (isNone()) *this = Value(Record());
    if (!isRecord()) throw std::logic_error("This value is no record: " + text());
    return *std::get<std::shared_ptr<Record>>(data_);
}

Value Value::copy() const {
    Value result = *this;
    if (isList()) {
        result = Value(List());
        for (const Value& item : items()) result.push(item.copy());
    } else if (isRecord()) {
        result = Value(Record());
        for (const auto& [key, entry] : entries()) result.set(key, entry.copy());
    }
    return result;
}

bool operator==(const Value& a, const Value& b) {
    using Kind = Value::Kind;
    if (a.isNumber() && b.isNumber()) {
        if (a.kind() == Kind::integer && b.kind() == Kind::integer) return a.toInt64() == b.toInt64();
        return a.number() == b.number();
    }
    if (a.kind() != b.kind()) return false;
    if (a.isList()) return a.items() == b.items();
    if (a.isRecord()) {
        if (a.size() != b.size()) return false;
        for (const auto& [key, entry] : a.entries())
            if (!b.has(key) || !(entry == b[key])) return false;
        return true;
    }
    return a.data_ == b.data_;
}

bool Value::looselyEqual(const Value& a, const Value& b) {
    const auto plain = [](const Value& value) { return value.kind() >= Kind::flag && value.kind() <= Kind::text; };
    if (a.isList() && plain(b)) return looselyEqual(Value(a.text()), b);
    if (b.isList() && plain(a)) return looselyEqual(a, Value(b.text()));
    if (a.kind() == b.kind() || !plain(a) || !plain(b)) return a == b;
    return a.number() == b.number();
}

}  // namespace base
