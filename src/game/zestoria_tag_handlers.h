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
    ~ZestoriaTagHandlers() override;  // an open level ends while all rooms are still there

    CorvaneContext& context;
    Restart restart;

    // Moves an object by a place that the content names, "12|-30", or to it. Some art wants it the other way round: `factor` -1. What
    // is no place moves nothing.
    static void translateLoc(stage::DisplayObject* object, std::string_view loc, double factor = 1);
    static void moveToLoc(stage::DisplayObject* object, std::string_view loc, double factor = 1);

private:
    void makeCommandRoad();
    void connect();
    void addTags();
    void placeConsoleButton();
    std::string translateText(const std::string& text) const;  // of a scene script

    ContentReady contentReady_;  // hears of new content before all others
    std::unique_ptr<StartFlow> startFlow_;
    std::unique_ptr<Watchers> watchers_;
};

}  // namespace game
