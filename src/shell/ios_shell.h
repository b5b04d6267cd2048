#pragma once
#include <string_view>

#include "shell/mobile_shell.h"

namespace shell {

// Phones and tablets with the App Store. Music of another program goes on, and the game keeps quiet meanwhile.
class IOSShell : public MobileShell {
public:
    explicit IOSShell(frame::SystemContext& context) : MobileShell(context, AppStoreConsts::iTunes) {}

    bool isDeviceMusicPlaying() const override { return deviceManager.iosIsOtherAudioPlaying(); }
    void postInitAudio(bool subsequent = false) override;

    static std::string_view getDeviceName(std::string_view platformId);  // "iPad Air" for "iPad4,3"; others are their own name

protected:
    std::deque<Step> startSteps() override;
    void onActivate() override;
    void deactivateAudio() override;

private:
    void initIOSAudio();
    void initAnalytics();
    void listenForOthers();

    platform::Timers::Timer musicPollTimer_;
    bool isGameMusic_ = false;  // the player's choices have been put back since other music was last heard
};

}  // namespace shell
