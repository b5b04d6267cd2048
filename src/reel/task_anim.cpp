#include "reel/task_anim.h"

#include <utility>

#include "reel/anim_control.h"

namespace reel {

std::shared_ptr<TaskAnim> TaskAnim::make(AnimList& alist, const StepOptions& options) {
    const auto tasks = alist.add(std::make_shared<TaskAnim>(), options);
    if (alist.control && alist.control->alwaysVerbose) tasks->verbose = true;
    return tasks;
}

std::shared_ptr<TaskAnim> TaskAnim::addTask(Task task, std::string hint) {
    frame::ILog* const log = alist ? alist->control->log : nullptr;
    if (log && !task) log->error(".addTask: there is no task -> " + hint, this);
    if (log && verbose && hint.empty()) log->info(".addTask: adding task with no hint", this);
    if (task && !ended()) tasks_.push_back({std::move(task), std::move(hint)});
    return std::static_pointer_cast<TaskAnim>(shared_from_this());
}

bool TaskAnim::step() {
    stime = time();
    if (tasks_.empty()) return true;
    AnimControl& control = *alist->control;
    Entry head = std::move(tasks_.front());
    tasks_.erase(tasks_.begin());
    if (!head.hint.empty() && control.addClue) control.addClue(head.hint);
    if (!head.hint.empty() && verbose && control.log) control.log->info(".nextTask: " + head.hint, this);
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
