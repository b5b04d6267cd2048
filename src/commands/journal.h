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
    bool holds(const std::string& token) const { return waits(store_.get(token)); }
    bool empty() const { return values().size() + commands().size() == 0; }

    void arrived(const base::Value& values);  // those that have changed since stay
    void answered(const std::string& token) { store_.erase(token); }

    // The same before the login: the game that gave the command is gone. Where it left "userData", whoever left it finds both in the next
    // session: [{…, "userData", "answer"}, …]. They come once.
    void answeredLate(const base::Value& command, const base::Value& answer);
    base::Value takeLateAnswers();

    const std::string playerId;

private:
    static bool waits(const base::Value& entry) { return entry.isRecord() && !entry.has("answer"); }

    platform::Store& store_;  // values are lists in it, commands records
    std::int64_t lastTime_;
};

}  // namespace commands
