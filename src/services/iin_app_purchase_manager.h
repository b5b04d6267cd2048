#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/object.h"
#include "base/value.h"
#include "commands/command_queue.h"
#include "platform/timers.h"

namespace game {
class CorvaneContext;
}

namespace services {

// A store that takes real money: `context.nativeShell->getInAppPurchaseManager()`, null where there is none. It tells the game server of
// each purchase. The server checks the receipt and credits what was bought, and the player hears how it went.
class IInAppPurchaseManager : public base::Object {
public:
    explicit IInAppPurchaseManager(game::CorvaneContext& context) : context_(context) {}

    // Their ids in the store, as far as it really sells them. Null until it has answered.
    virtual const std::vector<std::string>* getProducts() const = 0;
    virtual void loadProducts() = 0;
    // Comes at once when they are known, else as soon as they are; without them after ten seconds, so that nobody waits for ever.
    void whenProductsAreKnown(base::Callback<void()> callback);

    virtual bool isPaid() const = 0;                                     // with money
    virtual std::string getPrice(std::string_view productId) const = 0;  // "0.00": the store doesn't sell it
    virtual std::string getPriceFormatted(std::string_view productId) const = 0;

    // `caller`: the screen, for the analytics. `showsSale`: it has promised the amount of a sale. One purchase at a time: until the store
    // has answered, further ones are ignored. `unsold`: the player may try again.
    void buyProduct(std::string_view productId, std::string_view caller, bool showsSale = false, base::Callback<void()> unsold = {});

protected:
    virtual void purchase(const std::string& productId) = 0;
    void productsReceived();

    void sold() { underWay_.stop(); }  // the store has taken the money, and asks before it takes more. The server may be slow to judge
    // The store tells of an order. It keeps the promise under which it was bought, whatever later taps on the same product see.
    void keepPromise(const std::string& order, const std::string& productId);
    // Has the server check a receipt. `settled`: it has, and the store may forget the purchase. It doesn't come when there was no verdict.
    void verify(const commands::CommandQueue::Call& call, const std::string& productId, base::Callback<void()> settled = {});
    void judged(const std::string& productId, const base::Value& answer);  // by the server
    void purchaseFailed();                                                 // the store has sold nothing
    void purchaseDenied();                                                 // and never will, on this device

    game::CorvaneContext& context_;

private:
    void productReceived(const std::string& productId);
    void productUnverified();
    void answerWaiting();
    void settle(bool sold);

    std::vector<base::Callback<void()>> waiting_;  // for the products
    std::string caller_;
    base::Callback<void()> unsold_;
    platform::Timers::Timer noProducts_, underWay_;
};

}  // namespace services
