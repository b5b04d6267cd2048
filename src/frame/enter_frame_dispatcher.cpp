/*
 * Ties the list of steps to the stage's enterFrame event for the dispatcher's lifetime; the shared
 * pointer keeps the stage there for the removal.
 */
#include "frame/enter_frame_dispatcher.h"

#include "stage/event.h"

namespace frame {

EnterFrameDispatcher::EnterFrameDispatcher(std::shared_ptr<stage::Stage> stage) : stage_(std::move(stage)) {
    stage_->addEventListener(stage::events::enterFrame, base::on<&EnterFrameDispatcher::pass>(this));
}

EnterFrameDispatcher::~EnterFrameDispatcher() {
    stage_->removeEventListener(stage::events::enterFrame, base::on<&EnterFrameDispatcher::pass>(this));
}

}  // namespace frame
