/*
 * Declares the newspaper tab that shows a single power-up, keeps its price up to date and sells it
 * once its requirements are met.
 */
#pragma once
#include "screens/ui_tab_window_base.h"

namespace content {
struct PowerUpsVO;
}

namespace newspaper {

// One power-up worth having today: the content says which.
class NewspaperPanelPowerup : public screens::UITabWindowBase {
public:
    explicit NewspaperPanelPowerup(screens::ClipEventHandler& paper);
    std::vector<std::string> getAssetList() override;

private:
    void initEveryTime() override;
    void removeConnections() override;
    bool isSold() const;
    std::string describe() const;
    void showPrice() const;
    void offer();

    // Set once in the constructor; null if the content has no such row.
    const content::PowerUpsVO* powerUp_;
};

}  // namespace newspaper
