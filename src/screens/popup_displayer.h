#pragma once
#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "base/object.h"

namespace content {
struct PopupOrderVO;
}
namespace game {
class CorvaneContext;
}

namespace screens {

// Greets the player with offers and news when the map shows for the first time in a run. Each kind of offer belongs to a room, which
// says what it does: look whether there is anything to offer, and queue its popup with `addMapShownCallback`. They come in the order
// that the content gives them; what the content doesn't mention comes last.
class PopupDisplayer : public base::Object {
public:
    explicit PopupDisplayer(game::CorvaneContext& context);

    // displayer.offers["popup_bank"] = [this] { … };
    std::map<std::string, std::function<void()>, std::less<>> offers;

    void showNextPopup();  // once, with "show_initial_popups"
    bool canPopupBeShown(const content::PopupOrderVO& row) const;

private:
    void offer(std::string_view kind) const;

    game::CorvaneContext& context_;
};

}  // namespace screens
