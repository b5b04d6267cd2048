#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "platform/application.h"
#include "platform/extensions.h"

namespace game {
class CorvaneContext;
}

namespace services {

// Reminders that the phone shows while the game is in the background: the energy is enough for a level, and it is full. The phone gives
// each a number, which is kept: so they can be taken back when the player returns, also in a later run.
class LocalNotificationsManager : public base::Object {
public:
    LocalNotificationsManager(game::CorvaneContext& context, std::shared_ptr<platform::Extension> push);

    bool localNotificationsSent() const { return sent_; }
    void startLocalNotifications();
    void clearLocalNotifications();
    void clearLocalNotification(std::string_view id);
    void createLocalNotification(std::string_view creativeId, std::int64_t delayInSeconds, std::string_view messageId);
    void enableTest();
    void notificationScheduled(const std::string& id);  // by the phone, in answer to a reminder

private:
    struct Reminder {
        std::string creativeId, body;
        std::int64_t delay;  // seconds
    };
    void queueEnergyReminders();
    void schedule();
    void schedule(std::string_view creativeId, std::string_view body, std::int64_t delay);
    std::vector<std::string> kept() const;
    void keep(const std::vector<std::string>& ids) const;

    game::CorvaneContext& context_;
    const std::shared_ptr<platform::Extension> push_;
    std::vector<Reminder> queue_;
    bool sent_ = false, test_ = false;
    int awaitedIds_ = 0;
    platform::QuitHold mayNotEnd_;  // before they are kept: the next run could never take those reminders back
};

}  // namespace services
