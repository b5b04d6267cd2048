#pragma once
#include "newspaper/newspaper_model.h"
#include "screens/popup.h"
#include "screens/tabbed_popup.h"

namespace newspaper {

// The paper over the map: which land comes next, a tip, and under its tabs what is worth having today.
class PopupNewsPaper : public screens::Popup<PopupNewsPaper, screens::TabbedPopup> {
public:
    explicit PopupNewsPaper(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context);

private:
    enum class News { nextLand, newestLand };

    std::vector<Tab> makeTabs() override;
    stage::Clip* pages() const override;
    std::vector<std::string> getAssetList() override;
    void initEveryTime() override;
    bool isOffered(const std::string& tabType) const;
    void turnTo(News page);
    void playNow();

    NewspaperModel& model_;
    News page_ = News::nextLand;
};

}  // namespace newspaper
