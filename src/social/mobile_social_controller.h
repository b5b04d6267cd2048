/*
 * Puts one interface in front of the network sessions and the request manager. Questions about who
 * is signed in, and the friends already loaded, are answered directly from the sessions;
 * operations that need a network take a callback for the outcome. Much of it is plain forwarding,
 * and the methods with logic of their own are in the source file.
 */
#pragma once
#include <memory>

#include "social/soma_manager.h"
#include "social/soma_request_manager.h"

namespace social {

// The social networks of a phone, as the game sees them.
class MobileSocialController : public ISocialNetworks {
public:
    explicit MobileSocialController(frame::SystemContext& context);
    ~MobileSocialController() override;

    void initSocialNetworkManager(bool noWait, Done ready) override;

    bool facebookConnect(Done connected, Done cancelled) override {
        return networks_->facebookLogin(std::move(connected), std::move(cancelled));
    }
    bool logoutOfFBNetwork(Ended ended) override { return networks_->facebookLogout(std::move(ended)); }
    bool isFacebookLoggedIn() const override { return networks_->facebook->isLoggedIn(); }
    bool isFacebookAuthorized() const override { return networks_->facebook->isAuthorized(); }
    // Both are needed. The login part also requires that the session was opened through
    // NetworkSession, so a login the SDK merely remembers isn't enough.
    bool facebookConnected() const override { return isFacebookAuthorized() && isFacebookLoggedIn(); }
    void publishActivity(const base::Value& activity, Ended ended) override;

    bool isGCLoggedIn() const override { return networks_->gameCenter->isLoggedIn(); }
    bool isGPGSLoggedIn() const override { return networks_->googlePlay->isLoggedIn(); }
    void submitAchievement(const std::string& uid) override;
    // The 2 is the number of repeats after the first call, so at most three calls are made.
    void getAchievements(Ended shown) override { showAchievements(std::move(shown), 2); }
    std::string getViralsKey() const override;

    // Null until the session has loaded its user after opening, and null again once it has closed.
    std::shared_ptr<SOMAUser> getCurrentUser() const override { return networks_->facebook->user; }
    SOMAUsers getFacebookFriendsAsSOMAUsers() const override { return networks_->facebook->friends; }
    void getFacebookFriendsFilteredBy(SOMAFriendFilter filter, base::Callback<void(const SOMAUsers&)> found) override;
    void getFacebookPhoto(std::string_view id, Photo shown) override;
    void getUsersByIDs(const std::vector<std::string>& ids, base::Callback<void(const SOMAUsers&)> found) override;

    void sendRequest(SOMARequestType type, std::string_view giftID, const SOMAUsers& to, Ended ended, std::string_view name) override;
    // Sends the same kind of gift back to its sender. It goes straight to the request manager, so
    // it doesn't count towards the generosity achievement as sendRequest does.
    void returnGift(const SOMARequest& gift, Ended ended) override {
        requests_->sendRequest(SOMARequestType::GIFT, gift.requestTypeSpecificID, {gift.sender}, std::move(ended), {});
    }
    SOMAUserAccountInfo account() const override { return networks_->account(); }
    void getCommunityRequests(Ended ended) override { requests_->fetch(std::move(ended)); }
    // Returns a copy, so a caller can go through it while friendsChanged clears the original.
    SOMARequests getCommunityRequestsArray() const override { return requests_->requests; }
    void replyRequests(SOMAReplyType type, const SOMARequests& requests, Replied replied) override {
        requests_->reply(type, requests, std::move(replied));
    }

    std::uint32_t getMessageCenterCount() const override;

    void showPopupFacebookConnect(Done finished) override;

private:
    // Game Center wins if it is signed in; otherwise this is Google Play, signed in or not.
    // Callers therefore have to check isLoggedIn on the result.
    const NetworkSession& gameService() const { return isGCLoggedIn() ? *networks_->gameCenter : *networks_->googlePlay; }
    void showAchievements(Ended shown, int triesLeft);
    void friendsChanged();
    void friendsKey();
    void gameCenterKey(const std::string& key, const base::Value& value);
    void googlePlayKey();
    std::shared_ptr<SOMAUser> findUser(std::string_view id) const;

    frame::SystemContext& context_;
    // Must stay above requests_: members are initialised in the order of declaration, and
    // requests_ is built from *networks_.
    std::shared_ptr<SOMAManager> networks_;
    std::shared_ptr<SOMARequestManager> requests_;
    SOMAUsers known_;  // people who are no friends, but stand on a leaderboard
};

}  // namespace social
