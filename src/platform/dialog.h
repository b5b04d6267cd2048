#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/listener_list.h"
#include "stage/display_object.h"

namespace platform {

struct Dialog {
    std::string title, text;
    std::vector<std::string> buttons;  // the first one is the plain way out
    base::Callback<void(int button)> answered;
    std::string from{};                               // who asks, where that isn't the game: "Test store"
    std::shared_ptr<stage::DisplayObject> picture{};  // stands above the text
};

// A box over everything else that needs no art, no library and no content: it can say that those are missing. One shows at a
// time, the others wait. Answers come between frames.
class Dialogs {
public:
    virtual ~Dialogs() = default;
    virtual void show(Dialog dialog) = 0;
    virtual void withdraw(const base::Callback<void(int)>& answered) = 0;  // those with this callback: there is nothing to ask any more
    virtual const Dialog* current() const = 0;
    virtual bool press(std::string_view button) = 0;  // by its words; for scripts. False when there is no such button
    bool keyPressed(int keyCode);  // Enter presses the last button of the current one, Escape and the back key the first one
    base::ListenerList<void()> changed{"dialogs"};  // another one is the current one, or none
};

}  // namespace platform
