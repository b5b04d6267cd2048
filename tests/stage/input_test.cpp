#include <gtest/gtest.h>

#include "stage/bitmap.h"
#include "stage/stage.h"

namespace stage {
namespace {

class Input : public testing::Test {
protected:
    // A container with a plate of this size, which writes down what it hears.
    std::shared_ptr<Container> plate(std::string_view name, Rect area, double opacity = 1) {
        auto made = Container::make(name);
        made->drawing.rectangle(area, 0xff0000, opacity);
        for (const char* type : {events::mouseDown, events::mouseUp, events::click, events::rollOver, events::rollOut})
            made->addEventListener(type, [this](Event& event) { heard += event.currentTarget->name + ":" + event.type + " "; });
        top->addChild(made);
        return made;
    }
    std::string nameAt(Point position) {
        const auto object = top->objectAt(position);
        return object ? object->name : "";
    }
    void tap(Point position) {
        top->advance(doubleTap);
        top->pointerPressed(position);
        top->pointerReleased(position);
    }

    std::shared_ptr<Stage> top = Stage::make();
    std::string heard;
};

TEST_F(Input, AnInvisibleScrimTakesTapsButItsHoleLetsThemThrough) {
    plate("game", {0, 0, 500, 500});
    plate("scrim", {0, 0, 500, 500}, 0)->drawing.hole({100, 100, 50, 50});
    EXPECT_EQ(nameAt({10, 10}), "scrim");
    EXPECT_EQ(nameAt({120, 120}), "game");
    EXPECT_EQ(nameAt({600, 10}), "");
}

TEST_F(Input, AClickNeedsPressAndReleaseOnTheSameObject) {
    plate("a", {0, 0, 100, 100});
    plate("b", {100, 0, 100, 100});
    top->pointerPressed({50, 50});
    top->pointerReleased({150, 50});
    EXPECT_EQ(heard, "a:mouseDown b:mouseUp ");
    heard.clear();
    tap({50, 50});
    EXPECT_EQ(heard, "a:mouseDown a:mouseUp a:click ");
}

TEST_F(Input, AButtonIsOnePlaceForADoubleTapAndADragIsNoHalfOfOne) {
    plate("wide", {0, 0, 500, 100});
    const auto map = Container::make("map");  // it hears no clicks
    map->drawing.rectangle({0, 200, 500, 100}, 0);
    top->addChild(map);
    const struct {
        Point from, to, second;
        double between;
        bool isSame;
    } cases[] = {{{50, 50}, {50, 50}, {50, 50}, 200, true},      {{50, 50}, {50, 50}, {400, 50}, 200, true},
                 {{50, 50}, {110, 50}, {50, 50}, 200, true},     {{50, 50}, {50, 50}, {50, 50}, doubleTap, false},
                 {{50, 50}, {50, 160}, {50, 50}, 200, false},    {{50, 250}, {50, 250}, {50, 250}, 200, true},
                 {{50, 250}, {50, 250}, {400, 250}, 200, false}, {{50, 250}, {400, 250}, {50, 250}, 200, false}};
    for (const auto& [from, to, second, between, isSame] : cases) {
        top->advance(1000);
        top->pointerPressed(from);
        top->pointerReleased(to);
        top->advance(between);
        top->tap(second);
        EXPECT_EQ(top->repeatsTap(), isSame) << from.y << ": " << to.x << " " << to.y << ", " << second.x << " after " << between;
    }
}

TEST_F(Input, WhatIsRemovedByItsReleaseDoesNotClickOnWhatLiesBelow) {
    plate("kitchen", {0, 0, 100, 100});
    const auto overlay = plate("overlay", {0, 0, 100, 100});
    overlay->addEventListener(events::mouseUp, [&] { overlay->removeFromParent(); });
    tap({50, 50});
    EXPECT_EQ(heard, "overlay:mouseDown overlay:mouseUp overlay:click ");
}

TEST_F(Input, SwitchesForTheMouse) {
    plate("below", {0, 0, 100, 100});
    const auto holder = plate("holder", {0, 0, 100, 100});
    const auto child = plate("child", {0, 0, 50, 50});
    holder->addChild(child);
    EXPECT_EQ(nameAt({10, 10}), "child");
    EXPECT_EQ(nameAt({60, 60}), "holder");
    holder->mouseEnabled = false;
    EXPECT_EQ(nameAt({10, 10}), "child");
    EXPECT_EQ(nameAt({60, 60}), "below");
    holder->mouseEnabled = true;
    holder->mouseChildren = false;
    EXPECT_EQ(nameAt({10, 10}), "holder");
    child->visible = false;
    child->drawing.rectangle({0, 0, 900, 900}, 0);
    EXPECT_EQ(nameAt({300, 300}), "");
}

TEST_F(Input, PicturesAndTextsArePartsOfTheirContainer) {
    const auto layer = Container::make("layer"), button = plate("button", {0, 0, 50, 50});
    top->addChild(layer);
    layer->addChild(button);
    layer->addChild(Bitmap::make(Picture::whole(std::make_shared<Pixels>(100, 100, 0xffffffff))));
    layer->addChild(TextField::make("New!"));
    EXPECT_EQ(nameAt({10, 10}), "button") << "a badge doesn't hide it";
    EXPECT_EQ(nameAt({60, 60}), "layer");
}

TEST_F(Input, AMaskedListTakesTapsOnlyWhereItShows) {
    const auto list = plate("list", {0, 0, 100, 100}), window = plate("window", {0, 0, 100, 30});
    EXPECT_EQ(nameAt({10, 10}), "window");
    list->setMask(window);
    EXPECT_EQ(nameAt({10, 10}), "list");
    EXPECT_EQ(nameAt({10, 50}), "");
    list->setMask(nullptr);
    EXPECT_EQ(nameAt({10, 10}), "window");
}

TEST_F(Input, HoveringShowsAHandAndAPressClearsIt) {
    const auto button = plate("button", {0, 0, 100, 100}), label = plate("label", {0, 0, 50, 50});
    button->addChild(label);
    button->buttonMode = true;
    top->pointerMoved({10, 10});
    EXPECT_TRUE(top->handCursor());
    top->pointerMoved({70, 70});  // from the label to its button: still inside
    EXPECT_EQ(heard, "button:rollOver label:rollOver label:rollOut ");
    heard.clear();
    top->pointerPressed({70, 70});
    top->pointerMoved({10, 10});
    EXPECT_EQ(heard, "button:rollOut button:mouseDown ");
    top->pointerReleased({10, 10});
    heard.clear();
    top->pointerMoved({300, 300});
    EXPECT_EQ(heard, "");
    EXPECT_FALSE(top->handCursor());
}

struct Fingers : Input {
    Fingers() { top->fingers = true; }

