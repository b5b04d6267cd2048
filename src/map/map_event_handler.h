#pragma once
#include <deque>

#include "base/callback.h"
#include "base/object.h"
#include "platform/timers.h"

namespace game {
class CorvaneContext;
}

namespace map {

// What happens on the map: taps, and what others want to show there.
class MapEventHandler : public base::Object {
public:
    explicit MapEventHandler(game::CorvaneContext& context);

    bool canClickMap() const;
    void iconClicked(std::string_view /*level*/) {}       // somebody taps the dot of a level; nothing happens yet
    bool showMessageCenterOncePerDay() { return false; }  // true: it was seen to; there is none yet
    // Calls back as soon as the map is on top and rests, one after another. A callback that waits already isn't added again.
    void addMapShownCallback(base::Callback<void()> callback);

private:
    void callNext();

    game::CorvaneContext& context_;
    std::deque<base::Callback<void()>> waiting_;
    platform::Timers::Timer turn_;
};

}  // namespace map
