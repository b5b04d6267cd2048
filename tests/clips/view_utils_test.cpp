/*
 * Checks the helpers that views use on trees of display objects: finding children, filling and
 * shrinking texts, lining up and replacing pictures, button states, meters, number digits and
 * flying texts. Small trees are built by hand under one container in the HUD layer, a helper
 * changes them, and the test reads positions, visibility or pixels. Where something moves, the
 * platform is stepped by a chosen time first. The control harness is tested for what it takes back
 * when a view ends, even if the view ends itself in the middle of an event.
 */
#include "clips/view_utils.h"

#include <gtest/gtest.h>

#include <cmath>

#include "assets/display_object_factory.h"
#include "base/log.h"
#include "base/text.h"
#include "clips/button_states.h"
#include "clips/control_harness.h"
#include "clips/display_objects.h"
#include "clips/find_child.h"
#include "clips/fly_text_util.h"
#include "clips/upgrade_util.h"
#include "frame/hashtable.h"
#include "frame/number_utils.h"
#include "reel/anim_control.h"
#include "reel/tweens.h"
#include "stage/library.h"
#include "stage/painter.h"
#include "tests/frame/fixtures.h"

namespace frame {
namespace {

using stage::Clip;
using stage::Container;
using stage::TextField;

// The rectangle begins at the container's own origin, so x is also its left edge. That keeps the
// sums in the layout tests simple.
std::shared_ptr<Container> box(std::string_view name, double x, double width, double height = 10) {
    auto container = Container::make(name);
    container->drawing.rectangle({0, 0, width, height}, 0);
    container->x = x;
    return container;
}

std::shared_ptr<TextField> field(std::string_view name, double width, std::string_view text, stage::Align align = stage::Align::left) {
    auto made = TextField::make(text, {.size = 20, .align = align});
    made->name = name;
    made->setField({0, 0, width, 40});
    return made;
}

// The clip hangs in the HUD layer so that it is on the stage. The platform is declared before the
// context, which refers to it.
struct ViewTest : testing::Test {
    std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    SystemContext context{*platform};
    TestBitmaps pictures;
    std::shared_ptr<Container> clip = Container::make("clip");

