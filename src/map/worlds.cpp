#include "map/worlds.h"

#include "commands/player_loader.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"

namespace map {

void Worlds::connect() {
    context_.playerLoader->game.isNormalWorld = context_.viewMaster->game.isNormalWorld = [this] { return isNormalWorld(); };
}

}  // namespace map
