#include "localserver/records.h"

#include <algorithm>
#include <cmath>

#include "base/encoding.h"
#include "base/log.h"
#include "base/numbers.h"
#include "localserver/network.h"

namespace localserver {
namespace {

constexpr const char* schema = R"(
    CREATE TABLE IF NOT EXISTS player (id TEXT PRIMARY KEY, secret TEXT, key TEXT UNIQUE);
    CREATE TABLE IF NOT EXISTS kept (player TEXT, key TEXT, value, changed INTEGER, UNIQUE (player, key));
    CREATE TABLE IF NOT EXISTS note (player TEXT, name TEXT, value TEXT, UNIQUE (player, name));
    CREATE TABLE IF NOT EXISTS message (player TEXT, type TEXT, message TEXT, withLogin INTEGER);
    CREATE TABLE IF NOT EXISTS answer (player TEXT, token TEXT, answer TEXT, time INTEGER, UNIQUE (player, token));
    CREATE TABLE IF NOT EXISTS later (player TEXT, time INTEGER, event TEXT);
    CREATE TABLE IF NOT EXISTS belief (player TEXT, device TEXT, key TEXT, value, UNIQUE (player, device, key));
    CREATE INDEX IF NOT EXISTS messageOfPlayer ON message (player);
    CREATE INDEX IF NOT EXISTS laterOfPlayer ON later (player);
    CREATE TABLE IF NOT EXISTS score (board TEXT, player TEXT, score INTEGER, UNIQUE (board, player));
    CREATE INDEX IF NOT EXISTS scoreOfBoard ON score (board, score);

    -- What older versions of the program have left, and maybe again since then: idle indexes, and leaderboards as notes.
    DROP INDEX IF EXISTS answerTime;
    DROP INDEX IF EXISTS answerOfPlayer;
    BEGIN;
    INSERT INTO score SELECT name, place.key, place.value FROM note, json_each(iif(json_valid(note.value), note.value, '{}')) AS place
        WHERE player = '' AND name GLOB 'leaderboard *' ON CONFLICT DO UPDATE SET score = score + excluded.score;
    DELETE FROM note WHERE player = '' AND name GLOB 'leaderboard *';
    COMMIT;
)";

// Each costs an entry for every value that changes. A guest is called like his device, and hardly has others.
std::size_t mostDevices(const std::string& player) { return isDevicesOwn(player) ? 2 : 20; }

base::Value first(const std::vector<platform::Database::Row>& rows) { return rows.empty() ? base::Value() : rows[0][0]; }

// What a damaged file has spoilt counts as lost: it must not keep the player out.
base::Value parsed(const base::Value& text) {
    base::Value value;
    if (!text.isNone()) base::guard("Game server: a damaged entry", [&] { value = base::parseJson(text.text()); });
    return value;
}

}  // namespace

Records::Records(const std::filesystem::path& file) : database(file, schema, !file.empty()) {
    database.checkWritable();
    // Nobody could log in with a key that damage has spoilt. Whoever asks gets the new one.
    database.run("UPDATE player SET key = lower(hex(randomblob(16))) WHERE key GLOB '*[^0-9a-f]*'");
}

bool Records::add(const std::string& player, const std::string& secret) {
    if (!secretOf(player).empty()) return false;
    database.run("INSERT INTO player VALUES (?, ?, ?)", {player, secret, base::hexEncode(base::secureRandomBytes(16))});
    return true;
}

std::string Records::secretOf(const std::string& player) {
    return first(database.run("SELECT secret FROM player WHERE id = ?", {player})).text();
}
std::string Records::keyOf(const std::string& player) {
    return first(database.run("SELECT key FROM player WHERE id = ?", {player})).text();
}
void Records::restoreSecret(const std::string& player, const std::string& secret) {
    database.run("UPDATE player SET secret = ?1 WHERE id = ?2 AND secret IS NOT ?1", {secret, player});
}
Records::Identity Records::identityOf(const std::string& player) {
    const auto rows = database.run(
        "SELECT id, secret FROM player JOIN note AS device ON device.player = id AND device.name = 'device' "
        "LEFT JOIN note AS session ON session.player = id AND session.name = 'session' "
        "WHERE device.value = json_quote(id) AND ? IN ('', id) "
        "ORDER BY iif(json_valid(session.value), session.value ->> 'lastLoginTime', 0) DESC LIMIT 1",
        {player});
    return rows.empty() ? Identity() : Identity{rows[0][0].text(), rows[0][1].text()};
}

