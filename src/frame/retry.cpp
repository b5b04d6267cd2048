#include "frame/retry.h"

#include <algorithm>

#include "frame/system_context.h"
#include "frame/web_connection_tester.h"

namespace frame {

void Retry::asked(base::Callback<void()> again) {
    again_ = std::move(again);
    if ((limit_ == 0 || !context_.connectionTester->connected()) && !patience_.running())
        patience_ = context_.platform->timers->after(patience, base::on<&Retry::tell>(this));
}

bool Retry::failed(int status) {
    status_ = status;
    if (limit_ > 0 && context_.connectionTester->connected()) {
        context_.connectionTester->answered(base::on<&Retry::now>(this));  // there is a network again
        if (++failures_ > limit_) return false;
    }
    pause_ = context_.platform->timers->after(pause(), again_);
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
    if (limit_ > 0 && context_.connectionTester->connected()) return;  // it was asked for before the network came back
    context_.connectionTester->tell(base::on<&Retry::now>(this), status_ == platform::HttpAnswer::diskFull     ? "cant_save"
                                                                 : status_ == platform::HttpAnswer::cantBeKept ? "cant_open"
                                                                                                               : "no_connection");
}

void Retry::now() {
    nextPause_ = pauses_.first;
    pause_.stop();
    const auto again = again_;
    if (again) again();
}

}  // namespace frame
