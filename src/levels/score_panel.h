#pragma once
#include <memory>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "screens/clip_event_handler.h"

namespace levels {

class ScoreRow;

// The friends' best results at a level, on a board beside the popup. Each of them can be sent some energy once a day. Whoever isn't logged
// in sees no board.
class ScorePanel {
public:
    ScorePanel(screens::ClipEventHandler& popup, game::CorvaneContext& context);
    ~ScorePanel();

    void show(stage::Container& popupClip, std::string_view level);  // each time that the popup shows
    void clear();                                                    // it has closed
    void selectItem(std::string_view button);
    void selectItemObj(const stage::DisplayObject& gift);

private:
    screens::ClipEventHandler& popup_;
    game::CorvaneContext& context_;
    std::vector<std::shared_ptr<ScoreRow>> rows_;
};

}  // namespace levels
