#pragma once
#include "base/callback.h"
#include "base/hold.h"
#include "base/object.h"

namespace game {

class CorvaneContext;

// Begins the session anew without leaving the game: all objects stay, and the player's values and the content are asked for again.
// The steps of the program's own restart, in their order; each ends by calling `done`. Between the first and the second one the player
// logs in again.
class Restart : public base::Object {
public:
    using Done = base::Callback<void()>;

    explicit Restart(CorvaneContext& context) : context_(context) {}

    void begin(Done done);         // nothing goes on, and nobody taps anything
    void reloadPlayer(Done done);  // from the answer to the new login
    void reloadContent(Done done);
    void complete(Done done);  // back on the map

private:
    CorvaneContext& context_;
    base::Hold spinner_;
};

}  // namespace game
