#include "localserver/server.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/encoding.h"
#include "base/log.h"
#include "base/text.h"
#include "localserver/world.h"

namespace localserver {
namespace {

using platform::HttpAnswer;
using Local = platform::Http::LocalAnswer;

// The batch of a request: a field of its form, or all that follows in the query, where "&", "=" and "+" may stand as they are.
std::string batchText(const platform::HttpRequest& request) {
    constexpr std::string_view mark = "?batch=";
    const std::size_t at = request.address.find(mark);
    return at == std::string::npos ? request.field("batch") : base::uriDecode(request.address.substr(at + mark.size())).value_or("");
}

std::string timeText(std::int64_t now) {
    const base::Date date = base::Date::utc(now);
    return fmt::format("{:04}-{:02}-{:02} {:02}:{:02}:{:02},{:03}", date.year, date.month, date.day, date.hour, date.minute, date.second,
                       now % 1000);
}

base::Value entry(int status, const base::Value& result, const std::string& reason = {}) {
    base::Value made = base::Value::record({{"status", status}, {"result", result}, {"messages", base::Value::record()}});
    if (!reason.empty()) made.set("reason", reason);
    return made;
}

// Players, devices and tokens. They are written into many a note.
bool isName(const base::Value& text) {
    constexpr std::size_t longest = 100;
    return text.text().size() <= longest;
}

// The longest command of a game asks for the scores of all friends: 5,000 at most.
bool isSensible(const base::Value& command) {
    constexpr std::size_t longest = 1 << 17;
    const base::Value& arguments = command["args"];
    return isName(command["token"]) && isName(arguments["playerId"]) && isName(arguments["deviceId"]) &&
           base::writeJson(command).size() <= longest;
}

// Amounts are whole or broken numbers that a game can reach.
bool plausible(const base::Value& amount) {
    constexpr double most = 1e12;
    return amount.isNone() || (amount.number() >= 0 && amount.number() <= most);
}

Content withoutWorld(Content content) {
    content.world = [] { return base::Value(); };
    content.testStoreReceipt.clear();
    return content;
}

// Before the login only the command tells.
std::string deviceOf(const base::Value& batch) { return (batch.has("deviceId") ? batch : batch["commands"][0]["args"])["deviceId"].text(); }

}  // namespace

Server::Server(const std::filesystem::path& database, Content content, std::string siteKey)
    : playsWorld(siteKey.empty()),
      records(database),
      siteKey_(std::move(siteKey)),
      content_(siteKey_.empty() ? std::move(content) : withoutWorld(std::move(content))) {}

Local Server::answer(const platform::HttpRequest& request, std::int64_t now) {
    const Trouble suffered = trouble.requests > 0 ? trouble : Trouble{};
    if (trouble.requests > 0) --trouble.requests;
    Local result{.delay = suffered.delay};
    if (suffered.kind == Trouble::Kind::refuse) result.answer.failure = HttpAnswer::Failure::unreachable;
    if (suffered.kind == Trouble::Kind::silent) result.silent = true;
    result.answer.status = suffered.httpStatus;
    if (suffered.kind == Trouble::Kind::refuse || result.silent || suffered.httpStatus != 0) return result;

    if (request.method == platform::HttpRequest::Method::get) {
        result.answer = answerGet(request.address);
        return result;
    }
    const std::optional<base::Value> batch = readBatch(request);
    result.answer = batch ? answer(*batch, now, suffered) : HttpAnswer{.status = 400};
    if (result.answer.status != 200) return result;
    if (suffered.kind == Trouble::Kind::dieAfterCommit) result.answer.body.clear();
    if (suffered.kind == Trouble::Kind::cutShort) result.answer.body.resize(result.answer.body.size() / 2);
    if (suffered.kind != Trouble::Kind::none) result.answer.failure = HttpAnswer::Failure::cutShort;
    return result;
}

// Three months without a connection bring 25,000 commands. Millions of numbers would take seconds, and all memory.
std::optional<base::Value> readBatch(const platform::HttpRequest& request) try {
    constexpr std::size_t mostCommands = 30000, mostValues = 5000, mostCommas = 20 * mostCommands;
    const std::string text = batchText(request);
    if (static_cast<std::size_t>(std::ranges::count(text, ',')) > mostCommas) return std::nullopt;
    base::Value batch = base::parseJson(text);
    const bool isFromGame = batch["commands"].size() <= mostCommands && batch["values"].size() <= mostValues && isName(deviceOf(batch));
    return isFromGame ? std::optional(std::move(batch)) : std::nullopt;
} catch (const base::ParseError&) {
    return std::nullopt;
}

HttpAnswer Server::answer(const base::Value& batch, std::int64_t now, const Trouble& trouble) try {
    const std::string player = records.latestGuest ? records.playerOf(batch["authKey"].text()) : "";
    if (!player.empty() && !records.hasRoomFor(player, records.arrivalOf(player))) return {.status = 503};
    return {.status = 200, .body = answerBatch(batch, now, trouble)};
} catch (const platform::DatabaseError& error) {  // nothing of it counts until it can be kept
    report(error.what() + fmt::format(" The request had {} KB.", base::writeJson(batch).size() / 1024));
    return {.status = error.diskFull ? HttpAnswer::diskFull : HttpAnswer::cantBeKept};
}

HttpAnswer answerPicture(const std::optional<std::string>& picture) {
    if (!picture) return {.status = 503};
    return picture->empty() ? HttpAnswer{.status = 404} : HttpAnswer{.status = 200, .body = *picture};
}

// The portraits of friends, for those who have only an address: ".../portraits/10006945610009911.png". All else asks whether somebody is
// here.
HttpAnswer Server::answerGet(const std::string& address) const {
    constexpr std::string_view folder = "/portraits/", ending = ".png";
    const std::size_t at = address.rfind(folder);
    if (at == std::string::npos) return {.status = 200, .body = "OK"};
    const std::string name = address.substr(at + folder.size());
    return answerPicture(portraitOf(content_, name.substr(0, name.find(ending))));
}

std::string Server::answerBatch(const base::Value& batch, std::int64_t now, const Trouble& trouble) {
    complaints_ = 0;
    records.limitGrowth();
    std::optional<platform::Database::Transaction> changes(std::in_place, records.database);
    const std::string player = records.playerOf(batch["authKey"].text());
    Device device(records, content_, player, deviceOf(batch));
    const std::string latest = records.note(player, "device").text();
    const bool isOvertaken = !player.empty() && !device.id.empty() && !latest.empty() && device.id != latest && batch.has("lastLoginTime");
    if (!player.empty()) {
        findLostAnswers(device, batch["commands"], now);
        keepValues(device, batch["values"]);
        Asked asked{records, content_, device, {}, now};
        letWorldAnswer(asked, player);
    }

    constexpr std::size_t most = 4 << 20;  // a thousand times what a login gets; the game asks again for the rest
    const std::string later = base::writeJson(entry(retryStatus, {}));
    std::string data;  // written at once: nobody has to wait for that in the end
    bool isOver = false;
    for (const base::Value& command : batch["commands"].items()) {
        if (!data.empty() && !isOver && !hasTime()) {
            changes->commit();
            isOver = !letOthersGo();
            changes.emplace(records.database);
        }
        if (!data.empty()) data += ',';
        if (isOver || data.size() > most) {
            data += later;
            continue;
        }
        const bool troubled = trouble.status != 0 && (trouble.action.empty() || trouble.action == command["action"].text());
        const base::Value refusal = troubled               ? entry(trouble.status, {}, "This status was asked for.")
                                    : isOvertaken          ? entry(mismatchStatus, "elsewhere", "Another device has logged in.")
                                    : !isSensible(command) ? entry(warningStatus, {}, "No game says that much.")
                                                           : base::Value();
        data += base::writeJson(answerOnce(batch, command, device, refusal, now));
    }
    if (data.size() > most) report("an answer to " + player + " was too long.");
    changes->commit();
    if (isSite(batch)) records.database.run("PRAGMA wal_checkpoint");  // what was paid for outlasts a power cut
    std::string answer = base::writeJson(base::Value::record({{"protocolVersion", 1},
                                                              {"serverTimestamp", now / 1000},
                                                              {"serverTime", timeText(now)},
                                                              {"hasSite", !siteKey_.empty()}}));  // which says who is who
    answer.pop_back();
    return answer + ",\"data\":[" + data + "]}";
}

// A command that comes again tells that its answer was lost, with all that it credited.
void Server::findLostAnswers(Device& device, const base::Value& commands, std::int64_t now) {
    std::vector<std::string> tokens;
    for (const base::Value& command : commands.items()) tokens.push_back(command["token"].text());
    for (const std::string& token : eachOnce(tokens)) device.miss(records.answer(device.player, token, now));
}

void Server::keepValues(Device& device, const base::Value& values) {
    std::int64_t latest = 0;
    for (const auto& [key, entry] : values.entries()) latest = std::max(latest, entry[1].toInt64());
    if (values.size() == 0 || !records.takeNews(device.player, device.id, latest)) return;
    for (const auto& [key, entry] : values.entries()) {
        if (entry[0].isNumber() || entry[0].isText())
            device.tell(key, entry[0], entry[1].toInt64());
        else
            report("the value " + key + " is neither a number nor a text.");
    }
}

// What has been here gets the same answer again. Messages go along where somebody reads them: before the login a game can do nothing with
// them, another device may still play, and beside a refusal nobody looks. They wait for whoever asks next.
base::Value Server::answerOnce(const base::Value& batch, const base::Value& command, Device& device, const base::Value& refusal,
                               std::int64_t now) {
    const std::string& player = device.player;
    const bool login = command["action"].text() == "player.login";
    const std::string token = player.empty() || login ? "" : command["token"].text();
    const bool listens = batch["pickupMessages"].truthy();
    if (const base::Value given = token.empty() ? base::Value() : records.answer(player, token, now); !given.isNone()) {
        if (!listens && given["messages"].size() > 0) records.postAgain(player, token, given);
        return given.has("result") ? given : carryOut(command, device, isSite(batch), now).set("messages", given["messages"]);
    }
    if (!refusal.isNone()) return refusal;
    const int before = records.database.changes();
    base::Value answer = carryOut(command, device, isSite(batch), now);
    const bool succeeds = answer["status"] == 0, onlyAsks = records.database.changes() == before;
    if (!player.empty() && (listens || login) && succeeds)
        answer.set("messages", records.takeMessages(player, answer["result"]["liveness"]["sessionId"].toInt64()));
    if (!player.empty() && !login) device.hear(answer);
    if (!token.empty()) {
        // Most commands only tell what the game has done, and refusals change nothing: they may come again as often as they like. Answers
        // to questions can be long, and are as easily given anew: only the messages that went along are kept.
        if (succeeds && records.database.changes() != before)
            records.rememberAnswer(player, token, onlyAsks ? base::Value::record({{"messages", answer["messages"]}}) : answer, now);
        records.setNote(player, "lastCommandTime", now / 1000);
    }
    return answer;
}

void Server::report(const std::string& line) {
    constexpr int most = 10;  // in one request
    if (++complaints_ <= most) base::Trace::write(base::LogLevel::warning, "Game server: " + line);
}

// Before the login nobody has a key, and a site asks for all its players.
std::string Server::whoAsks(const base::Value& batch) const {
    constexpr std::size_t most = 100;
    const base::Value &key = batch["authKey"], &first = batch["commands"][0]["args"];
    if (!key.text().empty() && !isSite(batch)) return key.text().substr(0, most);
    return (first["playerId"].text() + first["account"].text() + first["player"].text()).substr(0, most);
}

// The site may send its key as it stands in the file, with a line break behind it.
bool Server::isSite(const base::Value& batch) const {
    return !siteKey_.empty() && base::isSameSecret(base::trimString(batch["authKey"].text()), siteKey_);
}

bool Server::mayAsk(const Command& command, const std::string& inNameOf, const std::string& player, bool bySite) const {
    const bool isHis = !player.empty() && (inNameOf.empty() || inNameOf == player);
    switch (command.from) {
        case Command::From::anybody:
            return true;
        case Command::From::player:
            return isHis;
        case Command::From::tester:
            return isHis && siteKey_.empty();
        case Command::From::site:
            return bySite || playsWorld;
        case Command::From::world:
            return playsWorld;
    }
    return false;
}

base::Value Server::carryOut(const base::Value& command, Device& device, bool bySite, std::int64_t now) {
    const std::string& player = device.player;
    const std::string name = command["action"].text();
    const base::Value& arguments = command["args"];
    const Command* const known = findCommand(name);
    if (!known) {
        report("there is no command " + name.substr(0, 40) + ".");
        return entry(warningStatus, {}, "There is no such command.");
    }
    if (!mayAsk(*known, arguments["playerId"].text(), player, bySite)) return entry(mismatchStatus, {}, "This key doesn't open that.");
    for (const std::string& amount : base::split(known->amounts, " ")) {
        if (plausible(arguments[amount])) continue;
        report(name + " came with " + amount + " = " + arguments[amount].text().substr(0, 40) + ".");
        return entry(warningStatus, {}, "This amount looks wrong: " + amount + ".");
    }

    try {
        platform::Database::Transaction changes(records.database);
        Asked asked{records, content_, device, arguments, now};
        const base::Value result = known->answer(asked);
        changes.commit();
        base::Value answer = entry(0, result);
        if (asked.credited.size() > 0) answer.set("credited", asked.credited);
        return answer;
    } catch (const Refusal& refusal) {
        return entry(refusal.status, {}, refusal.what());
    } catch (const platform::DatabaseError&) {
        throw;
    } catch (const std::exception& error) {
        report(name + " failed: " + error.what());
        return entry(warningStatus, {}, error.what());
    }
}

}  // namespace localserver
