/*
 * Walks a display tree depth first and gathers the children of a given name, a parent before its
 * descendants. The starting container isn't tested itself, and none at all gives an empty list.
 */
#include "frame/find_child.h"

namespace frame::FindChild {
namespace {

void collect(std::string_view name, const stage::Container& container, std::vector<stage::DisplayObject*>& found) {
    for (const auto& child : container.children()) {
        if (child->name == name) found.push_back(child.get());
        // A loader can match by name, but what lies inside it isn't searched.
        if (const auto* inner = dynamic_cast<const stage::Container*>(child.get()); inner && !inner->isLoader) collect(name, *inner, found);
    }
}

}  // namespace

std::vector<stage::DisplayObject*> byNameWithDuplicates(std::string_view name, const stage::Container* container) {
    std::vector<stage::DisplayObject*> found;
    if (container) collect(name, *container, found);
    return found;
}

}  // namespace frame::FindChild
