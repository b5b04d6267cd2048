#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "base/value.h"
#include "platform/database.h"

namespace localserver {

// Of a value, by a player's device. It knows nothing of what others have done since its session began.
struct Change {
    std::int64_t time = 0;     // in milliseconds
    std::int64_t session = 0;  // of that device
    std::int64_t latest = 0;   // of all devices: sessions are numbered in their order
};

// What the server keeps: who its players are, the values of their game, and notes of its own about them.
class Records {
public:
    explicit Records(const std::filesystem::path& file);  // an empty path: in memory

    // Players. Each has a secret that signs its tokens, and a key that its commands carry.
    bool add(const std::string& player, const std::string& secret);  // false when there is one with this name
    std::string secretOf(const std::string& player);                 // "" when there is no such player
    std::string keyOf(const std::string& player);
    // For a device that has lost its own player's secret, or the name, too ("": who played last). Both are "" when nobody fits.
    struct Identity {
        std::string player, secret;
    };
    Identity identityOf(const std::string& player);
    std::string playerOf(const std::string& key);

    // Values of the game: numbers and texts. An older change than the one that counts, or the same one again, changes nothing: false.
    // Without a time only those are written that no device has reported.
    base::Value value(const std::string& player, const std::string& key);
    base::Value values(const std::string& player);
    bool keep(const std::string& player, const std::string& key, const base::Value& value, const Change& change = {});
    std::int64_t lastChange(const std::string& player);
    std::int64_t lastSession(const std::string& player);  // 0: no device has begun one
    void credit(const std::string& player, const std::string& key, std::int64_t amount);
    void heard(const std::string& player, const std::string& key, std::int64_t session);  // of a credit

    // Whatever else the server remembers. Notes of nobody ("") are the server's own.
    base::Value note(const std::string& player, const std::string& name);
    void setNote(const std::string& player, const std::string& name, const base::Value& value);

    // To a player who is new: values, notes and messages that wait. What is noted of the new player already stays.
    void copyProgress(const std::string& from, const std::string& to);

    // All of that again, but not who he is and which devices he has.
    void forget(const std::string& player);

    // Messages that a player gets with the next answer: type to list, as answers carry them. Those that go out with a login, which
    // has no token, come with each one until the value "messages_heard" names a session that has counted them.
    void post(const std::string& player, const std::string& type, const base::Value& message);
    base::Value takeMessages(const std::string& player, std::int64_t session = 0);  // that begins with this login

    // What others will do for a player when its time has come. Asking takes it away.
    void later(const std::string& player, std::int64_t time, const base::Value& event);
    std::vector<base::Value> due(const std::string& player, std::int64_t now);

    // Answers that were given, so that a command that comes again gets the same one and doesn't count twice. They are kept for a week
    // of play: a device that was away for longer asks again before it sends anything new.
    base::Value answer(const std::string& player, const std::string& token, std::int64_t now);
    void rememberAnswer(const std::string& player, const std::string& token, const base::Value& answer, std::int64_t now);
    void postAgain(const std::string& player, const std::string& token, base::Value answer);  // the messages in it

    platform::Database database;
};

}  // namespace localserver
