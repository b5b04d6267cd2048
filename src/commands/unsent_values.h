#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "base/value.h"
#include "platform/stores.h"

namespace frame {
class SystemContext;
}

namespace commands {

// The values of a player that the server doesn't know yet. Each lies on disk from its change on until an answered post has carried
// it, so that neither a dead server nor a killed game costs the player anything. Posts carry them as they lie here:
// {"ps_coin": [120, 1893456000123], …}, the present amount and the time of its last change.
class UnsentValues {
public:
    UnsentValues(const frame::SystemContext& context, std::string_view playerId);

    // `serverTime` in milliseconds. Later changes always get later times, also while that clock stands still.
    void changed(std::string_view key, const base::Value& value, std::int64_t serverTime);
    base::Value all() const { return store_.all(); }
    void arrived(const base::Value& carried);  // what has changed since stays

    const std::string playerId;

private:
    platform::Store& store_;
    std::int64_t lastTime_ = 0;
};

}  // namespace commands
