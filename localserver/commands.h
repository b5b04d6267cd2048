#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/random.h"
#include "base/value.h"
#include "localserver/devices.h"
#include "localserver/records.h"

namespace localserver {

// What the server reads of the game's content.
struct Content {
    std::vector<std::string> patches = {"patches/base.json"};  // the files that make it up
    // The rows of a sheet by uid, with lists as lists; the empty value without such a sheet.
    std::function<base::Value(std::string_view sheet)> sheet = [](std::string_view) { return base::Value(); };
    std::function<base::Value()> world = [] { return base::Value(); };  // "world.json": who else plays
    std::string testStoreReceipt = {};                                  // what the test store's purchases carry; "": it is closed
    // The bytes of a file; "" when there is none, nothing while a page still waits for it.
    std::function<std::optional<std::string>(const std::string& name)> picture = [](const auto&) { return ""; };
};

constexpr const char* boughtBundles = "bundles_purchased_mobile";  // a note, and the player's value of this name from his login on

constexpr const char* gatesReached = "gates reached";  // a note: when the player came to those that open after a time, in seconds

constexpr std::int64_t day = 24 * 3600 * 1000;

// One command while it is answered.
struct Asked {
    Records& records;
    const Content& content;
    Device& device;  // who asks, proved by the key that came along; nobody's before the login
    const base::Value& arguments;
    std::int64_t now;  // milliseconds since 1970
    const std::string& player = device.player;
    base::Random random{static_cast<std::uint64_t>(now)};

    std::string text(std::string_view name) const { return arguments[name].text(); }
    std::int64_t seconds() const { return now / 1000; }

    // Gives the player amounts by key. The game adds them when it gets the answer; others hear by a message (`Records::post`).
    void credit(const base::Value& amounts) {
        for (const auto& [key, amount] : amounts.entries()) {
            records.credit(player, key, amount.toInt64());
            credited.set(key, credited[key].toInt64() + amount.toInt64());
        }
    }
    base::Value credited = base::Value::record();
};

// Thrown by an answer: the command fails with this status, and nothing that it changed counts.
struct Refusal : std::runtime_error {
    Refusal(int status, const std::string& reason) : std::runtime_error(reason), status(status) {}
    int status;
};

// The game sends a command again, logs in again, only logs a line, or starts anew.
constexpr int retryStatus = 914, mismatchStatus = 917, warningStatus = 922, refusedStatus = 924;

// "5*ps_hardCash"
struct Reward {
    explicit Reward(std::string_view item);
    std::int64_t amount;
    std::string key;
};
base::Value sumOf(const base::Value& rewards);  // of a list of them: {"ps_hardCash": 5}
// What follows the weight of one entry of a list such as ["3|tier_a", "1|tier_b"], drawn by weight.
std::string draw(Asked& asked, const base::Value& entries);

struct Command {
    std::string_view name;
    base::Value (*answer)(Asked& asked);  // gives the result
    std::string_view amounts = {};        // arguments that are amounts: never negative, never absurd
    // Who may ask. Where the world is played, everybody may do what else only the site does. Testers are players, but of no site.
    enum class From { player, anybody, site, world, tester } from = From::player;
};

const Command* findCommand(std::string_view name);
std::vector<std::string> eachOnce(const std::vector<std::string>& names);  // in their order

// Before the game runs: accounts and logins.
base::Value serverTime(Asked& asked);
base::Value registerPlayer(Asked& asked);
base::Value authToken(Asked& asked);
base::Value playerSecret(Asked& asked);
base::Value joinAccounts(Asked& asked);
base::Value login(Asked& asked);
base::Value leaveNetwork(Asked& asked);
base::Value beginAnew(Asked& asked);

// Gifts of strangers and invite codes, for the logins
std::int64_t strangerRequestsToday(const Asked& asked);
void takeCodesAlong(Records& records, const std::string& from, const std::string& to);  // what friends do with them counts for `to`

// Money, prizes and boosts
bool isOnSale(const Content& content, std::string_view currency, std::int64_t now);  // "ps_hardCash": pages sell packs with more of it
base::Value verifyReceipt(Asked& asked);
base::Value moneySpent(Asked& asked);
base::Value startBoost(Asked& asked);
base::Value endBoost(Asked& asked);
base::Value adReward(Asked& asked);
base::Value gachaTurn(Asked& asked);
base::Value gachaReward(Asked& asked);

// Leaderboards
base::Value addScore(Asked& asked);
base::Value score(Asked& asked);
base::Value topPlayers(Asked& asked);
base::Value lastBoard(Asked& asked);
base::Value winners(Asked& asked);
base::Value takePrize(Asked& asked);
void takeScoresAlong(Records& records, const std::string& from, const std::string& to);  // when one goes on as the other

}  // namespace localserver
