#pragma once
#include <string>

#include "base/encoding.h"
#include "platform/http.h"

namespace commands {

// What the game server said: the empty value, and the reason, when there was no answer or none that can be read.
struct ServerReply {
    base::Value value;
    std::string problem;

    explicit ServerReply(const platform::HttpAnswer& answer) : problem(answer.error) {
        if (!answer) return;
        try {
            value = base::parseJson(answer.body);
        } catch (const base::ParseError& error) {
            problem = error.what();
        }
    }
};

}  // namespace commands
