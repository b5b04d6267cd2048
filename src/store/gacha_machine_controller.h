#pragma once
#include <cstdint>

#include "base/callback.h"
#include "base/hold.h"
#include "base/object.h"
#include "base/value.h"
#include "content/scalar_util.h"

namespace content {
struct GachaTurnVO;
}
namespace game {
class CorvaneContext;
}
namespace stage {
class DisplayObject;
}

namespace store {

// The machine that gives a prize for a turn. The game server counts the turns of a day and draws the prizes.
class GachaMachineController : public base::Object {
public:
    // Its counter still shows what the player had before. Let go of it when he has seen the prize.
    struct Prize {
        content::Scalar item;
        base::Hold counter;
    };

    explicit GachaMachineController(game::CorvaneContext& context) : context_(context) {}
    void connect();

    bool ableToShowGachaHUDButton() const;                              // this player may turn it
    bool getGachaMachinePopupShown() const { return popupToBeShown_; }  // the server asks for its popup
    int getCurrentTurnNumber() const { return turnNumber_; }
    const content::GachaTurnVO* getGachaNextTurn() const;  // null: none is left for today

    bool hasFreeTurn() const;

    // Plays the next turn. Its price is taken, and the prize counts, once the server has answered. A turn that it refuses costs nothing,
    // and a popup says so.
    void callGachaTurnPurchase(stage::DisplayObject* button, base::Callback<void(const Prize& prize)> played);

    bool isAsking() const { return asking_; }  // a turn has begun, and the server hasn't answered yet

    bool isNewDay() const;                              // the turns that are known were yesterday's
    void askForTurn(base::Callback<void()> told = {});  // which one is next

    void setShownErrorPopup(bool shown) { errorPopupShown_ = shown; }
    bool getShownErrorPopup() const { return errorPopupShown_; }  // it tells of lost steps itself

private:
    void askAgainTomorrow();
    void takeIn(const base::Value& turn);
    void refused();

    game::CorvaneContext& context_;
    std::string turn_;
    int turnNumber_ = 0;
    std::int64_t resetsAt_ = 0;  // the turns of a new day, in milliseconds of the server's time
    bool popupToBeShown_ = false, asking_ = false, errorPopupShown_ = false;
};

}  // namespace store
