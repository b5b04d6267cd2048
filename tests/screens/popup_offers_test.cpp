// Offers and news that come by themselves.
#include "base/encoding.h"
#include "base/text.h"
#include "commands/server_clock.h"
#include "screens/multi_purpose_popup_model.h"
#include "screens/popup_controller.h"
#include "screens/popup_displayer.h"
#include "screens_fixture.h"

namespace screens {
namespace {

struct PopupOffersTest : ScreensTest {
    std::vector<std::string> came;

    // The stepped time begins in 2030.
    void SetUp() override {
        system.serverClock->reset(platform->time->sinceEpoch() / 1000);
        views.switchView("mapView");
    }
    void read(const std::string& sheets) {
        content.read({{"test.json", base::parseJson("{\"content\": {\"objects\": {" + sheets + "}}}")}});
    }
};

TEST_F(PopupOffersTest, ComeInTheOrderOfTheContentAndOnlyOnce) {
    PopupDisplayer displayer(game);
    for (const char* kind : {"popup_bank", "popup_sale_event", "popup_newspaper", "popup_gacha_machine", "popup_multipurpose"})
        displayer.offers[kind] = [this, kind] { came.push_back(kind); };
    const std::string now = R"("start_date": "01/01/2029", "end_date": "01/01/2040")",
                      past = R"("start_date": "01/01/2019", "end_date": "01/01/2020")";
    read(R"("PopupOrder": [{"uid": "popup_sale_event", "priority": "2", )" + now + R"(}, {"uid": "popup_bank", "priority": "10", )" + now +
         R"(}, {"uid": "popup_newspaper", "priority": "1", )" + past + R"(}, {"uid": "popup_multipurpose", "priority": "1", )" + past +
         "}]");
    game.dispatcher->dispatchKeyEvent("show_initial_popups");
    EXPECT_EQ(base::join(came, " "), "popup_sale_event popup_gacha_machine popup_newspaper") << "the event sells what the bank has";
    game.dispatcher->dispatchKeyEvent("show_initial_popups");
    EXPECT_EQ(came.size(), 3u);
}

TEST_F(PopupOffersTest, TheServerOpensPopupsByAValue) {
    PopupController controller(game);
    controller.popups["game.PopupStore"] = {"popupStore", [this] { came.push_back("store"); }};
    std::vector<base::Callback<void()>> waiting;
    views.game.addMapShownCallback = [&](base::Callback<void()> callback) { waiting.push_back(std::move(callback)); };
    read(
        R"("Popup": [{"uid": "ps_store", "popup_class": "game.PopupStore"}, {"uid": "ps_later", "popup_class": "game.PopupStore", "map_only": "1"},
                      {"uid": "ps_broken", "popup_class": "system.Shell"}])");
    for (const char* value : {"ps_store", "ps_later", "ps_broken", "ps_softCash"}) values.setPlayerScalar(value, 2);
    EXPECT_EQ(came.size(), 1u);
    EXPECT_EQ(waiting.size(), 1u);
    for (const char* value : {"ps_store", "ps_later", "ps_broken"}) EXPECT_EQ(values.getPlayerScalar(value), 0);
    EXPECT_EQ(values.getPlayerScalar("ps_softCash"), 2);
}

TEST_F(PopupOffersTest, AnAnnouncementNeedsItsTimeItsLevelAndItsReader) {
    const auto shows = [&](const char* dates, const char* level) {
        read(R"("MultipurposePopup": [{"uid": "news", "visibility": "true", "level_trigger": ")" + std::string(level) +
             R"(", "start_end_date": ")" + dates + "\"}]");
        return MultiPurposePopupModel::canPopupBeShown(game, MultiPurposePopupModel::getMultiPurposeShownItem(game));
    };
    views.game.highestLevel = [] { return 5; };
    EXPECT_FALSE(MultiPurposePopupModel::canPopupBeShown(game, MultiPurposePopupModel::getMultiPurposeShownItem(game)));
    EXPECT_TRUE(shows("2029/12/31-2030/02/01", "5"));
    EXPECT_FALSE(shows("2029/12/31-2030/02/01", "6"));
    EXPECT_FALSE(shows("2029/12/31", "5"));
    values.setPlayerScalar("multipurpose_popup_shown_status", 1);
    EXPECT_FALSE(shows("2029/12/31-2030/02/01", "5"));
}

}  // namespace
}  // namespace screens
