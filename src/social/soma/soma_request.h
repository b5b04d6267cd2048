#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "base/value.h"
#include "social/soma/soma_enums.h"
#include "social/soma/soma_user.h"

namespace social {

// What players send each other: invitations, gifts, and the wish for help or a gift.
class SOMARequest : public base::Object {
public:
    static std::shared_ptr<SOMARequest> fromJSON(const base::Value& json);
    base::Value toJSON() const;
    bool isGift() const { return type == SOMARequestType::GIFT || type == SOMARequestType::MATERIALS; }  // for whoever accepts it

    SOMARequestType type = SOMARequestType::GENERIC;
    std::string requestID;             // the SDK's; replies name requests by it
    std::shared_ptr<SOMAUser> sender;  // never null in what has come
    SOMAUsers recipients;
    std::string title, message, gameData, trackingCode;
    std::string requestTypeSpecificID;  // of gifts: the player's value that grows; of a wish for help: "staff_request"
    std::string requestTypeUID;         // the gate that needs help
    std::int64_t timestamp = 0;         // seconds since 1970
};

using SOMARequests = std::vector<std::shared_ptr<SOMARequest>>;

// How many gifts the player may still send and accept today, as the community network counts them.
class SOMAUserAccountInfo {
public:
    SOMAUserAccountInfo() = default;
    explicit SOMAUserAccountInfo(std::string_view json);

    int sentGiftLimit() const { return values_["sendGiftLimit"].toInt(); }  // to one person; 0: no limit
    int acceptGiftLimit() const { return values_["acceptGiftLimit"].toInt(); }
    int acceptedGiftCount() const { return values_["acceptedGiftCount"].toInt(); }
    void giftAccepted() { values_.set("acceptedGiftCount", acceptedGiftCount() + 1); }
    int getSentGiftCount(std::string_view userId) const;
    // The SDK counts what is sent, and tells at the next login. Until then the game does.
    void incrementSentGiftCountForUser(std::string_view userId);

private:
    base::Value values_ = base::Value::record();
};

}  // namespace social
