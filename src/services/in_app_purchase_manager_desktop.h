#pragma once
#include "services/iin_app_purchase_manager.h"

namespace services {

// The store of a computer. It takes no money: who buys something there gets it.
class InAppPurchaseManagerDesktop : public IInAppPurchaseManager {
public:
    explicit InAppPurchaseManagerDesktop(game::CorvaneContext& context);

    const std::vector<std::string>* getProducts() const override;
    void loadProducts() override {}
    bool isPaid() const override { return false; }
    std::string getPrice(std::string_view productId) const override;
    std::string getPriceFormatted(std::string_view productId) const override;

    // For developers: purchases that the server refuses
    void buyProductInvalidId(const std::string& productId = {}) { send("invalidReceiptId", productId); }
    void buyProductNoMatchingReceipt(const std::string& productId = {}) { send("noMatchingProduct", productId); }

private:
    void purchase(const std::string& productId) override;
    void send(const std::string& receipt, const std::string& productId);
    void newSession();
    void hearLateAnswers();
};

}  // namespace services
