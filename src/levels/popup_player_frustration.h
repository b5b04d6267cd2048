#pragma once
#include "screens/popup.h"

namespace content {
struct PowerUpsVO;
}

namespace levels {

// Whoever keeps losing a level is offered one thing that could help, drawn by chance.
class PopupPlayerFrustration : public screens::Popup<PopupPlayerFrustration> {
public:
    explicit PopupPlayerFrustration(game::CorvaneContext& context);
    static bool isDue(const game::CorvaneContext& context);  // after some defeats at the newest level, and now and then from there on
    // `goOn` is what the player was about to do: it comes afterwards, or at once when nothing could help. Without it he goes to the map
    // and may begin the level anew there.
    static void show(game::CorvaneContext& context, base::Callback<void()> goOn = {});

private:
    void initEveryTime() override;
    void removeConnections() override { money_ = nullptr; }
    void showPrice() const;
    void buy();
    void explain();
    void leave();
    void goOn();
    void log(const char* action) const;
    std::string price() const;  // "3*ps_hardCash"

    const content::PowerUpsVO* offer_ = nullptr;
    base::Callback<void()> goOn_;
    base::Hold money_;         // shows in place of the kitchen's display
    bool affordable_ = false;  // when it opened
};

}  // namespace levels
