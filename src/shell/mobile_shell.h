#pragma once
#include "shell/desktop_shell.h"

namespace shell {

// The game on a phone or tablet: as on a computer, but its store can demand a newer version, the network comes and goes, and a call
// takes the sound.
class MobileShell : public DesktopShell {
public:
    MobileShell(frame::SystemContext& context, const AppStore& store) : DesktopShell(context, store), audio_(context) {
        audioManager = &audio_;
    }

    void checkMobileUpdate() override;

protected:
    void onActivate() override;
    void initInAppPurchaseManager() override;

private:
    MobileAudioManager audio_;
};

}  // namespace shell
