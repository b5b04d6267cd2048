#pragma once
#include "screens/popup.h"

namespace screens {

// Who made the game, its terms and privacy pages, and a mail to the support. Opens above the settings and closes with them.
class PopupMobileCredits : public Popup<PopupMobileCredits> {
public:
    explicit PopupMobileCredits(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void closeWithSettings();
    std::string supportMail() const;
};

}  // namespace screens
