#include "frame/retry.h"

#include <algorithm>

#include "frame/system_context.h"
#include "frame/web_connection_tester.h"

namespace frame {
namespace {

// The dialog with what the player has to know; empty: nothing.
std::string_view problem(const SystemContext& context, int limit, int status) {
    if (status == platform::HttpAnswer::diskFull) return "cant_save";
    if (status == platform::HttpAnswer::cantBeKept) return "cant_open";
    return limit == 0 || !context.connectionTester->connected() ? "no_connection" : "";
}

}  // namespace

void Retry::asked(base::Callback<void()> again) {
    again_ = std::move(again);
    if (!patience_.running()) patience_ = context_.platform->timers->after(patience, base::on<&Retry::tell>(this));
}

bool Retry::failed(int status) {
    status_ = status;
    if (problem(context_, limit_, status_).empty()) {
        context_.connectionTester->answered(base::on<&Retry::now>(this));  // there is a network again
        if (limit_ > 0 && ++failures_ > limit_) return false;
    }
    const double more = pauses_.spread * context_.platform->random->next();
    pause_ = context_.platform->timers->after(static_cast<std::int64_t>(nextPause_ * (1 + more)), again_);
    nextPause_ = std::min(nextPause_ * pauses_.growth, pauses_.longest);
    return true;
}

void Retry::answered() {
    again_ = nullptr;
    failures_ = 0;
    nextPause_ = pauses_.first;
    pause_.stop();
    patience_.stop();
    context_.connectionTester->answered(base::on<&Retry::now>(this));
}

void Retry::tell() {
    if (const std::string_view dialog = problem(context_, limit_, status_); !dialog.empty())
        context_.connectionTester->tell(base::on<&Retry::now>(this), dialog);
}

void Retry::now() {
    nextPause_ = pauses_.first;
    pause_.stop();
    const auto again = again_;
    if (again) again();
}

}  // namespace frame
