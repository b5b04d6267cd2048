#pragma once
#include "screens/popup.h"

namespace content {
struct CollectionsVO;
}

namespace guide {

// One missing thing of a collection: where to look for it.
class PopupCollectionsTips : public screens::Popup<PopupCollectionsTips> {
public:
    explicit PopupCollectionsTips(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, const std::string& prize);

private:
    void initEveryTime() override;

    std::string describe(const std::string& joke) const;
    const content::CollectionsVO* findCollection() const;  // that it belongs to
    std::string findLevel() const;                         // where it lies; "" for nowhere
    bool canGoThere() const;
    void goThere();

    std::string prize_;
};

}  // namespace guide
