#pragma once
#include <memory>
#include <utility>

#include "clips/control_harness.h"
#include "stage/event.h"

namespace guide {

// Listens to taps on what the tutorial points at. One tap may be told twice, when the button goes up and as a click.
class TutorialTouchControl : public base::Object {
public:
    using Tapped = base::Callback<void(stage::DisplayObject& item)>;

    TutorialTouchControl(frame::SystemContext& context, Tapped tapped) : harness_(context), tapped_(std::move(tapped)) {}

    void connectItem(stage::DisplayObject* item) {
        if (!item) return;
        if (!std::exchange(item->mouseEnabled, true)) deaf_ = item->shared();
        for (const char* const type : {stage::events::mouseUp, stage::events::click})
            harness_.addEventListener(type, base::on<&TutorialTouchControl::tapped>(this), item);
    }
    void reset() {
        harness_.releaseBindings();
        if (const auto item = std::exchange(deaf_, {}).lock()) item->mouseEnabled = false;
    }

private:
    void tapped(stage::Event& event) { tapped_(*event.currentTarget); }

    clips::ControlHarness harness_;
    std::weak_ptr<stage::DisplayObject> deaf_;  // takes taps only now: machines without buttons let them through
    Tapped tapped_;
};

}  // namespace guide
