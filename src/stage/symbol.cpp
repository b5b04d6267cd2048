#include "stage/symbol.h"

namespace stage {

int Symbol::frameOf(std::string_view label) const {
    for (const Label& candidate : labels)
        if (candidate.name == label) return candidate.frame;
    return 0;
}

}  // namespace stage
