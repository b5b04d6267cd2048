#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "base/hold.h"
#include "base/object.h"
#include "stage/geometry.h"

namespace content {
struct PowerUpsVO;
}
namespace game {
class CorvaneContext;
}
namespace reel {
class AnimList;
}
namespace stage {
class Clip;
class Container;
}  // namespace stage

namespace kitchen {

class Kitchen;

// What fills the screen while the kitchen stands still: the cards of the boosts when a level begins, and the clips of the power-ups that
// are fired. They play one after the other, and none begins while a popup or the menu is open. Presents come uncalled in the rush: they
// play twice as fast and leave the light on. What is tapped meanwhile counts, but for the cards: a tap ends them.
class PowerUpShows : public base::Part {
public:
    explicit PowerUpShows(Kitchen& kitchen);
    ~PowerUpShows() override;

    using Served = std::map<int, stage::Point>;  // by seats, on the stage: the dishes that the golden wand ticks off

    void playCards(const std::vector<const content::PowerUpsVO*>& boosts);
    void playClip(const content::PowerUpsVO& powerUp, const Served& served);
    bool running() const { return turns_ != nullptr; }  // or waiting for its turn
    bool letsTapsThrough() const { return running() && !cardsShow_ && !isCovered(); }

private:
    using Clip = std::shared_ptr<stage::Clip>;
    struct Show {
        std::function<std::int64_t()> begin;  // tells how many milliseconds it takes
        bool isPresent = false, areCards = false;
    };

    Clip makeClip(const content::PowerUpsVO& powerUp) const;
    void add(Show show);
    bool isCovered() const;  // by a popup or the menu
    bool turn();
    std::int64_t startClip(const Clip& clip, const Served& served);
    std::int64_t startCards(const std::vector<Clip>& cards);
    void dropCard(const Clip& card, int slot, int count, stage::Container& layer);
    double slotWidth(int slots) const;
    int placeOf(const stage::Clip& card, int slot, int slots) const;

    Kitchen& kitchen_;
    game::CorvaneContext& context_;
    std::deque<Show> waiting_;
    std::int64_t until_ = 0;                 // the present one plays
    std::shared_ptr<reel::AnimList> turns_;  // null: there is nothing to be shown
    bool presentShows_ = false, cardsShow_ = false;
    base::Hold pause_, dim_;
};

}  // namespace kitchen
