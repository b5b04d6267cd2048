#pragma once
#include "shell/native_shell.h"

namespace shell {

// The game on a computer: its own store without money, dialogs in the window.
class DesktopShell : public NativeShell {
public:
    explicit DesktopShell(frame::SystemContext& context, const AppStore& store = AppStoreConsts::googlePlay);

    void initBI() override;
    void exitGame() override;
    void rateMe() override;

protected:
    void initInAppPurchaseManager() override;
    void openTestStore();  // everything is to be had, and nothing is charged
};

}  // namespace shell
