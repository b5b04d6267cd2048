#pragma once
#include "screens/popup.h"
#include "store/pay.h"

namespace content {
struct BaseVO;
struct PowerUpsVO;
struct UpgradeSetVO;
}  // namespace content

namespace levels {

// Whoever keeps losing a level is offered one thing that could help, drawn by chance.
class PopupPlayerFrustration : public screens::Popup<PopupPlayerFrustration> {
public:
    explicit PopupPlayerFrustration(game::CorvaneContext& context);
    static bool isDue(const game::CorvaneContext& context);  // after some defeats at the newest level, and now and then from there on
    // `goOn` is what the player was about to do: it comes afterwards, or at once when nothing could help. Without it he goes to the map
    // and may begin the level anew there.
    static void show(game::CorvaneContext& context, base::Callback<void()> goOn = {});

    // Of which one is drawn: power-ups that the level offers and the player can keep, and what his kitchen could have next.
    static std::vector<const content::BaseVO*> whatHelps(const game::CorvaneContext& context);

    std::vector<std::string> getAssetList() override;

private:
    void initEveryTime() override;
    void removeConnections() override { money_ = nullptr; }
    void showPowerUp();
    void showUpgrade();
    void buy();
    void explain();
    void leave();
    void goOn();
    void goToStore();
    void log(const char* action, bool affordable) const;

    const content::PowerUpsVO* powerUp_ = nullptr;  // one of these two
    const content::UpgradeSetVO* upgrades_ = nullptr;
    base::Callback<void()> goOn_;
    base::Hold money_;     // shows in place of the kitchen's display
    store::Cost price_;    // this and the next ones are from when it opened
    std::string offered_;  // for the analytics
    bool affordable_ = false;
};

}  // namespace levels
