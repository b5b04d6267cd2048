#include "stage/clip.h"

#include <gtest/gtest.h>

#include "stage/bitmap.h"
#include "stage/painter.h"
#include "stage/stage.h"

namespace stage {
namespace {

// Frames 1 and 2 are "idle", 3 to 5 "open". A door that moves, a sign that is there all the time, a lamp of the open frames.
std::shared_ptr<const Symbol> kitchenDoor() {
    Symbol symbol{.linkageName = "Door", .frames = 5, .framesPerSecond = 10, .labels = {{"idle", 1}, {"open", 3}}};
    const auto plate = std::make_shared<const Symbol>();
    symbol.placements.push_back({.name = "door", .lastFrame = 5, .poses = {{1, {}}, {3, {.x = 10}}, {5, {.x = 30}}}, .content = plate});
    symbol.placements.push_back({.name = "lamp", .firstFrame = 3, .lastFrame = 5, .poses = {{3, {}}}, .content = plate});
    symbol.placements.push_back({.name = "sign", .lastFrame = 5, .poses = {{1, {}}}, .content = TextPart{"Open", {5, 6, 100, 30}, {}}});
    return std::make_shared<const Symbol>(std::move(symbol));
}

std::string names(const Container& container) {
    std::string result;
    for (const auto& child : container.children()) result += child->name + " ";
    return result;
}

TEST(Clips, HaveTheChildrenOfAFrameAtOnce) {
    const auto clip = Clip::make(kitchenDoor());
    EXPECT_EQ(names(*clip), "door sign ");
    EXPECT_EQ(clip->currentLabel(), "idle");
    EXPECT_TRUE(clip->gotoAndStop("open"));
    EXPECT_EQ(names(*clip), "door lamp sign ");
    DisplayObject* const lamp = clip->childByName("lamp");
    const auto sign = clip->child<TextField>("sign");
    sign->setText("Closed");
    clip->gotoAndStop("idle");
    EXPECT_EQ(clip->childByName("lamp"), nullptr);
    clip->gotoAndStop("open");
    EXPECT_EQ(clip->childByName("lamp"), lamp);
    EXPECT_EQ(clip->child<TextField>("sign")->text(), "Closed");
    EXPECT_EQ(sign->x, 5);

    EXPECT_FALSE(clip->gotoAndStop("Idle"));
    EXPECT_EQ(clip->currentFrame(), 3);
    clip->gotoAndStop(99);
    EXPECT_EQ(clip->currentFrame(), 5);
}

TEST(Clips, LeaveWhatCodeHasTouchedToTheCode) {
    const auto clip = Clip::make(kitchenDoor());
    DisplayObject* const door = clip->childByName("door");
    clip->gotoAndStop(2);
    EXPECT_EQ(door->x, 5);
    door->x += 3;
    clip->gotoAndStop(5);
    EXPECT_EQ(door->x, 8);

    const auto sticker = Container::make("sticker");
    clip->addChild(sticker);
    clip->childByName("sign")->removeFromParent();
    clip->gotoAndStop("idle");
    clip->gotoAndStop("open");
    EXPECT_EQ(names(*clip), "door lamp sticker ");
}

TEST(Clips, LookTheSameTheSecondTime) {
    const auto clip = Clip::make(kitchenDoor());
    clip->gotoAndStop("open");
    clip->setWidth(80);
    const auto before = clip->localBounds();
    for (int show = 0; show < 2; ++show) {
        const auto popup = Container::make();
        popup->addChild(clip);
    }
    EXPECT_EQ(clip->currentFrame(), 3);
    EXPECT_EQ(names(*clip), "door lamp sign ");
    EXPECT_EQ(clip->localBounds(), before);
    EXPECT_EQ(clip->width(), 80);
}

TEST(Clips, ShowEachFrameOnceAndStartAgain) {
    const auto stage = Stage::make();
    const auto clip = Clip::make(kitchenDoor());
    stage->addChild(clip);
    std::string shown;
    clip->addEventListener(events::frameShown, [&] {
        shown += std::to_string(clip->currentFrame());
        if (shown.size() == 9) clip->stop();
    });
    stage->advance(1000);
    EXPECT_EQ(shown, "") << "clips wait to be told";
    clip->play();
    stage->advance(99);
    EXPECT_EQ(shown, "");
    stage->advance(1);
    EXPECT_EQ(shown, "2");
    stage->advance(350);  // a frame of the game that took long
    EXPECT_EQ(shown, "2345");
    stage->advance(50);
    EXPECT_EQ(shown, "23451");
    stage->advance(60000);
    EXPECT_EQ(shown, "234512345") << "stopped by the listener";
    EXPECT_FALSE(clip->playing());
}

// A plate of 30 by 30 with a hole in each corner, 10 units from the edges; only its middle stretches.
std::shared_ptr<Clip> plate() {
    const auto pixels = std::make_shared<Pixels>(30, 30, 0xff00ff00);
    for (const double x : {0, 25})
        for (const double y : {0, 25}) pixels->fill({x, y, 5, 5}, 0);
    return stretchedPicture(Picture::whole(pixels), {10, 10, 10, 10});
}

TEST(StretchedClips, KeepTheirCornersForTheEyeAndForTaps) {
    const auto stage = Stage::make(200, 200);
    const auto holder = Container::make("holder");
    const auto clip = plate();
    stage->addChild(holder);
    holder->addChild(clip);
    const auto corner = [&](Point at) {  // how far the hole in the corner reaches, in steps of one
        double x = 0, y = 0;
        while (!clip->hitTestPixel({at.x + x + 0.5, at.y + 0.5})) ++x;
        while (!clip->hitTestPixel({at.x + 0.5, at.y + y + 0.5})) ++y;
        return Point{x, y};
    };
    const auto agrees = [&] {
        Pixels picture(200, 200);
        drawInto(picture, *stage);
        int differences = 0;
        for (int x = 0; x < 200; x += 3)
            for (int y = 0; y < 200; y += 3) {
                const Point middle{x + 0.5, y + 0.5};
                const bool seen = picture.alphaAt(x, y) > 127;
                differences += seen != (stage->objectAt(middle) == clip) || seen != clip->hitTestPixel(middle, 128);
            }
        return differences;
    };
    clip->setWidth(120);
    clip->setHeight(60);
    EXPECT_EQ(clip->width(), 120);
    EXPECT_EQ(corner({0, 0}), (Point{5, 5}));
    EXPECT_EQ(agrees(), 0);

    clip->scaleX = clip->scaleY = 1;
    holder->setWidth(150);  // the parent does it
    EXPECT_EQ(corner({0, 0}), (Point{5, 5}));
    EXPECT_EQ(agrees(), 0);

    holder->scaleX = holder->scaleY = 2;  // a popup that grows takes its corners with it
    clip->setWidth(90);
    EXPECT_EQ(corner({0, 0}), (Point{10, 10}));
    EXPECT_EQ(agrees(), 0);
}

}  // namespace
}  // namespace stage
