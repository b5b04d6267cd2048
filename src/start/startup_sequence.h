#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "frame/ilog.h"
#include "frame/task_sequence.h"
#include "platform/timers.h"
#include "stage/bitmap.h"

namespace frame {
class SystemContext;
}

namespace start {

// What people see and wait for while the game starts: the picture, the load bar, and one step after another. Whatever goes wrong in
// a step takes the same road: a line in the log, a dialog that says so, and "Retry" runs the step again. So does a step that shows
// no sign of life for 20 seconds.
class StartupSequence : public base::Object {
public:
    explicit StartupSequence(frame::SystemContext& context);
    ~StartupSequence() override;

    // A step ends by calling `taskCompleted` of the context's `startupTasks`, or better its `completion()`. One that throws has
    // missed a file.
    void startSequence(const std::vector<frame::TaskSequence::Task>& steps);
    void restartSequence(
        const std::vector<frame::TaskSequence::Task>& steps);  // in the running game: one step a frame, instead of any before
    void progress();                                           // a sign of life
    void waitForPlayer();                                      // until the next sign of life
    void fail(const std::string& problem, std::string_view dialog = "no_connection");
    // Wraps a listener that the start can't do without: one that throws fails the start. In the running game it is only reported.
    frame::TaskSequence::Task needed(frame::TaskSequence::Task part);

    std::shared_ptr<stage::Bitmap> picture();  // all over the stage. Throws when it is missing
    void fadeOut(const std::shared_ptr<stage::DisplayObject>& picture);

    // The load bar moves on by some percent, by chance for 0. It never goes back.
    void initLoadBar();
    void incLoader(int percent = 0);
    void updateLoaderMc(int percent);
    void hideLoaderMc();
    void hideLogo();
    bool isStartupSequenceShowing() const;
    int minPercent = 0;
    bool showProgress = true;  // false once the bar has been hidden

    void logVersion() const;
    static void showErrorLog(const std::string& message, const frame::Caller& target, const std::string& stack = {},
                             frame::ILog* log = nullptr);

private:
    void begin(frame::TaskSequence::Task step);
    void attempt(const frame::TaskSequence::Task& part);
    void retry() { begin(step_); }
    void takeBoxBack();  // the dialog that says that the step has failed
    void noSignOfLife();
    std::string art(const std::string& name) const;

    frame::SystemContext& context_;
    frame::TaskSequence::Task step_;  // that runs now
    bool told_ = false;               // that it has failed
    platform::Timers::Timer patience_;
    stage::Picture picture_;
    int lastPercent_ = -1;
};

}  // namespace start
