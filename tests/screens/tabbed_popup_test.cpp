#include "screens/tabbed_popup.h"

#include "assets/simple_assets.h"
#include "base/encoding.h"
#include "screens_fixture.h"

namespace screens {
namespace {

struct TabbedPopupTest : ScreensTest {
    std::string heard;
    bool hasBundles = false;

    struct TestPanel : UITabWindowBase {
        TestPanel(ClipEventHandler& popup, std::string& heard, const char* panelName)
            : UITabWindowBase(popup), heard_(heard), name_(panelName) {
            buttons_ = {{"buy", [this] { heard_ += std::string("buys ") + name_ + " "; }}};
        }
        std::vector<std::string> getAssetList() override { return pictures; }
        std::vector<std::string> pictures;

    private:
        void initEveryTime() override { heard_ += std::string("+") + name_ + " "; }
        void removeConnections() override { heard_ += std::string("-") + name_ + " "; }
        std::string& heard_;
        const char* name_;
    };
    struct Shop : TabbedPopup {
        Shop(TabbedPopupTest& test, std::vector<std::string> pictures) : TabbedPopup(test.game, {.id = "shop"}, "tabs") {
            buttons_ = {{"btn_close"}};
            const auto panel = [this, &test, pictures](const char* name) {
                return [this, &test, pictures, name] {
                    const auto made = std::make_shared<TestPanel>(*this, test.heard, name);
                    made->pictures = pictures;
                    return made;
                };
            };
            panels_ = {
                {"GEMS", panel("gems")}, {"BUNDLES", panel("bundles"), [&test] { return test.hasBundles; }}, {"COINS", panel("coins")}};
        }
    };

    void SetUp() override {
        views.switchView("mapView");
        draw("shop", {{"btn_close", 300, 0}, {"btn_tab1", 0, 0}, {"btn_tab2", 0, 60}, {"btn_tab3", 0, 120}, {"buy", 200, 200}});
        content.read({{"test.json", base::parseJson(R"({"content": {"objects": {
            "TabGroup": [{"uid": "tabs", "tabs": ["one", "two", "three"]}],
            "Tab": [{"uid": "one", "type": "GEMS"}, {"uid": "two", "type": "BUNDLES"}, {"uid": "three", "type": "COINS"}]}}})")}});
    }
    std::shared_ptr<Shop> make(std::vector<std::string> pictures = {}) { return std::make_shared<Shop>(*this, std::move(pictures)); }
    std::string after(const char* button) {
        heard.clear();
        tapButton("shop", button);
        platform->step(400);
        return heard;
    }
    bool shows(const char* name) { return clips::FindChild::byName(name, system.uiFactory->getMovieClip("shop").get())->visible; }
};

TEST_F(TabbedPopupTest, OpensOnTheFirstTabUnlessAskedForAnother) {
    make()->open();
    platform->step(1000);
    EXPECT_EQ(heard, "+gems ");
}

TEST_F(TabbedPopupTest, TapsGoToThePanelThatShowsAndATabLeftOutLeavesNoGap) {
    const auto shop = make();
    for (int time = 1; time <= 2; ++time) {
        heard.clear();
        shop->open("coins");
        platform->step(1000);
        EXPECT_EQ(heard, "+coins ");
        EXPECT_FALSE(shows("btn_tab3"));
        EXPECT_EQ(after("btn_tab2"), "") << "it shows already";
        EXPECT_EQ(after("buy"), "buys coins ");
        EXPECT_EQ(after("btn_tab1"), "-coins +gems ");
        EXPECT_EQ(after("buy"), "buys gems ");
        EXPECT_EQ(after("btn_close"), "-gems ");
    }
    hasBundles = true;
    shop->open("BUNDLES");
    EXPECT_TRUE(shows("btn_tab3"));
    EXPECT_EQ(after("buy"), "buys bundles ");
}

TEST_F(TabbedPopupTest, OneThatIsOpenGoesToTheTabInTheNextFrame) {
    const auto shop = make();
    shop->open("GEMS");
    platform->step(1000);
    heard.clear();
    tapButton("shop", "buy");
    shop->open("COINS");
    EXPECT_EQ(heard, "buys gems ");
    platform->step(20);
    EXPECT_EQ(heard, "buys gems -gems +coins ") << "also right after a tap";
    shop->open("nothing");
    platform->step(20);
    EXPECT_EQ(heard, "buys gems -gems +coins ");
}

TEST_F(TabbedPopupTest, WaitsForThePicturesOfItsPanels) {
    const auto shop = make({"img_of_the_panel"});
    shop->open("GEMS");
    EXPECT_TRUE(shop->isOpen());
    EXPECT_EQ(heard, "");
    shop->open("COINS");
    platform->step(1000);
    EXPECT_EQ(heard, "+coins ") << "where the last one wanted to go";
    shop->close();
    heard.clear();
    shop->open("GEMS");
    shop->close();
    platform->step(1000);
    EXPECT_EQ(heard, "") << "it has closed meanwhile";
}

TEST_F(TabbedPopupTest, WithoutItsRowsItClosesAgain) {
    content.clearData();
    const auto shop = make();
    shop->open("GEMS");
    EXPECT_FALSE(shop->isOpen());
    EXPECT_TRUE(views.scrimStack().empty());
}

}  // namespace
}  // namespace screens
