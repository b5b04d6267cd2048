#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "base/hold.h"
#include "base/listener_list.h"
#include "base/time_source.h"
#include "base/value.h"

namespace platform {

// Keeps a program that was asked to quit running: hold one while a last message is on its way.
using QuitHold = std::shared_ptr<const void>;

// The program as the operating system sees it. Foreground and background events come strictly in turn, whatever the window
// system sends.
class Application {
public:
    explicit Application(const base::TimeSource& time) : time_(time) {}
    virtual ~Application() = default;

    base::ListenerList<void()> activated{"activated"}, deactivated{"deactivated"};
    base::ListenerList<void()> quitting{"quitting"};  // the last moment to save and send
    base::ListenerList<void()> stoodUp{"stoodUp"};    // somebody has turned the phone, and sees the game at half its size

    // Somebody has opened the game from outside: with "openUrl", the address, the program that it comes from, and what that one adds.
    base::ListenerList<void(const std::string& reason, const base::Value::List& arguments)> invoked{"invoked"};

    void focusChanged(bool inForeground);  // of its window
    // The game stays in the background for as long as somebody keeps one of these: a call, the lock, another program.
    [[nodiscard]] base::Hold sendAway() { return away_.hold(); }
    bool inForeground() const { return foreground_; }

    // Quits in two steps: `quitting` is raised, then the loop goes on until `ended`, for at most two seconds while somebody
    // still holds it.
    void quit(int exitCode = 0);
    bool quitAsked() const { return quitAskedAt_ != 0; }
    [[nodiscard]] QuitHold holdQuit() const { return hold_; }
    bool ended() const;
    int exitCode() const { return exitCode_; }

    // Opens http, https, mailto and store addresses outside the game. False for others, and when nothing here can open them.
    bool openAddress(std::string_view address);
    virtual void setClipboard(std::string_view text) = 0;
    virtual std::string clipboard() const = 0;

protected:
    virtual bool launch(const std::string& address) = 0;

private:
    const base::TimeSource& time_;
    const QuitHold hold_ = std::make_shared<int>();
    std::int64_t quitAskedAt_ = 0;
    int exitCode_ = 0;
    void look();

    base::Holds away_{[this](bool) { look(); }};
    bool focus_ = true, foreground_ = true;
};

// Without a window: remembers what it was asked for.
class HeadlessApplication : public Application {
public:
    using Application::Application;
    void setClipboard(std::string_view text) override { clipboard_ = text; }
    std::string clipboard() const override { return clipboard_; }
    std::string opened;  // the last address

private:
    bool launch(const std::string& address) override {
        opened = address;
        return true;
    }
    std::string clipboard_;
};

}  // namespace platform
