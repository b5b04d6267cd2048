#include "services/in_app_purchase_model.h"

#include <algorithm>

#include "base/numbers.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "game/corvane_context.h"
#include "services/iin_app_purchase_manager.h"
#include "services/in_app_purchase_utils.h"
#include "shell/inative_shell.h"

namespace services {
namespace {

bool hasTags(const content::InAppPurchaseVO& row, const InAppPurchaseModel::Filters& filters) {
    return std::all_of(filters.begin(), filters.end(), [&row](const std::string& tag) { return row.hasTag(tag); });
}

// Whether one entry of the qualifier lets somebody in who has spent so much: "any name=10|50" or "any name=50".
bool admits(std::string_view entry, double spent) {
    const std::vector<std::string> sides = base::split(entry, "=");
    if (sides.size() < 2) return false;
    const std::vector<std::string> bounds = base::split(sides[1], "|");
    if (bounds.size() > 2) return false;
    const double above = bounds.empty() ? 0 : base::wholeNumber(bounds[0]);
    return spent > above && (bounds.size() < 2 || spent <= base::wholeNumber(bounds[1]));
}

}  // namespace

bool InAppPurchaseItem::isSold() const { return price() != InAppPurchaseUtils::noPrice; }

std::string InAppPurchaseItem::price() const {
    const IInAppPurchaseManager* const store = context_->nativeShell->getInAppPurchaseManager();
    return store ? store->getPrice(rowData->productId) : InAppPurchaseUtils::noPrice;
}

std::string InAppPurchaseItem::priceFormatted() const {
    const IInAppPurchaseManager* const store = context_->nativeShell->getInAppPurchaseManager();
    return store ? store->getPriceFormatted(rowData->productId) : InAppPurchaseUtils::noPrice;
}

std::string InAppPurchaseItem::currencyAmountFormatted() const {
    return InAppPurchaseUtils::formatAmount(*context_, rowData->currencyAmount);
}

MobileBundleIAPItem::MobileBundleIAPItem(game::CorvaneContext& context, const content::InAppPurchaseVO& row)
    : InAppPurchaseItem(context, row), rowBundleData(context.metaData->find<content::MobileBundlesVO>(row.currencyType)) {}

std::optional<base::TimeWindow> MobileBundleIAPItem::window() const {
    if (!rowBundleData) return std::nullopt;
    return base::TimeWindow::parse(
        base::presentWindow(rowBundleData->startDateTime + "-" + rowBundleData->endDateTime, context_->serverClock->curServerTimeMS()));
}

bool MobileBundleIAPItem::isInWindow() const {
    const auto time = window();
    return time && time->contains(context_->serverClock->curServerTimeMS());
}

bool MobileBundleIAPItem::isCurrentBundle(double spentAmount) const {
    if (!isInWindow()) return false;
    const std::vector<std::string>& qualifier = rowBundleData->qualifier;
    return qualifier.empty() || std::any_of(qualifier.begin(), qualifier.end(), [spentAmount](const std::string& entry) {
               return (spentAmount == 0 && base::contains(entry, "nonpayer")) || admits(entry, spentAmount);
           });
}

template <class Fits>
std::optional<InAppPurchaseItem> InAppPurchaseModel::first(Fits fits) const {
    for (const auto* row : context_.metaData->all<content::InAppPurchaseVO>())
        if (fits(*row)) return InAppPurchaseItem(context_, *row);
    return std::nullopt;
}

std::optional<InAppPurchaseItem> InAppPurchaseModel::getItem(std::string_view uid) const {
    const auto* const row = context_.metaData->find<content::InAppPurchaseVO>(uid);
    return row ? std::optional(InAppPurchaseItem(context_, *row)) : std::nullopt;
}

std::optional<InAppPurchaseItem> InAppPurchaseModel::getItemByAmount(std::int32_t amount, const Filters& filters) const {
    return first([&](const auto& row) { return row.currencyAmount == amount && hasTags(row, filters); });
}

std::optional<InAppPurchaseItem> InAppPurchaseModel::getItemByProductID(std::string_view productId) const {
    return first([&](const auto& row) { return row.productId == productId; });
}

std::vector<InAppPurchaseItem> InAppPurchaseModel::getFilteredListOfInAppPurchaseItems(const Filters& filters) const {
    std::vector<InAppPurchaseItem> items;
    for (const auto* row : context_.metaData->all<content::InAppPurchaseVO>())
        if (hasTags(*row, filters)) items.emplace_back(context_, *row);
    std::stable_sort(items.begin(), items.end(), [](const auto& a, const auto& b) { return a.rowData->sortOrder < b.rowData->sortOrder; });
    return items;
}

const std::vector<std::string>& InAppPurchaseModel::getProductIds(const Filters& filters) {
    if (productIds_.empty())
        for (const InAppPurchaseItem& item : getFilteredListOfInAppPurchaseItems(filters)) productIds_.push_back(item.rowData->productId);
    return productIds_;
}

InAppPurchaseModel::Filters InAppPurchaseModel::ofThisStore() const {
    const shell::AppStore* const store = context_.nativeShell->appStore;
    return {(store ? *store : shell::AppStoreConsts::facebook).suffix, context_.envKey()};
}

}  // namespace services
