#pragma once
#include "base/object.h"

namespace content {
struct MachineVO;
}
namespace game {
class CorvaneContext;
}
namespace kitchen {
class CustomerModel;
class Product;
}  // namespace kitchen

namespace guide {

// The side goals of each land.
class GrindableGoalsController : public base::Object {
public:
    explicit GrindableGoalsController(game::CorvaneContext&) {}

    // What happens at the machines; making and throwing away counts only in the normal world
    void trackMakeProduct(const kitchen::Product& /*product*/) {}
    void trackTrashProduct(const kitchen::Product& /*product*/) {}
    void trackUseMachine(const content::MachineVO& /*machine*/) {}

    // What happens to the guests of the kitchen
    void trackServeCustomer(const kitchen::CustomerModel& /*customer*/) {}
    void trackCustomerAngry(const kitchen::CustomerModel& /*customer*/) {}  // and gone
    void trackServeBene(const kitchen::Product& /*gift*/, const kitchen::CustomerModel& /*customer*/) {}
};

}  // namespace guide
