#pragma once
#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "base/value.h"

namespace commands {
class AuthenticationManager;
}

namespace frame {

class NativeDialogManager;

// What is known before the game itself exists: the configuration, who plays, and what time it is on the server.
struct MobileContext {
    base::Value config = base::Value::record();  // "config-app.json"; all holders see what is changed in it
    NativeDialogManager* nativeDialogManager = nullptr;
    commands::AuthenticationManager* authenticationManager = nullptr;
    // This device and the server inside the program: each gives back what the other has lost of a player's name and secret.
    std::function<void(std::string& player, std::string& secret)> recallPlayer = [](auto&, auto&) {};
    bool isNewUser = false;                    // nobody had played on this device before this start
    std::string mobileModel, mobileOSVersion;  // for the support; phones tell them while they start

    // In seconds since 1970, as the last handshake told it. Whoever asks before the first one has come too early.
    const std::string& serverTime() const {
        if (serverTime_.empty()) throw std::logic_error("Server time not set yet.");
        return serverTime_;
    }
    void setServerTime(std::string_view seconds) { serverTime_ = seconds; }

    // An address or a setting of the services around the game: "TERMS_URL", "SUPPORT_EMAIL". Empty when there is none.
    std::string systemConfiguration(std::string_view name) const { return config["SystemConfiguration"][name].text(); }

private:
    std::string serverTime_;
};

}  // namespace frame
