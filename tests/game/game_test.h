#pragma once
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "base/text.h"
#include "clips/find_child.h"
#include "commands/player_values.h"
#include "commands/server_communication_manager.h"
#include "game/corvane_context.h"
#include "levels/popup_level_goals.h"
#include "platform/platform.h"
#include "start/mobile_main.h"

namespace game {

// It and all that it contains.
inline std::size_t countObjects(const stage::DisplayObject& object) {
    const auto* const container = dynamic_cast<const stage::Container*>(&object);
    std::size_t count = 1;
    if (container)
        for (const auto& child : container->children()) count += countObjects(*child);
    return count;
}

// The whole game as it ships, with the server inside it, without a display and in stepped time.
struct GameTest : testing::Test {
    ~GameTest() override { program.reset(); }

    void launch() {
        keys.clear();
        program = std::make_unique<start::MobileMain>(*platform, options);
        program->context.dispatcher->witness = [this](std::string_view key) { keys.emplace_back(key); };
    }
    // To the first screen, and until the splash has gone.
    void start() {
        launch();
        ASSERT_TRUE(wait("startup_finished"));
        if (!learns) bus().dispatchKeyEvent("skip_tutorials");
        platform->step(3000);
    }
    // The program ends at this moment, whatever it is doing, and somebody starts it again.
    void startAgain() {
        program.reset();
        platform = platform::Platform::headlessAgain(std::move(platform));
        start();
    }
    // Lets time pass until the event comes. False when it doesn't within half a minute.
    bool wait(std::string_view key) {
        const int before = count(key);
        for (int frame = 0; count(key) == before && frame < 1800; ++frame) platform->step(17);
        return count(key) > before;
    }
    // Until a kitchen is open and the player has read its goals.
    bool waitForKitchen() {
        if (!wait("kitchen_init_complete")) return false;
        auto& goals = levels::PopupLevelGoals::getInstance(world());
        if (!goals.isOpen()) platform->step(17);
        goals.close();
        return true;
    }
    // A finger taps the middle of what has this name in a popup, if it is still there.
    void tapOn(std::string_view name, int after = 450) const {
        const auto* const found = clips::FindChild::byName(name, world().popupLayer.get());
        if (!found) return;
        const stage::Rect box = found->bounds(*platform->stage);
        platform->stage->tap({box.x + box.width / 2, box.y + box.height / 2});
        platform->step(after);
    }
    int count(std::string_view key) const { return static_cast<int>(std::count(keys.begin(), keys.end(), key)); }
    // The warnings and errors in the log.
    std::vector<std::string> problems() {
        platform->step(4100);  // it is written now and then
        std::vector<std::string> lines = base::split(platform->files->read(platform::Folder::storage, "QZ.log").value_or(""), "\n");
        std::erase_if(lines, [](const std::string& line) { return !base::contains(line, "! "); });
        return lines;
    }

    CorvaneContext& world() const { return *program->context.gameContext; }
    frame::KeyDispatcher& bus() const { return *program->context.dispatcher; }
    commands::IPlayerDataPersistence& values() const { return *world().playerDataPersistence; }
    commands::CommandQueue& queue() const { return world().serverCommunicationManager->commandQueue; }

    start::StartOptions options;
    std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    std::unique_ptr<start::MobileMain> program;
    std::vector<std::string> keys;  // all events of this start
    bool learns = false;            // tutorials show him what to do, and nothing else can be tapped
};

}  // namespace game
