/*
 * Keeps two lists behind one dialog: waiting_ holds callbacks that need a network, trying_ those
 * whose server didn't answer. Both lead to show, and the button or the key event leads to retry,
 * which hides the dialog, calls the second list and tests the network for the first.
 */
#include "frame/web_connection_tester.h"

#include <algorithm>

#include "base/has.h"
#include "base/log.h"
#include "frame/mobile_context.h"
#include "frame/native_dialog_manager.h"
#include "frame/system_context.h"
#include "reel/anim_control.h"
#include "shell/inative_shell.h"

namespace frame {

WebConnectionTester::WebConnectionTester(SystemContext& context) : context_(context) {
    events.addKeyListener("no.connection.retry", base::on<&WebConnectionTester::retry>(this));
}

void WebConnectionTester::testConnection(base::Callback<void()> success, base::Callback<void()> failure) {
    if (success) waiting_.push_back(std::move(success));
    // A success callback stays queued on this path and runs after a later test that finds a
    // network.
    if (isShowing() || !connected()) {
        if (!isShowing()) show("no_connection");
        if (failure) failure();
        return;
    }
    while (!waiting_.empty()) {  // who is called may test again
        // Moved out and removed before the call, so that a nested test goes on with the rest and
        // doesn't run this one twice.
        const auto next = std::move(waiting_.front());
        waiting_.pop_front();
        next();
    }
}

WebConnectionTester::~WebConnectionTester() { hide(); }

bool WebConnectionTester::connected() const {
    const auto interfaces = context_.networkInfo->findInterfaces();
    return std::any_of(interfaces.begin(), interfaces.end(), [](const auto& one) { return one.active; });
}

void WebConnectionTester::show(std::string_view name) {
    if (shown_ == name) return;
    hide();
    shown_ = name;
    if (shell::INativeShell* const shell = context_.nativeShell; shell && shell->game.isLevelPlaying()) {
        level_ = context_.animControl->pause();
        if (!shell->game.isTutorialShowing()) shell->game.pauseLevel();
    }
    platform::Dialog dialog = context_.mobileContext->nativeDialogManager->dialog(name);
    // hide passes this same callback to withdraw, so the two must stay equal.
    dialog.answered = base::on<&WebConnectionTester::retry>(this);
    context_.platform->dialogs->show(std::move(dialog));
}

void WebConnectionTester::hide() {
    shown_.clear();
    level_ = nullptr;
    context_.platform->dialogs->withdraw(base::on<&WebConnectionTester::retry>(this));
}

void WebConnectionTester::tell(base::Callback<void()> again, std::string_view dialog) {
    if (!base::has(trying_, again)) trying_.push_back(std::move(again));
    show(dialog);
}

void WebConnectionTester::answered(const base::Callback<void()>& again) {
    // The dialog stays while others still wait, and an answer for a callback that isn't listed
    // doesn't close it.
    if (std::erase(trying_, again) > 0 && trying_.empty() && waiting_.empty()) hide();
}

void WebConnectionTester::retry() {
    hide();
    // The list is emptied first, because a callback that fails again at once calls tell, which
    // adds to trying_ during this loop.
    const auto all = std::exchange(trying_, {});
    for (const auto& again : all) base::guard("retry", again);
    // With nobody to call, the press is a plain network test, which brings the dialog back if
    // there is still no network.
    if (all.empty() || !waiting_.empty()) testConnection();
}

}  // namespace frame
