#pragma once
#include <string>
#include <vector>

#include "screens/popup_controller.h"

namespace debug {

// Opens one popup for a look at it, without playing up to it: over the map of a player who has come some way, or in the kitchen where it
// belongs. "popup_preview" tells that it has been opened.
class PopupPreview : public base::Object {
public:
    // Any part of the popup's name will do. Throws std::runtime_error with all names when it fits none.
    static std::shared_ptr<PopupPreview> open(game::CorvaneContext& context, const std::string& name, const std::string& level);
    static std::vector<std::string> names(game::CorvaneContext& context);
    // At once, where the player is. False when there is no popup of just this name, or none here.
    static bool showNow(game::CorvaneContext& context, const std::string& name);

private:
    PopupPreview(game::CorvaneContext& context, std::function<void()> show) : context_(context), show_(std::move(show)) {}
    void show();

    game::CorvaneContext& context_;
    std::function<void()> show_;
};

}  // namespace debug
