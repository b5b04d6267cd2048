#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "screens/clip_event_handler.h"

namespace content {
struct PowerUpsVO;
}

namespace levels {

// Boosts or power-ups to take along, in the places that a popup has for them: what the player owns is chosen by a tap, what he lacks is
// sold. The popup shows the row whenever it opens, and hands it all taps.
class PowerUpRow {
public:
    using PowerUps = std::vector<const content::PowerUpsVO*>;
    struct Rules {
        std::string button;             // "btn_boost": the first of them is "btn_boost1"
        std::string type;               // what lies there, in the words of the content
        std::function<PowerUps()> all;  // that are offered; asked each time that the row shows
        std::function<bool(const content::PowerUpsVO& one)> isChosen;
        std::function<void(const content::PowerUpsVO& one)> toggle;
        std::function<bool(const content::PowerUpsVO& one)> mayToggle = [](const content::PowerUpsVO&) { return true; };
    };
    PowerUpRow(screens::ClipEventHandler& popup, game::CorvaneContext& context, Rules rules);

    void show(const stage::Container* popupClip);
    void selectItem(std::string_view button);  // nothing when it is none of these
    const PowerUps& offered() const { return offered_; }

private:
    void showButton(stage::Clip& button, const content::PowerUpsVO& powerUp) const;
    void showOffered() const;
    void choose(const content::PowerUpsVO& powerUp);

    screens::ClipEventHandler& popup_;
    game::CorvaneContext& context_;
    const Rules rules_;
    PowerUps offered_;
    std::vector<stage::Clip*> buttons_;
};

// For the level where the player stands. The choice lasts for the next try, and for the next level.
PowerUpRow::Rules boostRules(game::CorvaneContext& context);

}  // namespace levels
