#include "screens/floaters.h"

#include "assets/simple_assets.h"
#include "base/encoding.h"
#include "screens_fixture.h"

namespace screens {
namespace {

struct FloatersTest : ScreensTest {
    std::shared_ptr<stage::Container> layer = stage::Container::make();
    void SetUp() override { game.hudLayer->addChild(layer); }
};

TEST_F(FloatersTest, RiseAfterAWaitAndAreGone) {
    const auto text = Floaters::makeFloaterText(game, "Level Unlocked!", {100, 300}, *layer, 250);
    platform->step(240);
    EXPECT_FALSE(text->visible);
    platform->step(60);
    EXPECT_TRUE(text->visible);
    platform->step(1000);
    EXPECT_LT(text->y, 240);
    EXPECT_EQ(text->alpha, 1);
    platform->step(900);
    EXPECT_EQ(layer->childCount(), 1u);
    platform->step(250);
    EXPECT_EQ(layer->childCount(), 0u);
}

TEST_F(FloatersTest, NumbersStandSideBySide) {
    content.read({{"digits.json", base::parseJson(R"({"content": {"objects": {
        "Digits": [{"uid": "dig_green", "base": "img_green_", "[widths]": "10 11 12 13 14 15 16 17 18 19 5 6 20 4 3"}],
        "Constants": [{"uid": "img_digits_enabled", "value": "true"}]}}})")}});
    const auto number = Floaters::makeBitmapNumbers(game, "1,2x0", "dig_green", *layer);
    ASSERT_EQ(number->childCount(), 4u);
    const double places[] = {0, 12, 17, 34};
    for (std::size_t i = 0; i < 4; ++i) EXPECT_EQ(number->childAt(i)->x, places[i]);
    EXPECT_EQ(Floaters::makeBitmapNumbers(game, "12", "dig_none", *layer)->childCount(), 0u);
}

TEST_F(FloatersTest, SlotsOfTheHudChangeTheirPictures) {
    const auto picture = [this](const char* key, int width) {
        system.assetHash->putBitmapData(key, stage::Picture::whole(std::make_shared<stage::Pixels>(width, 4)));
    };
    picture("img_coin", 3);
    picture("img_lvl_end_reward_supplies", 7);
    const auto drawn = stage::Container::make();
    drawn->x = 30;
    layer->addChild(drawn);
    const stage::DisplayObject* const first = views.updateHudImage(layer.get(), "ps_softCash");
    ASSERT_TRUE(first);
    EXPECT_EQ(layer->childAt(0), first);
    EXPECT_EQ(first->x, 30);
    EXPECT_EQ(first->width(), 3);
    EXPECT_FALSE(drawn->visible);
    EXPECT_EQ(views.updateHudImage(layer.get(), "ps_supplies", 0, true), first);
    EXPECT_EQ(first->width(), 7);
    EXPECT_EQ(views.updateHudImage(layer.get(), "ps_softCash", 5), nullptr);
}

TEST_F(FloatersTest, AStillShowsWhatWasThere) {
    layer->drawing.rectangle({0, 0, 500, 500}, 0x00ff00, 1);
    for (int times = 0; times < 2; ++times) views.showSnapshot();
    ASSERT_EQ(game.hudLayer->childCount(), 2u);
    const auto* const still = dynamic_cast<const stage::Bitmap*>(game.hudLayer->childAt(1));
    ASSERT_TRUE(still);
    EXPECT_EQ(still->picture.pixels->get(200, 200), 0xff00ff00);
    EXPECT_NE(still->picture.pixels->get(501, 200), 0xff000000) << "it is blurred";
    EXPECT_EQ(still->picture.pixels->get(600, 200), 0xff000000);
    views.hideSnapshot();
    EXPECT_EQ(game.hudLayer->childCount(), 1u);
}

}  // namespace
}  // namespace screens
