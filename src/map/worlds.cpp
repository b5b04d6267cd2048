#include "map/worlds.h"

#include "commands/player_loader.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"

namespace map {

Worlds::Worlds(game::CorvaneContext& context) {
    context.playerLoader->game.isNormalWorld = context.viewMaster->game.isNormalWorld = [this] { return isNormalWorld(); };
}

}  // namespace map
