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

}  // namespace
}  // namespace screens
