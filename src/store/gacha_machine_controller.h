#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace store {

// The machine that gives a prize for a turn.
class GachaMachineController : public base::Object {
public:
    explicit GachaMachineController(game::CorvaneContext&) {}

    // Nobody can turn it yet.
    bool getShownErrorPopup() const { return false; }         // it tells of lost steps itself
    bool ableToShowGachaHUDButton() const { return false; }   // this player has turns
    bool getGachaMachinePopupShown() const { return false; }  // the server asks for its popup
};

}  // namespace store
