#pragma once
#include <functional>
#include <memory>
#include <optional>

#include "base/object.h"
#include "commands/preload_server_communication_manager.h"
#include "frame/web_connection_tester.h"

namespace commands {
class AuthenticationManager;
}
namespace frame {
class SystemContext;
}

namespace start {

// The road to a logged-in player, at the first start and at each restart: is the server there, what time is it, who plays, what
// does the player own, which content counts. The answers stand in the start parameters.
class PreLogin : public base::Object {
public:
    explicit PreLogin(frame::SystemContext& context);

    std::function<void()> progress = [] {};                                // after each answer
    std::function<void(const std::string& problem)> failed = [](auto) {};  // nobody is there; what comes later asks again by itself
    std::function<void()> authenticated = [] {};                           // before anything is sent in the player's name
    std::function<void()> loggedIn = [] {};

    void run(base::Callback<void()> completed);  // again: from the beginning
    void cancel();
    void goWithoutServer();  // who plays and what time it is knows the device alone

private:
    void initAuth();
    void doAuth(const base::Value& reply);
    void authenticating() { progress(); }
    commands::AuthenticationManager& meetPlayer(std::string_view serverTime);
    void doLogin();
    void loginCompleteHandler(const base::Value& reply);
    void getContentVersionCompleteHandler(const base::Value& reply);
    void ask(const char* action, base::Callback<void(const base::Value& reply)> answered);

    frame::SystemContext& context_;
    commands::PreloadServerCommunicationManager server_;
    std::optional<frame::NetworkStatusMonitorV2> healthCheck_;
    base::Callback<void()> completed_;
};

}  // namespace start
