#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/value.h"

namespace assets {
struct LoadItem;
}
namespace game {
class CorvaneContext;
}

namespace store {

// What the payment service offers to somebody who plays on the page of a social network. It is asked at each start; without an answer
// there is nothing on offer. The page around the game has the dialog in which it is paid.
class WebOffers {
public:
    struct PricePoint {
        std::string id;
        std::string price;                   // a number, in the player's money
        std::string points, originalPoints;  // what it brings now, and what it brings otherwise
    };
    struct Offer {
        bool available = false;
        std::string paymentData;  // all of the answer: the dialog wants to see it
        std::vector<PricePoint> pricePoints;

        const PricePoint* withPrice(std::string_view price) const;
        const PricePoint* insteadOf(double originalPoints) const;  // null when there is none
    };
    Offer currencySale, newPayerDeal, bundleSale;

    explicit WebOffers(game::CorvaneContext& context) : context_(context) {}
    void ask();

    // Opens the dialog. `paid` comes only when it went through: the game server has been asked for the goods by then. While the dialog
    // is open, the server knows which product it is about, if it is none that the price point names.
    void pay(const Offer& offer, const PricePoint& point, const std::string& product, base::Callback<void()> paid) const;
    void payOnSale(const PricePoint& point);  // of the currency sale, which ends with it

private:
    void read(Offer& offer, const assets::LoadItem& item, const char* log) const;
    void fetchGoods() const;  // something was paid, and the game server has it

    game::CorvaneContext& context_;
};

}  // namespace store
