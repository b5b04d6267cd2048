#include "frame/retry.h"

#include <algorithm>

#include "frame/mobile_context.h"
#include "frame/native_dialog_manager.h"
#include "frame/system_context.h"

namespace frame {

void Retry::asked(base::Callback<void()> again) {
    again_ = std::move(again);
    if (limit_ == 0 && !patience_.running()) patience_ = context_.platform->timers->after(patience, base::on<&Retry::tell>(this));
}

bool Retry::failed(int status) {
    status_ = status;
    if (limit_ > 0 && ++failures_ > limit_) return false;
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
    context_.platform->dialogs->withdraw(base::on<&Retry::now>(this));
}

void Retry::tell() {
    context_.platform->dialogs->withdraw(base::on<&Retry::now>(this));
    platform::Dialog dialog =
        context_.mobileContext->nativeDialogManager->dialog(status_ == platform::HttpAnswer::cantBeKept ? "cant_save" : "no_connection");
    dialog.answered = base::on<&Retry::now>(this);
    context_.platform->dialogs->show(std::move(dialog));
}

void Retry::now() {
    nextPause_ = pauses_.first;
    pause_.stop();
    const auto again = again_;
    if (again) again();
}

}  // namespace frame
