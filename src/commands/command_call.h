#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "base/callback.h"
#include "base/value.h"
#include "commands/server_api_call.h"

namespace commands {

// One command on its way: its arguments, and who waits for the answer. The answer's entry is {status, result, messages, reason}.
class CommandCall {
public:
    using DataHandler = base::Callback<void(const base::Value& entry, const CommandCall& call)>;
    using FailureHandler = base::Callback<bool(const base::Value& entry, const CommandCall& call)>;

    explicit CommandCall(const ServerApiCall& apiCall) : apiCall(apiCall) {}

    CommandCall& param(std::string_view key, base::Value value);
    CommandCall& onSuccessDataHandler(DataHandler handler);
    CommandCall& onSuccess(base::Callback<void()> callback);  // after all data handlers
    // True: the failure is dealt with. The command is dropped then, and play goes on. Nobody after this handler is asked.
    CommandCall& onFailure(FailureHandler handler);

    // A data handler that takes the answer apart: the callback gets what lies at each path, "result.turn.key". One that is
    // missing is an error.
    using UnwrappedHandler = base::Callback<void(const base::Value::List& values, const CommandCall& call)>;
    static DataHandler genericUnwrap(UnwrappedHandler callback, std::vector<std::string> paths);

    base::Value asObject() const;  // as it travels
    std::string forLog() const;    // without what nobody should read there

    // For the queue. A handler that throws is reported, and the others are called all the same.
    void initRequestIdAndToken(int number, std::int64_t startupServerTime, std::int64_t sinceStart);
    void successWrapper(std::int64_t time, const base::Value& entry);
    bool failureWrapper(const base::Value& entry);

    const ServerApiCall apiCall;
    base::Value args = base::Value::record();
    base::Value userData;  // whatever the sender wants to find again, also when the game is killed (`Journal::takeLateAnswers`)
    int requestId = -1;    // and the token: from the moment when the queue accepts the command
    std::string token;     // the server answers it only once
    std::int64_t commandTime = 0, serverTimestamp = 0;  // seconds of server time

private:
    std::vector<DataHandler> handlerFn_;
    std::vector<base::Callback<void()>> successFn_;
    std::vector<FailureHandler> failureFn_;
};

}  // namespace commands
