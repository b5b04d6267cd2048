#pragma once
#include <string>
#include <vector>

namespace game {
class CorvaneContext;
}

namespace store {

// Somebody wants to buy something, and lacks the money for it.
struct PopupMinimumPurchase {
    static void show(game::CorvaneContext& context, const std::vector<std::string>& costs);  // "12*ps_hardCash"
};

}  // namespace store
