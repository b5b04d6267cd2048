#pragma once
#include <cstdint>
#include <string_view>

#include "base/object.h"

namespace services {

// Messages that reach the player while the game is closed, as the shell of a platform offers them: `context.nativeShell->notifications`.
// What stands here is the answer where there are none.
class INotifications : public base::Object {
public:
    virtual bool isPushNotificationEnabled() const { return false; }
    virtual void openPushNotificationSettings() {}
    virtual bool getUserConsent() const { return false; }
    virtual void setUserConsentForNotifications(bool) {}
    virtual bool canShowFakeNotificationPromptFromMap() const { return false; }
    virtual bool canShowFakeNotificationPromptFromPopup() const { return false; }
    virtual void createLocalNotification(std::string_view /*creative*/, std::int64_t /*seconds*/, std::string_view /*message*/) {}
    virtual void clearLocalNotification(std::string_view /*id*/) {}
    virtual void enableTestLocalNotification() {}
    virtual void localNotificationsStart() {}  // the player leaves: reminders are due from now on
    virtual void localNotificationsStop() {}   // and is back
};

}  // namespace services
