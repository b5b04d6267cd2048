#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "kitchen/machines/product.h"

namespace kitchen {

class CustomerOrder;

// What a guest pays beside the price of the dishes. The parts of the kitchen that know it fill this in; unset, it is nothing.
struct OrderBonuses {
    std::function<int(const Product& product)> getMachineCoinBonus;  // upgraded machines make better dishes
    std::function<int(const CustomerOrder& order)> getChainBonus;    // orders served one after the other
    std::function<double()> getFrustrationMultiplier;                // help after many defeats, as a part of the price
};

// What a guest wants to have at one time: a dish, and perhaps another one with it. The chef may bring them one by one.
class CustomerOrder {
public:
    // The bonuses must stay as long as the order.
    CustomerOrder(const OrderBonuses& bonuses, std::shared_ptr<Product> mainOrder, std::shared_ptr<Product> addOnOrder = nullptr);

    const std::string& orderUID() const { return orderUID_; }  // "p_burger+p_soda", as it was ordered at first
    Product* mainOrder() const { return main_.product.get(); }
    Product* addOnOrder() const { return addOn_.product.get(); }  // null when there is none
    bool mainOrderDone() const { return main_.done; }
    bool addOnOrderDone() const { return addOn_.done; }
    bool allOrdersCompleted() const { return main_.done && addOn_.done; }
    bool orderForced() const { return forced_; }      // the game chose it or took it for right
    bool isMysteryOrder() const { return mystery_; }  // the guest wanted any dish, also after one was served

    bool wants(const Product& offered) const;                       // as one of the two
    bool needs(const Product& carried, bool asItIs = false) const;  // likewise, or to make one of them. `asItIs`: no other flavour will do
    // Which of the two this delivered dish is; it is done from then on. Null when it is neither.
    Product* handleOrder(const Product& delivered);
    // Puts the delivered dish in the place of the one that handleOrder has named. This and the next two give back what was there before.
    std::shared_ptr<Product> swapOrder(const Product* ordered, std::shared_ptr<Product> delivered, bool orderCompleted = false);
    // The guest wants something else from now on. Without a dish there is nothing left to do.
    std::shared_ptr<Product> changeMainOrder(std::shared_ptr<Product> product, bool orderForced = true, bool orderCompleted = false);
    std::shared_ptr<Product> changeAddOnOrder(std::shared_ptr<Product> product, bool orderForced = true, bool orderCompleted = false);

    // The guest's "tip_percent", "10" or "5-20", and the part of the hearts that is left, from 0 to 1.
    void generateTip(const std::string& tipString, double percentage);
    int tipPercent() const { return tipPercent_; }
    int totalOrderPrice(bool includeMachineBonus = true) const;
    int tip() const;                                     // in coins
    int frustrationShare() const;                        // likewise
    std::vector<std::string> getProductRewards() const;  // all that it brings, "18*ps_softCash"
    base::Value serialize() const;                       // for the game server

private:
    struct Part {
        std::shared_ptr<Product> product;
        bool done = false;
    };
    static bool isAnyKindOf(const Part& part, const Product& delivered);
    static bool accepts(const Part& part, const Product& delivered);
    std::shared_ptr<Product> change(Part& part, std::shared_ptr<Product> product, bool orderForced, bool orderCompleted);
    int machineBonus(const Part& part) const;

    const OrderBonuses& bonuses_;
    Part main_, addOn_;
    const std::string orderUID_;
    int tipPercent_ = 0;
    bool forced_ = false, mystery_;
};

}  // namespace kitchen
