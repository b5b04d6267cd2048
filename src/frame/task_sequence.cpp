/*
 * Works through a queue of tasks in which each completion triggers the next, by a direct call or
 * through an enterFrame listener that removes itself when it fires. step_ rises with each
 * completion, so a callback from completion() that was made under an older number does nothing.
 */
#include "frame/task_sequence.h"

#include "stage/event.h"

namespace frame {

std::shared_ptr<TaskSequence> TaskSequence::make(std::shared_ptr<stage::Stage> stage) {
    return std::shared_ptr<TaskSequence>(new TaskSequence(std::move(stage)));
}

void TaskSequence::start(Task last) {
    if (last) addTask(std::move(last));
    taskCompleted();
}

void TaskSequence::taskCompleted() {
    if (ended_) return;
    ++step_;
    if (stage_)
        stage_->addEventListener(stage::events::enterFrame, base::on<&TaskSequence::nextFrame>(this));
    else
        next();
}

TaskSequence::Task TaskSequence::completion() {
    return base::guarded(this, [this, step = step_] {
        if (step == step_) taskCompleted();
    });
}

void TaskSequence::destroy() {
    ended_ = true;
    tasks_.clear();
    if (stage_) stage_->removeEventListener(stage::events::enterFrame, base::on<&TaskSequence::nextFrame>(this));
}

void TaskSequence::nextFrame() {
    stage_->removeEventListener(stage::events::enterFrame, base::on<&TaskSequence::nextFrame>(this));
    next();
}

void TaskSequence::next() {
    if (tasks_.empty()) return;
    // The task may drop the last outside reference to this sequence; hold keeps the members alive
    // for the check after it.
    const std::shared_ptr<TaskSequence> hold = shared_from_this();
    const Task task = std::move(tasks_.front());
    tasks_.pop_front();
    task();
    if (tasks_.empty()) ended_ = true;
}

}  // namespace frame
