#pragma once
#include "frame/key_dispatcher.h"
#include "game/corvane_context.h"

namespace kitchen {

// The kitchen, in which levels are played.
class KitchenController : public base::Object {
public:
    explicit KitchenController(game::CorvaneContext& context) : context_(context) {}

    void init() { context_.dispatcher->dispatchKeyEvent("kitchen_init_complete"); }  // opens it for the current level
    void startLevel() {}  // asks the player how to begin the current level; nothing happens yet
    void destroy() {}     // ends the level that is open; there is none yet

private:
    game::CorvaneContext& context_;
};

}  // namespace kitchen
