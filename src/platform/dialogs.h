#pragma once
#include <deque>
#include <memory>
#include <utility>
#include <vector>

#include "base/hold.h"
#include "platform/dialog.h"
#include "platform/timers.h"
#include "stage/stage.h"

namespace platform {

struct Platform;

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

// Shows the current dialog above the game: in its style on a computer, on a phone as that one's system does.
class DialogView {
public:
    explicit DialogView(Platform& platform);
    ~DialogView();

private:
    void show();
    void keyPressed(stage::Event& event);

    Platform& platform_;
    std::shared_ptr<stage::Stage> stage_;  // of the current one
    base::Hold shown_;
};

}  // namespace platform
