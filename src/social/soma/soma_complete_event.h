#pragma once
#include <optional>
#include <string>

#include "social/soma/soma_request.h"
#include "social/soma/soma_values.h"

namespace social {

// The SDK tells that something is done, whoever has asked for it. Who has asked hears the answer anyway.
struct SOMACompleteEvent {
    std::string type;                         // "getFriendsComplete"
    std::optional<SOMAStatus> status{};       // as far as the SDK has said one
    base::Value result{};                     // of all networks: `readResult({result}, network)`; or else a record
    SOMARequests requests{};                  // of "getRequestsComplete"
    std::shared_ptr<SOMAUser> currentUser{};  // of "getCurrentUserComplete"
    std::string imageByteArray{};             // of "getUserPhotoThumbnailComplete"

    // None when the code tells of nothing that is known. Throws when the text beside it is broken.
    static std::optional<SOMACompleteEvent> read(std::string_view code, const std::string& text);
};

}  // namespace social
