#pragma once
#include <memory>

#include "base/listener_list.h"
#include "stage/stage.h"

namespace frame {

// The one listener to the frames of the stage. Whoever works in each frame registers here, and the order of registration is the
// order of work: the clock, the animation controls, the game timers. One that leaves and comes back works last from then on.
class EnterFrameDispatcher {
public:
    using Step = base::Callback<void()>;

    explicit EnterFrameDispatcher(std::shared_ptr<stage::Stage> stage);
    ~EnterFrameDispatcher();

    void register_(Step step) { steps_.add(std::move(step)); }
    void unregister(const Step& step) { steps_.remove(step); }
    void clear() { steps_.clear(); }

private:
    void pass() { steps_.call(); }

    std::shared_ptr<stage::Stage> stage_;
    base::ListenerList<void(), base::FirstCall::now> steps_{"frame"};
};

}  // namespace frame
