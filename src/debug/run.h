#pragma once
#include <memory>
#include <optional>

#include "debug/command_line.h"
#include "debug/kitchen_bot.h"
#include "debug/popup_preview.h"
#include "debug/script_driver.h"
#include "start/program.h"

namespace kitchen {
class KitchenController;
}

namespace debug {

// The game as it was asked for: it begins where the options say, and somebody plays it, or a script, or the bot.
class Run {
public:
    // Throws std::runtime_error when the script can't be read. What the options say goes before `start`.
    Run(platform::Platform& platform, Options options, start::StartOptions start = {});

    void frame();  // call it before each drawing
    bool isPlayed() const { return driver.has_value(); }
    bool waits() const;  // the player can't do anything before something has come
    bool cooks() const;
    bool isAtStake() const;                    // he would lose a level by leaving
    std::optional<int> percentLoaded() const;  // as long as there is nothing to see but the load screen

    std::optional<ScriptDriver> driver;

private:
    game::CorvaneContext& game() const { return *program_.context().gameContext; }
    const kitchen::KitchenController* kitchens() const;  // null before the game is there
    void connectDriver();

    platform::Platform& platform_;
    Options options_;
    bool started_ = false;
    start::Program program_;
    std::optional<KitchenBot> bot_;
    std::shared_ptr<PopupPreview> preview_;
};

}  // namespace debug
