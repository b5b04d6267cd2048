/*
 * Walks trees of clips depth first, by name or by symbol, and doesn't enter loaders, though a
 * loader itself can be found.
 */
#include "clips/find_child.h"

#include <string>

namespace clips::FindChild {
namespace {

void collect(std::string_view name, const stage::Container& container, std::vector<stage::DisplayObject*>& found) {
    for (const auto& child : container.children()) {
        // A match is still searched for further matches inside it, and stands before them in the
        // result.
        if (child->name == name) found.push_back(child.get());
        if (const auto* inner = dynamic_cast<const stage::Container*>(child.get()); inner && !inner->isLoader) collect(name, *inner, found);
    }
}

}  // namespace

std::vector<stage::Clip*> numbered(std::string_view prefix, const stage::Container* container) {
    std::vector<stage::Clip*> children;
    // The count so far gives the next number: with star1, star2 and star4, the search for star3
    // fails and two are returned.
    const auto next = [&] { return byName<stage::Clip>(std::string(prefix) + std::to_string(children.size() + 1), container); };
    while (stage::Clip* const child = next()) children.push_back(child);
    return children;
}

std::vector<stage::DisplayObject*> byNameWithDuplicates(std::string_view name, const stage::Container* container) {
    std::vector<stage::DisplayObject*> found;
    if (container && !name.empty()) collect(name, *container, found);
    return found;
}

stage::DisplayObject* byId(std::string_view linkageName, const stage::Container* container) {
    if (!container || linkageName.empty()) return nullptr;
    for (const auto& child : container->children()) {
        // Unlike in byName, a match deep inside an earlier child wins over a later direct child.
        if (child->linkageName() == linkageName) return child.get();
        if (const auto* inner = dynamic_cast<const stage::Container*>(child.get()); inner && !inner->isLoader)
            if (stage::DisplayObject* const found = byId(linkageName, inner)) return found;
    }
    return nullptr;
}

}  // namespace clips::FindChild
