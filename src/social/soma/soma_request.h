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
    // As text behind its length. What is longer than the length can tell is refused: std::length_error.
    std::string writeExternal() const;
    static std::shared_ptr<SOMARequest> readExternal(std::string_view bytes);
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
SOMARequests readRequests(const base::Value& answer);  // {"requestTypes": [1, 3], "REQUEST_TYPE_GIFT": […], …}, in this order

// How many gifts the player may still send and accept, as the community network counts them. What it hasn't told is 0.
class SOMAUserAccountInfo {
    using Info = SOMAUserAccountInfoType;

public:
    SOMAUserAccountInfo() = default;
    explicit SOMAUserAccountInfo(std::string_view json);

    std::int64_t now = 0;  // in seconds since 1970: counts that have expired by then are 0

    int sentGiftLimit() const { return getUserAccountInfo(Info::SEND_GIFT_LIMIT).toInt(); }  // to one person; 0: there is none
    int acceptGiftLimit() const { return getUserAccountInfo(Info::ACCEPT_GIFT_LIMIT).toInt(); }
    int acceptedGiftCount() const { return count(Info::ACCEPTED_GIFT_COUNT, Info::ACCEPTED_GIFT_COUNT_EXPIRATION); }
    int getSentGiftCount(std::string_view userId) const {
        return count(Info::SENT_GIFT_COUNT_PER_USER, Info::SENT_GIFT_EXPIRATION_PER_USER, userId);
    }
    // The SDK counts what is sent and accepted, and tells at the next login. Until then the game does.
    void giftAccepted() { countOneMore(Info::ACCEPTED_GIFT_COUNT, Info::ACCEPTED_GIFT_COUNT_EXPIRATION); }
    void incrementSentGiftCountForUser(std::string_view userId) {
        countOneMore(Info::SENT_GIFT_COUNT_PER_USER, Info::SENT_GIFT_EXPIRATION_PER_USER, userId);
    }

    base::Value getUserAccountInfo(SOMAUserAccountInfoType type, std::string_view userId = {}) const;
    SOMAStatus setUserAccountInfo(SOMAUserAccountInfoType type, const base::Value& data, std::string_view userId = {});
    // The SDK may also tell the counts apart: {"gameaccount": {id: {"count", "expiration"}}, "facebook": …, "gamecenter": …}
    void setPerUserData(std::string_view text);

private:
    int count(Info type, Info expiration, std::string_view userId = {}) const;
    void countOneMore(Info type, Info expiration, std::string_view userId = {});

    base::Value values_ = base::Value::record();
};

}  // namespace social
