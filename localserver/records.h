#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/value.h"
#include "platform/database.h"

namespace localserver {

// What the server keeps: who its players are, the values of their game, and notes of its own about them.
class Records {
public:
    explicit Records(const std::filesystem::path& file);  // an empty path: in memory

    // Players. Each has a secret that signs its tokens, and a key that its commands carry.
    bool add(const std::string& player, const std::string& secret);  // false when there is one with this name
    std::string secretOf(const std::string& player);                 // "" when there is no such player
    std::string keyOf(const std::string& player);
    void restoreSecret(const std::string& player, const std::string& secret);  // for those whose word is enough: where it was spoilt
    // For a device that has lost its own player's secret, or the name, too ("": who played last). Both are "" when nobody fits.
    struct Identity {
        std::string player, secret;
    };
    Identity identityOf(const std::string& player);
    std::string playerOf(const std::string& key);

    // Anybody can invent guests. So those who have done nothing but come are forgotten after a day, some with each call: a game registers
    // its guest anew. And where the disk is nearly full, whoever has come since a certain time has to wait, and all others play on.
    static constexpr const char* arrival = "since";     // a note: when somebody came for the first time, in seconds
    std::int64_t arrivalOf(const std::string& player);  // 0: before that was noted
    void forgetIdleGuests(std::int64_t now);
    bool hasRoomFor(const std::string& player, std::int64_t arrival) const;
    std::optional<std::int64_t> latestGuest;

    // Values of the game: numbers and texts. Without the time at which a device has changed it, one doesn't replace what devices have
    // told: false. What `device`, which tells it, believes from now on is for the caller to say.
    base::Value value(const std::string& player, const std::string& key);
    base::Value values(const std::string& player);
    bool keep(const std::string& player, const std::string& key, const base::Value& value, std::int64_t time = 0,
              const base::Value& device = {});
    void credit(const std::string& player, const std::string& key, std::int64_t amount);
    bool hasPlayed(const std::string& player);         // a device has told something
    bool hasDoneAnything(const std::string& player);   // but come
    static constexpr std::int64_t overhead = 200;      // what a value takes beside its letters
    std::int64_t lengthOf(const std::string& player);  // of all his values, with their names and overhead

    // The player's devices. At its login each believes what is kept here. When a value changes, all go on believing what it was before,
    // until they are known to believe something else (devices.h).
    std::int64_t meet(const std::string& player, const std::string& device);  // gives the time of the latest news there
    bool hasForgotten(const std::string& player, const std::string& device);  // so many others have come since that it may have been one
    bool takeNews(const std::string& player, const std::string& device, std::int64_t time);  // false: it has been here before
    base::Value believed(const std::string& player, const std::string& device, const std::string& key);
    void believe(const std::string& player, const std::string& device, const std::string& key, const base::Value& value);

    // Whatever else the server remembers. Notes of nobody ("") are the server's own.
    base::Value note(const std::string& player, const std::string& name);
    void setNote(const std::string& player, const std::string& name, const base::Value& value);

    // Leaderboards
    struct Place {
        std::string player;
        std::int64_t score;
    };
    std::int64_t score(const std::string& board, const std::string& player);
    void addScore(const std::string& board, const std::string& player, std::int64_t amount);
    void takeScore(const std::string& board, const std::string& from, const std::string& to);
    std::vector<Place> best(const std::string& board, std::int64_t most);
    std::int64_t countAbove(const std::string& board, std::int64_t score);

    // To a player who is new: values, notes and messages that wait. What is noted of the new player already stays.
    void copyProgress(const std::string& from, const std::string& to);

    // Deletes all that, but not who he is and which devices he has.
    void forget(const std::string& player);

    // Messages that a player gets with the next answer: type to list, as answers carry them. Those that go out with a login, which
    // has no token, come with each one until the value "messages_heard" names a session that has counted them. What the game adds to its
    // values when it gets the message, {"ps_hardCash": 16}, counts here at once.
    void post(const std::string& player, const std::string& type, const base::Value& message, const base::Value& credited = {});
    base::Value takeMessages(const std::string& player, std::int64_t session = 0);  // that begins with this login

    // What others will do for a player when its time has come. Asking takes it away.
    void later(const std::string& player, std::int64_t time, const base::Value& event);
    std::vector<base::Value> due(const std::string& player, std::int64_t now);

    // Answers that were given, so that a command that comes again gets the same one and doesn't count twice. They are kept for
    // 90 days: so long a device may lie in a drawer while its player goes on with another one. Before it logs in, a device brings all
    // that it still waits for, so where there is no other one, the answers of the last week are enough: a power cut may cost the device
    // what it wrote last.
    base::Value answer(const std::string& player, const std::string& token, std::int64_t now);
    void rememberAnswer(const std::string& player, const std::string& token, const base::Value& answer, std::int64_t now);
    void forgetAnswers(const std::string& player, std::int64_t now);  // that are too old. It looks at all of them: once a day is enough
    void postAgain(const std::string& player, const std::string& token, base::Value answer);  // the messages in it

    // From now on the file may grow by some megabytes. What needs more fails, as on a full disk. Somebody who was offline for three months
    // brings two.
    void limitGrowth();

    platform::Database database;

private:
    std::int64_t lookedAt_ = 0;  // the last player who may stay for ever, as they came
    void write(const std::string& player, const std::string& key, const base::Value& value, std::int64_t time, const base::Value& device);
};

}  // namespace localserver
