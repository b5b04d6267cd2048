#pragma once
#include "base/hold.h"
#include "base/object.h"

namespace game {

class CorvaneContext;

// Begins the session anew without leaving the game: all objects stay, and the player's values and the content are asked for again.
// These are steps of `startupTasks`, in their order. Between the first and the second one the player logs in again.
class Restart : public base::Object {
public:
    explicit Restart(CorvaneContext& context) : context_(context) {}

    void handleGameRestartBegin();  // nothing goes on, and nobody taps anything
    void handleGameRelogin();       // the player's values, from the answer to the new login
    void reloadContent();
    void handleGameRestartComplete();  // back on the map, or on the landing page

private:
    void goOn();

    CorvaneContext& context_;
    base::Hold spinner_;
};

}  // namespace game
