#pragma once
#include <cstdint>

#include "assets/asset_groups.h"
#include "platform/timers.h"

namespace assets {

// The loading spinner of somebody who waits: `spinner_.show(context);`, and `hide()` when it is there. It also ends with its owner, and
// after its limit: nobody is locked out of the game because somebody else doesn't answer.
class SpinnerHold {
public:
    static constexpr std::int64_t usualLimit = 20000, noLimit = 0;

    struct Options {
        std::int64_t limit = usualLimit;
        Spinner spinner = Spinner::scrim;
        base::Callback<void()> leave{};  // what a cross does that soon comes beside it, for whoever doesn't want to wait any longer
    };

    SpinnerHold() = default;
    SpinnerHold(const SpinnerHold&) = delete;
    SpinnerHold& operator=(const SpinnerHold&) = delete;

    template <class Context>
    void show(const Context& context) {
        show(context, Options{});
    }
    template <class Context>
    void show(const Context& context, const Options& options) {
        constexpr std::int64_t untilCross = 1000;
        platform::Timers& timers = *context.platform->timers;
        if (!hold_) hold_ = context.assetGroups->showSpinner(options.spinner);
        if (options.limit != noLimit) limit_ = timers.after(options.limit, [this] { hide(); });
        if (options.leave)
            late_ = timers.after(untilCross,
                                 [this, groups = context.assetGroups, leave = options.leave] { cross_ = groups->showWayOut(leave); });
    }
    void hide() {
        hold_ = cross_ = nullptr;
        limit_.stop();
        late_.stop();
    }
    bool shows() const { return hold_ != nullptr; }

private:
    base::Hold hold_, cross_;
    platform::Timers::Timer limit_, late_;  // end with it, so that their calls find it alive
};

}  // namespace assets
