#pragma once
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "assets/ui_factory.h"
#include "clips/find_child.h"
#include "commands/player_values.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "screens/clip_event_handler.h"
#include "screens/view_master.h"
#include "shell/desktop_shell.h"
#include "start/device_tuning.h"
#include "tests/frame/fixtures.h"

namespace screens {

// Writes down what should be heard.
struct TestSounds : frame::ISounds {
    std::vector<std::string> played;
    std::shared_ptr<platform::SoundData> getSound(std::string_view key) override { return played.emplace_back(key), nullptr; }
    std::string getSoundUrl(std::string_view) override { return {}; }
};

// A game with screens and without art: a test draws the clips that it needs.
struct ScreensTest : testing::Test {
    std::unique_ptr<platform::Platform> platform;
    frame::SystemContext system{*platform};
    content::MetaData content{*system.log};
    commands::PlayerValues values{*system.dispatcher};
    TestSounds sounds;
    frame::SoundControl audio{system, sounds};
    shell::DesktopShell shell{system};
    game::CorvaneContext game = makeGame();
    std::unique_ptr<ViewMaster> master = std::make_unique<ViewMaster>(game);
    ViewMaster& views = *master;

    explicit ScreensTest(std::unique_ptr<platform::Platform> on = platform::Platform::headless()) : platform(std::move(on)) {
        game.viewMaster = master.get();
        game.metaData = &content;
        game.playerDataPersistence = &values;
    }
    game::CorvaneContext makeGame() {
        start::tuneForDevice(system);
        system.audio = &audio;
        system.nativeShell = &shell;
        system.metaData = &content;
        return game::CorvaneContext(system);
    }

    // A button of 100 x 40, by its upper left corner in the clip.
    struct Button {
        const char* name;
        double x, y;
    };
    // A plate of 400 x 300 with buttons on it.
    void draw(const char* clip, const std::vector<Button>& buttons) {
        using namespace stage;
        const auto plate = [](double width, double height) {
            return PicturePart{Picture::whole(std::make_shared<Pixels>(static_cast<int>(width), static_cast<int>(height), 0xff00ff00)), {}};
        };
        const auto look = std::make_shared<Symbol>();
        look->placements.push_back({.name = "picture", .poses = {{1, {}}}, .content = plate(100, 40)});
        const auto button = std::make_shared<Symbol>();
        for (const char* state : {"down", "over", "up"})
            button->placements.push_back({.name = state, .poses = {{1, {}}}, .content = SymbolPart(look)});
        const auto popup = std::make_shared<Symbol>(Symbol{.linkageName = clip});
        popup->placements.push_back({.name = "border", .poses = {{1, {}}}, .content = plate(400, 300)});
        for (const Button& one : buttons)
            popup->placements.push_back({.name = one.name, .poses = {{1, {.x = one.x, .y = one.y}}}, .content = SymbolPart(button)});
        system.uiFactory->setMovieClip(clip, Clip::make(popup));
    }

    void tap(stage::Point position) {
        platform->stage->pointerPressed(position);
        platform->stage->pointerReleased(position);
    }
    // So many units of the art beside the upper left corner of a button; right into it without.
    void tapButton(const char* clip, const char* name, double dx = 50, double dy = 20) {
        const auto* const button = clips::FindChild::byName(name, system.uiFactory->getMovieClip(clip).get());
        ASSERT_TRUE(button && button->stage()) << name;
        tap(button->toGlobal({dx, dy}));
    }
};

}  // namespace screens
