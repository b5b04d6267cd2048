/*
 * Starts a phone's services step by step and carries the game through interruptions, background
 * and exit. `initialize` fills a queue and listens for frames; `aneInitNext` then takes one step
 * at a time until the queue is empty. An interruption reaches `pauseGame` through the callback
 * given to `deviceManager`, and a tap or a key ends it in `onTapActivate`. Local notifications are
 * started when the game is deactivated or exits, and that tap stops them again.
 */
#include "shell/mobile_shell.h"

#include "analytics/load_bi_tracking.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/platform_rows.h"
#include "frame/mobile_context.h"
#include "frame/native_dialog_manager.h"
#include "frame/web_connection_tester.h"
#include "game/corvane_context.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"
#include "services/adjust_controller.h"
#include "services/itap_joy_manager.h"
#include "services/mobile_ad_manager.h"
#include "services/mobile_notifications_manager.h"
#include "social/mobile_social_controller.h"

namespace shell {
namespace {

constexpr int framesBetweenSteps = 4;

// Boxes of the game as the phone's own. Where that one can't show any, the game must still be able to say so.
void present(DeviceManager& device, platform::Dialogs& dialogs, platform::Dialog box) {
    // Button 0 closes the box, so a box must have at least one button: `front` of an empty list is
    // undefined.
    NativePopup popup{
        .title = box.title, .message = box.text, .close = box.buttons.front(), .closed = [answered = box.answered] { answered(0); }};
    // An answer is the button's place in the box: with three buttons, the two others answer 1 and
    // 2. `i` is copied, since the loop is long over when the player chooses.
    for (int i = 1; i < static_cast<int>(box.buttons.size()); ++i) {
        popup.others.push_back(box.buttons[static_cast<std::size_t>(i)]);
        popup.otherAnswers.emplace_back([answered = box.answered, i] { answered(i); });
    }
    popup.refused = [&dialogs, box] { dialogs.show(box); };
    // The popup goes in as a copy, so `refused` is still whole here if the call throws, and the
    // box then appears through `dialogs`.
    if (!base::guard("device", [&] { device.showNativePopup(popup); })) popup.refused();
}

}  // namespace

MobileShell::MobileShell(frame::SystemContext& context, const AppStore& store)
    : DesktopShell(context, store), deviceManager(context), audio_(context) {
    // The audio manager is a member and goes with the shell, while the notifications and the
    // social controller belong to the context. `notifications_` is the same object as
    // `notifications`, kept by its own type for `init`.
    audioManager = &audio_;
    notifications = notifications_ = context.own(std::make_unique<services::MobileNotificationsManager>(
        context, [this] { deviceManager.openDeviceSettings(); }, [this] { tellTiming("push_notifications"); }));
    social = context.own(std::make_unique<social::MobileSocialController>(context));
    context.mobileContext->nativeDialogManager->present = [this](platform::Dialog box) {
        present(deviceManager, *context_.platform->dialogs, std::move(box));
    };
}

MobileShell::~MobileShell() {
    // The listeners call into this object, so they must go with it, even if the start hasn't come
    // to its end or a tap is still awaited.
    context_.stage->removeEventListener(stage::events::enterFrame, base::on<&MobileShell::aneInitNext>(this));
    awaitNoTap();
}

void MobileShell::initBI() {
    const bool isLive = context_.parameters["cmsEnvironment"].text() == "prod";
    base::Value services = context_.mobileContext->config["SystemConfiguration"];
    // Only the first "{}" in the address is filled: with the store's prefix and "-quill-logger"
    // for "prod", and with the test name for any other environment.
    services.set("BI_BUFFER_URL_STRING", base::replaceFirst(services["BI_BUFFER_URL_STRING"].text(), "{}",
                                                            isLive ? appStore->biPrefix + "-quill-logger" : "testlab-weblogger"));
}

void MobileShell::initialize() {
    extInitList_ = startSteps();
    // The base start is queued too, ahead of the others, so nothing has started yet when this
    // method returns.
    extInitList_.push_front({"base", [this] { NativeShell::initialize(); }});
    frameCount_ = 0;
    analytics::LoadBITracking(context_).trackDataLoadingStart("ext_loading");
    context_.stage->addEventListener(stage::events::enterFrame, base::on<&MobileShell::aneInitNext>(this));
}

void MobileShell::aneInitNext() {
    // With nine steps queued, they run at frames 4, 8 and so on up to 36; frame 40 finds the queue
    // empty, stops listening and reports the end.
    if (++frameCount_ % framesBetweenSteps != 0) return;
    if (extInitList_.empty()) {
        context_.stage->removeEventListener(stage::events::enterFrame, base::on<&MobileShell::aneInitNext>(this));
        return analytics::LoadBITracking(context_).trackDataLoadingEnd("ext_loading");
    }
    // The step leaves the queue before it runs, so one that throws isn't tried again on a later
    // frame.
    const Step step = std::move(extInitList_.front());
    extInitList_.pop_front();
    base::guard(std::string("start of ") + step.name, step.start);
}

void MobileShell::tellTiming(std::string_view step) const {
    // Before the game is built, or with the setting off, nothing is sent, so a step may call this
    // without asking first.
    if (context_.gameContext && context_.gameContext->enableStepTimingForANE)
        analytics::LoadBITracking(context_).trackOncePageLoadStep("ext_initialized_" + std::string(step));
}

void MobileShell::initDeviceManager() {
    // This must come before `initCallbacks`, which listens to the extension in use at that moment.
    // The other way round, the events of the newly opened one would go unheard.
    deviceManager.initialize();
    tellTiming("device_manager");
    deviceManager.initCallbacks([this] { pauseGame(); });
}

void MobileShell::initAdjust() {
    auto& attribution = context_.gameContext->room<services::AdjustController>();
    attribution.init();
    // The device is asked directly, because `deviceInfo` may not be filled yet: on iOS the
    // analytics step does that later.
    attribution.trackDevice(deviceManager.getDeviceInfo()["IOSAdId"]);
}

void MobileShell::initAds() {
    // The setting is looked up by the store's suffix. When it is off, no manager is set here, and
    // `postInitAds` passes over a null one.
    if (!context_.mobileContext->config["adMob"][appStore->suffix]["enabled"].truthy()) return context_.log->info("Ads disabled");
    setAdManager(context_.own(std::make_unique<services::MobileAdManager>(*context_.gameContext)));
}

void MobileShell::postInitAds() {
    if (adManager()) adManager()->postInit();
}

void MobileShell::initNotifications() { notifications_->init(); }

void MobileShell::initTapJoy() {
    // There are three ways out: switched off, the desktop manager stands in; switched on for a
    // player of age, the platform configures its own; for one under age, no manager is set here.
    if (!context_.mobileContext->config["tapjoy"][appStore->suffix]["enabled"].truthy()) {
        context_.log->warning("TapJoy is disabled");
        setTapJoyManager(context_.own(std::make_unique<services::TapJoyManagerDesktop>(*context_.gameContext)));
    } else if (context_.isPlayerAgeQualified()) {
        configureTapJoy();
        tellTiming("tap_joy");
    } else {
        context_.log->info("Disable TapJoy as user is underage");
    }
}

void MobileShell::pauseGame() {
    context_.log->info("pauseGame");
    // The device manager also calls this when an audio device comes or goes. The sound isn't
    // paused then, and the tap only removes the listeners and stops the notifications.
    awaitTap();
    interruptLevel();
}

void MobileShell::awaitTap() {
    context_.stage->addEventListener(stage::events::mouseDown, base::on<&MobileShell::onTapActivate>(this), true);
    context_.stage->addEventListener(stage::events::keyDown, base::on<&MobileShell::onTapActivate>(this));
}

void MobileShell::awaitNoTap() {
    context_.stage->removeEventListener(stage::events::mouseDown, base::on<&MobileShell::onTapActivate>(this), true);
    context_.stage->removeEventListener(stage::events::keyDown, base::on<&MobileShell::onTapActivate>(this));
}

void MobileShell::onTapActivate() {
    // Both listeners go at the first tap or key, so later ones are ordinary input until the next
    // pause.
    awaitNoTap();
    deviceManager.resumeGameAndAudio();
    notifications->localNotificationsStop();
}

void MobileShell::onDeactivate() {
    if (!context_.gameContext) return;
    notifications->localNotificationsStart();
    NativeShell::onDeactivate();
    deactivateAudio();
}

void MobileShell::onActivate() {
    if (!context_.gameContext) return;
    context_.connectionTester->testConnection();
    NativeShell::onActivate();
}

void MobileShell::checkMobileUpdate() {
    const game::CorvaneContext* const game = context_.gameContext;
    // Nothing is remembered when the content or the popups aren't ready, so the check has to be
    // called again once they are.
    if (!game || !game->metaDataReady || !game->popupsReady) return;
    const auto* const wanted = context_.metaData->find<content::VersionVO>(appStore->suffix);
    const std::string& present = context_.platform->device.appVersion;
    // The present version is enough when it is the higher of the two: with 1.4 installed and 1.5
    // required the result is 1.5, and the update is asked for. Without a row for this store,
    // nothing is.
    if (!wanted || getHighestVersion(present, wanted->bootRequirement) == present) return;
    reel::TaskAnim::make(*context_.animControl->attachAnimList(this))->addTask(base::on<&MobileShell::showMobileUpdate>(this));
}

void MobileShell::exitGame() {
    context_.log->info("exitGame - MobileShell");
    // The reminders are started first, because the next call quits the application.
    notifications->localNotificationsStart();
    deviceManager.exitGame();
}

void MobileShell::initInAppPurchaseManager() {
    if (context_.mobileContext->config["debug_testMonetization"].truthy()) {
        context_.log->warning(
            "init - forceTestMonetization is set. The player can buy whatever she wants for free. WARNING WARNING WARNING!!");
        return openTestStore();
    }
    // `getInAppPurchaseManager` comes here as long as `iapManager` is null, so a platform that
    // leaves it null is asked again at the next call.
    createInAppPurchaseManager();
    tellTiming("inapp_purchase");
}

}  // namespace shell
