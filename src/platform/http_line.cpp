/*
 * Carries requests over the network through one libcurl multi handle. send adds a transfer to it,
 * and run moves all of them on without blocking, refreshes their counters and notes how they
 * ended. Whoever called send owns the transfer, while the line keeps weak pointers, so letting go
 * of the last reference hangs up. Transfers have to die before the HttpLine, because they take
 * themselves off its handle.
 */
#include "platform/http_line.h"

#include <curl/curl.h>

#include "base/text.h"

namespace platform {
namespace {

using Failure = HttpAnswer::Failure;

bool isOnThisMachine(std::string_view address) {
    const std::string host = base::lowerCase(address.substr(std::min(address.size(), address.find("//") + 2)));
    return base::startsWith(host, "localhost") || base::startsWith(host, "127.") || base::startsWith(host, "[::1]");
}

// A name that can't be resolved, a refused connection and a failed TLS handshake fall to the
// default.
Failure failureOf(CURLcode code) {
    switch (code) {
        case CURLE_OK:
            return Failure::none;
        case CURLE_OPERATION_TIMEDOUT:
            return Failure::timedOut;
        case CURLE_URL_MALFORMAT:
        case CURLE_UNSUPPORTED_PROTOCOL:
        case CURLE_TOO_MANY_REDIRECTS:
            return Failure::badAddress;
        case CURLE_PARTIAL_FILE:
        case CURLE_GOT_NOTHING:
        case CURLE_SEND_ERROR:
        case CURLE_RECV_ERROR:
            return Failure::cutShort;
        default:
            return Failure::unreachable;
    }
}

struct Transfer : HttpLine::Transfer {
    Transfer(CURLM* line, const HttpRequest& request);
    // The handle leaves the line before it is cleaned up, as libcurl demands; form and headers,
    // which it points to, are destroyed after that.
    ~Transfer() override {
        curl_multi_remove_handle(line, handle);
        curl_easy_cleanup(handle);
    }
    void look();

    CURLM* const line;
    CURL* const handle = curl_easy_init();
    // libcurl copies neither the form nor the list of headers, so both live as long as the handle.
    std::string form{};
    std::unique_ptr<curl_slist, void (*)(curl_slist*)> headers{nullptr, curl_slist_free_all};
};

Transfer::Transfer(CURLM* line, const HttpRequest& request) : line(line) {
    // libcurl takes a return value other than count as an error and ends the transfer. The plus
    // sign makes a plain function pointer of the lambda, which a variadic call needs.
    const auto write = +[](char* bytes, std::size_t, std::size_t count, void* receiver) {
        static_cast<Transfer*>(receiver)->body.append(bytes, count);
        return count;
    };
    curl_easy_setopt(handle, CURLOPT_URL, request.address.c_str());
    // run finds its way from a finished handle back to the transfer by this pointer.
    curl_easy_setopt(handle, CURLOPT_PRIVATE, this);
    curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, write);
    curl_easy_setopt(handle, CURLOPT_WRITEDATA, this);
    curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(handle, CURLOPT_BUFFERSIZE, 256L * 1024);
    curl_easy_setopt(handle, CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(request.connectTimeout));
    curl_easy_setopt(handle, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(handle, CURLOPT_MAXREDIRS, 5L);
    curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, "http,https");
    // Without this limit a redirect could lead to a scheme that Http::Work::start refuses.
    curl_easy_setopt(handle, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    if (isOnThisMachine(request.address)) curl_easy_setopt(handle, CURLOPT_PROXY, "");
    if (request.method == HttpRequest::Method::post) {
        form = HttpLine::formText(request);
        curl_easy_setopt(handle, CURLOPT_POSTFIELDS, form.c_str());
        // With the size given, libcurl doesn't look for a terminating zero.
        curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(form.size()));
        headers.reset(curl_slist_append(nullptr, ("Content-Type: " + request.contentType).c_str()));
        curl_easy_setopt(handle, CURLOPT_HTTPHEADER, headers.get());
    }
    curl_multi_add_handle(line, handle);
}

void Transfer::look() {
    curl_off_t up = 0, down = 0, length = 0;
    long head = 0;
    curl_easy_getinfo(handle, CURLINFO_SIZE_UPLOAD_T, &up);
    curl_easy_getinfo(handle, CURLINFO_SIZE_DOWNLOAD_T, &down);
    curl_easy_getinfo(handle, CURLINFO_HEADER_SIZE, &head);
    curl_easy_getinfo(handle, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
    // libcurl reports -1 for a length it doesn't know, which becomes 0 here.
    total = length > 0 ? static_cast<std::uint64_t>(length) : 0;
    // Headers count too, so a server that has sent 200 bytes of them and no body yet shows a sign
    // of life.
    moved = static_cast<std::uint64_t>(up + down + head);
}

}  // namespace

struct HttpLine::Work {
    Work() {
        curl_global_init(CURL_GLOBAL_DEFAULT);
        line = curl_multi_init();
    }
    // The multi handle has to go before libcurl's global state does.
    ~Work() {
        curl_multi_cleanup(line);
        curl_global_cleanup();
    }
    CURLM* line = nullptr;
    std::vector<std::weak_ptr<platform::Transfer>> transfers;
};

HttpLine::HttpLine() : work_(std::make_unique<Work>()) {}
HttpLine::~HttpLine() = default;

std::shared_ptr<HttpLine::Transfer> HttpLine::send(const HttpRequest& request) {
    const auto transfer = std::make_shared<platform::Transfer>(work_->line, request);
    work_->transfers.push_back(transfer);
    return transfer;
}

void HttpLine::run() {
    int running = 0, waiting = 0;
    curl_multi_perform(work_->line, &running);
    // Dead transfers are dropped first, so that lock in the next line can't come back empty.
    std::erase_if(work_->transfers, [](const auto& transfer) { return transfer.expired(); });
    for (const auto& transfer : work_->transfers) transfer.lock()->look();
    while (const CURLMsg* const message = curl_multi_info_read(work_->line, &waiting)) {
        if (message->msg != CURLMSG_DONE) continue;
        const CURLcode code = message->data.result;
        // A transfer that has died took its handle off the line, and the message with it, so this
        // pointer leads to a living one.
        platform::Transfer* transfer = nullptr;
        curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &transfer);
        long status = 0;
        curl_easy_getinfo(message->easy_handle, CURLINFO_RESPONSE_CODE, &status);
        // It stays 0 when no response came at all.
        transfer->status = static_cast<int>(status);
        transfer->ended = failureOf(code);
        if (code != CURLE_OK) transfer->detail = curl_easy_strerror(code);
    }
}

}  // namespace platform
