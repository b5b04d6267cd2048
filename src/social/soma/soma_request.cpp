#include "social/soma/soma_request.h"

#include "base/encoding.h"
#include "base/log.h"
#include "social/soma/soma_values.h"

namespace social {
namespace {

std::string sentCountKey(std::string_view userId) { return "sentGiftCountPerUser_" + std::string(userId); }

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
    if (json["requestType"].isNumber()) request->type = json["requestType"].toInt();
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

SOMAUserAccountInfo::SOMAUserAccountInfo(std::string_view json) {
    if (json.empty()) return;
    base::guard("the player's account in the community", [&] {
        if (const base::Value values = base::parseJson(json); values.isRecord()) values_ = values;
    });
}

int SOMAUserAccountInfo::getSentGiftCount(std::string_view userId) const { return values_[sentCountKey(userId)].toInt(); }

void SOMAUserAccountInfo::incrementSentGiftCountForUser(std::string_view userId) {
    values_.set(sentCountKey(userId), getSentGiftCount(userId) + 1);
}

}  // namespace social
