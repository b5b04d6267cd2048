#pragma once
#include "outside/notices.h"

namespace outside {

// The game service of a phone: others see there what the player has achieved. It has a page of its own.
class Achievements {
public:
    Achievements(World& world, Notices& notices);
    void unlock(const base::Value& key);
    void show();

private:
    bool isEarned(const std::string& key) const;
    void draw(stage::Stage& stage);

    World& world_;
    Notices& notices_;
    base::Hold page_;
};

}  // namespace outside
