#pragma once
#include <memory>
#include <optional>
#include <set>

#include "platform/extensions.h"
#include "services/iin_app_purchase_manager.h"

namespace services {

// The store of Android phones, through its extension. It keeps each purchase open until the game has finished it: one that the game didn't
// survive comes again at the next start, and in each new session.
class InAppPurchaseManagerGooglePlay : public IInAppPurchaseManager {
public:
    static constexpr const char* extension = "com.zestoria.billing";

    explicit InAppPurchaseManagerGooglePlay(game::CorvaneContext& context);
    ~InAppPurchaseManagerGooglePlay() override;

    const std::vector<std::string>* getProducts() const override { return productIds_ ? &*productIds_ : nullptr; }
    void loadProducts() override;
    std::string getPrice(std::string_view productId) const override;
    std::string getPriceFormatted(std::string_view productId) const override { return getPrice(productId); }

    // What the game server checks. `purchase`: {orderId, productId, signedData, signature, packageName}.
    static std::string getReceiptString(const base::Value& purchase);

private:
    void purchase(const std::string& productId) override;
    bool isPaid() const override { return true; }

    void setUp();
    void hear(const std::string& code, const std::string& level);
    void takeProducts(const base::Value& details);
    void purchaseSucceeded(const std::string& written);
    void purchaseRefused(const std::string& why);
    void newSession();
    void restore() { billing_->tell("restore"); }
    void check(const base::Value& purchase);

    std::shared_ptr<platform::Extension> billing_;
    bool isSetUp_ = false, ready_ = false;
    const bool restricted_;
    base::Value details_;
    std::optional<std::vector<std::string>> productIds_;
    std::set<std::string> checked_;  // orders that the server is being asked about
};

}  // namespace services
