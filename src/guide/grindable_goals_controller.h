#pragma once
#include "base/object.h"

namespace content {
struct MachineVO;
}
namespace game {
class CorvaneContext;
}
namespace kitchen {
class Product;
}

namespace guide {

// The side goals of each land.
class GrindableGoalsController : public base::Object {
public:
    explicit GrindableGoalsController(game::CorvaneContext&) {}

    // What happens in the kitchen; only the normal world counts
    void trackMakeProduct(const kitchen::Product& /*product*/) {}
    void trackTrashProduct(const kitchen::Product& /*product*/) {}
    void trackUseMachine(const content::MachineVO& /*machine*/) {}
};

}  // namespace guide