std::string Records::playerOf(const std::string& key) { return first(database.run("SELECT id FROM player WHERE key = ?", {key})).text(); }

std::int64_t Records::arrivalOf(const std::string& player) { return note(player, arrival).toInt64(); }

void Records::forgetIdleGuests(std::int64_t now) {
    constexpr int some = 200;
    constexpr std::int64_t day = 24 * 3600;
    platform::Database::Transaction changes(database);
    for (const auto& row : database.run("SELECT rowid, id FROM player WHERE rowid > ? ORDER BY rowid LIMIT ?", {lookedAt_, some})) {
        const std::string player = row[1].text();
        if (const std::int64_t age = now / 1000 - arrivalOf(player); age >= 0 && age < day) break;  // all others came later
        if (isDevicesOwn(player) && !hasDoneAnything(player)) {
            forget(player);
            for (const char* const rest : {"note WHERE player", "player WHERE id"})
                database.run("DELETE FROM " + std::string(rest) + " = ?", {player});
        } else {
            lookedAt_ = row[0].toInt64();
        }
    }
    changes.commit();
}

bool Records::hasRoomFor(const std::string& player, std::int64_t arrival) const {
    return !latestGuest || arrival <= *latestGuest || !isDevicesOwn(player);
}

base::Value Records::value(const std::string& player, const std::string& key) {
    return first(database.run("SELECT value FROM kept WHERE player = ? AND key = ?", {player, key}));
}

base::Value Records::values(const std::string& player) {
    base::Value::Record values;
    for (const auto& row : database.run("SELECT key, value FROM kept WHERE player = ? ORDER BY rowid", {player}))
        values[row[0].text()] = row[1];
    return values;
}

bool Records::keep(const std::string& player, const std::string& key, const base::Value& value, std::int64_t time,
                   const base::Value& device) {
    const std::int64_t told = first(database.run("SELECT changed FROM kept WHERE player = ? AND key = ?", {player, key})).toInt64();
    if (time <= 0 && told > 0) return false;
    write(player, key, value, time, device);
    return true;
}

void Records::credit(const std::string& player, const std::string& key, std::int64_t amount) {
    write(player, key, base::toInt64(std::trunc(value(player, key).number()) + static_cast<double>(amount)), 0, {});
}

void Records::write(const std::string& player, const std::string& key, const base::Value& value, std::int64_t time,
                    const base::Value& device) {
    database.run(
        "INSERT OR IGNORE INTO belief SELECT player, device.key, ?, ? FROM note, json_each(iif(json_valid(note.value), note.value, '{}')) "
        "AS device WHERE player = ? AND name = 'devices' AND device.key IS NOT ?",
        {key, this->value(player, key), player, device});
    database.run(
        "INSERT INTO kept (player, key, value, changed) VALUES (?, ?, ?, ?) ON CONFLICT DO UPDATE "
        "SET value = excluded.value, changed = max(changed, excluded.changed)",
        {player, key, value, time});
}

bool Records::hasPlayed(const std::string& player) {
    return !database.run("SELECT 1 FROM kept WHERE player = ? AND changed > 0 LIMIT 1", {player}).empty();
}

bool Records::hasDoneAnything(const std::string& player) {
    constexpr const char* others =
        "SELECT 1 FROM note WHERE player = ? AND name NOT IN ('since', 'device', 'devices', 'session') AND value <> 'null' LIMIT 1";
    return hasPlayed(player) || !database.run(others, {player}).empty();
}

std::int64_t Records::lengthOf(const std::string& player) {
    return first(database.run("SELECT sum(length(key) + length(value) + ?) FROM kept WHERE player = ?", {overhead, player})).toInt64();
}

