#include "commands/command_call.h"

#include <stdexcept>
#include <utility>

#include "base/log.h"
#include "base/masked.h"
#include "base/text.h"

namespace commands {
namespace {

void require(bool condition, const std::string& message) {
    if (!condition) throw std::logic_error("AbstractCommandCall.Assert()! " + message);
}

}  // namespace

CommandCall& CommandCall::param(std::string_view key, base::Value value) {
    args.set(key, std::move(value));
    return *this;
}

CommandCall& CommandCall::onSuccessDataHandler(DataHandler handler) {
    handlerFn_.push_back(std::move(handler));
    return *this;
}

CommandCall& CommandCall::onSuccess(base::Callback<void()> callback) {
    successFn_.push_back(std::move(callback));
    return *this;
}

CommandCall& CommandCall::onFailure(FailureHandler handler) {
    failureFn_.push_back(std::move(handler));
    return *this;
}

CommandCall::DataHandler CommandCall::genericUnwrap(UnwrappedHandler callback, std::vector<std::string> paths) {
    return [callback = std::move(callback), paths = std::move(paths)](const base::Value& entry, const CommandCall& call) {
        base::Value::List values;
        for (const std::string& path : paths) {
            base::Value value = entry;
            for (const std::string& step : base::split(path, ".")) value = base::Value(value[step]);
            require(!value.isNone(), "The answer has no " + path);
            values.push_back(value);
        }
        callback(values, call);
    };
}

base::Value CommandCall::asObject() const {
    return base::Value::record(
        {{"action", apiCall.action}, {"args", args}, {"requestId", requestId}, {"token", token}, {"time", commandTime}});
}

std::string CommandCall::forLog() const {
    return "(#" + std::to_string(requestId) + ") " + std::string(apiCall.action) + " " + base::masked(args);
}

void CommandCall::initRequestIdAndToken(int number, std::int64_t startupServerTime, std::int64_t sinceStart) {
    require(requestId == -1, "requestId already set, implying call already sent or queued.");
    token = std::to_string(startupServerTime) + "_" + std::to_string(sinceStart) + "_" + std::to_string(number);
    requestId = number + 1;
}

void CommandCall::successWrapper(std::int64_t time, const base::Value& entry) {
    require(serverTimestamp == 0, "CommandCall.successWrapper(): _serverTimestamp already set. Was this function called twice?");
    serverTimestamp = time;
    const std::string place = "answer to " + std::string(apiCall.action);
    for (const DataHandler& handler : handlerFn_) base::guard(place, [&] { handler(entry, *this); });
    for (const auto& callback : successFn_) base::guard(place, callback);
}

bool CommandCall::failureWrapper(const base::Value& entry) {
    bool handled = false;
    for (const FailureHandler& handler : failureFn_)
        if (!handled) base::guard("failure of " + std::string(apiCall.action), [&] { handled = handler(entry, *this); });
    return handled;
}

}  // namespace commands
