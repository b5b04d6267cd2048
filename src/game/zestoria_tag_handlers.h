#pragma once
#include <memory>

#include "game/content_ready.h"
#include "game/corvane_context.h"
#include "game/restart.h"
#include "game/start_flow.h"
#include "game/watchers.h"

namespace game {

// Builds the game, once in a run, when the start script has come to its frame "game". From then on the script has the steps of the
// game, too. Each room's objects hook themselves up when they are made: to the bus, and to whoever asks them something.
class ZestoriaTagHandlers : public base::Object {
public:
    explicit ZestoriaTagHandlers(frame::SystemContext& system);

    CorvaneContext& context;
    Restart restart;

private:
    void makeCommandRoad();
    void connect();
    void addTags();

    ContentReady contentReady_;  // hears of new content before all others
    std::unique_ptr<StartFlow> startFlow_;
    std::unique_ptr<Watchers> watchers_;
};

}  // namespace game
