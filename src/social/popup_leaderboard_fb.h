#pragma once
#include "screens/popup.h"

namespace social {

// Only who is logged in takes part in the boards.
class PopupLeaderboardFB : public screens::Popup<PopupLeaderboardFB> {
public:
    explicit PopupLeaderboardFB(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void log(const char* context, const char* action) const;
};

}  // namespace social
