#include "localserver/world.h"

#include <algorithm>
#include <cmath>

#include "base/encoding.h"
#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"

namespace localserver {
namespace {

using base::Value;

// Between 0 and 1, the same each time for the same text.
double luck(const std::string& text) { return static_cast<unsigned char>(base::sha1(text)[0]) / 255.0; }

int lastLevel(const Asked& asked) {
    std::int64_t last = 0;
    for (const auto& [uid, row] : asked.content.sheet("Levels").entries())
        if (row["world"].text().empty()) last = std::max(last, row["level_seq"].toInt64());
    return static_cast<int>(last);
}

// The world begins when the first player of this server asks for it, by a clock that may have been ahead.
std::int64_t daysOfTheWorld(const Asked& asked) {
    constexpr const char* name = "world began";
    if (asked.records.note("", name).isNone()) asked.records.setNote("", name, asked.now);
    return std::max<std::int64_t>(0, asked.now - asked.records.note("", name).toInt64()) / 86400000;
}

// He has never been in a network: his page sends for him, and accepts, too.
bool playsInPage(const Asked& asked, const std::string& player) { return asked.records.note(player, "welcomed").isNone(); }

// To a player who gets a gift, or has asked for something.
void give(Asked& asked, const std::string& giver, const std::string& player, Request type, const std::string& item) {
    if (type == Request::staffing)
        help(asked, player, item, giver);
    else if (playsInPage(asked, player))
        asked.records.post(player, "acceptedGifts", Value::record({{"data", giftOf(asked, item)}}));
    else
        putRequest(asked, giver, player, Request::gift, item);
}

}  // namespace

std::vector<Friend> friendsWhoPlay(const Asked& asked) {
    const std::int64_t days = daysOfTheWorld(asked), last = lastLevel(asked);
    std::vector<Friend> friends;
    for (const Value& person : asked.content.world()["friends"].items()) {
        if (!person["plays"].truthy()) continue;
        const std::int64_t level = std::min(last, person["level"].toInt64() + days * person["climbs"].toInt64());
        friends.push_back({person["id"].text(), static_cast<int>(level), person["helpsAfter"].toInt64(), person["returnsGifts"].truthy()});
    }
    return friends;
}

Value::List peopleOf(const Content& content) {
    const Value world = content.world();
    Value::List people = world["friends"].items();
    people.push_back(world["player"]["facebook"]);
    return people;
}

bool isSomebody(const Asked& asked, const std::string& player) {
    return !asked.records.secretOf(player).empty() ||
           std::ranges::any_of(peopleOf(asked.content), [&](const Value& one) { return one["id"] == player; });
}

bool givesAtOnce(const Asked& asked, const std::string& player) {
    return !asked.records.secretOf(player).empty() && playsInPage(asked, player);
}

bool playsElsewhere(const Asked& asked, const std::string& account) {
    const Value friends = asked.content.world()["friends"];
    return std::ranges::any_of(friends.items(), [&](const Value& one) { return one["plays"].truthy() && one["id"].text() == account; });
}

std::optional<std::string> portraitOf(const Content& content, const std::string& person) {
    for (const Value& known : content.world()["friends"].items())
        if (known["id"].text() == person) return content.picture(known["portrait"].text());
    return "";
}

// Somewhere between two stars and a little more than three.
std::string highScoresOf(const Asked& asked, const Friend& person) {
    std::vector<std::string> scores(static_cast<std::size_t>(person.level), "0");
    for (const auto& [uid, row] : asked.content.sheet("Levels").entries()) {
        const std::int64_t number = row["level_seq"].toInt64();
        if (number < 1 || number > person.level || !row["world"].text().empty()) continue;
        const std::vector<std::string> goals = base::split(row["goal"].text(), "|");  // for one, two and three stars
        if (goals.size() < 3) continue;
        const double two = base::parseInt(goals[1]), most = base::parseInt(goals[2]) * 1.15;
        scores[static_cast<std::size_t>(number - 1)] = base::numberToText(std::round(two + (most - two) * luck(person.id + uid)));
    }
    return base::join(scores, "|");
}

std::int64_t boardScoreOf(const Friend& person, const std::string& board, double share) {
    constexpr double least = 15, most = 240;
    return static_cast<std::int64_t>((least + (most - least) * std::pow(luck(person.id + board), 2)) * share);
}

// The gifts of the content, and the presents of its calendar. There is nothing else.
Value giftOf(const Asked& asked, const std::string& item) {
    const Value gift = asked.content.sheet("Gifts")["gift_" + item];
    if (!gift.isNone()) return Value::record({{"id", gift["scalar"]}, {"diff", gift["quantity"]}});
    for (const auto& [uid, present] : asked.content.sheet("SocialGifting").entries())
        if (present["scalar"].text() == item) return Value::record({{"id", item}, {"diff", 1}});
    return {};
}

bool canBeSent(const Asked& asked, Request type, const std::string& item) {
    switch (type) {
        case Request::invite:
            return true;
        case Request::staffing:
            return asked.content.sheet("StaffGates").has(item);
        case Request::gift:
        case Request::materials:
            return !giftOf(asked, item).isNone();
    }
    return false;
}

void putRequest(Asked& asked, const std::string& sender, const std::string& receiver, Request type, const std::string& item) {
    const std::string id = base::hexEncode(base::secureRandomBytes(8));
    Value box = asked.records.note(receiver, "requests");
    box.set(id, Value::record({{"requestID", id},
                               {"sender", sender},
                               {"requestType", static_cast<int>(type)},
                               {"requestTypeSpecificID", type == Request::staffing ? "staff_request" : item},
                               {"requestTypeUID", type == Request::staffing ? item : ""},
                               {"timestamp", asked.seconds()}}));
    asked.records.setNote(receiver, "requests", box);
}

void sendRequest(Asked& asked, const std::string& sender, const std::string& receiver, Request type, const std::string& item) {
    const std::vector<Friend> friends = friendsWhoPlay(asked);
    const auto person = std::find_if(friends.begin(), friends.end(), [&](const Friend& one) { return one.id == receiver; });
    if (person == friends.end()) {
        if (asked.records.secretOf(receiver).empty()) return;  // else somebody who plays on this server
        if (!playsInPage(asked, receiver))
            putRequest(asked, sender, receiver, type, item);
        else if (type == Request::gift)
            give(asked, sender, receiver, type, item);
        else if (type != Request::invite)
            give(asked, receiver, sender, type, item);  // he has accepted
        return;
    }
    if (type == Request::invite || (type == Request::gift && !person->returnsGifts)) return;
    asked.records.later(sender, asked.now + person->helpsAfter * 1000,
                        Value::record({{"friend", receiver}, {"type", static_cast<int>(type)}, {"item", item}}));
}

void help(Asked& asked, const std::string& player, const std::string& gate, const std::string& helper) {
    Value helpers = asked.records.note(player, "helpers");
    Value all = helpers[gate].isList() ? helpers[gate].copy() : Value::list();
    if (base::has(all.items(), Value(helper))) return;
    helpers.set(gate, all.push(helper));
    asked.records.setNote(player, "helpers", helpers);
    asked.records.post(player, "acceptedInvites",
                       Value::record({{"data", Value::record({{"staffCountDiff", 1},
                                                              {"staffMemberIdToAppend", helper},
                                                              {"levelId", asked.content.sheet("StaffGates")[gate]["level_blocked"]}})}}));
}

void letWorldAnswer(Asked& asked, const std::string& player) {
    for (const Value& event : asked.records.due(player, asked.now))
        give(asked, event["friend"].text(), player, static_cast<Request>(event["type"].toInt()), event["item"].text());
}

}  // namespace localserver
