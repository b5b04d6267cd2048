#pragma once
#include <functional>
#include <memory>
#include <string>

#include "platform/extensions.h"
#include "services/inotifications.h"

namespace frame {
class SystemContext;
}

namespace services {

class LocalNotificationsManager;

// Messages of a phone. The player is asked in the game's own words first, and only a yes brings the system's question. His answer is
// kept. Before he has come far enough, there is nothing: every question to this object looks anew.
class MobileNotificationsManager : public INotifications {
public:
    static constexpr const char* EXTENSION_ID = "com.zestoria.push";

    MobileNotificationsManager(frame::SystemContext& context, std::function<void()> openSettings, std::function<void()> opened);
    ~MobileNotificationsManager() override;
    void init();  // a first look for the log, and another one when the game has started

    bool isPushNotificationEnabled() const override { return getUserConsent(); }
    void openPushNotificationSettings() override { openSettings_(); }
    bool getUserConsent() const override { return isReady() && consent_; }
    void setUserConsentForNotifications(bool enable) override;
    bool canShowFakeNotificationPromptFromMap() const override;    // yes: it counts as shown
    bool canShowFakeNotificationPromptFromPopup() const override;  // likewise, for today
    void createLocalNotification(std::string_view creative, std::int64_t seconds, std::string_view message) override;
    void clearLocalNotification(std::string_view id) override;
    void enableTestLocalNotification() override;
    void localNotificationsStart() override;
    void localNotificationsStop() override;

private:
    bool isSwitchedOn() const;
    bool isReady() const;  // opens what it needs
    void grantUserConsent();
    void denyUserConsent();
    void subscribe();  // the phone answers with its token, or with a no, which counts here, too
    void registerPlayer() const;
    bool hasReachedLevel() const;
    bool mayRemind() const;
    void onStatus(const std::string& code, const std::string& level);
    void registerToken(const std::string& level) const;

    frame::SystemContext& context_;
    const std::function<void()> openSettings_, opened_;
    mutable std::shared_ptr<platform::Extension> push_;
    mutable std::unique_ptr<LocalNotificationsManager> reminders_;  // once the player has agreed
    mutable bool consent_ = false, missing_ = false;
};

}  // namespace services
