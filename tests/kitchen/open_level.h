#pragma once
#include "debug/level_jump.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_state_machine.h"
#include "tests/game/game_test.h"

namespace kitchen {

// A level of the whole game that can be played, its goals read.
struct OpenLevelTest : game::GameTest {
    void enter(const std::string& level) {
        if (!program) start();
        debug::jumpToLevel(world(), level);
        ASSERT_TRUE(waitForKitchen());
    }
    // Guests come only when the test asks for them, and the level never ends.
    void enterAlone(const std::string& level) {
        enter(level);
        ASSERT_FALSE(HasFatalFailure());
        kitchen().stateMachine->destroy();
    }
    Kitchen& kitchen() const { return *world().kitchenController->kitchen(); }
};

}  // namespace kitchen
