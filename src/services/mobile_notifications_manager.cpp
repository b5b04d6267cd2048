#include "services/mobile_notifications_manager.h"

#include <fmt/format.h>

#include <algorithm>

#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "commands/server_communication_manager.h"
#include "content/meta_data.h"
#include "frame/mobile_context.h"
#include "game/corvane_context.h"
#include "game/launch_rewards.h"
#include "map/locations.h"
#include "services/local_notifications_manager.h"
#include "shell/inative_shell.h"
#include "start/startup_sequence.h"

namespace services {
namespace {

constexpr const char* answerKey = "NOTIFICATIONS_ENABLED";  // "true", "false", or nothing yet

std::string today(const frame::SystemContext& context) {
    const base::Date date = base::Date::local(context.platform->time->sinceEpoch());
    return fmt::format("{:04}{:02}{:02}", date.year, date.month, date.day);
}

}  // namespace

MobileNotificationsManager::MobileNotificationsManager(frame::SystemContext& context, std::function<void()> openSettings,
                                                       std::function<void()> opened)
    : context_(context), openSettings_(std::move(openSettings)), opened_(std::move(opened)) {}

MobileNotificationsManager::~MobileNotificationsManager() = default;

bool MobileNotificationsManager::isSwitchedOn() const {
    const shell::AppStore& store = *context_.nativeShell->appStore;
    return context_.mobileContext->config["pushNotifications"][store.suffix]["enabled"].truthy() &&
           context_.metaData->getConstantsBoolean("c_teak_init");
}

void MobileNotificationsManager::init() {
    const auto word = [](bool flag) { return flag ? "true" : "false"; };
    const base::Value& section = context_.mobileContext->config["pushNotifications"][context_.nativeShell->appStore->suffix];
    context_.log->info(std::string("Push Notification status : appBoolean =") + word(section["enabled"].truthy()) +
                       " C_TEAK_INIT=" + word(context_.metaData->getConstantsBoolean("c_teak_init")));
    if (!isSwitchedOn()) context_.log->info("Push Notification disabled");
    // Messages may come from then on. A fast start is over by now.
    if (context_.startupSeq->isStartupSequenceShowing())
        context_.dispatcher->once("startup_finished", [this] { isReady(); });
    else
        isReady();
}

bool MobileNotificationsManager::isReady() const {
    if (push_ || missing_) return !missing_;
    const game::CorvaneContext* const game = context_.gameContext;
    if (!game || !game->metaDataReady || !isSwitchedOn() || !game->isNotificationsEnabled()) return false;
    context_.log->info("initPushNotifications");
    push_ = context_.platform->extensions.open(EXTENSION_ID);
    missing_ = !push_;
    if (missing_) return context_.log->error("Notification is not instantiated "), false;
    context_.log->info("getNotificationManager is not null");
    push_->status.add(base::on<&MobileNotificationsManager::onStatus>(const_cast<MobileNotificationsManager*>(this)));
    consent_ = game->playerDataPersistence->getPlayerString(answerKey) == "true";
    if (consent_) registerPlayer();
    opened_();
    return true;
}

void MobileNotificationsManager::registerPlayer() const {
    push_->tell("identify", {context_.playerId});
    reminders_ = std::make_unique<LocalNotificationsManager>(*context_.gameContext, push_);
}

void MobileNotificationsManager::setUserConsentForNotifications(bool enable) {
    if (!isReady() || enable == consent_) return;
    enable ? grantUserConsent() : denyUserConsent();
}

void MobileNotificationsManager::denyUserConsent() {
    consent_ = false;
    context_.gameContext->playerDataPersistence->setPlayerString(answerKey, "false", true);
}

// The system asks only once. Whoever has answered before finds the switch on its settings page, and how he leaves it counts.
void MobileNotificationsManager::grantUserConsent() {
    commands::IPlayerDataPersistence& values = *context_.gameContext->playerDataPersistence;
    const bool answeredBefore = !values.getPlayerString(answerKey).empty();
    consent_ = true;
    values.setPlayerString(answerKey, "true", true);
    registerPlayer();
    if (!answeredBefore) return subscribe();
    context_.platform->application->activated.add(base::on<&MobileNotificationsManager::subscribe>(this));
    openPushNotificationSettings();
}

void MobileNotificationsManager::subscribe() {
    context_.platform->application->activated.remove(base::on<&MobileNotificationsManager::subscribe>(this));
    push_->tell("subscribe", {base::Value::list({"alert", "badge", "sound"})});
}

void MobileNotificationsManager::onStatus(const std::string& code, const std::string& level) {
    if (code == "status") context_.log->info("Push Notification status: " + level, this);
    if (code == "status" && level == "denied") {
        localNotificationsStop();
        denyUserConsent();
    }
    if (code == "notificationScheduled" && reminders_) reminders_->notificationScheduled(level);
    if (code == "token" && level.size() >= 2) registerToken(level);
    if (code == "launchedFromNotification" && !level.empty()) game::giveMessageReward(*context_.gameContext, level);
}

// It comes in brackets and with blanks in it.
void MobileNotificationsManager::registerToken(const std::string& level) const {
    std::string token = level.substr(1, level.size() - 2);
    std::erase_if(token, [](unsigned char c) { return std::isspace(c); });
    const game::CorvaneContext& game = *context_.gameContext;
    if (game.playerDataPersistence->getPlayerString("devicePushToken") == token) return;
    commands::PlayerCommandManager& commands = game.playerLoader->commands;
    const auto call = commands.make<commands::REGISTER_DEVICE_TOKEN>(
        context_.mobileContext->config["pushNotifications"]["ios"]["pushApplicationName"], token);
    call->onSuccess([log = context_.log] { log->info("REGISTER TOKEN SUCCESS!"); });
    call->onFailure([log = context_.log] { return log->info("REGISTER TOKEN FAILURE!"), true; });
    commands.sendPlayerCommand(call);
    game.serverCommunicationManager->commandQueue.sendQueuedCommands();
}

bool MobileNotificationsManager::hasReachedLevel() const {
    return context_.gameContext->mapLocations->highestLevel() >=
           context_.metaData->getConstantsNumber("c_notification_permission_level", 3);
}

bool MobileNotificationsManager::canShowFakeNotificationPromptFromMap() const {
    constexpr const char* shownKey = "fake_push_notification_prompt_shown";
    if (!isReady() || consent_ || !hasReachedLevel()) return false;
    commands::IPlayerDataPersistence& values = *context_.gameContext->playerDataPersistence;
    if (values.getPlayerScalar(shownKey) == 1) return false;
    values.setPlayerScalar(shownKey, 1, true);
    return true;
}

bool MobileNotificationsManager::canShowFakeNotificationPromptFromPopup() const {
    constexpr const char* shownKey = "last_shown_fake_UA_prompt";
    if (!isReady() || consent_ || !hasReachedLevel()) return false;
    commands::IPlayerDataPersistence& values = *context_.gameContext->playerDataPersistence;
    const bool onceADay = context_.metaData->getConstantsBoolean("c_show_fake_UA_prompt_after_supplies_only_once_a_day", true);
    if (onceADay && values.getPlayerString(shownKey) == today(context_)) return false;
    values.setPlayerString(shownKey, today(context_), true);
    return true;
}

bool MobileNotificationsManager::mayRemind() const {
    return getUserConsent() && reminders_ && context_.metaData->getConstantsBoolean("c_teak_notification");
}

void MobileNotificationsManager::localNotificationsStart() {
    if (mayRemind() && !reminders_->localNotificationsSent()) reminders_->startLocalNotifications();
}
void MobileNotificationsManager::localNotificationsStop() {
    if (mayRemind() && reminders_->localNotificationsSent()) reminders_->clearLocalNotifications();
}
void MobileNotificationsManager::createLocalNotification(std::string_view creative, std::int64_t seconds, std::string_view message) {
    if (getUserConsent() && reminders_) reminders_->createLocalNotification(creative, seconds, message);
}
void MobileNotificationsManager::clearLocalNotification(std::string_view id) {
    if (getUserConsent() && reminders_) reminders_->clearLocalNotification(id);
}
void MobileNotificationsManager::enableTestLocalNotification() {
    if (getUserConsent() && reminders_) reminders_->enableTest();
}

}  // namespace services
