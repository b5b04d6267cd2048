/*
 * Joins the game to the platform around it: the version text, native dialogs, the clipboard, the
 * update popup, and what happens when the program goes to the background and comes back. The
 * constructor fills in the services that other code reaches through the shell; initialize() hooks
 * three application events, and the destructor unhooks the same three. onDeactivate() and
 * onActivate() are a pair that shares away_ and wasPaused_: the first takes a hold on the
 * animations and notes whether they were paused already, the second lets go and decides by that
 * note what the player comes back to.
 */
#include "shell/native_shell.h"

#include "base/numbers.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/platform_rows.h"
#include "frame/mobile_context.h"
#include "frame/native_dialog_manager.h"
#include "frame/system_context.h"
#include "reel/anim_control.h"
#include "screens/popup_mobile_update.h"
#include "services/inotifications.h"
#include "social/page_networks.h"
#include "start/startup_sequence.h"

namespace shell {

NativeShell::NativeShell(frame::SystemContext& context, const AppStore* store) : context_(context), audio_(context) {
    audioManager = &audio_;
    // The context takes ownership of both services, unlike audio_, which is a member and lives
    // exactly as long as the shell.
    social = context.own(std::make_unique<social::PageNetworks>(context));
    notifications = context.own(std::make_unique<services::INotifications>());
    appStore = store;
    // Without a store the prefix is "web": device version 1.4 gives "web.1.4", and a store with
    // the suffix "abc" gives "abc.1.4".
    context.appVersion = (store ? store->suffix : "web") + "." + context.platform->device.appVersion;
}

NativeShell::~NativeShell() {
    context_.platform->application->activated.remove(base::on<&NativeShell::onActivate>(this));
    context_.platform->application->deactivated.remove(base::on<&NativeShell::onDeactivate>(this));
    context_.platform->application->stoodUp.remove(base::on<&NativeShell::interruptLevel>(this));
}

void NativeShell::initialize() {
    if (appStore) context_.log->info("Version::" + context_.appVersion, this);
    frame::MobileContext& mobile = *context_.mobileContext;
    if (platform::HostPage& page = *context_.platform->page; page.available())  // a browser names the phone and its system in one
        mobile.mobileModel = mobile.mobileOSVersion = page.ask("callAndGetBrowserDetails").text();
    context_.platform->application->activated.add(base::on<&NativeShell::onActivate>(this));
    context_.platform->application->deactivated.add(base::on<&NativeShell::onDeactivate>(this));
    context_.platform->application->stoodUp.add(base::on<&NativeShell::interruptLevel>(this));
}

void NativeShell::showNativeDialog(std::string_view name, Done closed, std::vector<Done> others) {
    context_.mobileContext->nativeDialogManager->showNativeDialog(name, std::move(closed), std::move(others));
}

void NativeShell::showNativeDialogCustom(std::string_view title, std::string_view message, std::string_view close, Done closed,
                                         const std::vector<std::string>& otherButtons, std::vector<Done> others) {
    context_.mobileContext->nativeDialogManager->showNativeDialogCustom(title, message, close, std::move(closed), otherButtons,
                                                                        std::move(others));
}

void NativeShell::copyStringToClipBoard(std::string_view text) { context_.platform->application->setClipboard(text); }

void NativeShell::showMobileUpdate() {
    // The store's suffix is the key of its row in the content, so a store without such a row ends
    // in the warning below.
    const auto* const version = appStore && context_.metaData ? context_.metaData->find<content::VersionVO>(appStore->suffix) : nullptr;
    if (!version || !context_.gameContext) return context_.log->warning(".showMobileUpdate: the content says nothing of this store", this);
    screens::PopupMobileUpdate::show(*context_.gameContext, screens::PopupMobileUpdate::FORCED_UPDATE, version->messageTitle,
                                     version->messageCopy, version->appStoreURL);
}

void NativeShell::setAdManager(services::IAdManager* manager) {
    // Null is refused, so a manager that was set earlier stays in place.
    if (!manager) return context_.log->warning("A null manager was passed into set adManager");
    adManager_ = manager;
}

services::ITapJoyManager* NativeShell::getTapJoyManager() const {
    // For a player who isn't age-qualified a missing manager is no error and stays out of the log.
    // Callers have to cope with null in both cases.
    if (!tapJoyManager_ && context_.isPlayerAgeQualified()) context_.log->error("TapJoyManager is not instantiated ");
    return tapJoyManager_;
}

void NativeShell::setTapJoyManager(services::ITapJoyManager* manager) {
    if (!manager) return context_.log->warning("NativeShell.setTapJoyManager(): Attempted to set manager to null");
    tapJoyManager_ = manager;
}

void NativeShell::interruptLevel() {
    if (game.isLevelPlaying() && !game.isTutorialShowing()) game.pauseLevel();
}

void NativeShell::onDeactivate() {
    // A second deactivation without an activation in between stops here, so that wasPaused_ keeps
    // what was true before the first one and doesn't pick up the shell's own hold.
    if (away_) return;
    const bool loading = context_.startupSeq && context_.startupSeq->isStartupSequenceShowing();
    if (loading || game.isTutorialShowing()) return;
    // Has to be read before pause(), which would change the answer.
    wasPaused_ = context_.animControl->isPaused();
    away_ = context_.animControl->pause();
}

void NativeShell::onActivate() {
    // Let go first, so that the early return for a tutorial can't leave the animations held.
    away_.reset();
    // Read and cleared in one step, so the next trip to the background starts from false even if
    // onDeactivate() returns before it sets the note.
    const bool wasPaused = std::exchange(wasPaused_, false);
    if (game.isTutorialShowing()) return;
    if (game.isLevelPlaying())
        game.pauseLevel();
    else if (!wasPaused)
        game.returnedToMap();
}

std::string NativeShell::getHighestVersion(const std::string& version1, const std::string& version2) const {
    const auto both = [&](const char* between) { return version1 + between + version2; };
    const auto parts1 = base::split(version1, "."), parts2 = base::split(version2, ".");
    if (parts1.size() != parts2.size()) context_.log->info("not equal lengths: " + both(" / "));
    // The first part that differs decides. "1.10" beats "1.9" because 10 > 9, where comparing the
    // texts would say the opposite.
    for (std::size_t i = 0; i < parts1.size(); ++i) {
        // A part that the second version lacks counts as 0: "2.0.1" against "2.0" ends with 1
        // against 0, and the first one wins.
        const std::int32_t one = base::parseInt(parts1[i]), other = i < parts2.size() ? base::parseInt(parts2[i]) : 0;
        if (one == other) continue;
        context_.log->info(both(one > other ? ">" : "<"));
        return one > other ? version1 : version2;
    }
    context_.log->info("both versions are equal: " + both(" / "));
    return version1;
}

}  // namespace shell
