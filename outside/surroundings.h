#pragma once
#include "outside/achievements.h"

namespace outside {

// All that lies around the game on the device that it runs on. Make one before the game starts, and keep it until the game has ended.
class Surroundings {
public:
    explicit Surroundings(platform::Platform& platform);
    World world;
    std::optional<Phone> phone;  // none on computers and in pages
    std::optional<Notices> notices;
    std::optional<Achievements> achievements;

private:
    std::weak_ptr<platform::Extension> ads_;  // the latest opening
};

}  // namespace outside
