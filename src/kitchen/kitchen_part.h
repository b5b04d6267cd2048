#pragma once
#include <string>
#include <vector>

#include "base/object.h"
#include "kitchen/touch_data.h"

namespace game {
class CorvaneContext;
}
namespace reel {
class AnimList;
}
namespace stage {
class Container;
}

namespace kitchen {

class IKitchenUserControl;
class Kitchen;

// One of the ten parts of an open level: the chef, the machines, the guests … Each level has new ones, so that none has anything to
// reset. The kitchen calls all of them, step by step, in the order in which `Kitchen` lists them; the neighbours are reached through
// it: `kitchen.customers->…`.
class IKitchenObjectController : public base::Part {
public:
    explicit IKitchenObjectController(Kitchen& kitchen);

    virtual std::vector<std::string> buildAssetList() { return {}; }  // pictures that this level needs
    virtual void init(reel::AnimList& /*animList*/) {}                // they are there; steps of the level go into this list
    virtual void render(stage::Container* /*layer*/) {}               // shows itself there
    virtual void connectElement(IKitchenUserControl& /*userControl*/) {}
    virtual void selectElement(const TouchData& /*tapped*/) {}  // one of its things was tapped
    virtual void destroy() {}  // the level ends, and all parts are still there; what it holds goes by itself

protected:
    Kitchen& kitchen;
    game::CorvaneContext& context;
};

}  // namespace kitchen
