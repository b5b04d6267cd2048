#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "base/hold.h"
#include "base/object.h"
#include "kitchen/touch_data.h"

namespace content {
struct PowerUpsVO;
}
namespace reel {
class AnimList;
}
namespace stage {
class Clip;
class Container;
}  // namespace stage

namespace kitchen {

class IKitchenUserControl;
class Kitchen;

using PowerUps = std::vector<const content::PowerUpsVO*>;

// The button with the toolbox, and the menu behind it: what the player holds is fired, what he lacks is sold. The level stands still while
// the menu is open.
class PowerUpMenu : public base::Object {
public:
    PowerUpMenu(Kitchen& kitchen, stage::Container& layer);
    void connectElement(IKitchenUserControl& userControl);
    bool selectElement(const HudTouchData& touched);  // false: it is none of its buttons
    void refresh();

    void open(bool now);
    void growFromCorner() const;
    bool opened() const { return pause_ != nullptr; }

private:
    void takeTaps();
    void countAsNew();
    bool showWhatCounts() const;
    void choose(const content::PowerUpsVO& powerUp);
    void chooseInSpecialLand(const content::PowerUpsVO& powerUp);
    void sell(const content::PowerUpsVO& powerUp);
    void fire(const content::PowerUpsVO& powerUp);
    double held(const content::PowerUpsVO& powerUp) const;

    Kitchen& kitchen_;
    const PowerUps powerUps_;
    std::shared_ptr<stage::Clip> button_, menu_;
    std::shared_ptr<stage::Container> beside_;  // all of the screen while the menu is open: a tap there closes it
    std::vector<int> buttons_;                  // that take taps, by their numbers with the input
    std::vector<stage::Clip*> places_;          // one for each power-up, and some that stay empty
    std::int64_t countsFrom_ = 0;               // then somebody can have seen what a tap uses up
    base::Hold pause_;
};

// The power-ups that the player holds, one below the other at the edge of the screen: a tap fires one. Each keeps its place until the
// level ends, also when it is used up, or the next tap would fire its neighbour.
class HeldPowerUps {
public:
    HeldPowerUps(Kitchen& kitchen, const stage::Clip& hud, std::shared_ptr<stage::Container> effects);
    ~HeldPowerUps();
    void selectElement(const HudTouchData& touched);
    void refresh();
    void guestsChanged() const;  // a power-up may be of use now, or no longer

private:
    struct Place {
        std::shared_ptr<stage::Clip> clip;
        const content::PowerUpsVO* powerUp = nullptr;  // that has it. Null: it is free
        int tappable = 0;                              // its number with the input; 0: the power-up is used up
        std::shared_ptr<reel::AnimList> heartBeat{};
    };
    void makeRoom() const;  // for fingers
    double held(const content::PowerUpsVO& powerUp) const;
    Place* placeFor(const content::PowerUpsVO& powerUp);
    void show(Place& place);
    void hide(Place& place);

    Kitchen& kitchen_;
    const std::shared_ptr<stage::Container> effects_;
    PowerUps powerUps_;
    std::vector<Place> places_;
};

}  // namespace kitchen
