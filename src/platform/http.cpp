/*
 * Keeps the requests in flight in one list and moves them on each time run is called. A call goes
 * to a function bound inside the program when its address begins with a known prefix, otherwise to
 * HttpLine, and run asks the one or the other how far it has come. Both ways end in Call::finish,
 * which settles the failure and the sentence for the log; deliver then tells the callbacks. Calls
 * leave the list only at the end of run, once they are delivered or cancelled.
 */
#include "platform/http.h"

#include <algorithm>
#include <deque>
#include <limits>
#include <optional>

#include "base/encoding.h"
#include "base/log.h"
#include "base/text.h"
#include "platform/http_line.h"

namespace platform {
namespace {

using Failure = HttpAnswer::Failure;

// Eight characters hold the longer of the two schemes, so no more than that is put into lower
// case.
bool isWebAddress(std::string_view address) {
    const std::string scheme = base::lowerCase(address.substr(0, 8));
    return base::startsWith(scheme, "http://") || base::startsWith(scheme, "https://");
}

// For the log: keys travel in the query.
std::string withoutQuery(std::string_view address) { return std::string(address.substr(0, address.find_first_of("?#"))); }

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

std::string HttpLine::formText(const HttpRequest& request) {
    std::vector<std::string> fields;
    for (const auto& [name, value] : request.form) fields.push_back(base::uriEncode(name) + "=" + base::uriEncode(value));
    return base::join(fields, "&");
}

// When a name occurs twice, the first field wins.
std::string HttpRequest::field(std::string_view name) const {
    for (const auto& [key, value] : form)
        if (key == name) return value;
    return {};
}

// Shared by the list and the ticket of the sender. It is finished once the answer is settled, and
// delivered once the callback gets it.
struct Http::Call {
    HttpRequest request;
    Done done;
    Progress progress;
    HttpAnswer answer{};
    std::size_t told = 0;  // bytes of the body that progress has heard of
    std::uint64_t total = 0;
    std::int64_t lastSign = 0;  // when something moved on the line
    bool finished = false, delivered = false, cancelled = false;

    std::shared_ptr<HttpLine::Transfer> transfer{};  // outside
    std::uint64_t moved = 0;
    // Inside the program.
    const Local* local = nullptr;
    std::optional<std::int64_t> arrives{};

