#include "frame/retry.h"

#include <algorithm>

namespace frame {

void Retry::asked(base::Callback<void()> again) {
    again_ = std::move(again);
    if (!patience_.running()) patience_ = platform_.timers->after(patience, base::on<&Retry::tell>(this));
}

void Retry::failed() {
    pause_ = platform_.timers->after(nextPause_, again_);
    nextPause_ = std::min(2 * nextPause_, longestPause);
}

void Retry::answered() {
    again_ = nullptr;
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
