/*
 * Hands an address to the platform from the callback of a native dialog, and reads the support
 * address from the content constants.
 */
#include "screens/leave_app.h"

#include "content/meta_data.h"
#include "frame/mobile_context.h"
#include "game/corvane_context.h"
#include "shell/inative_shell.h"

namespace screens {

void confirmAndOpen(const game::CorvaneContext& context, const std::string& address) {
    if (address.empty()) return;
    // The callback copies the address but refers to the context, which must therefore outlive the
    // dialog.
    context.nativeShell->showNativeDialog("exit_app", {}, {[&context, address] { context.platform->application->openAddress(address); }});
}

std::string supportAddress(const game::CorvaneContext& context) {
    return context.metaData->getConstantsString("c_support_email",
                                                context.systemContext.mobileContext->systemConfiguration("SUPPORT_EMAIL"));
}

}  // namespace screens
