#include "outside/surroundings.h"

#include "outside/device.h"
#include "outside/networks.h"
#include "outside/page.h"
#include "outside/people.h"

namespace outside {

Surroundings::Surroundings(platform::Platform& platform) : world(platform) {
    hangOutPortraits(world);
    if (platform.device.webVersion) platform.page = std::make_unique<Page>(world);
    if (!platform.device.isPhone()) return;
    phone.emplace(world);
    platform.extensions.add("com.valtara.extensions.device", [this](auto) {
        auto device = std::make_shared<Device>(world, *phone);
        phone->listener = device;
        return device;
    });
    platform.extensions.add("com.orbelle.soma", [this](auto) { return std::make_shared<Networks>(world); });
}

}  // namespace outside
