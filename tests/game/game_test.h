#pragma once
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "commands/player_values.h"
#include "frame/mobile_main.h"
#include "game/corvane_context.h"
#include "platform/platform.h"

namespace game {

// The whole game as it ships, with the server inside it, without a display and in stepped time.
struct GameTest : testing::Test {
    ~GameTest() override { program.reset(); }

    void start() {
        program = std::make_unique<frame::MobileMain>(*platform, frame::StartOptions{});
        program->context.dispatcher->witness = [this](std::string_view key) { keys.emplace_back(key); };
    }
    // Lets time pass until the event comes. False when it doesn't within half a minute.
    bool wait(std::string_view key) {
        const std::size_t before = count(key);
        for (int frame = 0; count(key) == before && frame < 1800; ++frame) platform->step(17);
        return count(key) > before;
    }
    std::size_t count(std::string_view key) const { return static_cast<std::size_t>(std::count(keys.begin(), keys.end(), key)); }
    CorvaneContext& world() const { return *program->context.gameContext; }
    double value(std::string_view key) const { return world().playerDataPersistence->getPlayerScalar(key); }

    std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    std::unique_ptr<frame::MobileMain> program;
    std::vector<std::string> keys;  // all events so far
};

}  // namespace game
