#pragma once
#include "outside/notices.h"

namespace outside {

// All that lies around the game on the device that it runs on. Make one before the game starts, and keep it until the game has ended.
class Surroundings {
public:
    explicit Surroundings(platform::Platform& platform);
    World world;
    std::optional<Phone> phone;  // none on computers and in pages
    std::optional<Notices> notices;

private:
    std::weak_ptr<platform::Extension> ads_, push_;  // the latest openings
};

}  // namespace outside
