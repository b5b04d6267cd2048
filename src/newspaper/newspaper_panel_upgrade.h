#pragma once
#include "platform/timers.h"
#include "screens/ui_tab_window_base.h"

namespace content {
struct UpgradeSetVO;
}

namespace newspaper {

// One upgrade that would help in this land, another one each time.
class NewspaperPanelUpgrade : public screens::UITabWindowBase {
public:
    explicit NewspaperPanelUpgrade(screens::ClipEventHandler& paper);
    std::vector<std::string> getAssetList() override;

private:
    using Sets = std::vector<const content::UpgradeSetVO*>;

    void initEveryTime() override;
    void removeConnections() override { celebration_.stop(); }
    Sets sets() const;
    const content::UpgradeSetVO* recommend() const;
    bool isLandOpen() const;
    bool isSoldHere() const;
    void showUpgrade(stage::Clip& info);
    void showNone(stage::Clip& info);
    void buy();
    void celebrate(stage::Clip& info);
    void showStore();

    const content::UpgradeSetVO* set_ = nullptr;
    platform::Timers::Timer celebration_;
};

}  // namespace newspaper
