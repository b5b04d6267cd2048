#include "platform/http_line.h"

#include <emscripten.h>

#include "base/text.h"

namespace {

// What a request has come to since somebody last looked.
struct News {
    double waiting, total, moved, status, ended;  // ended: -1 while it lasts, else a failure
};

// The browser's own requests. What they bring waits here, by the request's number, until the game looks between two frames. Cookies go
// only to where the page itself comes from. A browser doesn't say why it reaches nobody, nor how much of a post has left: until a slow line
// would have taken it, it counts as moving.
EM_JS(int, httpSend, (const char* address, const char* form, const char* type, int unreachable, int cutShort, int badAddress), {
    const http = Module.http = Module.http || {next : 1, calls : new Map()};
    const call = {line : new AbortController(), parts : [], waiting : 0, total : 0, moved : 0, status : 0, ended : -1, detail : ""};
    const options = {signal : call.line.signal, credentials : 'same-origin'};
    if (type) Object.assign(options, {method : 'POST', body : UTF8ToString(form), headers : {'Content-Type' : UTF8ToString(type)}});
    const began = performance.now(), size = type ? options.body.length : 0, slowest = 8;  // bytes in a millisecond
    call.sent = () => Math.min(size, (performance.now() - began) * slowest);
    const fail = (failure, error) => Object.assign(call, {ended : failure, detail : String(error && error.message || error)});
    const read = async (answer) => {
        call.status = answer.status;
        ++call.moved;
        if (!answer.headers.get('Content-Encoding')) call.total = Number(answer.headers.get('Content-Length')) || 0;
        const reader = answer.body && answer.body.getReader();
        for (let part; reader && !(part = await reader.read()).done;) {
            call.parts.push(part.value);
            call.waiting += part.value.length;
            call.moved += part.value.length;
        }
        call.ended = 0;
    };
    try {
        const whole = new URL(UTF8ToString(address));
        const sent = Progress.kept().then(() => fetch(whole, options));  // no server is ahead of what is kept here
        sent.then((answer) => read(answer).catch((error) => fail(cutShort, error)), (error) => fail(unreachable, error));
    } catch (error) {
        fail(badAddress, error);
    }
    http.calls.set(http.next, call);
    return http.next++;
});

EM_JS(void, httpLook, (int number, News* news), {
    const call = Module.http.calls.get(number);
    HEAPF64.set([ call.waiting, call.total, call.sent() + call.moved, call.status, call.ended ], news >> 3);
});
EM_JS(void, httpTake, (int number, char* to), {
    const call = Module.http.calls.get(number);
    for (const part of call.parts) {
        HEAPU8.set(part, to);
        to += part.length;
    }
    call.parts = [];
    call.waiting = 0;
});
EM_JS(char*, httpDetail, (int number), { return stringToNewUTF8(Module.http.calls.get(number).detail); });
EM_JS(void, httpHangUp, (int number), {
    const call = Module.http.calls.get(number);
    Module.http.calls.delete(number);
    if (call.ended < 0) call.line.abort();
});

}  // namespace

namespace platform {
namespace {

using Failure = HttpAnswer::Failure;

struct Transfer : HttpLine::Transfer {
    explicit Transfer(const HttpRequest& request)
        : number(httpSend(request.address.c_str(), HttpLine::formText(request).c_str(),
                          request.method == HttpRequest::Method::post ? request.contentType.c_str() : nullptr,
                          static_cast<int>(Failure::unreachable), static_cast<int>(Failure::cutShort),
                          static_cast<int>(Failure::badAddress))) {}
    ~Transfer() override { httpHangUp(number); }
    void look();

    const int number;
};

void Transfer::look() {
    if (ended) return;
    News news{};
    httpLook(number, &news);
    const std::size_t before = body.size();
    body.resize(before + static_cast<std::size_t>(news.waiting));
    if (news.waiting > 0) httpTake(number, body.data() + before);
    total = static_cast<std::uint64_t>(news.total);
    moved = static_cast<std::uint64_t>(news.moved);
    if (news.ended < 0) return;
    status = static_cast<int>(news.status);
    ended = static_cast<Failure>(static_cast<int>(news.ended));
    const std::unique_ptr<char, decltype(&std::free)> why(httpDetail(number), std::free);
    detail = why.get();
}

}  // namespace

struct HttpLine::Work {
    std::vector<std::weak_ptr<platform::Transfer>> transfers;
};

HttpLine::HttpLine() : work_(std::make_unique<Work>()) {}
HttpLine::~HttpLine() = default;

std::shared_ptr<HttpLine::Transfer> HttpLine::send(const HttpRequest& request) {
    const auto transfer = std::make_shared<platform::Transfer>(request);
    work_->transfers.push_back(transfer);
    return transfer;
}

void HttpLine::run() {
    std::erase_if(work_->transfers, [](const auto& transfer) { return transfer.expired(); });
    for (const auto& transfer : work_->transfers) transfer.lock()->look();
}

}  // namespace platform
