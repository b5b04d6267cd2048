#pragma once
#include "screens/popup.h"

namespace screens {

// Switches sound, music and notifications, leads to logins, to the store's rating page and to the credits.
class PopupMobileSettings : public Popup<PopupMobileSettings> {
public:
    explicit PopupMobileSettings(game::CorvaneContext& context);
    void closePopup();  // with all that has opened above it

private:
    void initEveryTime() override;
    void showButtons();
    void placeLinks();
    void askForNotifications();
    void logInToGameCenter();
    bool hasNotifications() const;
    bool hasFacebook() const;
    bool hasGameCenter() const;
};

}  // namespace screens
