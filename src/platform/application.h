#pragma once
#include <string>
#include <string_view>

#include "base/listener_list.h"

namespace platform {

// The program as the operating system sees it. Foreground and background events come strictly in turn, whatever the window
// system sends.
class Application {
public:
    virtual ~Application() = default;

    base::ListenerList<void()> activated, deactivated;
    base::ListenerList<void()> quitting;  // the last moment to save and send; the loop runs on until `holdQuit` objects are gone

    void focusChanged(bool inForeground);
    bool inForeground() const { return foreground_; }

    // Quits in two steps: `quitting` is raised, then the loop goes on for at most two seconds while somebody still sends.
    void quit(int exitCode = 0);
    bool quitAsked() const { return quitAsked_; }
    int exitCode() const { return exitCode_; }

    // Opens http, https, mailto and store addresses outside the game, as one argument and never through a shell. False for others.
    virtual bool openAddress(std::string_view address) = 0;
    virtual void setClipboard(std::string_view text) = 0;
    virtual std::string clipboard() const = 0;

    static bool mayOpen(std::string_view address);

private:
    bool foreground_ = true, quitAsked_ = false;
    int exitCode_ = 0;
};

}  // namespace platform
