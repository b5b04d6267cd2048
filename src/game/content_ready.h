#pragma once
#include <memory>

#include "base/object.h"

namespace content {
class TimedResources;
}

namespace game {

class CorvaneContext;

// Puts player and content together, each time that the content is new ("meta.data.ready"): at the start, after a restart in place, and
// when the console has loaded more of it. Here both are known for the first time.
class ContentReady : public base::Object {
public:
    explicit ContentReady(CorvaneContext& context);
    void stopEnergy();  // until the content is new again

private:
    void ready();
    void logPlatform();
    void applySwitches();
    void placePlayer();
    void cleanUpLevels();
    void repairHighestLevel();
    void unlockLevelsBelow(const std::string& level);
    void countStart();
    void startEnergy();
    void logClickedLink();

    CorvaneContext& context_;
    std::shared_ptr<content::TimedResources> energy_;
    int energyTimer_ = -1;
};

}  // namespace game
