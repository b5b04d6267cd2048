#pragma once
#include <deque>
#include <memory>
#include <utility>
#include <vector>

#include "platform/dialog.h"
#include "platform/timers.h"
#include "stage/stage.h"

namespace platform {

// Dialogs that wait for their turn. Without a window, scripts answer them.
class DialogQueue : public Dialogs {
public:
    explicit DialogQueue(Timers& timers) : timers_(timers) {}

    void show(Dialog dialog) override;
    void withdraw(const base::Callback<void(int)>& answered) override;
    const Dialog* current() const override { return waiting_.empty() ? nullptr : &waiting_.front(); }
    bool press(std::string_view button) override;

private:
    void answer();

    Timers& timers_;
    std::deque<Dialog> waiting_;
    std::vector<std::pair<base::Callback<void(int)>, int>> answers_;  // given, not told yet
    Timers::Timer telling_;
};

// Shows the current dialog on a stage of its own, so that the game below hears nothing of what happens here.
class DialogView {
public:
    DialogView(Dialogs& dialogs, double width, double height);

    stage::Stage* stage();  // null while no dialog shows

private:
    void build(const Dialog& dialog);
    double addButtons(stage::Container& box, const Dialog& dialog, double y) const;

    Dialogs& dialogs_;
    const double width_, height_;
    Dialog shown_;
    std::shared_ptr<stage::Stage> stage_;
};

}  // namespace platform
