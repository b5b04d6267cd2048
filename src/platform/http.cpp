#include "platform/http.h"

#include <curl/curl.h>

#include <algorithm>
#include <deque>
#include <limits>
#include <optional>

#include "base/encoding.h"
#include "base/log.h"
#include "base/text.h"

namespace platform {
namespace {

using Failure = HttpAnswer::Failure;

bool isWebAddress(std::string_view address) {
    const std::string scheme = base::lowerCase(address.substr(0, 8));
    return base::startsWith(scheme, "http://") || base::startsWith(scheme, "https://");
}

// For the log: keys travel in the query.
std::string withoutQuery(std::string_view address) { return std::string(address.substr(0, address.find_first_of("?#"))); }

bool isOnThisMachine(std::string_view address) {
    const std::string host = base::lowerCase(address.substr(std::min(address.size(), address.find("//") + 2)));
    return base::startsWith(host, "localhost") || base::startsWith(host, "127.") || base::startsWith(host, "[::1]");
}

std::string formText(const HttpRequest& request) {
    std::vector<std::string> fields;
    for (const auto& [name, value] : request.form) fields.push_back(base::uriEncode(name) + "=" + base::uriEncode(value));
    return base::join(fields, "&");
}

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

const char* sentence(Failure failure) {
    switch (failure) {
        case Failure::unreachable:
            return "the server can't be reached";
        case Failure::timedOut:
            return "no answer came in time";
        case Failure::cutShort:
            return "the answer was cut short";
        case Failure::badAddress:
            return "this is no address on the web";
        default:
            return "the server answered with status ";
    }
}

}  // namespace

std::string HttpRequest::field(std::string_view name) const {
    for (const auto& [key, value] : form)
        if (key == name) return value;
    return {};
}

struct Http::Call {
    HttpRequest request;
    Done done;
    Progress progress;
    HttpAnswer answer{};
    std::size_t told = 0;  // bytes of the body that progress has heard of
    std::uint64_t total = 0;
    std::int64_t lastSign = 0;  // when something moved on the line
    bool finished = false, delivered = false, cancelled = false;

    // On the real road.
    CURL* transfer = nullptr;
    std::string form{};
    std::unique_ptr<curl_slist, void (*)(curl_slist*)> headers{nullptr, curl_slist_free_all};
    curl_off_t moved = 0;
    // Inside the program.
    const Local* local = nullptr;
    std::optional<std::int64_t> arrives{};

    void finish(Failure failure, std::string_view detail = {}) {
        finished = true;
        if (failure == Failure::none && answer.status >= 400) failure = Failure::status;
        answer.failure = failure;
        if (failure == Failure::none) return;
        answer.error = withoutQuery(request.address) + ": " + sentence(failure);
        if (failure == Failure::status) answer.error += std::to_string(answer.status);
        if (!detail.empty()) answer.error.append(" (").append(detail).append(")");
        answer.error += ".";
    }
};

struct Http::Work {
    explicit Work(const base::TimeSource& time) : time(time) {
        curl_global_init(CURL_GLOBAL_DEFAULT);
        line = curl_multi_init();
    }
    ~Work() {
        for (const auto& call : calls) hangUp(*call);
        curl_multi_cleanup(line);
        curl_global_cleanup();
    }

    void start(Call& call);
    void hangUp(Call& call);
    void transfer();         // lets the real ones go on
    void watch(Call& call);  // its silence
    void answerInside(Call& call);

