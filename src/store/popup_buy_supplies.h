#pragma once
#include "screens/popup.h"

namespace store {

// There is too little energy for a level, or for a feast too few tickets. It comes back by itself; gems fill it up at once, and friends or
// a film bring some.
class PopupBuySupplies : public screens::Popup<PopupBuySupplies> {
public:
    explicit PopupBuySupplies(game::CorvaneContext& context);
    // `filled` is what the player wanted it for: the popup closes and calls it. Without it, he goes on by himself.
    static void show(game::CorvaneContext& context, base::Callback<void()> filled = {});

private:
    void initEveryTime() override;
    void removeConnections() override;
    void valueChanged(const std::string& key, const base::Value& change);
    void showRefill();
    void buy();
    void ask();
    void watch();
    void leave();
    void log(const char* action) const;

    base::Callback<void()> filled_;
    std::string offered_;  // when it opened, for the analytics: "46 ps_supplies"
};

}  // namespace store
