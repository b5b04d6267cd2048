/*
 * Sends one request at a time to the game server, either a single command or the journal of what
 * was done without a connection, and repeats it until there is a usable answer. Both entry points
 * build a batch and go through begin() and send(); answered() then either leaves the next attempt
 * to retry_ or hands the reply to a callback. journalled_ tells which kind of request is under
 * way, and so how its reply is judged. A new begin() replaces the stored request and callbacks.
 */
#include "commands/preload_server_communication_manager.h"

#include <utility>

#include "base/encoding.h"
#include "base/text.h"
#include "commands/journal.h"
#include "commands/server_reply.h"
#include "frame/system_context.h"

namespace commands {
namespace {

constexpr const char* name = "PreloadServerCommunicationManager";

std::string serverUrl(const frame::SystemContext& context) {
    std::string url = context.parameters["serverUrl"].text();
    // A single slash at the end is dropped, so that "?batch=" follows the path directly.
    if (base::endsWith(url, "/")) url.pop_back();
    return url;
}

}  // namespace

PreloadServerCommunicationManager::PreloadServerCommunicationManager(frame::SystemContext& context)
    : context_(context), retry_(frame::Retry::make(context)) {}

void PreloadServerCommunicationManager::call(const base::Value& args, std::string_view action, std::string_view authKey,
                                             std::string_view requestToken, Callback callback, Callback failureCallback) {
    // The three fields are set on a copy, so the caller's record stays as it was. They replace
    // arguments of the same names.
    base::Value all = args.copy();
    all.set("isMobile", true).set("deviceId", context_.deviceId).set("requestToken", requestToken);
    const base::Value batch = base::Value::record({
        {"commands", base::Value::list({base::Value::record({{"args", all}, {"action", action}})})},
        {"authKey", authKey},
        {"deviceInfo", base::Value::record({{"network", context_.network},
                                            {"view_network", context_.network},
                                            {"viewNetwork", context_.network},
                                            {"locale", context_.language}})},
    });
    // Must come before begin(): with no count set, succeeded() looks at the status of the one
    // command.
    journalled_.reset();
    begin({.address = serverUrl(context_) + "?batch=" + base::uriEncode(base::writeJson(batch)),
           .method = platform::HttpRequest::Method::post,
           .contentType = "application/json;charset=UTF-8"},
          std::move(callback), std::move(failureCallback));
}

void PreloadServerCommunicationManager::sendJournal(const std::shared_ptr<Journal>& journal, const std::string& authKey,
                                                    base::Callback<void()> callback) {
    // With 12000 commands waiting, the first round sends 5000 and counts 7000 as put off.
    constexpr std::size_t most = 5000;  // commands in one request; who has played for months without a line has more
    const base::Value values = journal->values(), waiting = journal->commands();
    base::Value commands = base::Value::list();
    for (const base::Value& command : waiting.items())
        if (commands.size() < most) commands.push(command);
    const base::Value batch =
        base::Value::record({{"commands", commands}, {"authKey", authKey}, {"values", values}, {"deviceId", context_.deviceId}});
    // The captures keep the journal and the exact values and commands that were sent, so the reply
    // is matched with those and not with what the player has done since. Answers belong to
    // commands by their position.
    const auto arrived = [=, this](const base::Value& reply) {
        if (knowsPlayer(reply)) journal->arrived(values);
        std::size_t answered = 0, putOff = waiting.size() - commands.size();
        for (std::size_t i = 0; i < commands.size(); ++i) {
            const int status = reply["data"][i]["status"].toInt();
            if (status == notNow) ++putOff;
            // Neither status settles a command, so it isn't reported to the journal. Just notNow
            // counts as put off; a login mismatch alone asks for no further round.
            if (status == notNow || status == loginMismatch) continue;
            journal->answeredLate(commands[i], reply["data"][i]);
            ++answered;
        }
        // Another round needs progress in this one. If the server puts everything off, answered
        // stays 0 and the callback runs, where a plain repeat could go on for ever.
        answered > 0 && putOff > 0 ? sendJournal(journal, authKey, callback) : callback();
    };
    // A count of 0 is still a count: a journal with values but no commands expects a reply with
    // empty data.
    journalled_ = commands.size();
    begin({.address = serverUrl(context_), .method = platform::HttpRequest::Method::post, .form = {{"batch", base::writeJson(batch)}}},
          arrived, {});
}

void PreloadServerCommunicationManager::begin(platform::HttpRequest request, Callback callback, Callback failureCallback) {
    request_ = std::move(request);
    callback_ = std::move(callback);
    failureCallback_ = std::move(failureCallback);
    send();
}

void PreloadServerCommunicationManager::cancel() {
    // No callback is called here; the stored ones stay until the next begin().
    retry_->answered();
    inFlight_.reset();
}

void PreloadServerCommunicationManager::send() {
    // Told before the request leaves, so retry_ already knows how to repeat it when an answer or a
    // failure comes.
    retry_->asked([this] { send(); });
    inFlight_ = context_.platform->http->send(request_, base::on<&PreloadServerCommunicationManager::answered>(this));
}

bool PreloadServerCommunicationManager::succeeded(const base::Value& reply) const {
    // For a journal the number of answers must match the number of commands; their single statuses
    // are left to sendJournal().
    if (journalled_) return !reply.isNone() && reply["data"].size() == *journalled_;
    const base::Value& status = reply["data"][0]["status"];
    return !status.isNone() && status.toInt() == 0;
}

void PreloadServerCommunicationManager::answered(const platform::HttpAnswer& answer) {
    const auto [reply, problem] = ServerReply(answer);
    const bool wentWell = succeeded(reply);
    if (!wentWell) {
        context_.log->error(
            "Failed making server call with status " + reply["data"][0]["status"].textOr("null") + (problem.empty() ? "" : ": " + problem),
            name);
        const base::Value& status = reply["data"][0]["status"];
        // A missing status, as after a broken connection, or notNow is worth another try. Any
        // other failing status is final, but just if there is a failure callback to take it;
        // without one the request is repeated.
        const bool isRefused = !status.isNone() && status.toInt() != notNow;
        if (!isRefused || !failureCallback_) return void(retry_->failed(answer.status));
    }
    retry_->answered();
    const Callback next = wentWell ? callback_ : failureCallback_;  // which may make the next call
    // Cleared before the call below: if the callback starts a new request, clearing afterwards
    // would wipe the callbacks of that one.
    callback_ = failureCallback_ = nullptr;
    if (next) next(reply);
}

}  // namespace commands