    std::shared_ptr<Container> button(std::string_view name, Rect area) {
        auto made = plate(name, area);
        made->buttonMode = true;
        return made;
    }
    std::string clickedAt(Point position) {
        heard.clear();
        tap(position);
        const std::size_t end = heard.find(":click");
        return end == std::string::npos ? "" : heard.substr(heard.rfind(' ', end) + 1, end - heard.rfind(' ', end) - 1);
    }
};

TEST_F(Fingers, MeanTheNearestButtonWhenTheyMeetNone) {
    const auto board = Container::make("board");
    board->drawing.rectangle({0, 0, 600, 600}, 0);
    top->addChild(board);
    const auto left = button("left", {100, 100, 70, 70}), right = button("right", {230, 100, 70, 70});
    EXPECT_EQ(clickedAt({190, 130}), "left");
    EXPECT_EQ(clickedAt({210, 130}), "right");
    EXPECT_EQ(clickedAt({135, 210}), "left");
    EXPECT_EQ(clickedAt({135, 225}), "") << "too far";
    const auto cover = Container::make("cover");
    cover->drawing.rectangle({230, 80, 100, 100}, 0);
    top->addChild(cover);
    EXPECT_EQ(clickedAt({210, 130}), "left") << "the other one is covered";
    cover->removeFromParent();
    for (bool DisplayObject::*const part : {&DisplayObject::visible, &DisplayObject::mouseEnabled}) {
        (*right).*part = false;
        EXPECT_EQ(clickedAt({210, 130}), "left");
        (*right).*part = true;
    }
    top->fingers = false;
    EXPECT_EQ(clickedAt({190, 130}), "") << "a mouse means what it meets";
}

TEST_F(Fingers, LeaveTheTapToWhateverElseWantsItThere) {
    button("button", {100, 100, 70, 70});
    const auto field = TextField::make("name");
    field->setField({175, 100, 100, 40});
    field->input = true;
    top->addChild(field);
    tap({180, 110});
    EXPECT_EQ(top->focus(), field);
    tap({290, 110});
    EXPECT_EQ(top->focus(), field) << "a line is small, too";
    plate("friend", {60, 100, 35, 70});
    EXPECT_EQ(clickedAt({90, 130}), "friend") << "it hears clicks";

    const auto kitchen = Container::make("kitchen");
    kitchen->drawing.rectangle({100, 172, 70, 70}, 0);
    kitchen->knowsPlaces = true;
    top->addChild(kitchen);
    EXPECT_EQ(clickedAt({130, 180}), "");
}

TEST_F(Fingers, MustComeNearerToWhatCostsSomething) {
    const auto price = button("price", {100, 100, 70, 70});
    EXPECT_EQ(clickedAt({130, 200}), "price");
    price->reach = 20;
    EXPECT_EQ(clickedAt({130, 200}), "");
    EXPECT_EQ(clickedAt({130, 185}), "price");
}

TEST_F(Fingers, DragAListAlsoBesideItsBar) {
    const auto list = Container::make("list"), row = button("row", {20, 290, 100, 60});
    list->drawing.rectangle({0, 0, 200, 300}, 0);
    list->scrollRect = {0, 0, 200, 300};
    list->addChild(row);
    top->addChild(list);
    button("bar", {210, 0, 40, 100});
    EXPECT_EQ(clickedAt({190, 50}), "");
    EXPECT_EQ(clickedAt({255, 50}), "bar");
    EXPECT_EQ(clickedAt({60, 310}), "row") << "what shows of it";
    list->scrollRect = {0, 0, 200, 280};
    EXPECT_EQ(clickedAt({60, 310}), "") << "it is out of the window";
}

TEST_F(Fingers, MaySlipOffAButtonButStrokesAreNoTaps) {
    button("button", {100, 100, 70, 70});
    const auto stroke = [&](Point from, Point to) {
        heard.clear();
        top->pointerPressed(from);
        top->pointerMoved(to);
        top->pointerReleased(to);
        return heard;
    };
    EXPECT_EQ(stroke({160, 130}, {200, 130}), "button:mouseDown button:mouseUp button:click ");
    EXPECT_EQ(stroke({160, 130}, {300, 130}), "button:mouseDown ");
    EXPECT_EQ(stroke({300, 130}, {200, 130}), "");
    EXPECT_EQ(stroke({80, 130}, {105, 130}), "button:mouseDown button:mouseUp button:click ");
    EXPECT_EQ(stroke({80, 130}, {130, 130}), "button:mouseDown button:mouseUp ") << "it began beside it";
    EXPECT_EQ(stroke({80, 130}, {190, 130}), "button:mouseDown ") << "from one side to the other";
}

}  // namespace
}  // namespace stage
