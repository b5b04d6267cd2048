#pragma once
#include "screens/popup.h"

namespace store {

// After an advertisement: whoever buys something in the bank sees none for a while.
class PopupDisableAds : public screens::Popup<PopupDisableAds> {
public:
    explicit PopupDisableAds(game::CorvaneContext& context);

private:
    void initEveryTime() override;
};

}  // namespace store
