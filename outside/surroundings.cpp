#include "outside/surroundings.h"

#include "outside/device.h"

namespace outside {

Surroundings::Surroundings(platform::Platform& platform) : world(platform) {
    if (!platform.device.isPhone()) return;
    phone.emplace(world);
    platform.extensions.add("com.valtara.extensions.device", [this](auto) {
        auto device = std::make_shared<Device>(world, *phone);
        phone->listener = device;
        return device;
    });
}

}  // namespace outside
