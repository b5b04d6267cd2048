#pragma once
#include "levels/popup_level_base.h"
#include "levels/power_up_row.h"

namespace levels {

// The two popups that lead into a level, before it and after a defeat: boosts to take along, the button that cooks and tells the energy
// that it takes, and for those who have lost there too often the one that skips the level.
class PopupLevelEntry : public PopupLevelBase {
public:
    PopupLevelEntry(game::CorvaneContext& context, screens::PopupDescription description);
    bool selectItem(std::string_view name) override;

protected:
    void setupEntry(stage::Clip* body, const char* cook);  // the second frame of `body` has the button that skips
    // Enough energy to cook. Else a popup sells it, and calls `filled` when there is enough.
    bool hasSupplies(base::Callback<void()> filled = {}) const;
    virtual void skip() = 0;

private:
    void showEnergy(stage::Clip* cook) const;
    void showSkip();
    void valueChanged(const std::string& key, const base::Value& change);

    PowerUpRow boosts_;
};

}  // namespace levels
