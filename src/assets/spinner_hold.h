#pragma once
#include <cstdint>

#include "assets/asset_groups.h"
#include "platform/timers.h"

namespace assets {

// The loading spinner of somebody who waits for an answer: `spinner_.show(context);`, and `hide()` when it is there. It also ends
// with its owner, and after its limit: nobody is locked out of the game because somebody else doesn't answer.
class SpinnerHold {
public:
    static constexpr std::int64_t usualLimit = 20000;

    SpinnerHold() = default;
    SpinnerHold(const SpinnerHold&) = delete;
    SpinnerHold& operator=(const SpinnerHold&) = delete;

    template <class Context>
    void show(const Context& context, std::int64_t limit = usualLimit) {
        if (!hold_) hold_ = context.assetGroups->showSpinner();
        limit_ = context.platform->timers->after(limit, [this] { hide(); });
    }
    void hide() {
        hold_ = nullptr;
        limit_.stop();
    }
    bool shows() const { return hold_ != nullptr; }

private:
    base::Hold hold_;
    platform::Timers::Timer limit_;  // ends with it, so that its call finds it alive
};

}  // namespace assets
