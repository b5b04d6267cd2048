#include "store/pay.h"

#include "store/popup_buy_star_tickets.h"
#include "store/popup_minimum_purchase.h"
#include "tests/game/game_test.h"

namespace store {
namespace {

struct PayTest : game::GameTest {
    PayTest() { start(); }
};

TEST_F(PayTest, TakesAllOrNothingAndSaysWhatIsMissing) {
    const struct {
        Cost cost;
        double coins, gems;  // left of 20 and 5
        const char* popup = "";
    } cases[] = {
        {{"15*ps_softCash", "5*ps_hardCash"}, 5, 0},
        {{"15*ps_softCash", "5*ps_softCash"}, 0, 5},
        {{""}, 20, 5},
        {{"15*ps_softCash", "6*ps_hardCash"}, 20, 5, "popupMinimumPurchase"},
        {{"15*ps_softCash", "6*ps_softCash"}, 20, 5, "popupMinimumPurchase"},
        {{"5*ps_hardCash", "1000*ps_star_tokens"}, 20, 5, "popup_star_ticket_purchase"},
        {{"five*ps_hardCash"}, 20, 5, "popupMinimumPurchase"},
    };
    for (const auto& [cost, coins, gems, popup] : cases) {
        values().setPlayerScalar("ps_softCash", 20);
        values().setPlayerScalar("ps_hardCash", 5);
        int paid = 0;
        const bool enough = pay(world(), cost, nullptr, [&] { ++paid; });
        const std::string shown = PopupMinimumPurchase::getInstance(world()).isOpen()  ? "popupMinimumPurchase"
                                  : PopupBuyStarTickets::getInstance(world()).isOpen() ? "popup_star_ticket_purchase"
                                                                                       : "";
        EXPECT_EQ(paid, enough) << cost[0];
        EXPECT_EQ(enough, coins + gems < 25 || cost[0].empty()) << cost[0];
        EXPECT_EQ(values().getPlayerScalar("ps_softCash"), coins) << cost[0];
        EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), gems) << cost[0];
        EXPECT_EQ(shown, popup) << cost[0];
        PopupMinimumPurchase::getInstance(world()).close();
        PopupBuyStarTickets::getInstance(world()).close();
    }
}

}  // namespace
}  // namespace store
