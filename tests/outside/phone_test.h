#pragma once
#include <optional>
#include <string>

#include "debug/tree.h"
#include "outside/surroundings.h"
#include "tests/game/game_test.h"

namespace outside {

// The whole game on a phone, with all that lies around it.
struct PhoneTest : game::GameTest {
    ~PhoneTest() override { program.reset(); }

    void turnOn(const char* device) {
        platform->device = *platform::DeviceProfile::named(device);
        surroundings.emplace(*platform);
    }
    void startOn(const char* device) {
        turnOn(device);
        start();
    }
    // The phone has ended the program wherever it was.
    void startAgain(const char* meanwhile = nullptr) {
        program.reset();
        surroundings.reset();
        platform = platform::Platform::headlessAgain(std::move(platform));
        surroundings.emplace(*platform);
        if (meanwhile) happens(meanwhile);
        start();
    }
    void happens(const std::string& word) const {
        platform->happenings.at(word)({});
        platform->step(100);
    }
    void tap(stage::Point point) const {
        platform->listener(point)->pointerPressed(point);
        platform->listener(point)->pointerReleased(point);
        platform->step(20);
    }
    // A button of what lies above the game; false when there is none.
    bool press(const char* name) const {
        const auto above = platform->above.stages();
        for (auto stage = above.rbegin(); stage != above.rend(); ++stage)
            if (const auto button = debug::findVisible(**stage, name)) {
                const stage::Rect box = button->bounds(**stage);
                return tap({box.x + box.width / 2, box.y + box.height / 2}), true;
            }
        return false;
    }

    std::optional<Surroundings> surroundings;
};

}  // namespace outside
