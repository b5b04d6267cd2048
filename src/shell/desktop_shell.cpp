/*
 * Answers the shell's requests on a computer through the application and the config, with a test
 * store in place of a real one. initInAppPurchaseManager opens that store for the mobile version
 * alone.
 */
#include "shell/desktop_shell.h"

#include "base/text.h"
#include "frame/mobile_context.h"
#include "frame/system_context.h"
#include "services/in_app_purchase_manager_desktop.h"

namespace shell {

DesktopShell::DesktopShell(frame::SystemContext& context, const AppStore& store) : NativeShell(context, &store) {}

void DesktopShell::initBI() {
    base::Value services = context_.mobileContext->config["SystemConfiguration"];
    services.set("BI_BUFFER_URL_STRING", base::replaceFirst(services["BI_BUFFER_URL_STRING"].text(), "{}", "testlab-weblogger"));
}

void DesktopShell::exitGame() {
    context_.log->info("exitGame - DesktopShell", this);
    context_.platform->application->quit();
}

void DesktopShell::rateMe() {
    // The address depends on the current store: the suffix is "gp" for googlePlay, but "mock"
    // after openTestStore.
    context_.platform->application->openAddress(context_.mobileContext->config["rateMe"][appStore->suffix].text());
}

void DesktopShell::initInAppPurchaseManager() {
    if (context_.mobileVersion) openTestStore();
}

void DesktopShell::openTestStore() {
    // Without a gameContext the store isn't switched either, so appStore and iapManager change
    // together.
    if (!context_.gameContext) return;
    appStore = &AppStoreConsts::mockStore;
    iapManager = context_.own(std::make_unique<services::InAppPurchaseManagerDesktop>(*context_.gameContext));
}

}  // namespace shell
