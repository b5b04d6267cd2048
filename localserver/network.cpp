#include "localserver/network.h"

#include <regex>

#include "base/encoding.h"
#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "localserver/world.h"

namespace localserver {
namespace {

using base::Value;

// The key is made at random when something is signed for the first time, and kept with the server's data.
std::string signedBy(Records& records, const char* key, const std::string& text) {
    if (records.note("", key).isNone()) records.setNote("", key, base::hexEncode(base::secureRandomBytes(32)));
    return base::hexEncode(base::hmacSha256(records.note("", key).text(), text));
}

std::string proofOf(Records& records, const std::string& account, const std::string& end) {
    return end + "." + signedBy(records, "network key", end + " " + account);
}

// Lists of players are written with other signs between them.
bool mayBeAccount(const std::string& name) {
    static const std::regex allowed(R"([A-Za-z\d._-]{1,64})");
    return std::regex_match(name, allowed);
}

constexpr const char* giftCounts = "gift counts";

// How many gifts somebody has sent and accepted, and from whom, for a day from the first one on. Where a clock was ahead, that day ends a
// day from now. The counts stay: somebody may turn the clock to and fro.
Value counts(Asked& asked, const std::string& account) {
    const std::int64_t latest = asked.now + day;
    Value known = asked.records.note(account, giftCounts);
    if (known["end"].toInt64() <= asked.now)
        return Value::record({{"end", latest}, {"accepted", 0}, {"sent", Value::record()}, {"givers", Value::record()}});
    if (known["end"].toInt64() > latest) asked.records.setNote(account, giftCounts, known.set("end", latest));
    return known;
}

constexpr int mostAccepted = 20, mostSent = 2;  // to each friend: one of one's own accord, and one in answer. So many wishes, too

std::string accountInfo(Asked& asked, const std::string& account) {
    const Value known = counts(asked, account);
    const std::int64_t end = known["end"].toInt64() / 1000;
    Value info = Value::record({{"type", "SOMAUserAccountInfo"},
                                {"sendGiftLimit", mostSent},
                                {"acceptGiftLimit", mostAccepted},
                                {"acceptedGiftCount", known["accepted"]},
                                {"acceptedGiftCountExpiration", end}});
    for (const auto& [friendId, count] : known["sent"].entries())
        info.set("sentGiftCountPerUser_" + friendId, count).set("sentGiftExpirationPerUser_" + friendId, end);
    return base::writeJson(info);
}

// Some gifts and requests wait for whoever comes for the first time. On each later day a friend has thought of him.
void welcome(Asked& asked, const std::string& account) {
    const std::int64_t today = asked.now / day;
    const Value last = asked.records.note(account, "welcomed");
    if (last == today) return;
    asked.records.setNote(account, "welcomed", today);
    if (last.isNone())
        for (const Value& waits : asked.content.world()["waiting"].items())
            putRequest(asked, waits["from"].text(), account, waits.has("gives") ? Request::gift : Request::materials,
                       (waits.has("gives") ? waits["gives"] : waits["asks"]).text());
    std::vector<Friend> givers = friendsWhoPlay(asked);
    std::erase_if(givers, [&](const Friend& person) { return last.isNone() || !person.returnsGifts; });
    if (!givers.empty())
        putRequest(asked, givers[static_cast<std::size_t>(today) % givers.size()].id, account, Request::gift, "ps_supplies");
}

// Accepts or declines requests. Gives those that were there.
Value reply(Asked& asked, const std::string& account, const Value& ids, bool accept) {
    Value box = asked.records.note(account, "requests"), known = counts(asked, account), complete = Value::list();
    for (const Value& id : ids.items()) {
        const Value request = box[id.text()];
        if (request.isNone()) continue;
        const auto type = static_cast<Request>(request["requestType"].toInt());
        const std::string sender = request["sender"].text(), item = request["requestTypeSpecificID"].text();
        if (accept && type != Request::staffing) {
            if (known["accepted"].toInt() >= mostAccepted) continue;
            known.set("accepted", known["accepted"].toInt() + 1).set("givers", known["givers"].copy().set(sender, true));
        }
        if (accept && type == Request::staffing) help(asked, sender, request["requestTypeUID"].text(), account);
        box.mutableEntries().erase(id.text());
        complete.push(id);
    }
    asked.records.setNote(account, "requests", box);
    asked.records.setNote(account, giftCounts, known);
    return Value::record({{"complete", complete}});
}

// A gate that is still shut, and he hasn't helped there.
bool needsHelp(const Asked& asked, const std::string& player, const std::string& gate, const std::string& friendId) {
    constexpr int open = 2;
    return asked.records.value(player, gate).toInt() < open &&
           !base::has(asked.records.note(player, "helpers")[gate].items(), Value(friendId));
}

}  // namespace

bool isDevicesOwn(const std::string& player) {
    static const std::regex name(R"([\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12})", std::regex::icase);
    return std::regex_match(player, name);
}

std::string accountNamed(const std::string& name) {
    return mayBeAccount(name) && !isDevicesOwn(name) ? name : base::hexEncode(base::sha1(name));
}

std::string signAccount(Records& records, const std::string& account, std::int64_t now) {
    return proofOf(records, account, base::numberToText(now + day));
}

bool isSigned(Records& records, const std::string& account, const std::string& proof, std::int64_t now) {
    const std::string end = proof.substr(0, proof.find('.')), expected = proofOf(records, account, end);
    return !account.empty() && base::isSameSecret(proof, expected) && Value(end).toInt64() > now;
}

std::string signOrder(Records& records, const std::string& order) { return signedBy(records, "store key", order); }

Value networkLogin(Asked& asked) {
    const std::string account = asked.text("account");
    if (account.empty()) throw Refusal(mismatchStatus, "Whose account?");
    welcome(asked, account);
    return Value::record(
        {{"user_id", account}, {"proof", signAccount(asked.records, account, asked.now)}, {"account", accountInfo(asked, account)}});
}

Value pageLogin(Asked& asked) {
    const std::string account = asked.text("account");
    if (!mayBeAccount(account)) throw Refusal(mismatchStatus, "An account is 1 to 64 letters, digits, dots, dashes and underscores.");
    if (isDevicesOwn(account)) throw Refusal(mismatchStatus, "Devices name players of their own so. Put a word before it: user-" + account);
    return Value::record(
        {{"proof", signAccount(asked.records, account, asked.now)}, {"energy", giftOf(asked, "ps_supplies")["diff"].toInt()}});
}

Value networkJoin(Asked& asked) {
    constexpr int success = 0, accountIsTaken = 14, playerIsTaken = 15;
    const std::string account = asked.text("account"), player = asked.text("player"), network = asked.text("network");
    if (playsElsewhere(asked, account)) return accountIsTaken;
    Value accounts = asked.records.note(player, "accounts");
    if (accounts.has(network)) return accounts[network] == account ? success : playerIsTaken;
    asked.records.setNote(player, "accounts", accounts.set(network, account));
    return success;
}

// Whoever has an account knows everybody else in this world. They play as the world tells, or on this server.
Value networkFriends(Asked& asked) {
    const std::vector<Friend> players = friendsWhoPlay(asked);
    Value friends = Value::list();
    for (const Value& person : peopleOf(asked.content)) {
        const std::string id = person["id"].text();
        if (id == asked.text("account")) continue;
        Value shown = Value::record({{"plays", person["plays"].truthy() || !asked.records.secretOf(id).empty()}});
        for (const char* field : {"id", "first_name", "last_name", "portrait"}) shown.set(field, person[field]);
        for (const Friend& player : players)
            if (player.id == id) shown.set("level", player.level);
        friends.push(shown);
    }
    return friends;
}

Value networkRequests(Asked& asked) {
    const std::string account = asked.text("account");
    letWorldAnswer(asked, account);
    Value requests = Value::list();
    for (const auto& [id, request] : asked.records.note(account, "requests").entries()) requests.push(request);
    return requests;
}

Value networkSend(Asked& asked) {
    const std::string account = asked.text("account"), item = asked.text("item"), order = asked.text("order"), token = "sent " + order;
    if (const Value given = order.empty() ? Value() : asked.records.answer(account, token, asked.now); !given.isNone()) return given;
    const auto type = static_cast<Request>(asked.arguments["requestType"].toInt());
    if (!canBeSent(asked, type, item)) throw Refusal(refusedStatus, "Nobody can send \"" + item + "\" in this way.");
    const bool isTrial = asked.arguments["isTrial"].truthy();
    Value known = counts(asked, account), complete = Value::list();
    Value sent = known["sent"].copy();
    std::vector<std::string> recipients;
    for (const Value& recipient : asked.arguments["recipients"].items()) recipients.push_back(recipient.text());
    for (const std::string& friendId : eachOnce(recipients)) {
        if (friendId == account || !isSomebody(asked, friendId)) continue;
        if (type == Request::staffing && givesAtOnce(asked, friendId) && !needsHelp(asked, account, item, friendId)) continue;
        const bool getsAtOnce = type == Request::materials && givesAtOnce(asked, friendId);
        if (type == Request::gift || getsAtOnce) {
            const std::string count = (getsAtOnce ? "from " : "") + friendId;
            if (sent[count].toInt() >= mostSent) continue;
            sent.set(count, sent[count].toInt() + 1);
        }
        complete.push(friendId);
        if (isTrial) continue;
        // Friends of the world give once a day: else each gift would be the answer to another one.
        const bool hasGiven = type == Request::gift && known["givers"].has(friendId);
        if (!hasGiven || !asked.records.secretOf(friendId).empty()) sendRequest(asked, account, friendId, type, item);
        if (type == Request::gift) known.set("givers", known["givers"].copy().set(friendId, true));
    }
    const Value answer = Value::record({{"complete", complete}});
    if (isTrial) return answer;
    asked.records.setNote(account, giftCounts, known.set("sent", sent));
    if (!order.empty()) asked.records.rememberAnswer(account, token, answer, asked.now);
    return answer;
}

Value networkReply(Asked& asked) {
    return reply(asked, asked.text("account"), asked.arguments["requests"], asked.arguments["accept"].truthy());
}

// Everybody has a name, in the order in which they came.
Value networkGuests(Asked& asked) {
    constexpr std::size_t most = 100;
    const Value account = asked.text("account"), world = asked.content.world();
    Value ids = asked.records.note("", "guests");
    if (!ids.isList()) ids = Value::list();
    if (!base::has(ids.items(), account) && !asked.records.secretOf(account.text()).empty())
        asked.records.setNote("", "guests", ids.push(account));

    std::vector<std::string> names{world["player"]["facebook"]["first_name"].text()};
    for (const Value& stranger : world["strangers"].items()) names.push_back(stranger["first_name"].text());
    Value guests = Value::list();
    for (std::size_t i = ids.size() - std::min(ids.size(), most); i < ids.size(); ++i) {
        const std::string number = i < names.size() ? "" : " " + std::to_string(i / names.size() + 1);
        guests.push(Value::record({{"id", ids[i]}, {"first_name", names[i % names.size()] + number}}));
    }
    return guests;
}

Value storeSell(Asked& asked) {
    const std::string product = asked.text("productId"), package = asked.text("packageName");
    const std::string order = "GPA." + base::hexEncode(base::secureRandomBytes(8));
    const std::string data = base::writeJson(Value::record(
        {{"orderId", order}, {"packageName", package}, {"productId", product}, {"purchaseTime", asked.now}, {"purchaseState", 0}}));
    return Value::record({{"orderId", order},
                          {"productId", product},
                          {"signedData", data},
                          {"signature", signOrder(asked.records, data)},
                          {"packageName", package}});
}

Value sendStaffingRequests(Asked& asked) {
    const std::string gate = asked.text("staffingUid");
    if (!canBeSent(asked, Request::staffing, gate)) throw Refusal(warningStatus, "There is no such gate.");
    for (const std::string& friendId : eachOnce(base::split(asked.text("staff"), "|")))
        sendRequest(asked, asked.player, friendId, Request::staffing, gate);
    return Value::record();
}
Value acceptStaffingRequest(Asked& asked) { return reply(asked, asked.player, Value::list({asked.text("requestId")}), true); }
Value ignoreStaffingRequest(Asked& asked) { return reply(asked, asked.player, Value::list({asked.text("requestId")}), false); }

}  // namespace localserver
