#pragma once
#include <optional>

#include "screens/popup.h"
#include "store/gacha_machine_controller.h"

namespace store {

// The prize machine. From the moment when a turn has begun until its prize is there nothing closes it, unless the server keeps silent:
// then the player may go, and the prize comes to him.
class PopupGachaMachineMain : public screens::Popup<PopupGachaMachineMain> {
public:
    explicit PopupGachaMachineMain(game::CorvaneContext& context);
    void openForPlayer();  // he has asked for it, and may play the free turn at once
    bool selectItem(std::string_view name) override;

private:
    enum class Step { offer, asked, rolls, prize };
    void initFirstTime() override;
    void initEveryTime() override;
    void removeConnections() override;
    bool mayLeave() const;
    void go(Step step);
    void press();
    void turn();
    void turnIfStillTheSame();
    void play();
    void roll(const GachaMachineController::Prize& prize);
    void frameShown();
    void showPrize();
    void prizeSeen();
    void leave(const std::string& why);
    static std::string turnName(int turn);  // for the analytics

    GachaMachineController& machine_;
    stage::Clip* art_ = nullptr;  // of the machine
    Step step_ = Step::offer;
    bool isAskedFor_ = false;
    GachaMachineController::Prize prize_;
    int turnAtOpening_ = 0, turn_ = 0;                   // turn_: the one that is played, or was last
    std::optional<const content::GachaTurnVO*> tapped_;  // while the server is asked whether it is still the next one
    int whirls_ = 0;
    platform::Timers::Timer silence_;
};

}  // namespace store
