#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "localserver/commands.h"
#include "outside/world.h"

namespace outside {

// Who takes the money where the game runs in a page: a service with offers for the player, the dialog in which everything is paid, a shelf
// of coins and gems, and an icon for the map that leads there. The game server credits what was paid. Nothing is charged.
class Payments {
public:
    explicit Payments(World& world);

    std::string server, player;                          // of the game: the address that takes its commands, and who plays
    std::function<bool()> isOpen = [] { return true; };  // else it offers nothing

    // {"payment_id"}, or the empty record when nothing was paid
    using Ended = std::function<void(const base::Value& payment)>;
    void openDialog(int pricePoint, const base::Value& offer, const Ended& ended);
    void showShelf(const std::string& currency, const Ended& ended);

private:
    platform::HttpAnswer answer(const std::string& address) const;
    base::Value offer(std::string_view currency, std::string_view zone) const;
    bool isOnSale(std::string_view currency) const;
    void ask(const base::Value& product, const Ended& ended);
    void drawShelf(stage::Stage& stage, std::string_view currency, bool onSale,
                   const std::function<void(const base::Value& product)>& chosen);

    World& world_;
    const localserver::Content content_;
    base::Hold shelf_;
};

}  // namespace outside
