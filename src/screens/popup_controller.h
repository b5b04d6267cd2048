#pragma once
#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>

#include "base/object.h"
#include "base/value.h"

namespace content {
struct PopupVO;
}
namespace game {
class CorvaneContext;
}

namespace screens {

// A popup that can be asked for by name.
struct IPopup {
    std::string popupID;                                          // on the stack of views
    std::function<void(const base::Value& arguments)> showPopup;  // or does what they say when it is open already
};

// Opens popups by the names of their classes. Only those that stand here can be named.
//
// So the server and the content can bring them up: a row of the sheet "Popup" names one and the player's value that opens it. When the
// value rises above 0, the popup shows, and the value goes back to 0.
class PopupController : public base::Object {
public:
    explicit PopupController(game::CorvaneContext& context) : context_(context) {}
    void connect();

    std::map<std::string, IPopup, std::less<>> popups;  // by class name, as the content writes it; see game/popup_table.cpp

    // `mapOnly`: as soon as the map shows, unless it is open. Asked for again meanwhile, it comes once.
    void showPopup(const std::string& popupClass, const base::Value& arguments = {}, bool mapOnly = false);

private:
    void valueChanged(const std::string& key, const base::Value& change);
    void valuesCame();
    void showIfSet(const content::PopupVO& row, bool mapOnly);

    game::CorvaneContext& context_;
    std::set<std::string> waiting_;  // for the map
};

}  // namespace screens
