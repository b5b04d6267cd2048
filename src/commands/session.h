#pragma once
#include <cstdint>

#include "base/value.h"

namespace commands {

// What the server has told about this session of the player. The game's context is one.
struct Session {
    base::Value loginResponse;  // {status, result}
    std::int64_t lastLoginTimeSec = 0;
    std::int32_t loginsForToday = 0;
    std::int32_t lastCommandTime = -1, sessionId = 0;  // a quiet while begins a new session for the analytics
    std::int64_t lastPurchase = 0;                     // milliseconds since 1970; 0: never
    bool resetting = false;                            // a restart is under way
};

}  // namespace commands
