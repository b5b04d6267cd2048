#pragma once
#include <string>
#include <utility>
#include <vector>

#include "platform/http.h"

namespace analytics {

// Posts a form to somebody else's server. It ends by itself, and tells how to whoever wants to know.
struct URLRequestHandler {
    using Form = std::vector<std::pair<std::string, std::string>>;
    using Ended = base::Callback<void(const platform::HttpAnswer& answer)>;

    URLRequestHandler(platform::Http& http, std::string url, Form data, Ended onSuccess = {}, Ended onError = {}) {
        http.sendAndForget({.address = std::move(url), .method = platform::HttpRequest::Method::post, .form = std::move(data)},
                           [onSuccess = std::move(onSuccess), onError = std::move(onError)](const platform::HttpAnswer& answer) {
                               (answer ? onSuccess : onError)(answer);
                           });
    }
};

}  // namespace analytics
