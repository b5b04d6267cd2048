#pragma once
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

// What is tapped while a popup slides out is meant for what lies behind it. But nothing is bought so: whoever has answered a question
// may still be tapping there.
class TapsBehind : public base::Part {
public:
    TapsBehind(game::CorvaneContext& context, const base::Object& popup);
    void listen(clips::ControlHarness& popup);  // until it has gone

private:
    MissedTaps::Layers layers() const;
    bool repeatsAnswer(stage::Point place) const;
    std::int64_t time() const;
    void pressed(stage::Event& event);
    void released(stage::Event& event);
    void popupClosed();
    void makeUp() { taps_.makeUp(); }

    game::CorvaneContext& context_;
    std::vector<std::weak_ptr<stage::Container>> layers_;  // of the popup
    stage::Tap answer_;                                    // has closed the popup,
    stage::Rect button_;                                   // on this one; empty where there was none
    MissedTaps taps_;
    std::optional<stage::Point> press_;  // of a finger that isn't up yet
};

}  // namespace screens
