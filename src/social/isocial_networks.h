#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "base/callback.h"
#include "base/object.h"
#include "base/value.h"
#include "social/soma/soma_request.h"
#include "social/soma/soma_user.h"

namespace social {

// Social networks and game services, as the shell of a platform offers them: `context.nativeShell->social`. What stands here is the
// answer where there are none: nobody is signed in, nobody has friends, and nothing happens.
//
// Whoever asks for something gets one answer, later and in any case, whatever the networks do.
class ISocialNetworks : public base::Object {
public:
    using Done = base::Callback<void()>;
    using Ended = base::Callback<void(SOMAStatus status)>;
    using Photo = base::Callback<void(const stage::Picture& photo)>;  // a square; none when there is none to be had
    using Replied = base::Callback<void(SOMAStatus status, const SOMARequests& completed)>;

    // Before each login to the game server. `ready`: it is known whose progress to ask for; `noWait`: it is known already.
    virtual void initSocialNetworkManager(bool /*noWait*/, Done ready) { ready(); }

    // Facebook. These two tell whether they have begun: else nobody calls back. When somebody else plays now, the game begins anew as soon
    // as the map is free, and "game_refresh_complete" tells when that is done.
    virtual bool facebookConnect(Done /*connected*/, Done /*cancelled*/) { return false; }
    virtual bool logoutOfFBNetwork(Ended) { return false; }
    virtual bool isFacebookLoggedIn() const { return false; }
    virtual bool isFacebookAuthorized() const { return false; }  // the player's permission holds, even before he is signed in
    virtual bool facebookConnected() const { return false; }     // also where the page around the game knows the player
    virtual void publishActivity(const base::Value& /*activity*/, Ended = {}) {}  // {name, title, body, linkUrl, imageUrl}

    // The services where achievements stand
    virtual bool isGCLoggedIn() const { return false; }
    virtual bool isGCEnabled() const { return false; }
    virtual bool isGPGSLoggedIn() const { return false; }
    virtual void submitAchievement(const std::string& /*uid*/) {}
    virtual void getAchievements(Ended shown = {}) { shown(SOMAStatus::OPERATION_NOT_SUPPORTED); }  // its page, where all of them stand
    virtual std::string getViralsKey() const { return {}; }

    // The player and his friends, by name. "social_friends_changed" tells on the bus when they are others.
    virtual std::shared_ptr<SOMAUser> getCurrentUser() const { return nullptr; }
    virtual SOMAUsers getFacebookFriendsAsSOMAUsers() const { return {}; }
    SOMAUsers getAppUsers() const;                     // those who play, too
    SOMAUsers getNonAppUsers() const;                  // and those who don't
    base::Value::List getFacebookFriendsData() const;  // those who play, as records: {"id", "name", "url"}
    base::Value::List getFacebookNonAppFriendsData() const;
    virtual void getFacebookFriendsFilteredBy(SOMAFriendFilter, base::Callback<void(const SOMAUsers&)> found) { found({}); }
    virtual void getFacebookPhoto(std::string_view /*id*/, Photo shown) { shown({}); }
    // People by their ids, for names on the leaderboard. Whom the network doesn't know is missing.
    virtual void getUsersByIDs(const std::vector<std::string>& /*ids*/, base::Callback<void(const SOMAUsers&)> found) { found({}); }

    // What people send each other. `giftID`: the player's value that grows; of a wish for help, the gate. Where only some of them can be
    // reached, the status is PARTIAL_SUCCESS.
    virtual void sendRequest(SOMARequestType, std::string_view /*giftID*/, const SOMAUsers& /*to*/, Ended ended = {},
                             std::string_view /*giftDisplayName*/ = {}) {
        ended(SOMAStatus::OPERATION_NOT_SUPPORTED);
    }
    virtual void returnGift(const SOMARequest& /*gift*/, Ended ended) { ended(SOMAStatus::OPERATION_NOT_SUPPORTED); }  // earns nothing
    virtual SOMAUserAccountInfo account() const { return {}; }  // how many gifts are allowed, and how many have been sent and accepted
    bool canSendGiftsToUser(const SOMAUser& user) const;        // today
    SOMAUsers filterFriendsBySentLimits(const SOMAUsers& users) const;

    // What others have sent to the player. `MessageCenterRequestsController` does all that follows from it.
    virtual void getCommunityRequests(Ended ended) { ended(SOMAStatus::OPERATION_NOT_SUPPORTED); }
    virtual SOMARequests getCommunityRequestsArray() const { return {}; }  // as they were fetched last, without those that were answered
    virtual void replyRequests(SOMAReplyType, const SOMARequests&, Replied replied) { replied(SOMAStatus::OPERATION_NOT_SUPPORTED, {}); }
    virtual std::uint32_t getMessageCenterCount() const { return 0; }  // strangers' too. "soma_request_count_update" tells of changes

    // The popups about them. Each answers for its own once the game is built. `finished`: it has closed, or there is nothing to ask.
    struct Popups {
        std::function<void(Done finished)> connect;                           // whether to play with friends; without it that is a yes
        std::function<void(std::string_view state, Done finished)> feedback;  // "loginConfirm", "logoutConfirm", "loginFailure" …
        std::function<void(std::string_view tab)> messageCenter;
    } popups;
    void showPopupMessageCenter(std::string_view tab = {}) const {
        if (popups.messageCenter) popups.messageCenter(tab);
    }
    virtual void showPopupFacebookConnect(Done finished = {}) { finished(); }
};

}  // namespace social
