#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "base/value.h"
#include "platform/stores.h"

namespace frame {
class SystemContext;
}

namespace commands {

// What a player has done and the server doesn't know yet: changed values, and commands without an answer. All of it lies on disk
// when the loop's turn ends in which it happened, whole, so that neither a dead server nor a killed game costs the player anything. The
// next post carries it; what a killed game leaves behind, the next start brings before it logs in.
class Journal {
public:
    // `lastChange`: the latest one that the server had heard of at the login.
    Journal(const frame::SystemContext& context, std::string_view playerId, std::int64_t lastChange = 0);

    // `serverTime` in milliseconds. Later changes always get later times, also while that clock stands still, and after somebody
    // has put it back: an earlier one would count for nothing.
    void changed(std::string_view key, const base::Value& value, std::int64_t serverTime);
    void given(const std::string& token, const base::Value& command) { store_.set(token, command); }

    // As posts carry them: {"ps_coin": [120, 1893456000123], …}, the present amount and the time of its last change, and the
    // commands in their order.
    base::Value values() const;
    base::Value commands() const;
    bool holds(const std::string& token) const { return store_.has(token); }
    bool empty() const { return store_.all().size() == 0; }

    void arrived(const base::Value& values);  // those that have changed since stay
    void answered(const std::string& token) { store_.erase(token); }

    const std::string playerId;

private:
    platform::Store& store_;  // values are lists in it, commands records
    std::int64_t lastTime_;
};

}  // namespace commands
