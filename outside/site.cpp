#include "outside/site.h"

#include "outside/page.h"

namespace outside {

std::unique_ptr<platform::HostPage> openSite(World& world) { return std::make_unique<Page>(world); }

}  // namespace outside
