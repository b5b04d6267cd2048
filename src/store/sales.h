#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace store {

// What is on offer now, and for how long.
class Sales : public base::Object {
public:
    explicit Sales(game::CorvaneContext&) {}

    // Nothing is on offer yet, and nobody has bought anything.
    bool hasCurrencySale() const { return false; }
    bool hasPurchasedMobileSaleItem() const { return false; }  // in the sale that runs now
    bool hasMobileNewPayerDeal() const { return false; }
    bool hasWebNewPayerDeal() const { return false; }
    bool hasWebBundleDeal() const { return false; }
    double getMoneySpent() const { return 0; }
};

}  // namespace store
