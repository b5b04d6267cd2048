#include "frame/web_connection_tester.h"

#include <algorithm>

#include "frame/system_context.h"
#include "shell/inative_shell.h"

namespace frame {

WebConnectionTester::WebConnectionTester(SystemContext& context) : context_(context) {
    events.addKeyListener("no.connection.retry", base::on<&WebConnectionTester::retry>(this));
}

void WebConnectionTester::testConnection(base::Callback<void()> success, base::Callback<void()> failure) {
    if (success) waiting_.push_back(std::move(success));
    if (showing_ || !connected()) {
        if (!showing_) tell();
        if (failure) failure();
        return;
    }
    while (!waiting_.empty()) {  // who is called may test again
        const auto next = std::move(waiting_.front());
        waiting_.pop_front();
        next();
    }
}

bool WebConnectionTester::connected() const {
    const auto interfaces = context_.networkInfo->findInterfaces();
    return std::any_of(interfaces.begin(), interfaces.end(), [](const auto& one) { return one.active; });
}

void WebConnectionTester::tell() {
    shell::INativeShell* const shell = context_.nativeShell;
    if (!shell) return;  // nobody could answer: the next call tests anew
    showing_ = true;
    if (shell->game.isLevelPlaying() && !shell->game.isTutorialShowing()) shell->game.pauseLevel();
    shell->showNativeDialog("no_connection", base::on<&WebConnectionTester::retry>(this));
}

void WebConnectionTester::retry() {
    showing_ = false;
    testConnection();
}

}  // namespace frame
