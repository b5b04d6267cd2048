#pragma once
#include "screens/popup.h"
#include "screens/scroll_list.h"

namespace content {
struct CollectionsVO;
}

namespace guide {

// All collections: what the player has found, what is missing, and what a full row brings. On the web one leafs through them.
class PopupCollections : public screens::Popup<PopupCollections> {
public:
    explicit PopupCollections(game::CorvaneContext& context);
    void open(std::string_view first = {});  // the list begins with this collection

    void selectRowData(const content::BaseVO& row, stage::DisplayObject& object) override;

private:
    void initEveryTime() override;
    void removeConnections() override;

    void showPages(const screens::ScrollList::Rows& rows);
    void turn(int way);

    std::shared_ptr<stage::Clip> makeRow(const content::CollectionsVO& collection);
    void addItem(stage::Clip& row, const std::string& prize, std::size_t index, bool missing);
    void showReward(stage::Clip& row, const content::CollectionsVO& collection);

    screens::ScrollList list_;
    std::shared_ptr<stage::Container> pages_;  // side by side
    int page_ = 0, lastPage_ = 0;
    std::string first_;
};

}  // namespace guide