    const base::TimeSource& time;
    CURLM* line = nullptr;
    std::vector<std::shared_ptr<Call>> calls;
    std::deque<std::pair<std::string, Local>> locals;  // the latest first; calls point into it
};

void Http::Work::start(Call& call) {
    for (const auto& local : locals)
        if (base::startsWith(call.request.address, local.first)) {
            call.local = &local.second;
            return;
        }
    if (!isWebAddress(call.request.address)) return call.finish(Failure::badAddress);
    CURL* const transfer = call.transfer = curl_easy_init();
    const auto write = +[](char* bytes, std::size_t, std::size_t count, void* receiver) {
        static_cast<Call*>(receiver)->answer.body.append(bytes, count);
        return count;
    };
    curl_easy_setopt(transfer, CURLOPT_URL, call.request.address.c_str());
    curl_easy_setopt(transfer, CURLOPT_PRIVATE, &call);
    curl_easy_setopt(transfer, CURLOPT_WRITEFUNCTION, write);
    curl_easy_setopt(transfer, CURLOPT_WRITEDATA, &call);
    curl_easy_setopt(transfer, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(transfer, CURLOPT_BUFFERSIZE, 256L * 1024);
    curl_easy_setopt(transfer, CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(call.request.connectTimeout));
    curl_easy_setopt(transfer, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(transfer, CURLOPT_MAXREDIRS, 5L);
    curl_easy_setopt(transfer, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(transfer, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    if (isOnThisMachine(call.request.address)) curl_easy_setopt(transfer, CURLOPT_PROXY, "");
    if (call.request.method == HttpRequest::Method::post) {
        call.form = formText(call.request);
        curl_easy_setopt(transfer, CURLOPT_POSTFIELDS, call.form.c_str());
        curl_easy_setopt(transfer, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(call.form.size()));
        call.headers.reset(curl_slist_append(nullptr, ("Content-Type: " + call.request.contentType).c_str()));
        curl_easy_setopt(transfer, CURLOPT_HTTPHEADER, call.headers.get());
    }
    curl_multi_add_handle(line, transfer);
}

void Http::Work::hangUp(Call& call) {
    if (!call.transfer) return;
    curl_multi_remove_handle(line, call.transfer);
    curl_easy_cleanup(std::exchange(call.transfer, nullptr));
}

void Http::Work::transfer() {
    int running = 0, waiting = 0;
    curl_multi_perform(line, &running);
    while (const CURLMsg* const message = curl_multi_info_read(line, &waiting)) {
        if (message->msg != CURLMSG_DONE) continue;
        const CURLcode code = message->data.result;
        Call* call = nullptr;
        curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &call);
        long status = 0;
        curl_easy_getinfo(call->transfer, CURLINFO_RESPONSE_CODE, &status);
        call->answer.status = static_cast<int>(status);
        call->total = call->answer.body.size();
        call->finish(failureOf(code), code == CURLE_OK ? "" : curl_easy_strerror(code));
        hangUp(*call);
    }
}

void Http::Work::watch(Call& call) {
    if (!call.transfer) return;
    curl_off_t up = 0, down = 0, total = 0;
    long head = 0;
    curl_easy_getinfo(call.transfer, CURLINFO_SIZE_UPLOAD_T, &up);
    curl_easy_getinfo(call.transfer, CURLINFO_SIZE_DOWNLOAD_T, &down);
    curl_easy_getinfo(call.transfer, CURLINFO_HEADER_SIZE, &head);
    curl_easy_getinfo(call.transfer, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &total);
    call.total = total > 0 ? static_cast<std::uint64_t>(total) : 0;
    if (std::exchange(call.moved, up + down + head) != call.moved) call.lastSign = time.sinceStart();
    if (time.sinceStart() - call.lastSign < call.request.silenceTimeout) return;
    hangUp(call);
    call.finish(Failure::timedOut);
}

void Http::Work::answerInside(Call& call) {
    if (!call.arrives) {
        LocalAnswer result{.answer = {.status = 500}};
        base::guard("answer inside the program", [&] { result = (*call.local)(call.request); });
        call.arrives = result.silent ? std::numeric_limits<std::int64_t>::max() : call.lastSign + result.delay;
        call.answer = std::move(result.answer);
        if (call.answer.status == 0 && call.answer) call.answer.status = 200;
        call.total = call.answer.body.size();
    }
    const std::int64_t patience = call.lastSign + call.request.silenceTimeout;
    if (std::min(*call.arrives, patience) > time.sinceStart()) return;
    if (*call.arrives <= patience) return call.finish(call.answer.failure);
    call.answer = {};
    call.finish(Failure::timedOut);
}

Http::Http(const base::TimeSource& time) : work_(std::make_unique<Work>(time)) {}
Http::~Http() = default;

void Http::bind(std::string prefix, Local answer) {
    for (auto& [known, local] : work_->locals)
        if (known == prefix) {
            local = std::move(answer);
            return;
        }
    work_->locals.emplace_front(std::move(prefix), std::move(answer));
}

std::shared_ptr<Http::Call> Http::begin(HttpRequest request, Done done, Progress progress) {
    const auto call = std::make_shared<Call>(Call{std::move(request), std::move(done), std::move(progress)});
    call->lastSign = work_->time.sinceStart();
    work_->calls.push_back(call);
    work_->start(*call);
    return call;
}

std::shared_ptr<Http::Request> Http::send(HttpRequest request, Done done, Progress progress) {
    struct Ticket : Request {
        explicit Ticket(std::shared_ptr<Call> call) : call(std::move(call)) {}
        ~Ticket() override { call->cancelled = true; }
        std::shared_ptr<Call> call;
    };
    return std::make_shared<Ticket>(begin(std::move(request), std::move(done), std::move(progress)));
}

void Http::sendAndForget(HttpRequest request, Done done) { begin(std::move(request), std::move(done), {}); }

void Http::deliver(Call& call) {
    const std::string place = withoutQuery(call.request.address);
    const std::string& body = call.answer.body;
    const bool arrived = call.finished || !call.local;
    if (arrived && call.progress && body.size() > call.told) {
        const std::string_view received = std::string_view(body).substr(std::exchange(call.told, body.size()));
        base::guard(place, [&] { call.progress({received, body.size(), call.total}); });
    }
    if (!call.finished || call.cancelled) return;
    call.delivered = true;
    // Taken out first: whoever waits may hold its request for long, and the callback may hold whoever waits.
    const Done done = std::exchange(call.done, nullptr);
    const HttpAnswer answer = std::move(call.answer);
    call.progress = nullptr;
    base::guard(place, [&] { done(answer); });
}

void Http::run() {
    work_->transfer();
    const auto calls = work_->calls;  // the callbacks may send others and let go of these
    for (const auto& call : calls) {
        if (call->cancelled) continue;
        if (!call->finished) call->local ? work_->answerInside(*call) : work_->watch(*call);
        deliver(*call);
    }
    for (const auto& call : work_->calls)
        if (call->cancelled) work_->hangUp(*call);
    std::erase_if(work_->calls, [](const auto& call) { return call->cancelled || call->delivered; });
}

bool Http::idle() const {
    return std::none_of(work_->calls.begin(), work_->calls.end(), [](const auto& call) { return !call->cancelled && !call->delivered; });
}

}  // namespace platform
