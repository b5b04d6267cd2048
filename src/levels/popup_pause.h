#pragma once
#include "levels/popup_level_base.h"
#include "levels/power_up_row.h"

namespace levels {

// Over a level that stands still for as long as this is open. One of the power-ups can be chosen: it starts when the level goes on.
class PopupPause : public screens::Popup<PopupPause, PopupLevelBase> {
public:
    explicit PopupPause(game::CorvaneContext& context);
    bool selectItem(std::string_view name) override;
    void letGo() { pause_ = nullptr; }  // the level goes on, or ends, below the open popup

    // A power-up for one guest has found him, or one that never did has been taken off the list.
    static inline bool flag = false;

private:
    void initEveryTime() override;
    void removeConnections() override { letGo(); }
    void showSounds();
    PowerUpRow::PowerUps offer();
    void forgetUnusedWand(const PowerUpRow::PowerUps& offered);
    void toggle(const content::PowerUpsVO& powerUp);
    bool isChosen(const content::PowerUpsVO& powerUp) const;
    void resume();

    PowerUpRow powerUps_;
    base::Hold pause_;
    std::vector<std::string> chosen_;              // uids; they stay marked in the next pauses
    int chosenFor_ = -1;                           // the number of a level
    const content::PowerUpsVO* toFire_ = nullptr;  // chosen in this pause
};

}  // namespace levels
