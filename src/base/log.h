#pragma once
#include <functional>
#include <string>
#include <string_view>

namespace base {

enum class LogLevel { info, warning, error };

// Where the rooms below the game's own log report what went wrong: a broken picture, an exception in a listener. The game
// puts its log here at start; before that, lines go to standard error.
class Trace {
public:
    using Sink = std::function<void(LogLevel, std::string_view)>;
    static void to(Sink sink);  // an empty sink brings standard error back
    static void write(LogLevel level, std::string_view line);
};

// What the exception that is being handled says.
std::string exceptionText();
// Reports the exception that is being handled, with the place where it was caught.
void reportException(std::string_view place) noexcept;

// Runs a step at the outermost dispatch (a frame, a timer, an event, an answer): whatever it throws is reported, and play goes
// on. False when it threw.
template <class F>
bool guard(std::string_view place, F&& step) {
    try {
        step();
        return true;
    } catch (...) {
        reportException(place);
        return false;
    }
}

}  // namespace base
