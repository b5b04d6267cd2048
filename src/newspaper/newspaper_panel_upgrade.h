#pragma once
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
    Sets sets() const;
    const content::UpgradeSetVO* recommend() const;
    bool isLandOpen() const;
    bool isSoldHere() const;
    void showUpgrade(stage::Clip& info);
    void showNone(stage::Clip& info);
    void buy();
    void showStore();

    const content::UpgradeSetVO* set_ = nullptr;
};

}  // namespace newspaper
