#pragma once
#include <string>
#include <string_view>

#include "base/hold.h"
#include "shell/audio_managers.h"
#include "shell/inative_shell.h"

namespace frame {
class SystemContext;
}

namespace shell {

// What all platforms share: the version of the program, its dialogs, and what becomes of the game while nobody looks at it.
class NativeShell : public INativeShell {
public:
    explicit NativeShell(frame::SystemContext& context, const AppStore* store = nullptr);
    ~NativeShell() override;

    void initialize() override;
    void showNativeDialog(std::string_view name, Done closed = {}, std::vector<Done> others = {}) override;
    void showNativeDialogCustom(std::string_view title, std::string_view message, std::string_view close, Done closed = {},
                                const std::vector<std::string>& otherButtons = {}, std::vector<Done> others = {}) override;
    void copyStringToClipBoard(std::string_view text) override;
    void showMobileUpdate() override;
    void setAdManager(services::IAdManager* manager) override;
    services::ITapJoyManager* getTapJoyManager() const override;
    void setTapJoyManager(services::ITapJoyManager* manager) override;

    // Compares by numbers, part by part, as far as the first version goes; gives the first one when they are equal.
    std::string getHighestVersion(const std::string& version1, const std::string& version2) const;

protected:
    virtual void onDeactivate();
    virtual void onActivate();
    void interruptLevel();  // it waits behind its popup until the player goes on

    frame::SystemContext& context_;

private:
    DesktopAudioManager audio_;  // until a platform has its own
    services::ITapJoyManager* tapJoyManager_ = nullptr;
    base::Hold away_;         // keeps the animations back while the game is in the background
    bool wasPaused_ = false;  // before that
};

}  // namespace shell
