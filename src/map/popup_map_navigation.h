#pragma once
#include "screens/popup.h"
#include "screens/scroll_container.h"

namespace map {

// The lands in a row along the lower edge of the screen. A tap on one takes the map there.
class PopupMapNavigation : public screens::Popup<PopupMapNavigation> {
public:
    explicit PopupMapNavigation(game::CorvaneContext& context);

    bool selectItem(std::string_view name) override;

private:
    void initEveryTime() override;
    void removeConnections() override;
    void scaleAndPositionPopup() override;

    std::shared_ptr<screens::RowScrollContainer> lands_;
};

}  // namespace map
