#pragma once
#include "levels/popup_level_entry.h"

namespace levels {

// The level is lost: why, how much was missing, and the ways on.
class PopupLevelFail : public screens::Popup<PopupLevelFail, PopupLevelEntry> {
public:
    explicit PopupLevelFail(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context);

    bool isRetry = false;  // the player went on with the same level, and is spared what comes after one

private:
    void initEveryTime() override;
    void tryAgain();
    void startAgain();
    void leave();
    void goToMap();
    void goToStore();
    void skip() override;
};

}  // namespace levels
