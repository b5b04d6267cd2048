#include "start/pre_login.h"

#include "base/encoding.h"
#include "commands/authentication_manager.h"
#include "commands/server_api_call.h"
#include "commands/server_clock.h"
#include "frame/mobile_context.h"
#include "frame/string_utils.h"
#include "frame/system_context.h"

namespace start {

PreLogin::PreLogin(frame::SystemContext& context) : context_(context), server_(context) {}

void PreLogin::run(base::Callback<void()> completed) {
    cancel();
    completed_ = std::move(completed);
    healthCheck_.emplace(*context_.platform->http, context_.mobileContext->config["healthCheckUrl"].text());
    healthCheck_->test(base::on<&PreLogin::initAuth>(this), failed);
}

void PreLogin::cancel() {
    healthCheck_.reset();
    server_.cancel();
    if (context_.mobileContext->authenticationManager) context_.mobileContext->authenticationManager->reset();
}

void PreLogin::goWithoutServer() { meetPlayer(std::to_string(context_.platform->time->sinceEpoch() / 1000)); }

void PreLogin::initAuth() { server_.call({}, commands::GET_SERVER_TIME, "", "", base::on<&PreLogin::doAuth>(this)); }

void PreLogin::doAuth(const base::Value& reply) {
    progress();
    const base::Value& time = reply["data"][0]["result"];
    if (time.toInt64() <= 0) return failed("the server doesn't know what time it is");
    commands::AuthenticationManager& players = meetPlayer(time.text());
    players.change.add(base::on<&PreLogin::authenticating>(this));
    players.complete.add(base::on<&PreLogin::doLogin>(this));
    players.getUserIdSecretPair(time.toInt64());
}

commands::AuthenticationManager& PreLogin::meetPlayer(std::string_view serverTime) {
    frame::MobileContext& mobile = *context_.mobileContext;
    mobile.setServerTime(serverTime);
    if (!mobile.authenticationManager)
        mobile.authenticationManager = context_.own(std::make_unique<commands::AuthenticationManager>(context_));
    return *mobile.authenticationManager;
}

void PreLogin::doLogin() {
    authenticated();
    ask("player.login", base::on<&PreLogin::loginCompleteHandler>(this));
}

void PreLogin::loginCompleteHandler(const base::Value& reply) {
    progress();
    const base::Value& answer = reply["data"][0];
    // Nobody may begin anew because of a server that has its troubles.
    if (!answer["result"].isRecord()) return failed("the server says nothing about this player");
    base::Value record = answer["result"].copy();
    record.set("status", answer["status"]).set("messages", answer["messages"]);
    for (const char* key : {"protocolVersion", "serverTime", "serverTimestamp"}) record.set(key, reply[key]);
    context_.parameters.set("playerLoginResponse", frame::StringUtils::escape(base::writeJson(record)))
        .set("serverStartTimeSec", reply["serverTimestamp"]);
    context_.serverClock->reset(reply["serverTimestamp"].toInt64());
    ask("player.content.get", base::on<&PreLogin::getContentVersionCompleteHandler>(this));
    loggedIn();
}

void PreLogin::getContentVersionCompleteHandler(const base::Value& reply) {
    progress();
    constexpr const char* answer = "getContentVersionResponse";
    const base::Value& site = context_.mobileContext->config["site"];  // which may know better
    const base::Value content = site.has(answer) ? site[answer] : reply["data"][0]["result"];
    context_.parameters.set(answer, content);
    for (const auto& [name, fact] :
         {std::pair{"cmsCodeName", "appCode"}, {"cmsEnvironment", "environment"}, {"cmsVersion", "manifestVersion"}})
        context_.parameters.set(name, site.has(name) ? site[name] : content[fact]);
    const auto completed = std::exchange(completed_, nullptr);
    if (completed) completed();
}

void PreLogin::ask(const char* action, base::Callback<void(const base::Value&)> answered) {
    server_.call(base::Value::record({{"playerId", context_.playerId}}), action, context_.authKey, "", std::move(answered));
}

}  // namespace start
