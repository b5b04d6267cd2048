#pragma once
#include "levels/popup_level_base.h"

namespace levels {

// Tells what a level wants before it begins. It goes by itself, or by a tap anywhere; the level waits for that.
class PopupLevelGoals : public screens::Popup<PopupLevelGoals, PopupLevelBase> {
public:
    static constexpr const char* EVT_POPUP_DONE = "goal.anim.done";
    explicit PopupLevelGoals(game::CorvaneContext& context) : Popup(context, {.id = "popup_lvl_goal"}) {}

private:
    void initEveryTime() override;
    void removeConnections() override;
    std::shared_ptr<reel::AnimList> slideIn(std::int64_t fadeDuration) override;
    std::string limitText() const;
    std::vector<Slot> goals() const;
    void leave();

    base::Hold pause_;
};

}  // namespace levels
