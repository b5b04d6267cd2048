#pragma once
#include <deque>
#include <memory>

#include "base/callback.h"
#include "stage/stage.h"

namespace frame {

// Runs tasks one after another. Each may take its time, and ends by calling `taskCompleted`, which starts the next one: at once,
// or, when the sequence was made with a stage, in the next frame after everything else that works there.
class TaskSequence : public std::enable_shared_from_this<TaskSequence> {
public:
    using Task = base::Callback<void()>;

    static std::shared_ptr<TaskSequence> make(std::shared_ptr<stage::Stage> stage = nullptr);

    void addTask(Task task) { tasks_.push_back(std::move(task)); }
    void start(Task last = {});
    void taskCompleted();
    void destroy();  // does nothing more from now on

    // Completes the task that is running now, once. What is left of it after another one has begun, such as the late answer to
    // an earlier try, does nothing.
    Task completion();
    void forgetCompletions() { ++step_; }  // the task has failed: nothing that it has begun completes it any more

private:
    explicit TaskSequence(std::shared_ptr<stage::Stage> stage) : stage_(std::move(stage)) {}
    void nextFrame();
    void next();

    std::shared_ptr<stage::Stage> stage_;
    std::deque<Task> tasks_;
    int step_ = 0;  // another one as soon as a next task is asked for, or this one has failed
    bool ended_ = false;
};

}  // namespace frame
