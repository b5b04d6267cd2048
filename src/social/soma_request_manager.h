#pragma once
#include <string>
#include <string_view>

#include "social/soma_manager.h"

namespace content {
class MetaData;
}

namespace social {

class Gifts;

// Sends requests to other players and answers those that have come. Each caller hears of his own, once.
class SOMARequestManager : public base::Object {
public:
    using Ended = ISocialNetworks::Ended;
    using Replied = ISocialNetworks::Replied;
    static constexpr const char* STAFFING_ID = "staff_request";

    SOMARequestManager(frame::SystemContext& context, SOMAManager& networks) : context_(context), networks_(networks) {}

    SOMARequests requests;  // as they were fetched last, without those that were answered

    void sendRequest(SOMARequestType type, std::string_view giftID, const SOMAUsers& recipients, Ended ended,
                     std::string_view giftDisplayName);
    void fetch(Ended ended);
    void reply(SOMAReplyType type, const SOMARequests& requests, Replied replied);

private:
    SOMARequest write(SOMARequestType type, std::string_view giftID, std::string_view giftDisplayName) const;
    void countGifts(const SOMARequest& request);
    void take(const base::Value& payload);
    SOMARequests complete(SOMAReplyType type, const SOMARequests& asked, const base::Value& payload);
    Gifts& gifts() const;

    frame::SystemContext& context_;
    SOMAManager& networks_;
};

}  // namespace social
