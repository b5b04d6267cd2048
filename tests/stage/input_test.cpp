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

}  // namespace
}  // namespace stage
