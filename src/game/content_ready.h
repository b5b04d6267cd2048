#pragma once
#include "base/object.h"

namespace game {

class CorvaneContext;

// Puts player and content together, each time that the content is new ("meta.data.ready"): at the start, after a restart in place, and
// when the console has loaded more of it. Here both are known for the first time.
class ContentReady : public base::Object {
public:
    explicit ContentReady(CorvaneContext& context);

private:
    void ready();
    void logPlatform();
    void applySwitches();
    void countStart();
    void logClickedLink();

    CorvaneContext& context_;
};

}  // namespace game