std::int64_t Records::meet(const std::string& player, const std::string& device) {
    base::Value devices = note(player, "devices");
    const std::int64_t latest = devices[device].toInt64();
    devices.mutableEntries().erase(device);
    while (devices.size() >= mostDevices(player)) {
        const std::string oldest = devices.entries().at(0).first;
        devices.mutableEntries().erase(oldest);
        database.run("DELETE FROM belief WHERE player = ? AND device = ?", {player, oldest});
    }
    setNote(player, "devices", devices.set(device, latest));
    database.run("DELETE FROM belief WHERE player = ? AND device = ?", {player, device});
    return latest;
}

bool Records::hasForgotten(const std::string& player, const std::string& device) {
    const base::Value devices = note(player, "devices");
    return devices.size() >= mostDevices(player) && !devices.has(device);
}

bool Records::takeNews(const std::string& player, const std::string& device, std::int64_t time) {
    if (hasForgotten(player, device)) return true;
    base::Value devices = note(player, "devices");
    if (time <= devices[device].toInt64()) return false;
    setNote(player, "devices", devices.set(device, time));
    return true;
}

base::Value Records::believed(const std::string& player, const std::string& device, const std::string& key) {
    const auto rows = database.run("SELECT value FROM belief WHERE player = ? AND device = ? AND key = ?", {player, device, key});
    return rows.empty() ? value(player, key) : rows[0][0];
}

void Records::believe(const std::string& player, const std::string& device, const std::string& key, const base::Value& value) {
    if (value == this->value(player, key))
        database.run("DELETE FROM belief WHERE player = ? AND device = ? AND key = ?", {player, device, key});
    else
        database.run("INSERT OR REPLACE INTO belief VALUES (?, ?, ?, ?)", {player, device, key, value});
}

base::Value Records::note(const std::string& player, const std::string& name) {
    return parsed(first(database.run("SELECT value FROM note WHERE player = ? AND name = ?", {player, name})));
}

void Records::setNote(const std::string& player, const std::string& name, const base::Value& value) {
    database.run("INSERT INTO note VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET value = excluded.value",
                 {player, name, base::writeJson(value)});
}

std::int64_t Records::score(const std::string& board, const std::string& player) {
    return first(database.run("SELECT score FROM score WHERE board = ? AND player = ?", {board, player})).toInt64();
}

void Records::addScore(const std::string& board, const std::string& player, std::int64_t amount) {
    database.run("INSERT OR REPLACE INTO score VALUES (?, ?, ?)", {board, player, score(board, player) + amount});  // a new row
}

void Records::takeScore(const std::string& board, const std::string& from, const std::string& to) {
    database.run("UPDATE OR REPLACE score SET player = ? WHERE board = ? AND player = ?", {to, board, from});
}

std::vector<Records::Place> Records::best(const std::string& board, std::int64_t most) {
    std::vector<Place> places;  // of two with as many points, whoever had them first
    for (const auto& row :
         database.run("SELECT player, score FROM score WHERE board = ? ORDER BY score DESC, rowid LIMIT ?", {board, most}))
        places.push_back({row[0].text(), row[1].toInt64()});
    return places;
}

std::int64_t Records::countAbove(const std::string& board, std::int64_t score) {
    return first(database.run("SELECT count(*) FROM score WHERE board = ? AND score > ?", {board, score})).toInt64();
}

void Records::copyProgress(const std::string& from, const std::string& to) {
    for (const char* const copy : {
             "INSERT OR REPLACE INTO kept (player, key, value, changed) "
             "SELECT ?, key, value, changed FROM kept WHERE player = ? ORDER BY rowid",
             "INSERT OR IGNORE INTO note SELECT ?, name, value FROM note WHERE player = ? AND name <> 'accounts'",  // in social networks
             "INSERT INTO message SELECT ?, type, message, withLogin FROM message WHERE player = ? ORDER BY rowid",
         })
        database.run(copy, {to, from});
}

void Records::forget(const std::string& player) {
    for (const char* const part : {"kept WHERE", "belief WHERE", "message WHERE", "later WHERE",
                                   "note WHERE name NOT IN ('since', 'device', 'devices', 'session', 'accounts', 'connected') AND"})
        database.run("DELETE FROM " + std::string(part) + " player = ?", {player});
}

