#pragma once
#include "screens/popup.h"

namespace store {

// The server has refused a turn. The only way on is a new session.
class PopupGachaMachineRetry : public screens::Popup<PopupGachaMachineRetry> {
public:
    explicit PopupGachaMachineRetry(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void beginAnew();
};

}  // namespace store
