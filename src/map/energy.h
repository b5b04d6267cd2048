#pragma once
#include <memory>

#include "base/object.h"

namespace content {
class TimedResources;
}
namespace game {
class CorvaneContext;
}

namespace map {

// Energy comes back with time, and the bar over the map counts down to it. What the player has is `context.timedResources`.
class Energy : public base::Object {
public:
    explicit Energy(game::CorvaneContext& context) : context_(context) {}

    void start();  // anew, whenever the content is new
    void stop();   // until then

private:
    game::CorvaneContext& context_;
    std::shared_ptr<content::TimedResources> resources_;
    int timer_ = -1;
};

}  // namespace map
