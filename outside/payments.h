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

    // {"payment_id"}, or the empty record when nothing was paid
    using Ended = std::function<void(const base::Value& payment)>;
    // `server`: the address that takes the game's commands.
    void openDialog(const std::string& server, int pricePoint, const base::Value& offer, const Ended& ended);
    void showShelf(const std::string& server, std::string_view currency, const Ended& ended);

private:
    platform::HttpAnswer answer(const std::string& address);
    base::Value offer(std::string_view currency, std::string_view zone) const;
    bool isNow(const base::Value& window) const;
    void ask(const std::string& server, const base::Value& product, bool onSale, const Ended& ended);
    void drawShelf(stage::Stage& stage, std::string_view currency, const std::function<void(const base::Value& product)>& chosen);

    World& world_;
    const localserver::Content content_;
    std::string player_;  // who plays in this page: the game asks for his offers as it starts
    base::Hold shelf_;
};

}  // namespace outside
