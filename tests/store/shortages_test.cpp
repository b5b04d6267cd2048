// What the player is offered when something runs short, in the whole game.
#include <array>

#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "debug/level_jump.h"
#include "debug/popup_preview.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/kitchen_controller.h"
#include "levels/popup_last_chance.h"
#include "levels/popup_level_fail.h"
#include "levels/popup_player_frustration.h"
#include "map/locations.h"
#include "store/popup_buy_star_tickets.h"
#include "store/popup_buy_supplies.h"
#include "store/popup_minimum_purchase.h"
#include "tests/game/game_test.h"
#include "tests/game/hearing_page.h"

namespace store {
namespace {

struct ShortagesTest : game::GameTest {
    ShortagesTest() {
        start();
        values().setPlayerScalar("ps_supplies", 4);
        values().setPlayerScalar("ps_star_tokens", 0);
    }
    double has(const char* value) const { return values().getPlayerScalar(value); }
    template <class Popup>
    Popup& popup() const {
        return Popup::getInstance(world());
    }
    template <class Popup>
    void tap(const char* button, int after = 1000) {
        popup<Popup>().selectItem(button);
        platform->step(after);
    }
};

TEST_F(ShortagesTest, EnergyFillsUpOnceForGemsAndThePlayerGoesOn) {
    world().mapLocations->setLevel("land001_lvl0002");
    EXPECT_FALSE(world().mapLocations->hasEnoughSupplies());
    values().setPlayerScalar("ps_hardCash", 9);
    int filled = 0;
    PopupBuySupplies::show(world(), [&] { ++filled; });
    platform->step(1000);
    tap<PopupBuySupplies>("btn_buy");
    EXPECT_TRUE(popup<PopupMinimumPurchase>().isVisible());
    EXPECT_EQ(has("ps_supplies"), 4);
    tap<PopupMinimumPurchase>("s_minimum_purchase_earn");
    EXPECT_TRUE(popup<PopupBuySupplies>().isVisible());
    EXPECT_EQ(filled, 0);

    values().setPlayerScalar("ps_hardCash", 30);
    tap<PopupBuySupplies>("btn_buy", 400);
    tap<PopupBuySupplies>("btn_buy");
    EXPECT_EQ(has("ps_supplies"), 50);
    EXPECT_EQ(has("ps_hardCash"), 20);
    EXPECT_FALSE(popup<PopupBuySupplies>().isOpen());
    EXPECT_EQ(filled, 1);
    EXPECT_TRUE(world().mapLocations->hasEnoughSupplies());

    PopupBuySupplies::show(world());
    tap<PopupBuySupplies>("btn_buy");
    EXPECT_TRUE(popup<PopupBuySupplies>().isVisible()) << "nobody waits any more";
    EXPECT_EQ(has("ps_hardCash"), 20);
}

TEST_F(ShortagesTest, TheCounterOfStarTokensSellsThemAndTellsWhetherAGateIsShut) {
    const auto* const counter = clips::FindChild::byName<stage::Container>("hud_btn_fuel", platform->stage.get());
    const auto advice = [&] {
        platform->step(1100);
        const stage::Rect place = counter->bounds(*platform->stage);
        const stage::Point middle{place.x + place.width / 2, place.y + place.height / 2};
        platform->stage->pointerPressed(middle);
        platform->stage->pointerReleased(middle);
        platform->step(1000);
        EXPECT_TRUE(popup<PopupBuyStarTickets>().isOpen());
        const std::string words = clips::FindChild::byName<stage::TextField>("s_star_ticket_purchase_desc", platform->stage.get())->text();
        popup<PopupBuyStarTickets>().close();
        return words;
    };
    const std::string usual = advice();
    for (const auto* const gate : world().metaData->all<content::StarGatesVO>())
        values().setPlayerScalar(gate->uid, map::Locations::STATUS_UNLOCKED);
    EXPECT_NE(advice(), usual);
    world().metaData->read({content::Patch::read(
        "test", R"({"content": {"objects": {"StarGates": [{"uid": "gate_of_a_new_land", "level_blocked": "land003_lvl0026"}]}}})")});
    EXPECT_EQ(advice(), usual);
}

TEST_F(ShortagesTest, StarTokensAreBoughtOnceAndFlyToTheirCounter) {
    values().setPlayerScalar("ps_hardCash", 11);
    PopupBuyStarTickets::show(world());
    platform->step(1000);
    tap<PopupBuyStarTickets>("purchase_btn", 400);
    tap<PopupBuyStarTickets>("purchase_btn", 400);
    EXPECT_EQ(has("ps_star_tokens"), 5);
    EXPECT_EQ(has("ps_hardCash"), 6);
    EXPECT_TRUE(popup<PopupBuyStarTickets>().isVisible());
    platform->step(1500);
    EXPECT_FALSE(popup<PopupBuyStarTickets>().isOpen());

    PopupBuyStarTickets::show(world());
    platform->step(1000);
    tap<PopupBuyStarTickets>("purchase_btn", 400);
    tap<PopupBuyStarTickets>("btn_close", 600);
    PopupBuyStarTickets::show(world());
    platform->step(1500);
    EXPECT_TRUE(popup<PopupBuyStarTickets>().isVisible()) << "those of the first pack have landed meanwhile";
}

TEST_F(ShortagesTest, HelpAfterManyDefeatsIsBoughtOnceAndThePlayerGoesOn) {
    using levels::PopupPlayerFrustration;
    world().mapLocations->setLevel("land001_lvl0003");
    int goesOn = 0;
    PopupPlayerFrustration::show(world(), [&] { ++goesOn; });
    platform->step(1000);
    const auto setMoney = [this](double amount) {
        for (const char* currency : {"ps_softCash", "ps_hardCash"}) values().setPlayerScalar(currency, amount);
    };
    const auto money = [this] { return has("ps_softCash") + has("ps_hardCash"); };
    setMoney(0);
    tap<PopupPlayerFrustration>("s_buy");
    EXPECT_TRUE(popup<PopupMinimumPurchase>().isVisible());
    tap<PopupMinimumPurchase>("btn_close");
    EXPECT_EQ(goesOn, 0);
    setMoney(1000);
    tap<PopupPlayerFrustration>("s_buy", 400);
    const double left = money();
    tap<PopupPlayerFrustration>("s_buy");
    EXPECT_LT(left, 2000);
    EXPECT_EQ(money(), left);
    EXPECT_EQ(goesOn, 1);
}

// On a site the page sells gems, and nothing else with them.
TEST_F(ShortagesTest, APackPromisesFastEnergyOnlyWhereItBringsSome) {
    for (const std::string device : {"desktop", "webtouch"}) {
        SCOPED_TRACE(device);
        program.reset();
        platform = platform::Platform::headless();
        platform->device = *platform::DeviceProfile::named(device);
        if (device == "webtouch") platform->page = std::make_unique<game::HearingPage>();
        start();
        world().mapLocations->setLevel("land001_lvl0002");
        values().setPlayerScalar("ps_supplies", 4);
        values().setPlayerScalar("ps_hardCash", 0);
        PopupBuySupplies::show(world());
        platform->step(1000);
        tap<PopupBuySupplies>("btn_buy", 15000);
        ASSERT_TRUE(popup<PopupMinimumPurchase>().isVisible());
        const auto* const boost = clips::FindChild::byName("txt_qty_boost", world().popupLayer.get());
        ASSERT_TRUE(boost);
        EXPECT_EQ(boost->visible, device == "desktop");
    }
}

// Who taps again, since nothing seems to happen, hits what has just come in.
TEST_F(ShortagesTest, ATapTooManyCostsNothing) {
    const auto open = [this](const char* popup) {
        EXPECT_TRUE(debug::PopupPreview::showNow(world(), popup));
        platform->step(450);
    };
    const auto goods = [this] {
        return std::array{has("ps_hardCash"), has("ps_softCash"), static_cast<double>(world().kitchenController->playing())};
    };
    debug::jumpToLevel(world(), "land001_lvl0008");
    ASSERT_TRUE(wait(levels::PopupLevelGoals::EVT_POPUP_DONE));
    open("PopupGameQuit");
    tapOn("s_pause_quit_to_map_no");
    platform->step(200);
    EXPECT_FALSE(world().viewMaster->popupShowing()) << "what costs nothing counts at once";
    values().setPlayerScalar("ps_fails", 10);
    for (const auto& [popup, button] : {std::pair{"PopupBank", "btn_purchase"},
                                        {"PopupBuyStarTickets", "purchase_btn"},
                                        {"PopupBuySupplies", "btn_buy"},
                                        {"PopupMinimumPurchase", "btn_purchase"},
                                        {"PopupNewPayerDeal", "btn_purchase"},
                                        {"PopupStore", "btn_upgrade"},
                                        {"PopupGameQuit", "s_pause_quit_to_map_yes"},
                                        {"PopupLevelStart", "btn_skip"}}) {
        SCOPED_TRACE(popup);
        for (const char* const money : {"ps_hardCash", "ps_softCash"}) values().setPlayerScalar(money, 1000);
        const auto before = goods();
        open(popup);
        tapOn(button);
        platform->step(2000);  // some leave first, and then pay
        EXPECT_EQ(goods(), before);
        tapOn(button);
        platform->step(2000);
        EXPECT_NE(goods(), before);
        world().viewMaster->clearStackUntil("View");
    }
}

struct LastChanceTest : ShortagesTest, testing::WithParamInterface<const char*> {
    const kitchen::KitchenController& kitchen() const { return *world().kitchenController; }
    bool isOffered() {
        for (int frame = 0; frame < 20000 && !popup<levels::PopupLastChance>().isOpen(); ++frame) platform->step(17);
        for (const char* const button : {"s_buy_now", "btn_close", "s_buy_now", "s_buy_now", "s_buy_now"})
            tapOn(button);              // by a finger that still cooks
        for (int i = 0; i < 20; ++i) {  // thumbs that drum blindly
            platform->stage->tap({5, 700});
            tapOn("s_buy_now", 200);
        }
        platform->step(1000);
        return popup<levels::PopupLastChance>().isVisible();
    }
};

TEST_P(LastChanceTest, BringsTheGuestsThatWerePaidForAndAnswersOnce) {
    using levels::PopupLastChance;
    auto& offer = const_cast<content::PowerUpsVO&>(world().metaData->get<content::PowerUpsVO>("pu_extra_customers"));
    offer.purchaseCost = offer.discountCost = "3*ps_hardCash", offer.bonusAmt = 4;
    world().shortenLevelDuration = true;
    debug::jumpToLevel(world(), GetParam());
    ASSERT_TRUE(wait("kitchen_init_complete"));
    ASSERT_TRUE(isOffered());
    values().setPlayerScalar("ps_hardCash", 2);
    tap<PopupLastChance>("s_buy_now");
    tap<PopupMinimumPurchase>("btn_close");
    EXPECT_TRUE(kitchen().gamePaused());
    EXPECT_TRUE(popup<PopupLastChance>().isVisible());

    values().setPlayerScalar("ps_hardCash", 6);
    const int guestsBefore = kitchen().kitchen()->customers->customersAppearTotal();
    tap<PopupLastChance>("s_buy_now", 400);
    tap<PopupLastChance>("s_buy_now", 6000);
    EXPECT_EQ(has("ps_hardCash"), 3);
    EXPECT_FALSE(kitchen().gamePaused());
    EXPECT_TRUE(kitchen().playing());
    EXPECT_EQ(kitchen().kitchen()->customers->customersAppearTotal(), guestsBefore + 4);

    ASSERT_TRUE(isOffered()) << "nobody has served them";
    tap<PopupLastChance>("btn_close", 400);
    tap<PopupLastChance>("btn_close", 10000);
    EXPECT_FALSE(kitchen().playing());
    EXPECT_TRUE(popup<levels::PopupLevelFail>().isVisible());
}

INSTANTIATE_TEST_SUITE_P(AllKindsOfLevels, LastChanceTest, testing::Values("land002_lvl0009", "land001_lvl0005", "land001_lvl0006"));

}  // namespace
}  // namespace store
