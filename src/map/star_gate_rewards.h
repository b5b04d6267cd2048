#pragma once
#include <string>
#include <string_view>

#include "base/callback.h"
#include "base/object.h"
#include "stage/clip.h"

namespace game {
class CorvaneContext;
}

namespace map {

// What waits behind a star gate: its prize stands on the map, tells about itself under the mouse, and is given away when the gate opens.
// No gate has one so far. The last gate of a land has a larger one than the others.
class StarGateRewards : public base::Object {
public:
    explicit StarGateRewards(game::CorvaneContext& context) : context_(context) {}

    bool isLastStarGate(std::string_view gate) const;  // another land lies behind the level that it blocks, or none

    // Places are in units of the map's art, on the panel that shows.
    void showPrize(std::string_view gate, stage::Point place);
    // It flies in with confetti, lands where the prize stood, and a mark says that it is taken. At once `given` where there is no prize.
    void giveReward(std::string_view gate, base::Callback<void()> given = {});

private:
    stage::Container* layer() const;
    void highlight(stage::Container& prize, std::string_view gate, bool on);
    void showCheckImage(stage::Point prize, bool isLast) const;

    game::CorvaneContext& context_;
    std::shared_ptr<stage::Clip> tip_;
};

}  // namespace map
