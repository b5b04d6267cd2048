#pragma once
#include <functional>
#include <memory>
#include <utility>

#include "base/log.h"

namespace base {

// Keeps something back for as long as it exists: `pause_ = control.pause();`, and later `pause_ = nullptr;`
using Hold = std::shared_ptr<const void>;

// Calls this once nobody holds it any more: give a copy to each of several things that take their time, and let go. Like every end
// of a hold it comes from a destructor, where nothing may throw: what goes wrong is reported.
inline Hold whenAllLetGo(std::function<void()> ended) {
    static constexpr char something = 0;
    return Hold(&something, [ended = std::move(ended)](const void*) { guard("end of a hold", ended); });
}

// What several owners can keep back at once: it goes on when the last of them lets go. An owner that ends lets go by itself.
class Holds {
public:
    // `changed` hears true when the first one holds and false when nobody does any more.
    explicit Holds(std::function<void(bool held)> changed = {}) : state_(std::make_shared<State>()) {
        state_->changed = std::move(changed);
    }

    [[nodiscard]] Hold hold() {
        if (Hold present = state_->held.lock()) return present;
        const int round = ++state_->round;
        // Points to the state only to be something other than null.
        Hold first(state_.get(), [life = std::weak_ptr(state_), round](const void*) {
            if (const auto state = life.lock(); state && state->round == round) state->end();
        });
        state_->held = first;
        state_->tell(true);
        return first;
    }

    bool held() const { return !state_->held.expired(); }
    void release() {  // for everybody at once
        if (held()) state_->end();
    }

private:
    struct State {
        std::function<void(bool)> changed;
        std::weak_ptr<const void> held;
        int round = 0;

        void tell(bool now) {
            if (changed) changed(now);
        }
        void end() {
            held.reset();
            ++round;
            guard("end of a hold", [this] { tell(false); });
        }
    };
    std::shared_ptr<State> state_;
};

}  // namespace base
