/*
 * Carries out the start options from within the game's frame loop.
 */
#include "debug/first_view.h"

#include <utility>

#include "debug/level_jump.h"

namespace debug {

void FirstView::frame(game::CorvaneContext& game) {
    // Emptying both strings makes this happen once; the popup takes the level along, so no jump
    // follows.
    if (!options_.popup.empty()) preview_ = PopupPreview::open(game, std::exchange(options_.popup, ""), std::exchange(options_.level, ""));
    const bool somebodyPlays = options_.shot.empty() && !options_.bot;
    if (!options_.level.empty()) jumpToLevel(game, std::exchange(options_.level, ""), somebodyPlays);
    if (options_.bot && !bot_) bot_.emplace(game);
    if (bot_) bot_->frame();
}

}  // namespace debug
