#pragma once
#include "screens/popup.h"

namespace social {

// Where the player types a friend's code. It stays as it was typed until it has brought something.
class PopupIncentivizedInvitesRedeem : public screens::Popup<PopupIncentivizedInvitesRedeem> {
public:
    explicit PopupIncentivizedInvitesRedeem(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void claim();
    void say(std::string_view problem) const;

    base::Holds asking_;
    platform::Timers::Timer slowAnswer_;
};

}  // namespace social
