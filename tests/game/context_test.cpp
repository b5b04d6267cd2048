#include <gtest/gtest.h>

#include "assets/asset_tracker.h"
#include "assets/simple_assets.h"
#include "content/rows/level_rows.h"
#include "game/zestoria_tag_handlers.h"
#include "platform/platform.h"

namespace game {
namespace {

struct ContextTest : testing::Test {
    std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    frame::SystemContext system{*platform};
    CorvaneContext context{system};
};

TEST_F(ContextTest, ALandTakesItsPicturesAlong) {
    std::vector<std::string> entered;
    system.dispatcher->addKeyListener("map.location.changed",
                                      [&](const std::string&, const base::Value& land) { entered.push_back(land.text()); });
    const auto bay = std::make_shared<content::LandVO>(), sands = std::make_shared<content::LandVO>();
    bay->uid = "bay";
    sands->uid = "sands";
    system.assetHash->putBitmapData("img_bay", stage::Picture::whole(std::make_shared<stage::Pixels>(1, 1)));
    system.assetTracker->trackAssetIDS("bay", {"img_bay"});
    for (const content::LandVO* land : {bay.get(), bay.get(), static_cast<content::LandVO*>(nullptr)}) context.setLocationRow(land);
    EXPECT_TRUE(system.assetHash->has("img_bay"));
    context.setLocationRow(sands.get());
    EXPECT_FALSE(system.assetHash->has("img_bay"));
    EXPECT_EQ(entered, (std::vector<std::string>{"bay", "sands"}));
}

TEST_F(ContextTest, NamesTheRoomThatNobodyHasEntered) {
    struct Bakery : base::Object {};
    try {
        context.room<Bakery>();
        FAIL();
    } catch (const std::logic_error& error) {
        EXPECT_EQ(std::string(error.what()), "Bakery needs a line in the table of zestoria_tag_handlers.cpp");
    }
}

TEST_F(ContextTest, TellsWhatHappenedLast) {
    context.debugClass = "CorvaneLogin";
    EXPECT_EQ(context.getClueString(), "CorvaneLogin: ");
    for (const char* clue : {"a", "b", "c", "d", "e", "f"}) {
        platform->step(100);
        context.addClue(clue);
    }
    EXPECT_EQ(context.getClueString(), "CorvaneLogin: b (201) > c (301) > d (401) > e (501) > f (601)");
}

TEST_F(ContextTest, ArtStandsWhereTheContentSays) {
    const struct {
        const char* loc;
        double factor;
        stage::Point moved, placed;
    } cases[] = {{"12|-7", 2, {25, -12}, {24, -14}}, {"12|-7", -1, {-11, 9}, {-12, 7}}, {"12", 1, {1, 2}, {1, 2}}, {"", 1, {1, 2}, {1, 2}}};
    for (const auto& [loc, factor, moved, placed] : cases) {
        const auto art = stage::Container::make(), other = stage::Container::make();
        art->x = other->x = 1;
        art->y = other->y = 2;
        ZestoriaTagHandlers::translateLoc(art.get(), loc, factor);
        ZestoriaTagHandlers::moveToLoc(other.get(), loc, factor);
        EXPECT_EQ((stage::Point{art->x, art->y}), moved) << loc;
        EXPECT_EQ((stage::Point{other->x, other->y}), placed) << loc;
    }
}

}  // namespace
}  // namespace game
