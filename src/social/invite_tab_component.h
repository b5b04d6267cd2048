#pragma once
#include "social/popup_message_center.h"

namespace social {

// Opens the list of friends who don't play yet, and has nothing else to show.
class InviteTabComponent : public MessageCenterTab {
public:
    using MessageCenterTab::MessageCenterTab;

private:
    void initEveryTime() override;
};

// Offers to log in, and says what that brings. Stands where tabs are that need friends.
class FacebookConnectTabComponent : public MessageCenterTab {
public:
    FacebookConnectTabComponent(PopupMessageCenter& popup, bool isForGifts) : MessageCenterTab(popup), isForGifts_(isForGifts) {}

private:
    void initEveryTime() override;

    const bool isForGifts_;  // strangers give, too
};

// What comes with the first login, gems for instance: how much of it, 0 once the player has had it.
int connectBonus(const game::CorvaneContext& context, int usual = 0);
std::string connectBonusPicture(const game::CorvaneContext& context);

// Lets the player choose friends who don't play yet, and invites them; on the web the page does. `ended`: true when that has worked.
void inviteFriends(game::CorvaneContext& context, base::Callback<void(bool invited)> ended = {});

}  // namespace social
