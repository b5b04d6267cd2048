#pragma once
#include "screens/popup.h"

namespace levels {

// On the map, behind the last level: there are no others yet. It says what the player has reached, and what waits for him meanwhile: a card
// leads to each of these. A picture may let him peek at what comes.
class PopupComingSoon : public screens::Popup<PopupComingSoon> {
public:
    explicit PopupComingSoon(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void showWhatWaits();
    std::vector<std::pair<const char*, std::string>> whatWaits() const;
};

}  // namespace levels
