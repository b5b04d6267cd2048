#pragma once
#include "outside/phone.h"

namespace outside {

class Push;

// What a phone shows at its upper edge, whatever lies below: reminders that a program has asked for, once they are due. They are kept, so
// that they come also when that program has ended. The player is asked before the first one.
class Notices {
public:
    Notices(World& world, Phone& phone);

    std::string schedule(std::string_view text, std::int64_t seconds);  // gives its number
    void cancel(std::string_view id);
    base::Value waiting() const { return world_.kept().get("reminders"); }
    void show(std::string_view text, base::Callback<void()> tapped = {});  // now

    void opened(const std::shared_ptr<Push>& push);  // by the game. The latest opening hears what was tapped, also before it

private:
    void lookAtClock();
    void bringPresent(const std::string& rewards);
    void handOver(const std::string& present);
    void keep(const base::Value::List& reminders) { world_.kept().set("reminders", reminders); }

    World& world_;
    Phone& phone_;
    platform::Timers::Timer clock_, showsFor_;
    base::Hold shown_;
    std::weak_ptr<Push> listener_;
    std::string present_;  // tapped while the game was still starting
};

// The native half of the messages: the system's question, the token by which a server reaches this phone, and reminders.
//
// Reports: token, status, notificationScheduled, notificationCancelled, launchedFromNotification.
class Push : public Half {
public:
    Push(World& world, Phone& phone, Notices& notices) : world_(world), phone_(phone), notices_(notices) {}
    ~Push() override;
    base::Value call(std::string_view function, const base::Value::List& arguments) override;

private:
    void subscribe();
    void report(const char* code, const std::string& level);

    World& world_;
    Phone& phone_;
    Notices& notices_;
    base::Callback<void(int)> asked_;
};

}  // namespace outside
