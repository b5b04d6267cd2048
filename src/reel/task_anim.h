#pragma once
#include <string>
#include <vector>

#include "reel/anim_base.h"
#include "reel/anim_list.h"

namespace reel {

// Does one thing after another: a task each frame, or each `wait` milliseconds. A task that answers true is called again at the
// next turn, so that it can wait for something; it needs no answer otherwise. With `loop` the tasks go round for ever:
//
//     TaskAnim::make(*alist, {.wait = 1000, .loop = true})->addTask(base::on<&Kitchen::countSecond>(this));
//
// A task that fails is tried once more and then left out. A closure that reaches for `this` wants to be guarded when the object may
// end before the list: `addTask(base::guarded(this, [this] { ... }))`.
class TaskAnim : public AnimBase {
public:
    using Task = base::Callback<bool()>;

    static std::shared_ptr<TaskAnim> make(AnimList& alist, const StepOptions& options = {});
    // The hint tells error reports what was being done, and with `verbose` the log.
    std::shared_ptr<TaskAnim> addTask(Task task, std::string hint = {});
    void completeTask() { wait = 0; }  // no more waiting: a task each frame from now on

private:
    bool step() override;
    void finish() override { tasks_.clear(); }

    struct Entry {
        Task task;
        std::string hint;
        bool failed = false;
    };
    std::vector<Entry> tasks_;
};

}  // namespace reel
