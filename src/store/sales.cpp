#include "store/sales.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "base/time_source.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"

namespace store {

using services::InAppPurchaseItem;
using services::MobileBundleIAPItem;

namespace {

constexpr const char* boughtInSale = "mobile_sale_purchase";  // the window of the last sale in which the player bought something

}  // namespace

// The store of a phone may still have purchases that the last run didn't survive. They come back as soon as there is a map to say so.
void Sales::connect() {
    context_.dispatcher->addKeyListener("meta.data.ready", base::on<&Sales::init>(this));
    context_.dispatcher->addKeyListener("map_shown", [this] { icon.show(); });
    context_.dispatcher->once("startup_finished", [this] {
        context_.viewMaster->game.addMapShownCallback([this] { context_.nativeShell->getInAppPurchaseManager(); });
    });
}

void Sales::init() {
    sessionCounter_ = context_.sessionId;
    web.ask();
    icon.ask();
}

std::string Sales::window(const char* constant) const {
    return base::presentWindow(context_.metaData->getConstantsString(constant), context_.serverClock->curServerTimeMS());
}

std::int64_t Sales::getSaleEndDate(std::string_view saleStartEndDate) {
    const auto window = base::TimeWindow::parse(saleStartEndDate);
    return window ? window->end : 0;
}

bool Sales::checkSaleDevice() const {
    const std::string networks = context_.metaData->getConstantsString("c_mobile_sale_enabled_for_device", "i-a-z");
    return base::has(base::split(base::lowerCase(networks), "-"), base::lowerCase(context_.systemContext.network));
}

bool Sales::mobileSaleValid() const {
    const auto window = base::TimeWindow::parse(getMobileSaleDate());
    return window && checkSaleDevice() && window->contains(context_.serverClock->curServerTimeMS());
}

// Its popups close when their time is over: nothing may lead there afterwards.
bool Sales::hasCurrencySale() const {
    constexpr int beginners = 2;
    const auto isWebSale = [this] {
        return web.currencySale.available && getSaleEndDate(getWebSaleDate()) > context_.serverClock->curServerTimeMS();
    };
    return (context_.webVersion ? isWebSale() : mobileSaleValid()) &&
           (!context_.viewMaster->game.isNormalWorld() || context_.viewMaster->game.highestLevel() > beginners);
}

bool Sales::isCurrencyOnSale(std::string_view filterCurrency) const {
    const services::InAppPurchaseModel& catalogue = *context_.nativeShell->iapModel;
    const auto items = catalogue.getFilteredListOfInAppPurchaseItems(catalogue.ofThisStore());
    return std::any_of(items.begin(), items.end(), [this, filterCurrency](const InAppPurchaseItem& item) {
        return item.getCurrencyUID() == filterCurrency && item.isValidSaleItem() &&
               (!context_.webVersion || web.currencySale.insteadOf(item.rowData->currencyAmount));
    });
}

void Sales::trackMobileSale() {
    if (mobileSaleValid()) context_.playerDataPersistence->setPlayerString(boughtInSale, getMobileSaleDate(), true);
}

bool Sales::hasPurchasedMobileSaleItem() const {
    const std::string window = getMobileSaleDate();
    return !window.empty() && context_.playerDataPersistence->getPlayerString(boughtInSale) == window;
}

std::optional<MobileBundleIAPItem> Sales::getCurrentMobileBundle() const {
    const services::InAppPurchaseModel& catalogue = *context_.nativeShell->iapModel;
    const double spent = context_.playerDataPersistence->getPlayerScalar("ps_money_spent");
    for (const InAppPurchaseItem& item : catalogue.getFilteredListOfInAppPurchaseItems(catalogue.ofThisStore())) {
        if (!item.rowData->hasTag("bundle")) continue;
        if (const MobileBundleIAPItem bundle(context_, *item.rowData); bundle.isCurrentBundle(spent)) return bundle;
    }
    return std::nullopt;
}

bool Sales::isMobileBundleAvailable() {
    const auto bundle = getCurrentMobileBundle();
    mobileSaleAvailable = bundle &&
                          context_.viewMaster->game.highestLevel() > context_.metaData->getConstantsNumber("c_bundle_minimum_level", 3) &&
                          !hasBought(*bundle);
    return mobileSaleAvailable;
}

bool Sales::hasBought(const MobileBundleIAPItem& bundle) const {
    return base::contains(context_.playerDataPersistence->getPlayerString("bundles_purchased_mobile"), bundle.bundleType());
}

bool Sales::hasNewPlayerDeal() const { return context_.webVersion ? hasWebNewPayerDeal() : hasMobileNewPayerDeal(); }

bool Sales::hasMobileNewPayerDeal() const {
    const auto constant = [this](const char* uid) { return base::toInt32(context_.metaData->getConstantsNumber(uid, 3)); };
    const int rhythm = constant("c_new_payer_deal_show_deal_freq");
    return context_.viewMaster->game.highestLevel() >= constant("c_new_payer_deal_min_level") &&
           !context_.metaData->getConstantsString("c_mobile_new_payer_deals").empty() &&
           context_.playerDataPersistence->getPlayerString("mostRecentMonetizationDate").empty() && rhythm != 0 &&
           sessionCounter_ % rhythm == 0 && getMobileNewPayerDeal();
}

// Each store and environment has its own product for it: "npd_gp_prod" for the environments "prod" and "prod2".
std::optional<InAppPurchaseItem> Sales::deal(const char* constant) const {
    const services::InAppPurchaseModel& catalogue = *context_.nativeShell->iapModel;
    const services::InAppPurchaseModel::Filters filters = catalogue.ofThisStore();
    const std::string uid =
        context_.metaData->getConstantsString(constant) + "_" + filters[0] + "_" + filters[1].substr(0, filters[1].find('2'));
    for (const InAppPurchaseItem& item : catalogue.getFilteredListOfInAppPurchaseItems(filters))
        if (item.rowData->uid == uid) return item;
    return std::nullopt;
}

std::optional<MobileBundleIAPItem> Sales::getNewPayerDealMobileBundleItem() const {
    return bundleOf(context_.webVersion ? "c_web_new_payer_deal_iap" : "c_mobile_new_payer_deals");
}

std::optional<MobileBundleIAPItem> Sales::bundleOf(const char* constant) const {
    const auto product = deal(constant);
    if (!product) return std::nullopt;
    const MobileBundleIAPItem bundle(context_, *product->rowData);
    return bundle.rowBundleData ? std::optional(bundle) : std::nullopt;
}

bool Sales::hasWebNewPayerDeal() const {
    return web.newPayerDeal.available &&
           context_.viewMaster->game.highestLevel() >= context_.metaData->getConstantsNumber("c_new_payer_deal_min_level", 3) &&
           !context_.metaData->getConstantsString("c_web_new_payer_deal_iap").empty() &&
           context_.playerDataPersistence->getPlayerString("mostRecentMonetizationDate").empty();
}

// Nobody is led to one that he has bought already, unless it is sold again and again.
bool Sales::hasWebBundleDeal() const {
    const auto bundle = getFBBundleItem();
    return web.bundleSale.available && bundle && bundle->isInWindow() &&
           (context_.metaData->getConstantsBoolean("c_web_bundle_multiple_purchase") || !hasBought(*bundle)) &&
           !context_.metaData->getConstantsString("c_web_new_payer_deal_iap").empty() &&
           context_.viewMaster->game.highestLevel() >= context_.metaData->getConstantsNumber("c_bundle_minimum_level", 3);
}

double Sales::getMoneySpent() {
    constexpr std::int64_t day = 86400000;
    const std::int64_t now = context_.serverClock->curServerTimeMS();
    const std::int64_t days = base::toInt64(context_.metaData->getConstantsNumber("ads_days_since_last_payment", 45));
    const auto written = [](std::int64_t moment) {
        const base::Date date = base::Date::local(moment);
        return fmt::format("{:04}-{:02}-{:02}", date.year, date.month, date.day);
    };
    return context_.playerLoader->getPlayerSpentAmount(written(now - days * day), written(now + day));
}

}  // namespace store
