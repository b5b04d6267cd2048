#include "commands/command_call.h"

#include <utility>

#include "base/log.h"
#include "frame/masked.h"

namespace commands {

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

base::Value CommandCall::asObject() const {
    return base::Value::record(
        {{"action", apiCall.action}, {"args", args}, {"requestId", requestId}, {"token", token}, {"time", commandTime}});
}

std::string CommandCall::forLog() const {
    return "(#" + std::to_string(requestId) + ") " + std::string(apiCall.action) + " " + frame::masked(args);
}

void CommandCall::successWrapper(std::int64_t time, const base::Value& entry) {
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
