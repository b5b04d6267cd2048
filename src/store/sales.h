#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/object.h"
#include "services/in_app_purchase_model.h"
#include "store/offer_icon.h"
#include "store/web_offers.h"

namespace game {
class CorvaneContext;
}

namespace store {

// What is on offer now, to this player, and until when. It shows nothing: bank, store and the bars over the map ask it.
//
// A window is a text, "2030/01/31 12:00:00-2030/02/03 12:00:00", the same all through one sale; empty without one.
class Sales : public base::Object {
    game::CorvaneContext& context_;

public:
    explicit Sales(game::CorvaneContext& context) : context_(context) {}
    void connect();

    // Packs of gems and coins with more in them
    bool hasCurrencySale() const;
    bool isCurrencyOnSale(std::string_view filterCurrency) const;  // "ps_hardCash": there is such a pack
    std::string getMobileSaleDate() const { return window("c_mobile_sale_start_end_time"); }
    std::string getWebSaleDate() const { return window("c_web_sale_start_end_time"); }
    std::string getPowerUpBosterSaleDate() const { return window("c_powerup_boost_sale_start_end_time"); }
    std::string getGenericSaleDate() const { return window("c_generic_sale_start_end_date"); }  // in which somebody tells of it
    static std::int64_t getSaleEndDate(std::string_view saleStartEndDate);  // milliseconds of the server's time; 0 without a window
    bool mobileSaleValid() const;                                           // runs, in this store
    bool checkSaleDevice() const;                                           // this store takes part
    void trackMobileSale();                                                 // the player has bought something in it
    bool hasPurchasedMobileSaleItem() const;                                // in the one that runs now

    // Several things for one price. What somebody gets depends on the money he has spent.
    std::optional<services::MobileBundleIAPItem> getCurrentMobileBundle() const;
    bool isMobileBundleAvailable();  // he may buy it: he is far enough, and hasn't bought it yet
    bool isMobileBundleValid() const { return getCurrentMobileBundle().has_value(); }
    bool mobileSaleAvailable = false;  // the last answer of `isMobileBundleAvailable`

    // For those who have never paid, in every third session or so
    bool hasNewPlayerDeal() const;
    bool hasMobileNewPayerDeal() const;
    std::optional<services::InAppPurchaseItem> getMobileNewPayerDeal() const { return deal("c_mobile_new_payer_deals"); }
    std::optional<services::MobileBundleIAPItem> getNewPayerDealMobileBundleItem() const;  // on the web, too

    // On the page of a social network
    WebOffers web{context_};
    OfferIcon icon{context_};
    bool hasWebNewPayerDeal() const;
    bool hasWebBundleDeal() const;
    std::optional<services::MobileBundleIAPItem> getFBBundleItem() const { return bundleOf("c_web_fb_bundle_iap"); }

    double getMoneySpent();  // as far as it is known; asks the server anew

private:
    std::string window(const char* constant) const;
    std::optional<services::InAppPurchaseItem> deal(const char* constant) const;
    std::optional<services::MobileBundleIAPItem> bundleOf(const char* constant) const;
    bool hasBought(const services::MobileBundleIAPItem& bundle) const;
    void init();

    int sessionCounter_ = 0;
};

}  // namespace store
