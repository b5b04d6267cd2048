#pragma once
#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "base/object.h"
#include "base/value.h"

namespace game {
class CorvaneContext;
}

namespace screens {

// Lets the server and the content bring up popups. A row of the sheet "Popup" names one and the player's value that opens it: when the
// value rises above 0, the popup shows, and the value goes back to 0. Only popups that stand here can be named.
class PopupController : public base::Object {
public:
    struct Entry {
        std::string id;  // on the stack of views
        std::function<void()> show;
    };

    explicit PopupController(game::CorvaneContext& context);

    std::map<std::string, Entry, std::less<>> popups;  // by class name, as the content writes it

private:
    void valueChanged(const std::string& key, const base::Value& change);
    void showPopup(const std::string& popupClass, bool mapOnly) const;

    game::CorvaneContext& context_;
};

}  // namespace screens