    void SetUp() override { context.hudLayer->addChild(clip); }
};

// Direct children win over deeper ones: last is found at the top although first, which comes
// earlier, has a child of that name. What lies below a loader is skipped, so deep is found in
// first and counted twice, not three times. An empty name counts nothing, and a null root finds
// nothing.
TEST_F(ViewTest, FindsChildrenByName) {
    const auto first = Container::make("first"), loader = Container::make("loader"), last = Container::make("last");
    for (const auto& child : {loader, first, last}) clip->addChild(child);
    loader->isLoader = true;
    loader->addChild(Container::make("deep"));
    first->addChild(Container::make("last"));
    first->addChild(Container::make("deep"));
    first->addChild(field("txt", 10, "below"));
    EXPECT_EQ(clips::FindChild::byName("last", clip.get()), last.get());
    EXPECT_EQ(clips::FindChild::byName("deep", clip.get())->parent(), first.get());
    EXPECT_EQ(clips::FindChild::byName("missing", clip.get()), nullptr);
    EXPECT_EQ(clips::FindChild::byName("txt", nullptr), nullptr);
    last->addChild(field("deep", 10, "text"));
    // The typed search passes over a container of the same name and goes on to the text field.
    // byNameAsTextField doesn't, and gives null.
    EXPECT_EQ(clips::FindChild::byName<TextField>("deep", clip.get())->text(), "text");
    EXPECT_EQ(clips::FindChild::byNameAsTextField("deep", clip.get()), nullptr);
    EXPECT_EQ(clips::FindChild::countDuplicates("deep", clip.get()), 2u);
    EXPECT_EQ(clips::FindChild::countDuplicates("", clip.get()), 0u);
}

// A text that is a known key is replaced by its string, and other texts are shown as they are. The
// field's shadow gets the same text, but a field of the same name deeper down isn't touched.
TEST_F(ViewTest, PutsTextsIntoFieldsAndTheirShadows) {
    content::MetaData content(*context.log);
    readStrings(content, {{"s_ok", "Fine"}});
    context.metaData = &content;
    for (const char* name : {"txt", "txt_shadow"}) clip->addChild(field(name, 100, ""));
    const auto deeper = Container::make("inner");
    deeper->addChild(field("txt", 100, "untouched"));
    clip->addChild(deeper);

    clips::ViewUtils::setText(context, clip.get(), "txt", "s_ok");
    EXPECT_EQ(clip->child<TextField>("txt")->text(), "Fine");
    EXPECT_EQ(clip->child<TextField>("txt_shadow")->text(), "Fine");
    EXPECT_EQ(deeper->child<TextField>("txt")->text(), "untouched");
    EXPECT_EQ(clip->child<TextField>("txt")->largestSize(), 20);

    clips::ViewUtils::setText(context, clip.get(), "txt", "A text that is much too long");
    // The letters shrink until the text fits into the 100 pixels of the field. They don't grow
    // again for a shorter text, so a number that changes keeps its look.
    const double small = clip->child<TextField>("txt")->largestSize();
    EXPECT_LE(clip->child<TextField>("txt")->textWidth(), 100);
    EXPECT_GE(small, 1);
    clips::ViewUtils::setText(context, clip.get(), "txt", "short");
    EXPECT_EQ(clip->child<TextField>("txt")->largestSize(), small) << "a counter doesn't change its size with each step";
}

// The centering sprite takes the plate's place in its parent, and the plate moves by half its 40
// by 20 size to lie around the origin. Moving an object to the front does nothing if it isn't a
// direct child.
TEST_F(ViewTest, PlacesAndDescribesObjects) {
    const auto plate = box("plate", 7, 40, 20);
    const auto words = field("txt", 30, "Hello");
    clip->addChild(plate);
    const auto centerer = clips::ViewUtils::makeCenteringSprite(plate);
    EXPECT_EQ(centerer->parent(), clip.get());
    EXPECT_EQ(plate->x, -20);
    EXPECT_EQ(plate->y, -10);
    clip->addChild(words);
    clips::ViewUtils::moveToFront(*clip, centerer.get());
    EXPECT_EQ(clip->childAt(1), centerer.get());
    clips::ViewUtils::moveToFront(*clip, plate.get());
    EXPECT_EQ(plate->parent(), centerer.get()) << "it is no child of this one";

    clips::ViewUtils::toggleVisible(centerer.get());
    const std::string text = "  txt TextField 0,0 30x40 alpha=1 scaleX=1 scaleY=1 visible  mouseEnabled=false text=Hello\n";
    // The hidden centerer and all below it are left out when the flag is set. Without it they
    // follow the text, indented by two.
    EXPECT_EQ(clips::ViewUtils::logAllChildren(clip.get(), true), clips::ViewUtils::describe(clip.get()) + "\n" + text);
    EXPECT_EQ(clips::ViewUtils::logAllChildren(clip.get()),
              clips::ViewUtils::describe(clip.get()) + "\n" + text + clips::ViewUtils::logAllChildren(centerer.get(), false, 2));
    EXPECT_NE(clips::ViewUtils::describe(centerer.get()).find(" not visible "), std::string::npos);

    clips::ViewUtils::removeAllChildren(*clip);
    // The plate lies inside the centerer, so its missing parent shows that the removal goes down
    // the whole tree.
    EXPECT_FALSE(plate->parent() || words->parent());
}

// The right half of the source is red. Columns 1 and 2 are copied, so the part is one clear pixel
// followed by a red one. A width of 0.5 leaves no whole pixel and gives null.
TEST_F(ViewTest, DrawsPicturesInAnySize) {
    stage::Pixels source(4, 2);
    source.fill({2, 0, 2, 2}, 0xffff0000);
    const auto part = clips::ViewUtils::copyBitmapData(source, {1, 0, 2, 1});
    EXPECT_EQ(part->get(0, 0), 0u);
    EXPECT_EQ(part->get(1, 0), 0xffff0000);
    EXPECT_EQ(clips::ViewUtils::copyBitmapData(source, {0, 0, 0.5, 1}), nullptr);

    const auto canvas = Container::make();
    clips::ViewUtils::drawScaledBitmap(stage::Picture::whole(part), *canvas, {10, 10, 20, 20});
    stage::Pixels drawn(40, 40), copied(40, 40);
    stage::drawInto(drawn, *canvas);
    // Scaled to 20 by 20 at 10,10, the red pixel covers the right half, from 20 to 29. Both ways
    // of drawing must agree on that and leave the clear half and the surroundings untouched.
    clips::ViewUtils::copyScaleClip(source, {1, 0, 2, 1}, copied, {10, 10, 20, 20});
    for (const stage::Pixels* pixels : {&drawn, &copied}) {
        EXPECT_EQ(pixels->get(28, 28), 0xffff0000);
        for (const auto& [x, y] : {std::pair{11, 20}, {9, 20}, {31, 20}, {28, 9}, {28, 31}}) EXPECT_EQ(pixels->get(x, y), 0u) << x;
    }
}

// Shrinking has to change the size of each run of letters without giving them one common format. A
// common colour would be reported if the runs had been merged.
TEST_F(ViewTest, SmallerLettersKeepTheirColours) {
    const auto words = field("txt", 60, "");
    words->setHtmlText("<font color='#ff0000' size='40'>Red</font> and <font color='#0000ff'>blue</font>");
    clips::ViewUtils::resizeTextInField(*words);
    EXPECT_LE(words->textWidth(), 60);
    EXPECT_FALSE(words->format().colour) << "there are still several";
}

// The frame spans 100 to 400, the boxes are 50 and 70 wide, and the gap is 10. Centred, they take
// 130 of 300, which leaves 85 on each side: 185, and 185 + 50 + 10 = 245. At the left or right the
// gap also separates the row from the edge of the frame, as in 110 and in 400 - 10 - 70 = 320.
TEST_F(ViewTest, LinesUpARow) {
    const auto frame = box("align_container", 100, 300), a = box("a", 0, 50), b = box("b", 0, 70);
    frame->y = 7;
    const auto places = [&](clips::ViewUtils::Row row, const std::vector<double>& offsets = {}) {
        // Reset for each case, so a row that isn't moved shows up as zeros.
        a->x = b->x = a->y = 0;
        // The null takes no room and no gap, but it does use up an offset: in 5, 0, -5 the last
        // one belongs to b.
        clips::ViewUtils::alignObjects(row, frame.get(), {a.get(), nullptr, b.get()}, 10, offsets);
        return std::vector{a->x, b->x, a->y};
    };
    EXPECT_EQ(places(clips::ViewUtils::Row::centre), (std::vector<double>{185, 245, 0}));
    EXPECT_EQ(places(clips::ViewUtils::Row::left), (std::vector<double>{110, 170, 0}));
    EXPECT_EQ(places(clips::ViewUtils::Row::topRight), (std::vector<double>{260, 320, 7}));
    EXPECT_EQ(places(clips::ViewUtils::Row::centre, {5, 0, -5}), (std::vector<double>{190, 240, 0}));
    base::Trace::to([](base::LogLevel, std::string_view) {});
    // One offset for three objects doesn't match, so nothing is moved at all.
    EXPECT_EQ(places(clips::ViewUtils::Row::centre, {5}), (std::vector<double>{0, 0, 0}));

    // A text counts with the width of its letters, not with the 200 of its field. The field itself
    // is shifted left by the empty room before the letters: none for left, half of it for centre
    // and all of it for right, which relies on the values 0, 1 and 2 of the enum.
    for (const auto align : {stage::Align::left, stage::Align::centre, stage::Align::right}) {
        const auto words = field("txt", 200, "7", align);
        clips::ViewUtils::alignObjects(clips::ViewUtils::Row::left, frame.get(), {words.get(), b.get()});
        const double spare = 200 - words->textWidth();
        EXPECT_DOUBLE_EQ(b->x, 100 + words->textWidth());
        EXPECT_DOUBLE_EQ(words->x, 100 - spare * static_cast<int>(align) / 2);
    }
    const auto middle = Container::make();  // art that is drawn around its middle
    middle->drawing.rectangle({-25, -5, 50, 10}, 0);
    // What is placed is the visible left edge. The art reaches 25 to the left of its origin, so
    // the origin comes to 125.
    clips::ViewUtils::alignObjects(clips::ViewUtils::Row::left, frame.get(), {middle.get()});
    EXPECT_EQ(middle->x, 125);
}

// The icon is fitted into the room of the art that it replaces and centred there. At 80 by 20 in a
// room of 40 by 20 the scale is 0.5, which makes it 10 high and leaves 5 above. Without art there
// is no room to fit, so it keeps its size and is centred on the origin, at -40.
TEST_F(ViewTest, ExchangesIcons) {
    pictures.add("wide", 80, 20);
    pictures.add("square", 80, 80);
    const auto holder = box("img_container", 0, 0), first = box("placeholder", 10, 40, 20);
    holder->addChild(first);
    auto icon = clips::ViewUtils::replaceImgContainerIcon(holder.get(), "wide", pictures, {.grey = true});
    EXPECT_EQ(icon->scaleX, 0.5);
    EXPECT_EQ(icon->x, 10);
    EXPECT_EQ(icon->y, 5);
    EXPECT_FALSE(first->parent());
    const auto other = Container::make();
    const auto coloured = clips::ViewUtils::replaceImgContainerIcon(other.get(), "wide", pictures);
    // The filter belongs to the icon and not to the picture, so a second icon of the same picture
    // keeps its colours.
    EXPECT_EQ(icon->filters.size(), 1u);
    EXPECT_TRUE(coloured->filters.empty()) << "the same picture";
    EXPECT_EQ(coloured->scaleX, 1);
    EXPECT_EQ(coloured->x, -40);

    // A picture that isn't there yet must not lose the measured room, since the placeholder is
    // already gone. The next icon still fits into 40 by 20: 20 / 80 gives 0.25.
    clips::ViewUtils::replaceImgContainerIcon(holder.get(), "not loaded yet", pictures);
    icon = clips::ViewUtils::replaceImgContainerIcon(holder.get(), "square", pictures);
    EXPECT_EQ(icon->scaleX, 0.25) << "the room stays that of the art";
    // As a square, the room takes its longer side, 40, and gives 40 / 80. A scale that is passed
    // in overrides the fitting.
    EXPECT_EQ(clips::ViewUtils::replaceImgContainerIcon(holder.get(), "square", pictures, {.square = true})->scaleX, 0.5);
    EXPECT_EQ(clips::ViewUtils::replaceImgContainerIcon(holder.get(), "square", pictures, {.scale = 3})->scaleX, 3);
}

// A button shows its states through layers with fixed names or through labelled frames. If a layer
// is missing another steps in: down falls back to up, and tabDown to off. Disabled without an off
// layer hides everything. After down, the state up shows its layer but leaves down visible, while
// tabUp leaves only up.
TEST_F(ViewTest, ShowsTheStatesOfButtons) {
    struct Case {
        const char* layers;
        std::vector<clips::ButtonState> states;
        const char* shown;
    };
    using enum clips::ButtonState;
    for (const Case& one : {Case{"up over down off", {over}, "over "}, Case{"up over down off", {down}, "down "},
                            Case{"up over down off", {over, down, up}, "up down "}, Case{"up over down off", {disabled}, "off "},
                            Case{"up", {over}, "up "}, Case{"up over", {over, down}, "up "}, Case{"up", {disabled}, ""},
                            Case{"up over off", {tabDown}, "off "}, Case{"up over down off", {tabDown}, "down "},
                            Case{"up over down off", {tabDown, tabUp}, "up "}, Case{"up down", {tabDown}, "up "}}) {
        const auto button = Clip::make(std::make_shared<const stage::Symbol>());
        std::string shown;
        for (const std::string& name : base::split(one.layers, " ")) {
            button->addChild(Container::make(name));
            // Starts as a button at rest, with just the up layer showing, because the states
            // change what is already visible.
            button->childByName(name)->visible = name == "up";
        }
        for (const clips::ButtonState state : one.states) clips::showState(button.get(), state);
        for (const auto& layer : button->children()) shown += layer->visible ? layer->name + " " : "";
        EXPECT_EQ(shown, one.shown) << one.layers;
    }
    // With frames, left goes to the label out. Disabled has no label here, so the clip stays on
    // frame 3.
    const auto button =
        Clip::make(std::make_shared<const stage::Symbol>(stage::Symbol{.frames = 3, .labels = {{"up", 1}, {"over", 2}, {"out", 3}}}));
    std::string frames;
    for (const clips::ButtonState state : {over, left, disabled, up}) {
        clips::showState(button.get(), state);
        frames += std::to_string(button->currentFrame());
    }
    EXPECT_EQ(frames, "2331");
}

// The bar is pushed out to the left by the missing share of its width of 200. A fall to 0 is
// immediate even with a duration, and a rise takes its time. At 20 of 60 the offset is 200 / 3 -
// 200, rounded to -133.
TEST_F(ViewTest, SlidesAMeter) {
    const auto bar = box("bar", 0, 200);
    clip->addChild(bar);
    const auto after = [&](double current, double total, int duration, int wait) {
        clips::ViewUtils::updateMeterBar(context, bar, current, total, duration);
        platform->step(wait);
        return bar->x;
    };
    EXPECT_EQ(after(0, 60, 700, 50), -200) << "falls at once";
    EXPECT_NEAR(after(60, 60, 1000, 500), -100, 20);
    // The wait is longer than the earlier rise would have lasted, so a movement that was still
    // running would have carried the bar on to 0.
    EXPECT_EQ(after(20, 60, 1000, 2000), -133) << "the earlier rise has ended";
    // A total of 0 can't be divided by, and the bar counts as full.
    EXPECT_EQ(after(5, 0, 0, 50), 0);
}

// The layer covers the button and catches the taps meant for it. After two calls that create it,
// one that destroys it is enough to make the button reachable again.
TEST_F(ViewTest, AnAnimationLayerTakesTheTaps) {
    context.viewHarness = std::make_shared<clips::ControlHarness>(context);
    context.viewHarness->topLayer = clip;
    clip->addChild(box("button", 0, 100, 100));
    EXPECT_EQ(platform->stage->objectAt({50, 50})->name, "button");
    clips::ViewUtils::createAnimationLayer(context);
    const auto layer = clips::ViewUtils::createAnimationLayer(context);
    EXPECT_EQ(platform->stage->objectAt({50, 50}), layer);
    clips::ViewUtils::destroyAnimationLayer(context);
    EXPECT_EQ(platform->stage->objectAt({50, 50})->name, "button");
}

// The harness is destroyed from inside one of its own key listeners. It has to finish the call
// safely, run destroyListener while its child is still in place, which is why the count is 1, and
// then remove the child, the listeners and the animation list. Later events reach nobody.
TEST_F(ViewTest, AHarnessReleasesAllThatItHasHookedUp) {
    auto harness = std::make_shared<clips::ControlHarness>(context);
    std::string heard;
    const auto child = box("child", 0, 10), moved = box("moved", 0, 10);
    const base::Callback<void(stage::Event&)> tapped = [&] { heard += "tap "; };
    harness->addChild(child, clip.get());
    harness->addChild(moved, clip.get());
    harness->addEventListener("click", tapped, child.get());
    harness->addKeyListener("key", [&] {
        heard += "key ";
        harness.reset();  // a view closes itself
    });
    const auto list = harness->attachAnimList(child);
    clips::RecycleRef ref;
    ref.setAnimList(list);
    EXPECT_EQ(ref.getAnimList(), list);
    harness->destroyListener = [&] { heard += "end " + std::to_string(clip->childCount()) + " "; };
    // An object that has moved to another parent since then is left there, because the harness
    // takes back only what is still where it was put.
    context.hudLayer->addChild(moved);

    child->dispatchEvent("click");
    context.dispatcher->dispatchKeyEvent("key");
    child->dispatchEvent("click");
    context.dispatcher->dispatchKeyEvent("key");
    EXPECT_EQ(heard, "tap key end 1 ");
    EXPECT_EQ(clip->childCount(), 0u);
    EXPECT_EQ(moved->parent(), context.hudLayer.get());
    EXPECT_TRUE(list->ended());
    EXPECT_EQ(ref.getAnimList(), nullptr);
}

// The hint comes once after a second. Destroying the harness stops it for the following 5 seconds,
// and the timer number passed to the next harness starts it again.
TEST_F(ViewTest, AHarnessPausesTheHintOfAButton) {
    int hints = 0, timer = -1;
    for (int showing = 0; showing < 2; ++showing) {
        clips::ControlHarness harness(context);
        timer = harness.activateIdleButtonTimer(
            timer, [&] { ++hints; }, 1000);
        platform->step(1100);
        harness.destroy();
        platform->step(5000);
        EXPECT_EQ(hints, showing + 1);
    }
}

// Digit n is on frame n + 1, hence the minus one. A single digit gets a leading zero unless
// appendZero is false, and clips beyond the written digits aren't touched: after 123, the number 5
// writes 0 and 5 and leaves the 3. A number with more digits than clips changes nothing.
TEST_F(ViewTest, ShowsNumbersOnDigits) {
    const auto digit = std::make_shared<const stage::Symbol>(stage::Symbol{.frames = 10});
    const auto shown = [&](std::int64_t number, bool appendZero = true) {
        std::string digits;
        NumberUtils::setNumberDigitMovieclip(number, clip.get(), "number", appendZero);
        for (const auto& child : clip->children()) digits += std::to_string(static_cast<Clip&>(*child).currentFrame() - 1);
        return digits;
    };
    for (const char* name : {"number1", "number2", "number3"}) {
        const auto made = Clip::make(digit);
        made->name = name;
        clip->addChild(made);
    }
    EXPECT_EQ(shown(123), "123");
    EXPECT_EQ(shown(5), "053");
    EXPECT_EQ(shown(4567), "053") << "no room";
    EXPECT_EQ(shown(6, false), "653");
}

// Values that don't change are skipped without leaving an empty row, so three of the four fill
// rows 1 to 3 and the other rows are hidden. A share is written in percent: 0.17 - 0.1 gives +7%.
// At the maximum no row is shown.
TEST_F(ViewTest, ListsWhatAnUpgradeChanges) {
    for (int i = 1; i <= 5; ++i) {
        const auto row = Container::make("component_upgrade_element" + std::to_string(i));
        for (const char* name : {"txt_upgrade_element", "txt_upgrade_amount"}) row->addChild(field(name, 400, ""));
        clip->addChild(row);
    }
    const auto amounts = [&](bool isMax) {
        clips::UpgradeUtil::setupUpgradeStats(context,
                                              {{"bonus_probability", "Luck", "", "%", 0.1, 0.17},
                                               {"bonus_coin", "Coins", "", "coins", 2, 2},
                                               {"bonus_speed", "Time", "", "s", 0.1, 0.2},
                                               {"bonus_coin", "Tips", "", "coins", 3, 1.5}},
                                              clip.get(), pictures, isMax);
        std::string shown;
        for (const auto& row : clip->children())
            if (row->visible) shown += static_cast<Container&>(*row).child<TextField>("txt_upgrade_amount")->text() + ", ";
        return shown;
    };
    EXPECT_EQ(amounts(false), "+7%, -0.1 s, +1.5 coins, ");
    EXPECT_EQ(amounts(true), "");
}

// The text is built from four pictures 8 wide, side by side, so it is 32 by 8. Centred on 100,50
// it starts at 84,46. For -15 the sign goes to its negative label and number1 to frame 2, the
// digit 1. There is no icon, so its container is hidden.
TEST_F(ViewTest, NumbersFlyUpAndFade) {
    const auto atlas = std::make_shared<stage::Pixels>(8, 8, 0xffff0000);
    const auto part = [&](int frames, std::vector<stage::Label> labels, int size) {
        stage::Symbol symbol{.frames = frames, .labels = std::move(labels)};
        symbol.placements.push_back(
            {.lastFrame = frames, .poses = {{1, {}}}, .content = stage::PicturePart{{atlas, 0, 0, size, size, 1}, {}}});
        return std::make_shared<const stage::Symbol>(std::move(symbol));
    };
    const auto text = std::make_shared<stage::Symbol>(stage::Symbol{.linkageName = "component_flytext"});
    const auto place = [&](const char* name, double x, std::shared_ptr<const stage::Symbol> content) {
        text->placements.push_back({.name = name, .poses = {{1, {.x = x}}}, .content = std::move(content)});
    };
    place("sign", 0, part(2, {{"positive", 1}, {"negative", 2}}, 8));
    place("img_container", 8, part(1, {}, 8));
    for (const auto& [name, x] : {std::pair{"number1", 16}, {"number2", 24}}) place(name, x, part(10, {}, 8));
    // The helper looks for its clip by linkage name, so the library has to be registered before
    // the call.
    context.dobFactory->addLibrary(stage::Library::read(stage::packLibrary({stage::packScreen({text})}), "test"));

    clips::FlyTextUtil::show(context, *clip, -15, {.x = 100, .y = 50, .pathY = 10, .endScale = 0.5, .animDelay = 200, .animLength = 1000});
    ASSERT_EQ(clip->childCount(), 1u);
    const auto flying = std::static_pointer_cast<Clip>(clip->children()[0]);
    EXPECT_EQ(flying->child<Clip>("sign")->currentLabel(), "negative");
    EXPECT_EQ(flying->child<Clip>("number1")->currentFrame(), 2);
    EXPECT_FALSE(flying->childByName("img_container")->visible);
    EXPECT_EQ(flying->x, 84);
    EXPECT_EQ(flying->y, 46);
    // The delay of 200 and the length of 1000 end at 1200, so this looks 10 before the end. The
    // shrinking clip has to stay centred on 100 all the while. The next step passes the end, and
    // the clip removes itself.
    platform->step(1190);
    EXPECT_NEAR(flying->x + flying->width() / 2, 100, 1);
    EXPECT_NEAR(flying->y, 10, 1);
    EXPECT_NEAR(flying->childAt(0)->alpha, 0.5, 0.02);
    platform->step(50);
    EXPECT_EQ(clip->childCount(), 0u);
}

// Hues wrap around the circle: 360 is red like 0, and -160 is 200. Channels are cut, not rounded,
// so half of 255 gives 7f. Grey and black have no hue, which is NaN in the result and is accepted
// as input when the saturation is 0.
TEST(Colours, GoToHueAndBack) {
    EXPECT_EQ(clips::RecyclableHSB::convertHSBtoRGB(30, 1, 1), 0xff7f00u);
    EXPECT_EQ(clips::RecyclableHSB::convertHSBtoRGB(360, 1, 1), 0xff0000u);
    EXPECT_EQ(clips::RecyclableHSB::convertHSBtoRGB(-160, 0.5, 0.8), 0x66aaccu);
    EXPECT_EQ(clips::RecyclableHSB::convertHSBtoRGB(std::nan(""), 0, 0.5), 0x7f7f7fu);
    const auto magenta = clips::RecyclableHSB::convertRGBtoHSB(0xff00ff);
    EXPECT_EQ(magenta.hue, 300);
    EXPECT_EQ(magenta.saturation, 1);
    EXPECT_TRUE(std::isnan(clips::RecyclableHSB::convertRGBtoHSB(0).hue));
}

}  // namespace
}  // namespace frame
