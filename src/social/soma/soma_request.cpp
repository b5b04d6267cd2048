/*
 * Reads and writes the requests players send each other, and keeps the gift counts of the
 * community account. A request becomes JSON and back; writeExternal and readExternal put that JSON
 * behind a length. The account is one record of values, on which count and countOneMore lay the
 * rule of expiry, so now must be set before they are called.
 */
#include "social/soma/soma_request.h"

#include <algorithm>
#include <stdexcept>

#include "base/encoding.h"
#include "base/log.h"
#include "social/soma/soma_values.h"

namespace social {
namespace {

using Info = SOMAUserAccountInfoType;

constexpr std::int64_t day = 86400;

bool isPerUser(Info type) { return type == Info::SENT_GIFT_COUNT_PER_USER || type == Info::SENT_GIFT_EXPIRATION_PER_USER; }
std::string keyOf(Info type, std::string_view userId) { return type.toNativeString() + (isPerUser(type) ? "_" + std::string(userId) : ""); }

struct RequestText {
    const char* key;
    std::string SOMARequest::*field;
};
constexpr RequestText requestTexts[] = {
    {"requestID", &SOMARequest::requestID},
    {"title", &SOMARequest::title},
    {"message", &SOMARequest::message},
    {"gameData", &SOMARequest::gameData},
    {"trackingCode", &SOMARequest::trackingCode},
    {"requestTypeSpecificID", &SOMARequest::requestTypeSpecificID},
    {"requestTypeUID", &SOMARequest::requestTypeUID},
};

}  // namespace

std::shared_ptr<SOMARequest> SOMARequest::fromJSON(const base::Value& json) {
    const auto request = std::make_shared<SOMARequest>();
    // An absent type must not be read as a number: 0 would be INVITE, while the default is
    // GENERIC.
    if (!json["requestType"].isNone()) request->type = json["requestType"].toInt();
    for (const RequestText& text : requestTexts) (*request).*text.field = json[text.key].text();
    request->timestamp = json["timestamp"].toInt64();
    request->sender = SOMAUser::fromJSON(json["sender"]);
    for (const base::Value& recipient : fromSDK(json["recipients"]).items())
        if (const auto user = recipient.object<SOMAUser>()) request->recipients.push_back(user);
    return request;
}

base::Value SOMARequest::toJSON() const {
    base::Value json = base::Value::record({{"type", "SOMARequest"}, {"requestType", type.value}, {"timestamp", timestamp}});
    for (const RequestText& text : requestTexts) json.set(text.key, this->*text.field);
    return json.set("sender", sender ? sender->toJSON() : base::Value())
        .set("recipients", toSDK(base::Value::List(recipients.begin(), recipients.end())));
}

std::string SOMARequest::writeExternal() const {
    const std::string text = base::writeJson(toJSON());
    if (text.size() > 0xffff) throw std::length_error("A request of " + std::to_string(text.size()) + " bytes is too long.");
    // High byte first: 300 bytes are 0x012c, so the text begins with 0x01 and 0x2c. The braces
    // make a string of two characters; parentheses would mean a count and a character.
    return std::string{static_cast<char>(text.size() >> 8), static_cast<char>(text.size())} + text;
}

std::shared_ptr<SOMARequest> SOMARequest::readExternal(std::string_view bytes) {
    const auto byte = [&](std::size_t at) { return at < bytes.size() ? static_cast<unsigned char>(bytes[at]) : 0u; };
    // substr throws when its start lies past the end, hence the min. A length greater than what is
    // left takes just what is there, and missing length bytes count as 0.
    return fromJSON(base::parseJson(bytes.substr(std::min<std::size_t>(bytes.size(), 2), byte(0) << 8 | byte(1))));
}

// The items must be SOMARequest objects already, which fromSDK makes of them; others are skipped.
SOMARequests readRequests(const base::Value& answer) {
    SOMARequests requests;
    for (const base::Value& type : answer["requestTypes"].items())
        for (const base::Value& item : answer[SOMARequestType(type.toInt()).toNativeString()].items())
            if (const auto request = item.object<SOMARequest>()) requests.push_back(request);
    return requests;
}

// ---- What the community network counts

SOMAUserAccountInfo::SOMAUserAccountInfo(std::string_view json) {
    if (json.empty()) return;
    base::guard("the player's account in the community", [&] {
        // Text that cannot be decoded is parsed as it stands. Only a record is taken over, so that
        // values_ stays one whatever comes.
        if (const base::Value values = base::parseJson(base::uriDecode(json).value_or(std::string(json))); values.isRecord())
            values_ = values;
    });
}

base::Value SOMAUserAccountInfo::getUserAccountInfo(Info type, std::string_view userId) const {
    if (type == Info::FULL_DATA) return base::writeJson(values_);
    // Without an id there is no key to look under, so the answer is -1 rather than 0.
    return isPerUser(type) && userId.empty() ? base::Value(-1) : values_[keyOf(type, userId)];
}

SOMAStatus SOMAUserAccountInfo::setUserAccountInfo(Info type, const base::Value& data, std::string_view userId) {
    if (type.value < 0 || type.value >= Info::FULL_DATA) return SOMAStatus::INTERNAL_ERROR;
    const bool isWhole = isPerUser(type) ? !userId.empty() : data.isText() || data.isNumber();
    if (!isWhole) return SOMAStatus::INVALID_ARGUMENT;
    values_.set(keyOf(type, userId), data.isText() && !isPerUser(type) ? data : base::Value(data.toInt()));
    return SOMAStatus::SUCCESS;
}

int SOMAUserAccountInfo::count(Info type, Info expiration, std::string_view userId) const {
    const std::int64_t end = getUserAccountInfo(expiration, userId).toInt64();
    // An end of 0 means no expiry. At now = 1000 an end of 1000 has passed and gives 0, while 1001
    // still gives the stored count.
    return end > 0 && end <= now ? 0 : getUserAccountInfo(type, userId).toInt();
}

void SOMAUserAccountInfo::countOneMore(Info type, Info expiration, std::string_view userId) {
    const int before = count(type, expiration, userId);
    setUserAccountInfo(type, before + 1, userId);
    // The day starts with the first gift, and later ones do not prolong it. With now = 1000, a
    // count of 3 that ended at 900 reads as 0, becomes 1 and ends at 87400.
    if (before == 0) setUserAccountInfo(expiration, now + day, userId);
}

void SOMAUserAccountInfo::setPerUserData(std::string_view text) {
    const std::optional<std::string> json = base::uriDecode(text);
    if (text.empty() || !json) return;
    base::guard("gifts sent to each friend", [&] {
        const base::Value told = base::parseJson(*json);
        base::Value users = base::Value::record();
        // An id told by two networks keeps the counts of the later one in this list.
        for (const char* const network : {"gameaccount", "facebook", "gamecenter"})
            for (const auto& [id, counts] : told[network].entries())
                users.set(id, base::Value::record({{"count", counts["count"].toInt()}, {"expiration", counts["expiration"].toInt()}}));
        values_.set("sentGiftPerUserDetails", users);
    });
}

}  // namespace social
