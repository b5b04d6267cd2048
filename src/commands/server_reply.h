#pragma once
#include <algorithm>
#include <string>

#include "base/encoding.h"
#include "platform/http.h"

namespace commands {

// Statuses of commands: it is to come again; another player or device has logged in.
constexpr int notNow = 914, loginMismatch = 917;

inline bool knowsPlayer(const base::Value& reply) {
    const base::Value::List& data = reply["data"].items();
    return std::none_of(data.begin(), data.end(), [](const base::Value& entry) { return entry["status"].toInt() == loginMismatch; });
}

// What the game server said: the empty value, and the reason, when there was no answer or none that can be read.
struct ServerReply {
    base::Value value;
    std::string problem;

    explicit ServerReply(const platform::HttpAnswer& answer) : problem(answer.error) {
        if (!answer) return;
        try {
            value = base::parseJson(answer.body);
            if (value["data"].isList() && (value["data"].size() > 0 || value.has("protocolVersion"))) return;
            value = {};
            problem = "this doesn't come from a game server";  // but from a router that wants a login, or the like
        } catch (const base::ParseError& error) {
            problem = error.what();
        }
    }
};

}  // namespace commands
