/*
 * Turns a press into a run of move events by listening on the stage instead of on the pressed
 * object, so the pointer may leave it. make() adds three listeners, and end() takes the same three
 * away. The release and the destructor both pass through end(); only the release calls `ended_` as
 * well.
 */
#include "screens/pointer_drag.h"

namespace screens {

std::shared_ptr<PointerDrag> PointerDrag::make(stage::DisplayObject& pressed, stage::EventListener moved, base::Callback<void()> ended) {
    const auto drag = std::make_shared<PointerDrag>();
    stage::Stage* const stage = pressed.stage();
    // Without a stage the caller still gets an object, but one that is already over: it has no
    // listeners, hold() does nothing, and `ended` isn't called.
    if (!stage) return drag;
    drag->stage_ = std::static_pointer_cast<stage::Stage>(stage->shared());
    drag->pressed_ = pressed.shared();
    drag->moved_ = std::move(moved);
    drag->ended_ = std::move(ended);
    stage->addEventListener(stage::events::mouseMove, base::on<&PointerDrag::move>(drag));
    stage->addEventListener(stage::events::mouseUp, base::on<&PointerDrag::released>(drag));
    pressed.addEventListener(stage::events::removedFromStage, base::on<&PointerDrag::released>(drag));
    return drag;
}

void PointerDrag::move(stage::Event& event) {
    // A move with no button down means that the release went unheard, so it counts as the release.
    if (event.buttonDown)
        moved_(event);
    else
        released();
}

void PointerDrag::hold() {
    const auto stage = stage_.lock();
    if (!stage) return;
    holds_ = true;
    stage->mouseChildren = false;
}

void PointerDrag::released() {
    // Before the callback, so that it finds the listeners gone and the stage's children hearing
    // the mouse again.
    end();
    ended_();
}

void PointerDrag::end() {
    if (const auto stage = stage_.lock()) {
        stage->removeEventListener(stage::events::mouseMove, base::on<&PointerDrag::move>(this));
        stage->removeEventListener(stage::events::mouseUp, base::on<&PointerDrag::released>(this));
        // Only a drag that called hold() gives the mouse back, and only once, however often end()
        // runs.
        if (std::exchange(holds_, false)) stage->mouseChildren = true;
    }
    if (const auto pressed = pressed_.lock())
        pressed->removeEventListener(stage::events::removedFromStage, base::on<&PointerDrag::released>(this));
    stage_.reset();
}

}  // namespace screens
