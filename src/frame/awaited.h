#pragma once
#include <cstdint>
#include <memory>
#include <tuple>
#include <utility>

#include "base/callback.h"
#include "base/log.h"
#include "platform/timers.h"

namespace frame {

// An answer that somebody waits for, from who may answer late, twice or never. It comes exactly once: the first one counts. When
// the time is up, or nobody is left who could give one, the answer is what was agreed on before:
//
//     const Awaited<int> level(timers, 15000, base::on<&Friends::climbed>(this), 0);
//     network.askLevel(id, [level](int found) { level(found); });
//
// Copies are the same answer.
template <class... A>
class Awaited {
public:
    Awaited(platform::Timers& timers, std::int64_t limit, base::Callback<void(A...)> callback, A... otherwise)
        : state_(std::make_shared<State>(std::move(callback), std::move(otherwise)...)) {
        state_->waitUntil(timers, limit);
    }

    void operator()(A... arguments) const {
        state_->limit.stop();
        if (const auto callback = std::exchange(state_->callback, nullptr)) callback(std::move(arguments)...);
    }
    bool answered() const { return !state_->callback; }
    void forget() const { state_->callback = nullptr; }  // the program ends: nobody is called any more
    // Not before the next frame, for answers that are known at once: then nobody is called before the question has been asked.
    void soon(platform::Timers& timers, A... arguments) const {
        state_->otherwise = std::make_tuple(std::move(arguments)...);
        state_->known = true;
        state_->waitUntil(timers, 0);
    }
    // The time counts anew: there is a reason to wait longer.
    void waitAnew(platform::Timers& timers, std::int64_t limit) const {
        if (!answered() && !state_->known) state_->waitUntil(timers, limit);
    }

private:
    struct State : std::enable_shared_from_this<State> {
        explicit State(base::Callback<void(A...)> callback, A... otherwise)
            : callback(std::move(callback)), otherwise(std::move(otherwise)...) {}
        ~State() {
            base::guard("end of an answer", [this] { giveUp(); });
        }
        void waitUntil(platform::Timers& timers, std::int64_t milliseconds) {
            limit = timers.after(milliseconds, [state = this->weak_from_this()] {
                if (const auto waiting = state.lock()) waiting->giveUp();
            });
        }
        void giveUp() {
            if (const auto waiting = std::exchange(callback, nullptr)) std::apply(waiting, otherwise);
        }

        base::Callback<void(A...)> callback;
        std::tuple<A...> otherwise;
        bool known = false;
        platform::Timers::Timer limit;
    };
    std::shared_ptr<State> state_;
};

}  // namespace frame
