// Offers and news that come by themselves.
#include "base/encoding.h"
#include "base/text.h"
#include "commands/server_clock.h"
#include "game/popup_displayer.h"
#include "newspaper/newspaper_model.h"
#include "screens/multi_purpose_popup_model.h"
#include "screens/popup_controller.h"
#include "screens/popup_priority.h"
#include "screens_fixture.h"
#include "store/gacha_machine_controller.h"
#include "store/sales.h"

namespace screens {
namespace {

struct PopupOffersTest : ScreensTest {
    std::vector<std::string> came;
    std::vector<base::Callback<void()>> waiting;  // for the map
    PopupPriority priority{game};
    MultiPurposePopupModel announcements{game};
    store::Sales sales{game};
    store::GachaMachineController gachaMachine{game};
    newspaper::NewspaperModel news{game};

    // The stepped time begins in 2030.
    void SetUp() override {
        system.serverClock->reset(platform->time->sinceEpoch() / 1000);
        game.addRoom(priority);
        game.addRoom(announcements);
        game.addRoom(sales);
        game.addRoom(gachaMachine);
        game.addRoom(news);
        views.switchView("mapView");
    }
    void read(const std::string& sheets) {
        content.read({{"test.json", base::parseJson("{\"content\": {\"objects\": {" + sheets + "}}}")}});
    }
    void letMapWait() {
        views.game.addMapShownCallback = [this](base::Callback<void()> callback) { waiting.push_back(std::move(callback)); };
    }
    // What comes to a player at the start, with a sale event on and these rows in the content, once he has opened that popup himself.
    std::string greeting(const std::string& rows, const char* opened = nullptr) {
        came.clear();
        content.clearData();
        PopupController controller(game);
        game.addRoom(controller);
        game::PopupDisplayer displayer(game);
        displayer.connect();
        for (const char* popup : {"BankSale", "PopupSaleEvents", "PopupRateGame", "PopupNewPayerDeal"})
            controller.popups[popup] = {popup, [this, popup](const base::Value&) { came.push_back(popup); }};
        read(R"("Constants": [{"uid": "c_generic_sale_flag", "value": "true"},
                              {"uid": "c_generic_sale_start_end_date", "value": "2029/12/31-2030/02/01"}], "PopupOrder": [)" +
             rows + "]");
        std::vector<base::Callback<void()>> offers;
        views.game.suggestOnMap = [&](base::Callback<void()> offer) { offers.push_back(std::move(offer)); };
        for (int times = 0; times < 2; ++times) game.dispatcher->dispatchKeyEvent("show_initial_popups");
        if (opened) {
            views.showPopup(opened, {});
            views.closePopup();
        }
        for (const auto& offer : offers) offer();
        return base::join(came, " ");
    }
};

TEST_F(PopupOffersTest, ComeInTheOrderOfTheContentAndOnlyOnce) {
    const auto row = [](const char* kind, const char* priority, bool now = true) {
        return std::string(R"({"uid": ")") + kind + R"(", "priority": ")" + priority + R"(", "start_date": "01/01/2019", "end_date": )" +
               (now ? R"("01/01/2040"})" : R"("01/01/2020"})");
    };
    views.game.highestLevel = [] { return 20; };
    EXPECT_EQ(greeting(""), "PopupSaleEvents PopupRateGame BankSale");
    EXPECT_EQ(greeting(row("popup_rate_game", "2") + "," + row("popup_bank", "10") + "," + row("popup_sale_event", "3", false)),
              "PopupRateGame BankSale PopupSaleEvents");
    EXPECT_EQ(greeting(row("popup_bank", "10") + "," + row("popup_sale_event", "9")), "PopupSaleEvents PopupRateGame")
        << "the event sells what the bank has";
    EXPECT_EQ(greeting("", "PopupRateGame"), "PopupSaleEvents BankSale");
    views.game.highestLevel = [] { return 2; };
    EXPECT_EQ(greeting(""), "BankSale");
}

TEST_F(PopupOffersTest, TheServerOpensPopupsByAValue) {
    PopupController controller(game);
    controller.connect();
    controller.popups["game.PopupStore"] = {"popupStore", [this](const base::Value& tab) { came.push_back("store" + tab.text()); }};
    letMapWait();
    read(
        R"("Popup": [{"uid": "ps_store", "popup_class": "game.PopupStore"}, {"uid": "ps_later", "popup_class": "game.PopupStore", "map_only": "1"},
                      {"uid": "ps_broken", "popup_class": "system.Shell"}])");
    for (const char* value : {"ps_store", "ps_later", "ps_broken", "ps_softCash"}) values.setPlayerScalar(value, 2);
    EXPECT_EQ(came.size(), 1u);
    EXPECT_EQ(waiting.size(), 1u);
    for (const char* value : {"ps_store", "ps_later", "ps_broken"}) EXPECT_EQ(values.getPlayerScalar(value), 0);
    EXPECT_EQ(values.getPlayerScalar("ps_softCash"), 2);

    controller.showPopup("game.PopupStore", "ENERGY", true);
    EXPECT_EQ(waiting.size(), 1u) << "it comes already";
    waiting.front()();
    controller.showPopup("game.PopupStore", "ENERGY", true);
    waiting.back()();
    EXPECT_EQ(base::join(came, " "), "store store storeENERGY");
}

TEST_F(PopupOffersTest, AnAnnouncementNeedsItsTimeItsLevelAndItsReader) {
    const auto shows = [&](const char* dates, const char* level) {
        read(R"("MultipurposePopup": [{"uid": "news", "visibility": "true", "level_trigger": ")" + std::string(level) +
             R"(", "start_end_date": ")" + dates + "\"}]");
        return announcements.canPopupBeShown(announcements.getMultiPurposeShownItem());
    };
    views.game.highestLevel = [] { return 5; };
    EXPECT_FALSE(announcements.canPopupBeShown(announcements.getMultiPurposeShownItem()));
    EXPECT_TRUE(shows("2029/12/31-2030/02/01", "5"));
    EXPECT_FALSE(shows("2029/12/31-2030/02/01", "6"));
    EXPECT_FALSE(shows("2029/12/31", "5"));
    values.setPlayerScalar("multipurpose_popup_shown_status", 1);
    EXPECT_FALSE(shows("2029/12/31-2030/02/01", "5"));
}

}  // namespace
}  // namespace screens
