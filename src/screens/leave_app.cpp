#include "screens/leave_app.h"

#include "game/corvane_context.h"
#include "shell/inative_shell.h"

namespace screens {

void confirmAndOpen(const game::CorvaneContext& context, const std::string& address) {
    if (address.empty()) return;
    context.nativeShell->showNativeDialog("exit_app", {}, {[&context, address] { context.platform->application->openAddress(address); }});
}

}  // namespace screens
