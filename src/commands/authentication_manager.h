#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "base/callback.h"
#include "base/listener_list.h"
#include "commands/preload_server_communication_manager.h"
#include "platform/stores.h"

namespace commands {

// Finds out who plays on this device, or registers somebody new, and gets the key that the player's commands carry. One object
// for the whole run; each start and restart goes through it once.
//
// Somebody who has signed in to a social account plays as that account; the device's own player is joined to it.
class AuthenticationManager {
public:
    static constexpr const char* PLAYER_AGE_KEY = "zestoria.playerAge";  // in the store "zestoria.userIdSecretPair"

    explicit AuthenticationManager(frame::SystemContext& context);

    base::ListenerList<void()> change;    // before each step: the load bar moves on
    base::ListenerList<void()> complete;  // "authId", "playerId", "authKey" and "deviceId" stand in the context's parameters

    // Begins. `serverTime`: what "auth.preauth.getServerTime" answered, in seconds.
    void getUserIdSecretPair(std::int64_t serverTime);
    void reset();  // before it begins again: what is still on its way counts no more

    const std::string& deviceId() const { return device_.id; }      // the device's own player; "" before the first start
    static std::string rememberedPlayer(platform::Stores& stores);  // the same, before anybody has asked the server

    // The social account that somebody signed in to, and what its network has signed to prove it; "" after signing out. It counts from
    // the next login on.
    void saveUserFacebookId(std::string_view id, std::string_view proof = {});
    base::Value leaveAccount();  // the same as signing out, and gives what it takes to come back
    void returnTo(const base::Value& account);
    std::string getGameAccountId() const;  // who plays: the social account, or the device's own player
    void setPlayerAge(int age);
    void setIsPreviousLoggedInGPGS(bool loggedIn);

private:
    struct Player {
        std::string id, secret;  // which signs what he asks
    };
    using Answer = base::Callback<void(const std::string& result)>;
    using Reply = PreloadServerCommunicationManager::Callback;

    void findPlayer();
    void findDevicePlayer();
    void keepDevicePlayer();

    // The steps, in their order.
    void generateUser();
    void initSocial();
    void findAccountSecret();
    bool isNamedBySite() const;
    void askSite();
    void getAuthToken();
    void getDeviceToken(const Answer& got);
    void joinAccounts();
    void join(const base::Value& isOwn = {});
    void finish();

    void ask(std::string_view action, const Player& player, base::Value args, Answer answered, Reply refused = {});
    void registerPlayer(const Player& player, Answer registered, Reply refused = {});
    base::Value proofOf(const Player& player) const;  // an argument for the server: that the account is this player's
    void sendJournal(const std::string& player, const std::string& authKey, base::Callback<void()> next);

    frame::SystemContext& context_;
    platform::Store& store_;
    platform::Store& secrets_;
    PreloadServerCommunicationManager server_;
    Player device_;   // the device's own
    Player playing_;  // from this login on: the device's own, or the social account that was known when it began
    std::string authToken_;
    std::int64_t serverTime_ = 0;
    int run_ = 0;
    std::string refusedAccount_, refusedProof_;  // in this run: the networks may name it again, but only a new proof counts
};

}  // namespace commands
