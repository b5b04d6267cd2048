#pragma once
#include <cstdint>
#include <optional>

#include "base/object.h"
#include "screens/missed_taps.h"

namespace clips {
class ControlHarness;
}
namespace game {
class CorvaneContext;
}

namespace screens {

// What is tapped while a popup slides out is meant for what lies behind it, unless it belongs to the answer. What the map still has to say
// comes first, but for the buttons of its bars: it can say that afterwards.
class TapsBehind : public base::Part {
public:
    TapsBehind(game::CorvaneContext& context, const base::Object& popup);
    void listen(clips::ControlHarness& popup, bool isAnswer);  // until it has gone. `isAnswer`: the player has just closed it

private:
    bool repeatsAnswer(stage::Point place) const;
    std::int64_t time() const;
    void pressed(stage::Event& event);
    void released(stage::Event& event);
    void popupClosed();
    void makeUp();

    game::CorvaneContext& context_;
    std::weak_ptr<stage::Container> popup_;
    stage::Tap answer_;
    stage::Rect button_;                       // where it was, if it was one
    bool isAnswer_ = false, isFirst_ = false;  // nothing has been tapped since
    bool goesByItself_ = false;
    MissedTaps taps_;
    std::optional<stage::Point> press_;  // of a finger that isn't up yet
    std::int64_t closedAt_ = 0;
};

}  // namespace screens
