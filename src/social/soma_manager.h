#pragma once
#include <memory>
#include <string>
#include <vector>

#include "assets/spinner_hold.h"
#include "social/isocial_networks.h"
#include "social/network_session.h"

namespace frame {
class SystemContext;
}

namespace social {

// Signs the player in to the social networks and out again. Whoever has signed in to Facebook plays as that account, on every phone;
// who hasn't, as the device's own player. The other networks follow: each of them is told who plays.
class SOMAManager : public base::Object {
public:
    using Done = ISocialNetworks::Done;
    using Ended = ISocialNetworks::Ended;

    explicit SOMAManager(frame::SystemContext& context);

    std::shared_ptr<SOMAController> sdk;
    std::shared_ptr<NetworkSession> facebook, community, googlePlay, gameCenter;
    SOMAUserAccountInfo& account();  // as of now

    // Before each login to the game server. No network holds it up for longer than its limit; what they say later counts later.
    void start(bool noWait, Done ready);

    bool facebookLogin(Done connected, Done cancelled);
    bool facebookLogout(Ended ended);
    void communityLogin(Ended ended);  // if nobody is signed in there. All other networks follow
    void openPlatformSession(NetworkSession& session, Ended ended);
    void gameRestarted();

private:
    enum class Form { who, full };  // only whose account it is, or all of it
    base::Value facebookSettings(Form form) const;
    base::Value communitySettings() const;

    void findAccount(bool isKnown, Done found);
    void signIn(Ended facebookEnded);
    void communityAnswered(SOMAStatus status);
    void openCommunity(Ended ended);
    void openFacebook(Ended ended);
    static void leave(NetworkSession& session);
    void closeFacebook(Ended ended);
    void keepAccount(const base::Value& payload);
    bool playsAsAccount() const;  // from the next login on at the latest
    void restartForOtherPlayer();
    void restart();

    frame::SystemContext& context_;
    assets::SpinnerHold spinner_;
    SOMAUserAccountInfo userAccountInfo_;
    std::string newAccount_;     // while somebody signs in
    std::vector<Ended> logins_;  // who waits for that
    std::vector<Ended> forCommunity_;
    bool asksCommunity_ = false;
    platform::Timers::Timer afterLesson_;
    bool signedIn_ = false, loggingOut_ = false;
};

}  // namespace social
