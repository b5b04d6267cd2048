#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "base/callback.h"
#include "base/listener_list.h"
#include "base/value.h"
#include "commands/preload_server_communication_manager.h"
#include "platform/stores.h"

namespace commands {

// Finds out who plays on this device, or registers somebody new, and gets the key that the player's commands carry. One object
// for the whole run; each start and restart goes through it once.
class AuthenticationManager {
public:
    explicit AuthenticationManager(frame::SystemContext& context);

    base::ListenerList<void()> change;    // before each step: the load bar moves on
    base::ListenerList<void()> complete;  // "authId", "playerId", "authKey" and "deviceId" stand in the context's parameters

    // Begins. `serverTime`: what "auth.preauth.getServerTime" answered, in seconds.
    void getUserIdSecretPair(std::int64_t serverTime);
    void reset();  // before it begins again

    const std::string& deviceId() const { return deviceId_; }  // the device's own player; "" before the first start
    bool isNewUser() const { return isNewUser_; }              // nobody had played on this device before this start

    void saveUserFacebookId(std::string_view id);  // the social account that somebody signed in to
    void setPlayerAge(int age);
    void setPreviousLoggedInGPGS(bool loggedIn);

    // Starts the social network and calls `ready`: at once with `noWait`. Set by the room that speaks to it.
    std::function<void(bool noWait, base::Callback<void()> ready)> initSocialNetworkManager = [](bool, const auto& ready) { ready(); };

private:
    frame::SystemContext& context_;
    std::string deviceId_;
    bool isNewUser_ = false;
};

}  // namespace commands
