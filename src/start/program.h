#pragma once
#include <memory>

#include "start/mobile_main.h"

namespace start {

namespace ReloadEvent {
inline constexpr const char* RELOAD = "reload";  // at the context's `topLayer`: everything begins anew, from the first frame
}

// The program for as long as it runs. A reload makes another `MobileMain` on the same platform; what that one keeps is all that stays.
class Program {
public:
    Program(platform::Platform& platform, StartOptions options);

    frame::SystemContext& context() const { return main_->context; }

private:
    void begin();
    void onReload();

    platform::Platform& platform_;
    const StartOptions options_;
    std::unique_ptr<MobileMain> main_;
    platform::Timers::Timer reload_;
};

}  // namespace start
