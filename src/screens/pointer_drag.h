#pragma once
#include <memory>

#include "base/callback.h"
#include "stage/stage.h"

namespace screens {

// Follows the pointer from a press on something to its release, wherever on the stage it goes. It ends with the release, with what was
// pressed leaving the stage, and with its owner.
class PointerDrag : public base::Object {
public:
    // `moved` hears the stage's events, `ended` that it is over, unless the owner ends it.
    static std::shared_ptr<PointerDrag> make(stage::DisplayObject& pressed, stage::EventListener moved, base::Callback<void()> ended = {});
    ~PointerDrag() override { end(); }

    // From now on nothing else hears of the pointer: no row lights up under it, and its release is no tap. Other fingers mean nothing.
    void hold();
    bool holds() const { return holds_; }

private:
    void move(stage::Event& event);
    void released();
    void end();

    std::weak_ptr<stage::Stage> stage_;  // none once it is over
    std::weak_ptr<stage::DisplayObject> pressed_;
    stage::EventListener moved_;
    base::Once<> ended_;
    bool holds_ = false;
};

}  // namespace screens
