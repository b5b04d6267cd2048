#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <vector>

#include "base/time_source.h"
#include "stage/stage.h"

namespace platform {

inline constexpr stage::Point nowhere{-1000, -1000};  // also a finger meets nothing there: whoever is let go there has pressed nothing

// The game knows one pointer. Fingers take turns with it in the order in which they come down: of two quick thumbs the second one is often
// there before the first is up. One that rests while others play gives way, and has pressed nothing. While one drags a list, others press
// only what `isDeaf` lets them: the rest may have come there just now, or cost money. The mouse is a finger, too.
class Fingers {
public:
    static constexpr std::int64_t mouse = -1;        // all others have numbers from 0 on
    static constexpr std::int64_t restsAfter = 400;  // milliseconds in one place

    using Act = void (stage::Stage::*)(stage::Point);
    Fingers(const base::TimeSource& time, std::function<void(Act, stage::Point)> point, std::function<bool(stage::Point)> isDeaf)
        : time_(time), point_(std::move(point)), isDeaf_(std::move(isDeaf)) {}

    void down(std::int64_t finger, stage::Point place);
    void moved(std::int64_t finger, stage::Point place);
    void up(std::int64_t finger, stage::Point place);
    void timePasses();  // after all that they have done by now
    void letGo();       // the system has taken them for itself

private:
    struct Finger {
        std::int64_t id;
        stage::Point from, place;  // where it came down or has last been for a while, and where it is
        std::int64_t since;        // when it came to `from`
        bool isUp = false, points = false, strokes = false, rests = false;
        bool onlyStrokes = false;  // another finger has come between: its end is neither a tap nor a swipe
        bool hasStroked = false;
    };

    Finger* find(std::int64_t finger);
    void giveTurns();
    void begin(Finger& finger) const;
    void goOn(std::int64_t finger, stage::Point place);  // with the stroke in which it has paused

    const base::TimeSource& time_;
    const std::function<void(Act, stage::Point)> point_;
    const std::function<bool(stage::Point)> isDeaf_;
    std::vector<Finger> fingers_;                  // the first one points
    std::map<std::int64_t, stage::Point> paused_;  // who has given way in the middle of a stroke may go on with it from there
};

}  // namespace platform
