#pragma once
#include "screens/popup.h"

namespace content {
struct RedeemVO;
}

namespace social {

// The player's own code for friends: whoever comes with it brings a present for both. On phones it can ask for a login first.
class PopupIncentivizedInvitesShare : public screens::Popup<PopupIncentivizedInvitesShare> {
public:
    explicit PopupIncentivizedInvitesShare(game::CorvaneContext& context);

    static const content::RedeemVO& offer(const game::CorvaneContext& context);  // that runs now
    static void openHelp(const game::CorvaneContext& context);

private:
    void initEveryTime() override;
    bool mustConnect() const;
    bool mayClaim() const;
    void fetchCode();
    void share() const;

    std::string code_;  // empty until the server has made one
};

// Opens the login, and says so when it doesn't work. When it did, the popup makes room until the game has begun anew as the account, and
// comes back then: codes belong to whoever plays.
void connectForInvites(screens::ClipEventHandler& popup);

}  // namespace social
