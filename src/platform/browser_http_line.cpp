#include "platform/http_line.h"

namespace platform {

struct HttpLine::Work {};

HttpLine::HttpLine() = default;
HttpLine::~HttpLine() = default;

std::shared_ptr<HttpLine::Transfer> HttpLine::send(const HttpRequest&) {
    auto transfer = std::make_shared<Transfer>();
    transfer->ended = HttpAnswer::Failure::unreachable;
    return transfer;
}

void HttpLine::run() {}

}  // namespace platform
