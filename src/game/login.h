#pragma once

namespace game {

class CorvaneContext;

// Reads the server's answer to the login, which the start parameters hold, into the game's context. Without one it is that of a new
// player who has no server.
void storeLoginResponse(CorvaneContext& context);

// Reads the patches that the server has named for this player, or asks it for them. Ends with "meta.data.ready".
void loadContent(CorvaneContext& context);

}  // namespace game
