#include "services/adjust_controller.h"

#include <stdexcept>

#include "base/numbers.h"
#include "commands/authentication_manager.h"
#include "frame/mobile_context.h"
#include "game/corvane_context.h"
#include "shell/inative_shell.h"
#include "social/isocial_networks.h"

namespace services {

std::string AdjustController::setting(const std::string& key) const {
    return context_.systemContext.mobileContext->config["adjust"][key].text();
}

void AdjustController::init() {
    sdk_ = context_.platform->extensions.open(EXTENSION_ID);
    if (!sdk_) throw std::runtime_error("There is no attribution on this device.");
    const frame::MobileContext& mobile = *context_.systemContext.mobileContext;
    sdk_->tell("start",
               {setting("appToken"), mobile.config["adjust"]["prodMode"].truthy() ? "production" : "sandbox", setting("logLevel")});
    track(base::Value::record({{"token", setting(mobile.isNewUser ? "postInit" : "gameInit")}}));
}

void AdjustController::trackLevelEvent(int sequence) {
    const std::string token = setting("level" + std::to_string(sequence) + "Event");
    if (!token.empty()) track(base::Value::record({{"token", token}}));
}

void AdjustController::trackCurrencyEvent(std::string_view token, std::string_view transactionId, double amount,
                                          std::string_view currency) {
    context_.log->info(
        ".trackCurrencyEvent() transactionId = " + std::string(transactionId) + " currencyAmount = " + base::numberToText(amount), this);
    track(base::Value::record({{"token", token}, {"revenue", amount}, {"currency", currency}, {"transactionId", transactionId}}));
}

void AdjustController::trackDevice(std::string_view deviceToken) {
    if (isAdjustEnabled()) sdk_->tell("setDeviceToken", {deviceToken});
}

void AdjustController::track(base::Value event) const {
    if (!isAdjustEnabled()) return;
    const shell::INativeShell& shell = *context_.nativeShell;
    event.set("playerId", context_.systemContext.mobileContext->authenticationManager->deviceId());
    event.set("network", shell.appStore->network);
    event.set("viewNetwork", shell.social->isFacebookLoggedIn() ? "f" : shell.appStore->viewNetwork);
    sdk_->tell("trackEvent", {event});
}

}  // namespace services
