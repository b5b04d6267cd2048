#include "platform/extensions.h"

namespace platform {

std::shared_ptr<Extension> Extensions::open(std::string_view id, std::string_view contextType) const {
    const auto found = makers_.find(id);
    return found == makers_.end() ? nullptr : found->second(contextType);
}

}  // namespace platform
