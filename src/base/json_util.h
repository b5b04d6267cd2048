#pragma once
#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <stdexcept>
#include <string>
#include <string_view>
#include <variant>

#include "base/value.h"

// Plain structs from parsed JSON:
//
//     const auto friend = JSONUtil::convert<Friend>(json, {{"name", &Friend::name}, {"level", &Friend::level}});
namespace base::JSONUtil {

template <class T>
struct Field {
    std::string_view name;
    std::variant<std::string T::*, bool T::*, std::int32_t T::*, double T::*, base::Value T::*> member;
};

inline void read(const base::Value& value, std::string& field) { field = value.text(); }
inline void read(const base::Value& value, bool& field) { field = value.truthy(); }
inline void read(const base::Value& value, std::int32_t& field) { field = value.toInt(); }
inline void read(const base::Value& value, double& field) { field = value.number(); }
inline void read(const base::Value& value, base::Value& field) { field = value; }

// Throws when the object has a member for which there is no field.
template <class T>
T convert(const base::Value& object, std::initializer_list<Field<T>> fields) {
    T record{};
    for (const auto& entry : object.entries()) {
        const auto field = std::find_if(fields.begin(), fields.end(), [&](const Field<T>& one) { return one.name == entry.first; });
        if (field == fields.end()) throw std::invalid_argument("There is no field for \"" + entry.first + "\"");
        std::visit([&](auto member) { read(entry.second, record.*member); }, field->member);
    }
    return record;
}

}  // namespace base::JSONUtil
