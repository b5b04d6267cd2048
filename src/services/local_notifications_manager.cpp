#include "services/local_notifications_manager.h"

#include <algorithm>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/timed_resources.h"
#include "game/corvane_context.h"

namespace services {
namespace {

constexpr const char *storeName = "quill.localnotification", *listKey = "quill.localnotification.list",
                     *playerKey = "quill.localnotification.playerId";

}  // namespace

LocalNotificationsManager::LocalNotificationsManager(game::CorvaneContext& context, std::shared_ptr<platform::Extension> push)
    : context_(context), push_(std::move(push)) {}

std::vector<std::string> LocalNotificationsManager::kept() const {
    const std::string list = context_.platform->stores->open(storeName).get(listKey).text();
    return list.empty() ? std::vector<std::string>() : base::split(list, "|");
}

void LocalNotificationsManager::keep(const std::vector<std::string>& ids) const {
    context_.platform->stores->open(storeName).setAll(
        base::Value::record({{listKey, base::join(ids, "|")}, {playerKey, context_.systemContext.playerId}}));
}

void LocalNotificationsManager::startLocalNotifications() {
    if (!context_.metaDataReady) return;
    base::guard("startLocalNotifications errror", [this] {
        const std::vector<Reminder> others = queue_;
        clearLocalNotifications();
        queue_ = others;
        queueEnergyReminders();
        sent_ = true;
        if (test_) schedule("teak_test", "TEAK TEST", 120);
        schedule();
    });
}

// With the pace of this moment, also when a boost will end before.
void LocalNotificationsManager::queueEnergyReminders() {
    const content::TimedResources& energy = *context_.timedResources;
    const std::int64_t now = energy.supplies(), pace = energy.refreshPeriod();
    const std::int64_t level = base::toInt32(context_.metaData->getConstantsNumber("c_supplies_deducted", 10));
    const auto remind = [&](const char* id, std::int64_t supplies) { createLocalNotification(id, (supplies - now) * pace, id); };
    const content::MetaData& content = *context_.metaData;
    const std::int64_t full = content.getConstantsBoolean("c_supplies_storage_enabled")
                                  ? energy.max()
                                  : std::min(energy.max(), base::toInt32(content.getConstantsNumber("c_supplies_max")));
    if (now >= full) return;
    if (now < level) remind("s_notification_energy_enough", level);
    remind("s_notification_energy_full", full);
}

void LocalNotificationsManager::schedule() {
    const auto most =
        static_cast<std::size_t>(std::max(0, base::toInt32(context_.metaData->getConstantsNumber("c_max_notifications", 14))));
    const auto end = queue_.begin() + static_cast<std::ptrdiff_t>(std::min(most, queue_.size()));
    for (auto reminder = queue_.begin(); reminder != end; ++reminder) {
        context_.log->warning("scheduleLocalNotification:: notification in: " + std::to_string(reminder->delay) + " " + reminder->body +
                                  " " + reminder->creativeId,
                              this);
        if (!reminder->body.empty()) schedule(reminder->creativeId, reminder->body, reminder->delay);
    }
    queue_.erase(queue_.begin(), end);
}

void LocalNotificationsManager::schedule(std::string_view creativeId, std::string_view body, std::int64_t delay) {
    ++awaitedIds_;
    mayNotEnd_ = context_.platform->application->holdQuit();
    if (!push_->tell("schedule", {creativeId, body, delay})) notificationScheduled({});
}

void LocalNotificationsManager::clearLocalNotifications() {
    base::guard("clearLocalNotifications errror", [this] {
        std::vector<std::string> ids = kept();
        if (std::erase_if(ids, [this](const std::string& id) { return push_->tell("cancel", {id}); }) > 0) keep(ids);
        queue_.clear();
        sent_ = false;
        awaitedIds_ = 0;
        mayNotEnd_ = nullptr;
    });
}

void LocalNotificationsManager::clearLocalNotification(std::string_view id) {
    if (!push_->tell("cancel", {id})) return;
    std::vector<std::string> ids = kept();
    const auto found = std::find(ids.begin(), ids.end(), id);
    if (found == ids.end()) return;
    ids.erase(found);
    keep(ids);
}

void LocalNotificationsManager::createLocalNotification(std::string_view creativeId, std::int64_t delayInSeconds,
                                                        std::string_view messageId) {
    queue_.push_back({std::string(creativeId), context_.metaData->getStringValue(messageId, messageId), delayInSeconds});
}

void LocalNotificationsManager::enableTest() {
    context_.log->info("Enabling Test Push Notification", this);
    test_ = true;
}

// It may come when the player is back already: nobody needs that reminder any more.
void LocalNotificationsManager::notificationScheduled(const std::string& id) {
    awaitedIds_ = std::max(0, awaitedIds_ - 1);  // some may be answers to an earlier leave
    if (awaitedIds_ == 0) mayNotEnd_ = nullptr;
    if (id.empty()) return;
    context_.log->info("onNotificationScheduled::" + id, this);
    if (!sent_) return void(push_->tell("cancel", {id}));
    std::vector<std::string> ids = kept();
    ids.push_back(id);
    keep(ids);
}

}  // namespace services
