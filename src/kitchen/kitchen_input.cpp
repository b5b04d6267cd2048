#include "kitchen/kitchen_input.h"

namespace kitchen {
namespace {

class NobodyTaps : public IKitchenUserControl {
    int ConnectElement(const std::shared_ptr<stage::DisplayObject>&, std::string, TouchData, std::string, bool) override { return ++id_; }
    void DisconnectElement(int) override {}
    void DisconnectElementByDob(const stage::DisplayObject&) override {}
    void Reset(bool) override {}
    void ClearUserControl() override {}
    int id_ = 1000;
};

}  // namespace

std::shared_ptr<IKitchenUserControl> makeUserControl(Kitchen&) { return std::make_shared<NobodyTaps>(); }

}  // namespace kitchen
