#pragma once
#include <memory>

#include "platform/extensions.h"

namespace outside {

class World;

// The page around the web version. In a browser it is the real one: what its script defines under the names that the game calls
// ("KLV.data.getViewer") does the work, and only the rest is played. site/README.md lists them.
std::unique_ptr<platform::HostPage> openSite(World& world);

}  // namespace outside
