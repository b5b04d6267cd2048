#pragma once
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/value.h"

namespace frame {
class ILog;
}

namespace analytics {

// What one event tells: names and values in their order. A value is a text, a number, or missing.
class NameValuesContainer {
public:
    using Pair = std::pair<std::string, base::Value>;
    std::vector<Pair> pairs;

    NameValuesContainer() = default;
    NameValuesContainer(std::initializer_list<Pair> pairs) : pairs(pairs) {}

    bool addPair(std::string_view name, base::Value value);                          // false for an empty name or text, which is left out
    void addPairs(std::initializer_list<Pair> more);                                 // each in this way
    void addNVC(const NameValuesContainer& other, bool ignoreExistingName = false);  // by name: the other's value counts, or this one's
    // The fields of a record, those of inner records and lists among them. Flags are written "true" and "false".
    void addObject(const base::Value& object, frame::ILog& log);

    // "tag=money&amount=-5": without the pairs that are empty, missing or the number 0. Nothing is escaped.
    std::string toURL() const;
    std::string toJsonString() const;  // for the log
};

}  // namespace analytics
