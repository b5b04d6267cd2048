#include "reel/task_anim.h"

#include <utility>

#include "reel/anim_control.h"

namespace reel {

std::shared_ptr<TaskAnim> TaskAnim::make(AnimList& alist, const StepOptions& options) {
    return alist.add(std::make_shared<TaskAnim>(), options);
}

std::shared_ptr<TaskAnim> TaskAnim::addTask(Task task, std::string hint) {
    if (ended()) {
    } else if (task) {
        tasks_.push_back({std::move(task), std::move(hint)});
    } else if (alist->control->log) {
        alist->control->log->error(".addTask: there is no task -> " + hint, this);
    }
    return std::static_pointer_cast<TaskAnim>(shared_from_this());
}

bool TaskAnim::step() {
    stime = time();
    if (tasks_.empty()) return true;
    AnimControl& control = *alist->control;
    Entry head = std::move(tasks_.front());
    tasks_.erase(tasks_.begin());
    if (!head.hint.empty() && control.addClue) control.addClue(head.hint);
    bool again = false;
    try {
        again = head.task();
        head.failed = false;
    } catch (...) {
        control.reportError(*this, head.hint);
        again = !std::exchange(head.failed, true);
    }
    if (ended()) return true;
    if (again)
        tasks_.insert(tasks_.begin(), std::move(head));
    else if (loop && !head.failed)
        tasks_.push_back(std::move(head));
    return tasks_.empty();
}

}  // namespace reel
