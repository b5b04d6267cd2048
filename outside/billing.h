#pragma once
#include "outside/world.h"

namespace outside {

// The phone's store. Its box says that nothing is charged. What was bought is on the disk before the game hears of it, and stays open
// until the game finishes it.
//
// init; getProducts [ids]; buy id; restore; finish id receipt. Reports, with their data as JSON: setupSucceeded, productsReceived,
// purchaseSucceeded, purchaseFailed, restored.
class Billing : public Half {
public:
    explicit Billing(World& world) : world_(world) {}
    ~Billing() override;
    base::Value call(std::string_view function, const base::Value::List& arguments) override;

private:
    void report(std::string_view call, const char* code, const base::Value& usual);
    const base::Value& find(std::string_view productId) const;
    base::Value details(const base::Value& ids) const;
    void offer(const std::string& productId);
    void sell(const std::string& productId);
    void sold(const base::Value& purchase);
    void finish(const std::string& receipt);
    void fail(const char* why) { report("buy", "purchaseFailed", why); }

    World& world_;
    base::Callback<void(int)> box_;
};

}  // namespace outside
