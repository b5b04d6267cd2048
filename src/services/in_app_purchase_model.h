#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "base/time_window.h"
#include "content/rows/store_rows.h"

namespace game {
class CorvaneContext;
}

namespace services {

// A product of the store, as a screen shows it. What stands in the content is in `rowData`.
class InAppPurchaseItem {
public:
    InAppPurchaseItem(game::CorvaneContext& context, const content::InAppPurchaseVO& row) : rowData(&row), context_(&context) {}

    const content::InAppPurchaseVO* rowData;
    bool isSold() const;                          // the store has named its price
    std::string price() const;                    // "4.99"
    std::string priceFormatted() const;           // as the player's country writes it, "4,99 $"
    std::string currencyAmountFormatted() const;  // "12.500"
    bool isValidSaleItem() const { return rowData->saleCurrencyAmount > 0; }
    const std::string& getCurrencyUID() const { return rowData->currencyType; }

protected:
    game::CorvaneContext* context_;
};

// One that holds several things.
class MobileBundleIAPItem : public InAppPurchaseItem {
public:
    MobileBundleIAPItem(game::CorvaneContext& context, const content::InAppPurchaseVO& row);

    const content::MobileBundlesVO* rowBundleData;  // what is in it; null when the content doesn't say
    const std::string& bundleType() const { return rowData->currencyType; }
    std::optional<base::TimeWindow> window() const;  // when it is offered: now, else the last time
    bool isInWindow() const;
    bool isCurrentBundle(double spentAmount) const;  // for somebody who has spent so much
};

// The catalogue of the store: `context.nativeShell->iapModel`. `filters` are tags that a product must have, all of them.
class InAppPurchaseModel : public base::Object {
public:
    using Filters = std::vector<std::string>;

    explicit InAppPurchaseModel(game::CorvaneContext& context) : context_(context) {}

    std::optional<InAppPurchaseItem> getItem(std::string_view uid) const;
    std::optional<InAppPurchaseItem> getItemByAmount(std::int32_t amount, const Filters& filters) const;
    std::optional<InAppPurchaseItem> getItemByProductID(std::string_view productId) const;             // in any store
    std::vector<InAppPurchaseItem> getFilteredListOfInAppPurchaseItems(const Filters& filters) const;  // as the store shows them
    std::vector<InAppPurchaseItem> getProductIdsByCurrecyTypeAmount(const Filters& filters) const {
        return getFilteredListOfInAppPurchaseItems(filters);
    }
    // What the store is asked about. It is asked once, so the first answer stands for the run.
    const std::vector<std::string>& getProductIds(const Filters& filters);

    Filters ofThisStore() const;  // and of this environment

private:
    template <class Fits>
    std::optional<InAppPurchaseItem> first(Fits fits) const;

    game::CorvaneContext& context_;
    std::vector<std::string> productIds_;
};

}  // namespace services
