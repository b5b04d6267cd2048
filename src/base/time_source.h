#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace base {

// The one source of time for frames, timers, dates and the server inside the program. Tests and headless runs step it, so
// that a level of 90 seconds takes a fraction of one.
class TimeSource {
public:
    virtual ~TimeSource() = default;
    virtual std::int64_t sinceStart() const = 0;  // milliseconds, from 1 on: 0 is free to mean "not yet"
    // The same, and while the machine sleeps it goes on. For whatever has to keep step with the world outside.
    virtual std::int64_t sinceStartWithSleep() const = 0;
    virtual std::int64_t sinceEpoch() const = 0;  // milliseconds since 1970, UTC
    // While it rests, `sinceStart` stands still and the others go on: a phone lets no program in the background work.
    virtual void rest(bool resting) = 0;
};

class RealTime : public TimeSource {
public:
    explicit RealTime(double speed = 1);  // 2: everything happens twice as fast
    std::int64_t sinceStart() const override;
    std::int64_t sinceStartWithSleep() const override;
    std::int64_t sinceEpoch() const override;
    void rest(bool resting) override;
    void leaveOut(std::int64_t milliseconds);  // which have passed, and in which nobody could do anything

private:
    std::int64_t passed() const;  // also while it rests

    const double speed_;
    const std::int64_t start_, startWithSleep_;
    std::int64_t rested_ = 0;
    std::optional<std::int64_t> restsSince_;
};

class SteppedTime : public TimeSource {
public:
    explicit SteppedTime(std::int64_t sinceEpoch = 1893456000000) : epochAtStart_(sinceEpoch) {}
    std::int64_t sinceStart() const override { return now_; }
    std::int64_t sinceStartWithSleep() const override { return now_ + slept_; }
    std::int64_t sinceEpoch() const override { return epochAtStart_ + now_ + slept_; }
    void rest(bool resting) override { resting_ = resting; }
    void step(std::int64_t milliseconds) { (resting_ ? slept_ : now_) += milliseconds; }
    void sleep(std::int64_t milliseconds) { slept_ += milliseconds; }  // of the machine

private:
    std::int64_t epochAtStart_;
    std::int64_t now_ = 1, slept_ = 0;
    bool resting_ = false;
};

// A moment as calendar fields.
struct Date {
    int year = 1970, month = 1, day = 1;  // month and day from 1
    int hour = 0, minute = 0, second = 0;
    int weekday = 4;  // Sunday is 0

    static Date utc(std::int64_t sinceEpoch);
    static Date local(std::int64_t sinceEpoch);  // in the machine's time zone
    std::int64_t sinceEpochAsUtc() const;
};

// A moment in content: "2030/01/31 12:00:00" or "01/31/2030 12:00:00", seconds and the whole time may be missing. Always UTC.
// Milliseconds since 1970 are fine, too.
std::optional<std::int64_t> getUTCTime(std::string_view text);

}  // namespace base
