#pragma once
#include "screens/popup.h"
#include "store/purchase.h"

namespace store {

// Sells a handful of star tokens for the gates of the map; in a special land, tickets for its feasts.
class PopupBuyStarTickets : public screens::Popup<PopupBuyStarTickets> {
public:
    explicit PopupBuyStarTickets(game::CorvaneContext& context);
    // `closed`: the player has left it, or has his tickets. It stays for later times, until somebody gives another one.
    static void show(game::CorvaneContext& context, base::Callback<void()> closed = {});

private:
    struct Goods;
    void initEveryTime() override;
    void buyPack();
    bool areOfUse() const;  // a gate is still shut, or there are prizes to win
    const Goods& goods() const;
    Pack pack() const;

    base::Callback<void()> closed_;
    bool sold_ = false;  // one pack each time that it opens
};

}  // namespace store