    // The bytes gather in the transfer until finish moves them into the answer, so told counts
    // along the same text before and after.
    const std::string& body() const { return transfer ? transfer->body : answer.body; }
    void finish(Failure failure, std::string_view detail = {}) {
        if (const auto ended = std::exchange(transfer, nullptr)) answer.body = std::move(ended->body);
        finished = true;
        // The line itself has no complaint about a 404; here it becomes a failure, and its number
        // ends up in the sentence.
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
    explicit Work(const base::TimeSource& time) : time(time) {}
    // A transfer takes itself off the line when it dies, so it has to go while the line still
    // exists.
    ~Work() {
        for (const auto& call : calls) call->transfer = nullptr;  // somebody may still hold its ticket
    }
    void start(Call& call);
    void watch(Call& call);
    void answerInside(Call& call);

    const base::TimeSource& time;
    HttpLine line;
    std::vector<std::shared_ptr<Call>> calls;
    std::deque<std::pair<std::string, Local>> locals;  // the latest first; calls point into it
};

// A bound function is only noted here and called by the next run; a bad address, too, is finished
// now but delivered there.
void Http::Work::start(Call& call) {
    for (const auto& local : locals)
        if (base::startsWith(call.request.address, local.first)) {
            call.local = &local.second;
            return;
        }
    if (!isWebAddress(call.request.address)) return call.finish(Failure::badAddress);
    call.transfer = line.send(call.request);
}

void Http::Work::watch(Call& call) {
    const HttpLine::Transfer& transfer = *call.transfer;
    call.total = transfer.ended ? transfer.body.size() : transfer.total;
    call.answer.status = transfer.status;
    // The detail is copied because finish lets go of the transfer that holds it.
    if (transfer.ended) return call.finish(*transfer.ended, std::string(transfer.detail));
    // Each change in the count renews the patience: with a silenceTimeout of 20000, a call that
    // last moved at 5000 times out at 25000.
    if (std::exchange(call.moved, transfer.moved) != transfer.moved) call.lastSign = time.sinceStart();
    if (time.sinceStart() - call.lastSign >= call.request.silenceTimeout) call.finish(Failure::timedOut);
}

// The function is asked once, in the first run after the call began; later runs only wait until
// its answer is due.
void Http::Work::answerInside(Call& call) {
    if (!call.arrives) {
        // The 500 stands when the function gives no result.
        LocalAnswer result{.answer = {.status = 500}};
        base::guard("answer inside the program", [&] { result = (*call.local)(call.request); });
        call.arrives = result.silent ? std::numeric_limits<std::int64_t>::max() : call.lastSign + result.delay;
        call.answer = std::move(result.answer);
        if (call.answer.status == 0 && call.answer) call.answer.status = 200;
        call.total = call.answer.body.size();
    }
    const std::int64_t patience = call.lastSign + call.request.silenceTimeout;
    // Begun at 1000 with a delay of 300, an answer is due at 1300. If silenceTimeout is 200, the
    // call ends at 1200 as timed out and the prepared answer is thrown away; if both fall on the
    // same moment, the answer wins.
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
            // Replaced in place, so a call that has begun but hasn't been answered yet gets the
            // new function.
            local = std::move(answer);
            return;
        }
    // Adding to the front of a deque leaves its elements where they are, so the pointers in calls
    // stay good. The newest prefix is tried first and may thus take over part of an older, shorter
    // one.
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
        // Only a mark, because this may happen in a callback while run walks through the calls;
        // run hangs up and clears away afterwards.
        ~Ticket() override { call->cancelled = true; }
        std::shared_ptr<Call> call;
    };
    return std::make_shared<Ticket>(begin(std::move(request), std::move(done), std::move(progress)));
}

void Http::sendAndForget(HttpRequest request, Done done) { begin(std::move(request), std::move(done), {}); }

void Http::deliver(Call& call) {
    const std::string place = withoutQuery(call.request.address);
    const std::string& body = call.body();
    // An answer from inside the program lies ready before its time, so progress must not hear of
    // it until the call is finished.
    const bool arrived = call.finished || !call.local;
    if (arrived && call.progress && body.size() > call.told) {
        const std::string_view received = std::string_view(body).substr(std::exchange(call.told, body.size()));
        base::guard(place, [&] { call.progress({received, body.size(), call.total}); });
    }
    // Asked after progress, whose callback may have let go of the request.
    if (!call.finished || call.cancelled) return;
    call.delivered = true;
    // Taken out first: whoever waits may hold its request for long, and the callback may hold whoever waits.
    const Done done = std::exchange(call.done, nullptr);
    const HttpAnswer answer = std::move(call.answer);
    call.progress = nullptr;
    base::guard(place, [&] { done(answer); });
}

void Http::run() {
    work_->line.run();
    const auto calls = work_->calls;  // the callbacks may send others and let go of these
    for (const auto& call : calls) {
        // Asked for each call in turn, because the callback of an earlier one may have cancelled
        // it.
        if (call->cancelled) continue;
        if (!call->finished) call->local ? work_->answerInside(*call) : work_->watch(*call);
        deliver(*call);
    }
    for (const auto& call : work_->calls)
        if (call->cancelled) call->transfer = nullptr;
    std::erase_if(work_->calls, [](const auto& call) { return call->cancelled || call->delivered; });
}

// A finished call still counts as busy until its callback has been given the answer.
bool Http::idle() const {
    return std::none_of(work_->calls.begin(), work_->calls.end(), [](const auto& call) { return !call->cancelled && !call->delivered; });
}

}  // namespace platform
