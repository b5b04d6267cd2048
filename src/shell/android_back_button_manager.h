#pragma once
#include <array>
#include <functional>

namespace shell {

// Who takes a press of the back key (Escape on a computer). The first one who wants it gets it; nobody else hears of it. Each room
// answers for its own when the game is built: `manager[BackKey::story] = [this] { return isShowing() && (finish(), true); };`
enum class BackKey {
    refreshPopup,  // presses its button
    gachaRetry,    // likewise
    forcedUpdate,  // keeps the press: there is no way around this one
    story,         // ends it
    kitchen,       // closes the power-ups or takes back the instant dish, else pauses the level; not while a tutorial or a popup shows
    popup,         // closes the one on top, unless a tutorial shows there what to tap
    map,           // asks whether to leave the game
};

class AndroidBackButtonManager {
public:
    using Handler = std::function<bool()>;  // true: the press was mine
    Handler& operator[](BackKey who) { return handlers_[static_cast<std::size_t>(who)]; }

    void handleBackButton() const {
        for (const Handler& handler : handlers_)
            if (handler && handler()) return;
    }

private:
    std::array<Handler, 7> handlers_;
};

}  // namespace shell
