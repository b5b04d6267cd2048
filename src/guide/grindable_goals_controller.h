#pragma once
#include "base/object.h"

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

    // What happens to the guests of the kitchen
    void trackServeCustomer(const kitchen::CustomerModel& /*customer*/) {}
    void trackCustomerAngry(const kitchen::CustomerModel& /*customer*/) {}  // and gone
    void trackServeBene(const kitchen::Product& /*gift*/, const kitchen::CustomerModel& /*customer*/) {}
};

}  // namespace guide
