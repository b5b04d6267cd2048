#pragma once
#include <string_view>
#include <vector>

#include "stage/clip.h"
#include "stage/text_field.h"

// The parts of a clip by their names. A name that isn't there, and a clip that isn't, give null.
namespace clips::FindChild {

// A direct child goes before a deeper one, and the first one counts; what lies in a loader is never found. With a type, the search
// goes on until it meets an object of it: `byName<stage::TextField>("txt_title", clip)`.
template <class T = stage::DisplayObject>
T* byName(std::string_view name, const stage::Container* container) {
    if (!container || name.empty()) return nullptr;
    if (T* const direct = container->child<T>(name)) return direct;
    for (const auto& child : container->children())
        if (const auto* inner = dynamic_cast<const stage::Container*>(child.get()); inner && !inner->isLoader)
            if (T* const found = byName<T>(name, inner)) return found;
    return nullptr;
}

// These look only at the first object of the name, of whatever type.
inline stage::Container* byNameAsDisplayObjectContainer(std::string_view name, const stage::Container* container) {
    return dynamic_cast<stage::Container*>(byName(name, container));
}
inline stage::Clip* byNameAsMovieClip(std::string_view name, const stage::Container* container) {
    return dynamic_cast<stage::Clip*>(byName(name, container));
}
inline stage::TextField* byNameAsTextField(std::string_view name, const stage::Container* container) {
    return dynamic_cast<stage::TextField*>(byName(name, container));
}

// "star1", "star2" and on, until a number is missing.
std::vector<stage::Clip*> numbered(std::string_view prefix, const stage::Container* container);

std::vector<stage::DisplayObject*> byNameWithDuplicates(std::string_view name, const stage::Container* container);
inline std::size_t countDuplicates(std::string_view name, const stage::Container* container) {
    return byNameWithDuplicates(name, container).size();
}

// The first clip that was made from this symbol.
stage::DisplayObject* byId(std::string_view linkageName, const stage::Container* container);

}  // namespace clips::FindChild
