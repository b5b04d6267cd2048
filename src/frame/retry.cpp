#include "frame/retry.h"

#include <algorithm>

namespace frame {

void Retry::asked(base::Callback<void()> again) {
    again_ = std::move(again);
    if (limit_ == 0 && !patience_.running()) patience_ = platform_.timers->after(patience, base::on<&Retry::tell>(this));
}

bool Retry::failed() {
    if (limit_ > 0 && ++failures_ > limit_) return false;
    pause_ = platform_.timers->after(nextPause_, again_);
    nextPause_ = std::min(2 * nextPause_, longestPause);
    return true;
}

void Retry::answered() {
    again_ = nullptr;
    failures_ = 0;
    nextPause_ = firstPause;
    pause_.stop();
    patience_.stop();
    platform_.dialogs->withdraw(base::on<&Retry::now>(this));
}

void Retry::tell() {
    platform_.dialogs->withdraw(base::on<&Retry::now>(this));
    platform_.dialogs->show(
        {"No Connection", "Please make sure you have internet connection and try again.", {"Retry"}, base::on<&Retry::now>(this)});
}

void Retry::now() {
    nextPause_ = firstPause;
    pause_.stop();
    const auto again = again_;
    if (again) again();
}

}  // namespace frame
