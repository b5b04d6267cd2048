#pragma once
#include "screens/popup.h"

namespace content {
struct StarGatesVO;
}

namespace map {

// The star gate that the player has reached: how many star tokens it takes, and how many are there. Missing ones can be bought,
// or won in levels that lack stars. With enough of them it opens.
class PopupTollGate : public screens::Popup<PopupTollGate> {
public:
    explicit PopupTollGate(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context);  // nothing without such a gate

private:
    void initEveryTime() override;
    void showTokens();
    void turnDial(double progress);
    void winStars();
    void buyTokens();
    void openGate();

    const content::StarGatesVO& gate() const;
};

}  // namespace map
