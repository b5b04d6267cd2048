#pragma once
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "base/object.h"
#include "base/ordered_map.h"

namespace base {

// The one dynamic value of the game: JSON, key events, settings, server arguments. Everything else has a type of its own.
//
// Lists and records are shared: a copy of the value shows the same list, and all holders of a configuration record see what one
// of them changes. `copy()` makes a separate one. Reading never fails: a missing key or index gives the empty value.
class Value {
public:
    using List = std::vector<Value>;
    using Record = OrderedMap<Value>;
    enum class Kind { none, flag, integer, real, text, list, record, object };

    Value() = default;
    Value(std::nullptr_t) {}
    Value(bool flag) : data_(flag) {}
    template <class T>
        requires(std::is_integral_v<T> && !std::is_same_v<T, bool>)
    Value(T number) : data_(static_cast<std::int64_t>(number)) {}
    Value(double number) : data_(number) {}
    Value(std::string text) : data_(std::move(text)) {}
    Value(std::string_view text) : data_(std::string(text)) {}
    Value(const char* text) : data_(std::string(text)) {}
    Value(List list) : data_(std::make_shared<List>(std::move(list))) {}
    Value(Record record) : data_(std::make_shared<Record>(std::move(record))) {}
    template <class T>
        requires std::is_base_of_v<Object, T>
    Value(const std::shared_ptr<T>& object) : data_(std::shared_ptr<Object>(std::const_pointer_cast<std::remove_const_t<T>>(object))) {}

    static Value list(std::initializer_list<Value> items = {}) { return Value(List(items)); }
    static Value record(std::initializer_list<Record::Entry> entries = {}) { return Value(Record(entries)); }

    Kind kind() const { return static_cast<Kind>(data_.index()); }
    bool isNone() const { return kind() == Kind::none; }
    bool isNumber() const { return kind() == Kind::integer || kind() == Kind::real; }
    bool isText() const { return kind() == Kind::text; }
    bool isList() const { return kind() == Kind::list; }
    bool isRecord() const { return kind() == Kind::record; }

    // Readings. Any kind answers; see numbers.h for how text becomes a number.
    bool truthy() const;            // none, false, 0, NaN and "" are not
    double number() const;          // the whole text as a number: "" is 0, "12abc" is NaN; none is 0, lists and records NaN
    std::int32_t toInt() const;     // number(), cut toward zero and wrapped to 32 bits; NaN is 0
    std::int64_t toInt64() const;   // an integer as it stands, everything else through number(), clamped; NaN is 0
    std::string text() const;       // numbers in their shortest form, a list joined with ",", none and records as ""
    std::string textOr(std::string_view fallback) const;  // the fallback for none
    std::string_view textView() const;                    // of a text, without a copy; "" for all others

    // Entries of a record and items of a list. The empty value where there is none, also in values that are neither.
    const Value& operator[](std::string_view key) const&;
    const Value& operator[](const char* key) const& { return (*this)[std::string_view(key)]; }
    template <class T>
        requires(std::is_integral_v<T>)
    const Value& operator[](T index) const& {
        return item(static_cast<std::size_t>(index));
    }
    // What a function has just returned gives copies, so that `for (const Value& item : answer()["list"].items())` is safe.
    template <class T>
    Value operator[](const T& keyOrIndex) && {
        return std::as_const(*this)[keyOrIndex];
    }
    bool has(std::string_view key) const;
    std::size_t size() const;  // of a list or record, else 0

    // Changes. An empty value becomes a record or a list first; on anything else these throw std::logic_error.
    Value& set(std::string_view key, Value value);  // gives this value, so that calls can be chained
    bool erase(std::string_view key);
    Value& push(Value value);

    // For walks: `for (const Value& item : value.items())`, `for (const auto& [key, entry] : value.entries())`.
    const List& items() const&;       // empty unless this is a list
    const Record& entries() const&;   // empty unless this is a record
    List items() && { return std::as_const(*this).items(); }
    Record entries() && { return std::as_const(*this).entries(); }
    List& mutableItems();
    Record& mutableEntries();

    // The object if it is one of this class, else null. Rows are const: `value.object<const LandVO>()`.
    template <class T>
    std::shared_ptr<T> object() const {
        const auto* held = std::get_if<std::shared_ptr<Object>>(&data_);
        return held ? std::dynamic_pointer_cast<T>(*held) : nullptr;
    }

    Value copy() const;  // lists and records all the way down; objects stay shared

    // Strict: same kind (integer and real count as one) and same content; lists and records by content, objects by identity.
    friend bool operator==(const Value& a, const Value& b);
    // As scripts and content compare: the text "5" equals the number 5, and 0, false and "" equal each other.
    static bool looselyEqual(const Value& a, const Value& b);

private:
    const Value& item(std::size_t index) const;

    std::variant<std::monostate, bool, std::int64_t, double, std::string, std::shared_ptr<List>, std::shared_ptr<Record>,
                 std::shared_ptr<Object>>
        data_;
};

}  // namespace base
