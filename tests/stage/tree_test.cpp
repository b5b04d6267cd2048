#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/log.h"
#include "stage/bitmap.h"
#include "stage/clip.h"
#include "stage/stage.h"
#include "tests/allocations.h"

namespace stage {
namespace {

std::shared_ptr<Container> box(double width, double height, std::string_view name = {}) {
    auto made = Container::make(name);
    made->drawing.rectangle({0, 0, width, height}, 0);
    return made;
}

void expectRect(const Rect& rect, const Rect& expected) {
    for (const auto& [side, wanted] :
         {std::pair(rect.x, expected.x), {rect.y, expected.y}, {rect.width, expected.width}, {rect.height, expected.height}})
        EXPECT_NEAR(side, wanted, 1e-9) << rect.x << " " << rect.y << " " << rect.width << " " << rect.height;
}

TEST(Sizes, WritingOneScalesWhateverTheRotation) {
    for (const double rotation : {0.0, 90.0, 180.0, -90.0, 30.0, 89.0}) {
        const auto object = box(100, 40);
        object->rotation = rotation;
        object->scaleX = -1;
        object->setWidth(250);
        EXPECT_NEAR(object->width(), 250, 1e-9) << rotation;
        object->setHeight(70);
        EXPECT_NEAR(object->height(), 70, 1e-9) << rotation;
        EXPECT_LT(object->scaleX, 0) << "what is mirrored stays mirrored";
        if (std::fmod(rotation, 90) == 0) {
            EXPECT_NEAR(object->width(), 250, 1e-9) << "the height doesn't change it";
        }
    }
    const auto empty = Container::make();
    empty->setWidth(50);
    EXPECT_EQ(empty->scaleX, 1);
}

TEST(Sizes, HiddenChildrenCountAScrollRectangleClipsAMaskDoesNot) {
    const auto parent = Container::make();
    const auto child = box(100, 100), mask = box(10, 10);
    parent->addChild(child);
    child->x = 50;
    child->visible = false;
    EXPECT_EQ(parent->width(), 100);
    child->setMask(mask);
    EXPECT_EQ(parent->width(), 100);
    parent->scrollRect = Rect{120, 0, 200, 20};
    EXPECT_EQ(parent->width(), 30);
    EXPECT_EQ(parent->height(), 20);
}

TEST(Bounds, InAnotherSpaceFollowTheCorners) {
    const auto top = Container::make(), left = Container::make(), right = Container::make(), object = box(60, 20);
    top->addChild(left);
    top->addChild(right);
    left->addChild(object);
    left->x = 300, left->rotation = 30, left->scaleX = -2;
    right->y = 70, right->rotation = -75, right->scaleY = 0.5;
    object->x = 7, object->rotation = 45;
    double fromX = 1e9, fromY = 1e9, toX = -1e9, toY = -1e9;
    for (const Point corner : {Point{0, 0}, {60, 0}, {0, 20}, {60, 20}}) {
        const Point seen = right->toLocal(object->toGlobal(corner));
        fromX = std::min(fromX, seen.x), toX = std::max(toX, seen.x);
        fromY = std::min(fromY, seen.y), toY = std::max(toY, seen.y);
    }
    expectRect(object->bounds(*right), {fromX, fromY, toX - fromX, toY - fromY});
    expectRect(object->bounds(*object), {0, 0, 60, 20});
}

TEST(Bounds, OfScrolledThingsInScrolledThings) {
    const auto stage = Stage::make();
    const auto list = Container::make("list"), row = Container::make("row"), label = box(500, 30, "label");
    stage->addChild(list);
    list->addChild(row);
    row->addChild(label);
    list->x = 100, list->scaleX = 2;
    list->scrollRect = Rect{0, 40, 300, 100};  // shows the rows from 40 on
    row->y = 60;
    row->scrollRect = Rect{50, 0, 80, 25};
    expectRect(label->bounds(*list), {-50, 60, 500, 30});
    expectRect(row->bounds(*list), {0, 60, 80, 25});
    expectRect(list->bounds(*stage), {100, 20, 160, 25});
    EXPECT_EQ(stage->objectAt({101, 21}), label);
    EXPECT_EQ(stage->objectAt({261, 21}), nullptr);
    EXPECT_EQ(stage->objectAt({101, 19}), nullptr);
    const Point inLabel = label->toLocal({120, 21});
    EXPECT_EQ(inLabel, (Point{60, 1}));
}

TEST(Containers, MoveWhatHasAParentAndRefuseCircles) {
    const auto a = Container::make("a"), b = Container::make("b"), c = Container::make("c"), other = Container::make("other");
    for (const auto& child : {a, b, c}) other->addChild(child);
    other->addChild(a);
    EXPECT_EQ(other->childIndex(*a), 2u);
    other->addChildAt(c, 0);
    EXPECT_EQ(other->childAt(0), c.get());
    a->addChild(b);
    EXPECT_EQ(b->parent(), a.get());
    EXPECT_EQ(other->childCount(), 2u);
    EXPECT_TRUE(other->contains(*b));
    EXPECT_THROW(b->addChild(other), std::logic_error);
    other->removeChild(*b);  // not its child
    EXPECT_EQ(b->parent(), a.get());
}

TEST(Containers, LeaveSharedChildrenAlive) {
    const auto shared = box(10, 10, "shared");
    {
        const auto popup = Container::make();
        popup->addChild(shared);
    }
    EXPECT_EQ(shared->parent(), nullptr);
    const auto next = Container::make();
    next->addChild(shared);
    EXPECT_EQ(next->width(), 10);
}

TEST(Events, TravelAlongThePathTheyStartedWith) {
    const auto stage = Stage::make();
    const auto popup = Container::make("popup"), button = Container::make("button");
    stage->addChild(popup);
    popup->addChild(button);
    std::string heard;
    const auto note = [&](Event& event) {
        heard += event.currentTarget == stage.get() ? "stage" : event.currentTarget->name;
        heard += std::to_string(static_cast<int>(event.phase)) + " ";
    };
    stage->addEventListener("ring", note, true);
    stage->addEventListener("ring", note);
    popup->addEventListener("ring", note);
    button->addEventListener("ring", [&] { popup->removeFromParent(); });
    button->addEventListener("ring", note);
    EXPECT_TRUE(button->dispatchEvent({.type = "ring", .bubbles = true}));
    EXPECT_EQ(heard, "stage1 button2 popup3 stage3 ");
    heard.clear();
    popup->addEventListener(
        "ring", [](Event& event) { event.stopPropagation(), event.preventDefault(); }, true);
    EXPECT_FALSE(button->dispatchEvent({.type = "ring", .bubbles = true}));
    EXPECT_EQ(heard, "");
}

TEST(Events, TellWhoComesToTheStageAndLeavesIt) {
    const auto stage = Stage::make();
    const auto popup = Container::make("popup"), clip = Container::make("clip");
    std::string heard;
    for (const char* type : {events::addedToStage, events::removedFromStage})
        clip->addEventListener(type, [&](Event& event) { heard += event.type + (clip->stage() ? " there " : " gone "); });
    popup->addChild(clip);
    EXPECT_EQ(heard, "");
    stage->addChild(popup);
    stage->addChild(popup);
    popup->removeFromParent();
    EXPECT_EQ(heard, "addedToStage there removedFromStage there ");
}

TEST(Frames, ReachEverybodyOnceWhateverSomebodyDoes) {
    const auto stage = Stage::make();
    const auto a = Container::make("a"), b = Container::make("b"), c = Container::make("c"), late = Container::make("late");
    std::string heard, trace;
    base::Trace::to([&](base::LogLevel, std::string_view line) { trace += line; });
    for (const auto& object : {a, b, c, late})
        object->addEventListener(events::enterFrame, [&](Event& event) { heard += event.currentTarget->name; });
    for (const auto& object : {a, b, c}) stage->addChild(object);
    const EventListener once = [&] {
        b->removeFromParent();
        stage->addChild(late);
        throw std::runtime_error("a broken listener");
    };
    a->addEventListener(events::enterFrame, once);
    stage->advance(16);
    a->removeEventListener(events::enterFrame, once);
    heard += " ";
    stage->advance(16);
    base::Trace::to({});
    EXPECT_EQ(heard, "ac aclate");
    EXPECT_THAT(trace, testing::HasSubstr("a broken listener"));
}

TEST(Frames, NeedNoMemory) {
    const auto stage = Stage::make();
    Symbol blinking{.frames = 2, .plays = true};
    blinking.placements.push_back({.name = "light", .firstFrame = 1, .lastFrame = 1, .content = PicturePart{}});
    const auto symbol = std::make_shared<const Symbol>(blinking);
    for (int i = 0; i < 100; ++i) stage->addChild(Clip::make(symbol));
    int frames = 0;
    stage->addEventListener(events::enterFrame, [&] { ++frames; });
    for (int i = 0; i < 10; ++i) stage->advance(16);
    const auto allocations = allocationsOf([&] {
        for (int i = 0; i < 10; ++i) stage->advance(16);
    });
    if (!allocations) GTEST_SKIP();
    EXPECT_EQ(allocations, 0);
    EXPECT_EQ(frames, 20);
}

}  // namespace
}  // namespace stage
