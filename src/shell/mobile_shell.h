#pragma once
#include "shell/desktop_shell.h"

namespace shell {

// The game on a phone or tablet: as on a computer, but its store can demand a newer version, and the network comes and goes.
class MobileShell : public DesktopShell {
public:
    using DesktopShell::DesktopShell;

    void checkMobileUpdate() override;

protected:
    void onActivate() override;
};

}  // namespace shell