void Records::post(const std::string& player, const std::string& type, const base::Value& message, const base::Value& credited) {
    database.run("INSERT INTO message VALUES (?, ?, ?, 0)", {player, type, base::writeJson(message)});
    for (const auto& [key, amount] : credited.entries()) credit(player, key, amount.toInt64());
    if (credited.size() > 0) post(player, "credited", credited);
}

base::Value Records::takeMessages(const std::string& player, std::int64_t session) {
    database.run("DELETE FROM message WHERE player = ? AND withLogin BETWEEN 1 AND ?", {player, value(player, "messages_heard").toInt64()});
    base::Value messages = base::Value::record();
    constexpr std::int64_t most = 1000;  // the others wait for the next answer
    const auto rows =
        database.run("SELECT type, message, rowid FROM message WHERE player = ? AND (withLogin = 0 OR ?) ORDER BY rowid LIMIT ?",
                     {player, session > 0, most});
    if (rows.empty()) return messages;
    for (const auto& row : rows)
        if (const base::Value message = parsed(row[1]); !message.isNone())
            messages.mutableEntries()[row[0].text()].push(base::Value::record({{"message", message}}));
    if (session > 0)
        database.run("UPDATE message SET withLogin = ? WHERE player = ? AND rowid <= ?", {session, player, rows.back()[2]});
    else
        database.run("DELETE FROM message WHERE player = ? AND withLogin = 0 AND rowid <= ?", {player, rows.back()[2]});
    return messages;
}

void Records::later(const std::string& player, std::int64_t time, const base::Value& event) {
    database.run("INSERT INTO later VALUES (?, ?, ?)", {player, time, base::writeJson(event)});
}

std::vector<base::Value> Records::due(const std::string& player, std::int64_t now) {
    std::vector<base::Value> events;
    const auto rows = database.run("SELECT event FROM later WHERE player = ? AND time <= ? ORDER BY time, rowid", {player, now});
    for (const auto& row : rows)
        if (const base::Value event = parsed(row[0]); !event.isNone()) events.push_back(event);
    if (!rows.empty()) database.run("DELETE FROM later WHERE player = ? AND time <= ?", {player, now});
    return events;
}

base::Value Records::answer(const std::string& player, const std::string& token, std::int64_t now) {
    constexpr std::int64_t day = 24 * 3600 * 1000;
    const auto rows = database.run("SELECT answer, time FROM answer WHERE player = ? AND token = ?", {player, token});
    if (rows.empty()) return {};
    if (rows[0][1].toInt64() < now - day)  // whoever still asks for it may do so again
        database.run("UPDATE answer SET time = ? WHERE player = ? AND token = ?", {now, player, token});
    return parsed(rows[0][0]);
}

void Records::rememberAnswer(const std::string& player, const std::string& token, const base::Value& answer, std::int64_t now) {
    database.run("INSERT OR REPLACE INTO answer VALUES (?, ?, ?, ?)", {player, token, base::writeJson(answer), now});
}

void Records::forgetAnswers(const std::string& player, std::int64_t now) {
    const std::int64_t days = note(player, "devices").size() > 1 ? 90 : 7;
    database.run("DELETE FROM answer WHERE player = ? AND time < ?", {player, now - days * 24 * 3600 * 1000});
}

void Records::postAgain(const std::string& player, const std::string& token, base::Value answer) {
    for (const auto& [type, messages] : answer["messages"].entries())
        for (const base::Value& each : messages.items()) post(player, type, each["message"]);
    answer.set("messages", base::Value::record());
    database.run("UPDATE answer SET answer = ? WHERE player = ? AND token = ?", {base::writeJson(answer), player, token});
}

void Records::limitGrowth() {
    constexpr std::int64_t step = 1024;  // pages of 4 KB; few limits, since each is a statement of its own
    const std::int64_t steps = database.run("PRAGMA page_count").at(0).at(0).toInt64() / step;
    database.run("PRAGMA max_page_count=" + std::to_string((steps + 2) * step));
}

}  // namespace localserver
