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

// What is tapped while a popup slides out is meant for what lies behind it. But nothing is paid or given away by that: whoever has
// answered a question may still be tapping there. And what comes next on the map comes first.
class TapsBehind : public base::Part {
public:
    TapsBehind(game::CorvaneContext& context, const base::Object& popup);
    void listen(clips::ControlHarness& popup, bool isAnswer);  // until it has gone. `isAnswer`: the player has just closed it

private:
    MissedTaps::Layers layers() const;
    bool repeatsAnswer(stage::Point place) const;
    stage::Tap tapAt(stage::Point place) const;
    void pressed(stage::Event& event);
    void released(stage::Event& event);
    void popupClosed();
    void makeUp();

    game::CorvaneContext& context_;
    std::vector<std::weak_ptr<stage::Container>> layers_;  // of the popup
    stage::Tap answer_;
    stage::Rect button_;  // that was the answer, or the whole screen
    MissedTaps taps_;
    std::optional<stage::Tap> press_;  // of a finger that isn't up yet
};

}  // namespace screens
