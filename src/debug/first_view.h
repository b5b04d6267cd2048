#pragma once
#include <memory>
#include <optional>

#include "debug/command_line.h"
#include "debug/kitchen_bot.h"
#include "debug/popup_preview.h"

namespace debug {

// Once the game has started: the level or popup that the command line asks for, and the bot that plays it.
class FirstView {
public:
    explicit FirstView(const Options& options) : options_(options) {}
    void frame(game::CorvaneContext& game);  // call it once a frame, from "startup_finished" on

private:
    Options options_;
    std::shared_ptr<PopupPreview> preview_;
    std::optional<KitchenBot> bot_;
};

}  // namespace debug
