#pragma once
#include "screens/popup.h"

namespace map {

// Praises the player for a star gate that has opened, and tells friends about it where there are any.
class PopupPassedTollGate : public screens::Popup<PopupPassedTollGate> {
public:
    explicit PopupPassedTollGate(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, base::Callback<void()> finished = {});

private:
    void initEveryTime() override;
    void finish(bool share);

    base::Once<> finished_;
};

}  // namespace map
