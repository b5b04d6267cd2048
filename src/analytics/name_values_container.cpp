/*
 * Collects the names and values of an event in order and writes them as a query text or as JSON.
 * Whatever comes through addPair loses empty names and texts, while the constructor, addNVC and
 * direct access to pairs do no such check, so toURL tests again.
 */
#include "analytics/name_values_container.h"

#include <algorithm>

#include "base/masked.h"
#include "base/text.h"
#include "frame/ilog.h"

namespace analytics {

bool NameValuesContainer::addPair(std::string_view name, base::Value value) {
    // The number 0 passes here and is only left out later by toURL.
    if (name.empty() || (value.isText() && value.text().empty())) return false;
    pairs.emplace_back(name, std::move(value));
    return true;
}

void NameValuesContainer::addPairs(std::initializer_list<Pair> more) {
    for (const auto& [name, value] : more) addPair(name, value);
}

void NameValuesContainer::addNVC(const NameValuesContainer& other, bool ignoreExistingName) {
    for (const Pair& pair : std::vector(other.pairs)) {
        // Only the first pair of a name is replaced: a=1, a=2 merged with a=3 becomes a=3, a=2.
        const auto found = std::find_if(pairs.begin(), pairs.end(), [&](const Pair& own) { return own.first == pair.first; });
        if (found == pairs.end())
            pairs.push_back(pair);
        else if (!ignoreExistingName)
            found->second = pair.second;
    }
}

void NameValuesContainer::addObject(const base::Value& object, frame::ILog& log) {
    // Inner names lose their parent: {"loot": {"coins": 5}} adds coins=5. Flags are tested before
    // truthy, which would otherwise drop a false one.
    const auto add = [&](const std::string& name, const base::Value& value) {
        if (value.isList() || value.isRecord())
            addObject(value, log);
        else if (value.kind() == base::Value::Kind::flag)
            addPair(name, value.text());
        else if (value.truthy())
            addPair(name, value);
        else if (!value.isNone())
            log.info(".addObject: rejected - key = " + name + ", val = " + value.text(), "NameValuesContainer");
    };
    for (const auto& [name, value] : object.entries()) add(name, value);
    // List items are named by index, so two inner lists can both add a "0".
    for (std::size_t i = 0; i < object.items().size(); ++i) add(std::to_string(i), object[i]);
}

std::string NameValuesContainer::toURL() const {
    std::vector<std::string> parts;
    for (const auto& [name, value] : pairs)
        if (!name.empty() && value.truthy()) parts.push_back(name + "=" + value.text());
    return parts.empty() ? "NVC is empty" : base::join(parts, "&");
}

std::string NameValuesContainer::toJsonString() const {
    base::Value object = base::Value::record();
    for (const auto& [name, value] : pairs) object.set(name, value);
    return base::masked(object);
}

}  // namespace analytics
