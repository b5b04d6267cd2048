#include "assets/display_object_factory.h"
#include "clips/control_harness.h"
#include "screens/scroll_list.h"
#include "screens_fixture.h"
#include "stage/painter.h"
#include "tests/platform/hidden_window.h"

namespace screens {
namespace {

using stage::Rect;

std::shared_ptr<stage::Container> box(double width, double height, stage::Argb colour = 0x336699) {
    const auto made = stage::Container::make();
    made->drawing.rectangle({0, 0, width, height}, colour);
    return made;
}

TEST(Components, HaveASizeOfTheirOwn) {
    const auto component = UIComponentSprite::make();
    int resized = 0;
    component->addEventListener(stage::events::resize, [&] { ++resized; });
    component->addChild(box(100, 40));
    component->x = 20;
    stage::Container::make()->addChild(component);
    EXPECT_EQ(component->width(), 100);
    EXPECT_EQ(component->measure(Axis::x, UIMeasureType::EXPLICIT), 0);

    const auto parent = stage::Container::make();
    parent->addChild(component);
    component->setWidth(300);
    component->setWidth(300);
    EXPECT_EQ(resized, 1);
    EXPECT_EQ(component->width(), 300);
    EXPECT_EQ(component->actualWidth(), 100) << "neither stretched nor cut";
    EXPECT_EQ(component->measure(Axis::x, UIMeasureType::MINIMUM), 120);
    EXPECT_EQ(component->height(), 40);
    component->setWidthAndHeightProxy(box(7, 8));
    EXPECT_EQ(component->width() + component->height(), 15);
}

TEST_F(ScreensTest, ComponentsTellThatTheyAreOutOfDate) {
    const auto column = LayoutContainer::make(Axis::y);
    const auto row = UIComponentSprite::make();
    column->listenForUIChanges(*row);
    int deferred = 0;
    const base::Callback<void()> count = [&] { ++deferred; };
    const std::function<void()> changes[] = {
        [&] { column->addChild(row); },  [&] { row->setWidth(50); },       [&] { column->spacing = 5; },
        [&] { column->setHeight(200); }, [&] { row->removeFromParent(); }, [&] { game.topLayer->addChild(column); },
    };
    for (const auto& change : changes) {
        column->drawNow();
        EXPECT_FALSE(column->invalidated());
        change();
        EXPECT_TRUE(column->invalidated()) << &change - changes;
    }
    column->doNextFrame(count);
    column->doNextFrame(count);
    platform->step(100);
    EXPECT_EQ(deferred, 1);

    const auto art = box(10, 10);
    art->name = "place";
    art->x = 30;
    column->addChild(art);
    const auto instead = column->replaceClipByName(*column, "place");
    EXPECT_EQ(instead->x, 30);
    EXPECT_EQ(column->childCount(), 1u);
    EXPECT_EQ(column->replaceClipByName(*column, "place"), nullptr);
}

TEST(Components, EndOnce) {
    const auto list = UIComponentSprite::make(), row = UIComponentSprite::make();
    int ended = 0;
    list->onDisposeCB = row->onDisposeCB = [&] { ++ended; };
    list->addChild(row);
    list->addChild(box(1, 1));
    list->disposeChildren();
    EXPECT_TRUE(row->isDisposed());
    EXPECT_EQ(list->childCount(), 0u);
    list->dispose();
    list->dispose();
    EXPECT_EQ(ended, 2);
}

// Where children of these lengths come to stand along the direction of a container that is 300 (a column: 400) long.
struct LayoutCase {
    const char* what;
    Axis direction;
    std::vector<double> lengths;
    std::function<void(LayoutContainer&)> setUp;
    std::vector<double> places;
    double needed;
};

TEST(Layout, PlacesChildrenOneAfterTheOther) {
    const std::vector<double> three{50, 60, 70};
    const LayoutCase cases[] = {
        {"from the left", Axis::x, three, [](auto&) {}, {0, 60, 130}, 200},
        {"centred", Axis::x, three, [](auto& row) { row.hAlign = Align::CENTER_X; }, {50, 110, 180}, 200},
        {"right with padding",
         Axis::x,
         three,
         [](auto& row) {
             row.hAlign = Align::RIGHT;
             row.padding.right = 5;
         },
         {95, 155, 225},
         200},
        {"spread", Axis::x, three, [](auto& row) { row.autoSpace = true; }, {0, 110, 230}, 300},
        {"spread with ends",
         Axis::x,
         three,
         [](auto& row) {
             row.autoSpace = row.autoMargin = true;
             row.hAlign = Align::CENTER_X;
         },
         {30, 110, 200},
         240},
        {"alone, spread", Axis::x, {50}, [](auto& row) { row.autoSpace = true; }, {0}, 50},
        {"margin", Axis::x, three, [](auto& row) { row.margins.left = 0.1; }, {30, 90, 160}, 200},
        {"one hidden", Axis::x, three, [](auto& row) { row.childAt(1)->visible = false; }, {0, 0, 60}, 130},
        {"one ignored", Axis::x, three, [](auto& row) { row.ignoreChild(*row.childAt(0)); }, {0, 0, 70}, 140},
        {"a column at the bottom keeps its padding",
         Axis::y,
         {100, 100},
         [](auto& column) {
             column.vAlign = Align::BOTTOM;
             column.padding.top = 10;
             column.spacing = 0;
         },
         {210, 310},
         200},
    };
    for (const LayoutCase& one : cases) {
        const bool row = one.direction == Axis::x;
        const auto container = LayoutContainer::make(one.direction);
        container->setSize(300, 400);
        container->spacing = 10;
        for (const double length : one.lengths) container->addChild(row ? box(length, 20) : box(20, length));
        one.setUp(*container);
        container->drawNow();
        for (std::size_t i = 0; i < one.places.size(); ++i)
            EXPECT_NEAR(row ? container->childAt(i)->x : container->childAt(i)->y, one.places[i], 1e-9) << one.what << ", child " << i;
        EXPECT_NEAR(container->measure(one.direction, UIMeasureType::PROCESSED), one.needed, 1e-9) << one.what;
    }
}

TEST(Layout, AlignsInARoom) {
    const std::tuple<unsigned, Padding, double> cases[] = {{Align::CENTER_X, {}, 75},
                                                           {Align::CENTER_X2, {}, 175},
                                                           {Align::CENTER_X3, {.left = 10}, 185},
                                                           {Align::CENTER_X | Align::CENTER_X2, {}, 75},
                                                           {Align::RIGHT, {.right = 10}, 240},
                                                           {Align::TOP, {}, 1}};
    for (const auto& [align, padding, x] : cases) {
        const auto mover = box(50, 20);
        mover->x = 1;
        Align::alignTo(*mover, {100, 0, 200, 100}, align, {}, padding);
        EXPECT_EQ(mover->x, x) << align;
    }
}

// A list of 200 x 340 in the middle of the stage, with rows that count their taps.
struct ListTest : ScreensTest {
    std::shared_ptr<stage::Container> popup = stage::Container::make(), window = box(200, 340);
    ScrollList list;
    std::vector<int> taps;

    explicit ListTest(std::unique_ptr<platform::Platform> on = platform::Platform::headless()) : ScreensTest(std::move(on)) {
        const auto atlas = std::make_shared<stage::Pixels>(20, 100, 0xff00ff00);
        const auto part = [&](int height) { return stage::PicturePart{{atlas, 0, 0, 20, height, 1}, {}}; };
        const auto bar = std::make_shared<stage::Symbol>(), track = std::make_shared<stage::Symbol>(),
                   thumb = std::make_shared<stage::Symbol>();
        bar->linkageName = "component_nav_scroll_button";
        bar->placements.push_back({.name = "scroll_bar", .poses = {{1, {}}}, .content = stage::SymbolPart(track)});
        bar->placements.push_back({.name = "btn_scroll", .poses = {{1, {}}}, .content = stage::SymbolPart(thumb)});
        track->placements.push_back({.name = "picture", .poses = {{1, {}}}, .content = part(100)});
        thumb->placements.push_back({.name = "picture", .poses = {{1, {}}}, .content = part(40)});
        system.dobFactory->addLibrary(stage::Library::read(stage::packLibrary({stage::packScreen({bar})}), "test"));
        window->x = 500;
        window->y = 300;
        popup->addChild(window);
        system.popupLayer->addChild(popup);
    }
    void fill(int count, double height, const ScrollBarUI::Look& look = {}) {
        ScrollList::Rows rows;
        taps.assign(static_cast<std::size_t>(count), 0);
        for (std::size_t i = 0; i < taps.size(); ++i) {
            rows.push_back(box(200, height));
            rows.back()->addEventListener(stage::events::click, [this, i] { ++taps[i]; });
        }
        list.show(game, window.get(), rows, {.bar = look});
    }
    void drag(stage::Point from, stage::Point to) {
        platform->stage->pointerPressed(from);
        platform->stage->pointerMoved(to);
    }
    void release() { platform->stage->pointerReleased(platform->stage->pointer()); }
    double position() const { return list.container()->scrollPosOnAxis(); }
    stage::DisplayObject* thumb() { return clips::FindChild::byName("btn_scroll", popup.get()); }
};

TEST_F(ListTest, AShortWayIsATapAndALongOneADrag) {
    fill(5, 100);
    drag({600, 350}, {600, 343});
    release();
    EXPECT_EQ(taps[0], 1);
    EXPECT_EQ(position(), 0);
    drag({600, 350}, {600, 342});
    EXPECT_EQ(position(), 8) << "the row stays under the finger";
    release();
    EXPECT_EQ(taps[0], 1) << "a drag is no tap";
    tap({600, 350});
    EXPECT_EQ(taps[0], 2);
}

struct FingersOnListTest : ListTest {
    FingersOnListTest() : ListTest(withWindow()) {}
    static std::unique_ptr<platform::Platform> withWindow() {
        auto platform = platform::Platform::headless();
        platform::openHiddenWindow(*platform, 512, 384);
        return platform;
    }
};

// The second thumb touches a price, say.
TEST_F(FingersOnListTest, OneThatDragsItKeepsTheOthersFromTapping) {
    if (!platform->window) GTEST_SKIP() << "There is no graphics driver.";
    const auto button = box(200, 100);
    int pressed = 0;
    button->addEventListener(stage::events::click, [&] { ++pressed; });
    system.popupLayer->addChild(button);
    fill(20, 100);
    const auto finger = [](SDL_EventType type, SDL_FingerID id, float x, float y) {
        SDL_Event event{};
        event.tfinger = {.type = static_cast<Uint32>(type), .fingerId = id, .x = x / 2048, .y = y / 1536};
        SDL_PushEvent(&event);
    };
    const auto tapButton = [&] {
        finger(SDL_FINGERDOWN, 1, 100, 50);
        finger(SDL_FINGERUP, 1, 100, 50);
    };
    finger(SDL_FINGERDOWN, 0, 600, 600);
    finger(SDL_FINGERMOTION, 0, 600, 500);
    tapButton();
    finger(SDL_FINGERMOTION, 0, 600, 400);
    finger(SDL_FINGERUP, 0, 600, 400);
    platform->step(17);
    EXPECT_EQ(pressed, 0);
    EXPECT_NEAR(position(), 200, 1);

    finger(SDL_FINGERDOWN, 0, 600, 350);
    tapButton();
    finger(SDL_FINGERUP, 0, 600, 350);
    platform->step(17);
    EXPECT_EQ(pressed, 1) << "two quick thumbs";
    EXPECT_EQ(taps[2], 1);
}

TEST_F(ListTest, StopsAtItsEndsAndTellsWhereItIs) {
    fill(5, 100);
    double fraction = -1;
    list.container()->addEventListener(ScrollContainer::MOVED, [&](stage::Event& event) { fraction = event.value.number(); });
    drag({600, 600}, {600, 520});
    EXPECT_EQ(fraction, 0.5);
    platform->stage->pointerMoved({900, 10});
    EXPECT_EQ(position(), 160) << "also when the finger has left the list";
    platform->stage->pointerMoved({600, 900});
    EXPECT_EQ(position(), 0);
    release();
    list.container()->setScrollEnabled(false);
    drag({600, 600}, {600, 500});
    EXPECT_EQ(position(), 0);
    release();
    list.container()->setScrollEnabled(true);
    drag({600, 600}, {600, 500});
    EXPECT_EQ(position(), 100);
    list.container()->setScrollEnabled(false);
    release();
    tap({600, 350});
    EXPECT_EQ(taps[1], 1) << "a drag that was cut off leaves the rows usable";
}

TEST_F(ListTest, FollowsAPopupThatIsScaledToTheScreen) {
    popup->scaleX = popup->scaleY = 2;
    fill(5, 100);
    drag({1200, 900}, {1200, 800});
    EXPECT_EQ(position(), 50);
}

TEST_F(ListTest, HasABarOnlyWhenItIsNeeded) {
    fill(1, 360);
    EXPECT_FALSE(thumb());
    fill(1, 100);
    platform->stage->wheelTurned({600, 350}, -3);
    EXPECT_EQ(position(), 0) << "nothing to scroll";
    fill(1, 361);
    EXPECT_TRUE(thumb());
    EXPECT_EQ(popup->childCount(), 3u) << "the window, one list and one bar";
}

TEST_F(ListTest, LeavesItsBarToFingersThatMissTheThumb) {
    platform->stage->fingers = true;
    fill(5, 100);
    const stage::Point track{710, 600};
    tap(track);
    EXPECT_EQ(taps, std::vector<int>(5));
    drag(track, {track.x, track.y - 100});
    EXPECT_EQ(position(), 0);
    release();
    tap({720 + 20, 330});
    EXPECT_EQ(taps, std::vector<int>(5));
}

TEST_F(ListTest, MovesWithItsBarAndTheWheel) {
    fill(20, 100);  // 2000, 1660 of them out of sight; the thumb has a way of 300
    drag({705, 310}, {705, 460});
    EXPECT_NEAR(position(), 830, 1e-9);
    EXPECT_EQ(thumb()->y, 450);
    platform->stage->pointerMoved({705, 2000});
    EXPECT_EQ(position(), 1660);
    EXPECT_EQ(thumb()->y, 600);
    release();
    drag({600, 400}, {600, 566});
    EXPECT_EQ(thumb()->y, 570);
    release();

    fill(100, 100);  // 9660 out of sight
    platform->stage->wheelTurned({10, 10}, -15);
    EXPECT_EQ(thumb()->y, 315);
    platform->stage->wheelTurned({600, 400}, -15);
    EXPECT_EQ(thumb()->y, 345) << "over an object it counts twice";
    fill(5, 100);
    platform->stage->wheelTurned({10, 10}, -3);
    EXPECT_NEAR(position(), 48, 1e-9) << "a short list moves by lines of text";
}

TEST_F(ListTest, WithoutABarTheWheelMovesWhatLiesUnderTheMouse) {
    list.show(game, window.get(), {box(200, 500)}, {.hasBar = false});
    platform->stage->wheelTurned({10, 10}, -3);
    EXPECT_EQ(position(), 0);
    platform->stage->wheelTurned({600, 350}, -3);
    EXPECT_EQ(position(), 60);
    platform->stage->wheelTurned({600, 350}, 30);
    EXPECT_EQ(position(), 0);
}

TEST_F(ListTest, StepButtonsGlideAndScrollOnWhileTheyAreHeld) {
    const auto up = box(50, 50), down = box(50, 50);
    down->x = 100;
    system.popupLayer->addChild(up);
    system.popupLayer->addChild(down);
    fill(200, 100);
    list.bar()->connectStepButtons(*up, *down);
    platform->stage->pointerPressed({110, 10});
    platform->step(50);
    EXPECT_GT(position(), 0);
    EXPECT_LT(position(), 200);
    platform->step(200);
    EXPECT_NEAR(position(), 1.25 * 160, 1e-6);
    platform->step(600);
    const double there = position();
    EXPECT_GT(there, 800);
    platform->stage->pointerMoved({900, 900});
    platform->stage->pointerReleased({900, 900});
    platform->step(500);
    EXPECT_LT(position(), there + 50) << "any release ends it";
    for (int i = 0; i < 2; ++i) tap({10, 10});
    const double before = position();
    platform->step(500);
    EXPECT_NEAR(position(), before - 400, 1e-6) << "two quick taps are two steps";
}

TEST_F(ListTest, TheThumbShowsHowMuchThereIsAndMayHide) {
    fill(10, 68, {.autoSize = true, .autoHide = true});  // half of it shows
    EXPECT_NEAR(thumb()->height(), 170, 1e-6);
    platform->step(1000);
    EXPECT_FALSE(thumb()->visible);
    drag({600, 600}, {600, 260});
    EXPECT_TRUE(thumb()->visible);
    EXPECT_NEAR(thumb()->y, 300 + 170, 1);
    release();
    fill(1000, 68, {.autoSize = true});
    EXPECT_EQ(thumb()->height(), 40) << "it can still be taken hold of";
}

TEST_F(ListTest, HearsTheWheelOnlyAsLongAsItsPopupIsOnTop) {
    views.switchView("mapView");
    views.showPopup("friends", [&] { system.viewHarness->topLayer->addChild(popup); });
    fill(20, 100);
    views.showPopup("gift", {});
    platform->stage->wheelTurned({10, 10}, -30);
    EXPECT_EQ(position(), 0);
    views.closePopup("gift");
    platform->stage->wheelTurned({10, 10}, -30);
    EXPECT_GT(position(), 0);
}

TEST_F(ListTest, AClosedPopupLeavesNothingOverTheStage) {
    const auto button = box(100, 100);
    int pressed = 0;
    button->addEventListener(stage::events::click, [&] { ++pressed; });
    system.hudLayer->addChild(button);
    for (const bool byThumb : {true, false}) {
        system.popupLayer->addChild(popup);
        fill(20, 100);
        drag({byThumb ? 705.0 : 600.0, 330}, {700, 400});
        popup->removeFromParent();
        pressed = 0;
        tap({50, 50});
        EXPECT_EQ(pressed, 1) << (byThumb ? "thumb" : "rows");

        system.popupLayer->addChild(popup);
        fill(20, 100);
        drag({byThumb ? 705.0 : 600.0, 330}, {700, 400});
        list.clear();
        tap({50, 50});
        EXPECT_EQ(pressed, 2) << (byThumb ? "thumb" : "rows");
    }
}

// Counts what would be drawn, and how far up and down it reaches.
struct CountingPainter : stage::Painter {
    int pieces = 0;
    float top = 1e9f, bottom = 0;

    Rect targetArea() const override { return {0, 0, 2048, 1536}; }
    void drawTriangles(const stage::Pixels*, const stage::Mesh& mesh, stage::BlendMode, bool) override {
        ++pieces;
        for (const stage::Vertex& vertex : mesh.vertices) top = std::min(top, vertex.y), bottom = std::max(bottom, vertex.y);
    }
    void beginGroup(const Rect&) override {}
    void maskGroup() override {}
    void blurGroup(double, double) override {}
    void glowGroup(stage::Argb, double, double, double) override {}
    void endGroup(const Rect&, const Tint&, stage::BlendMode) override {}
};

TEST_F(ListTest, DrawsOnlyWhatIsInTheWindow) {
    fill(20, 100);
    list.container()->setScrollPosOnAxis(150);
    CountingPainter painter;
    painter.paintTree(*popup, {});
    EXPECT_EQ(painter.pieces, 4 + 2) << "rows 1 to 4, and the bar";
    EXPECT_EQ(painter.top, 300);
    EXPECT_EQ(painter.bottom, 640);
}

// Four rows of 100 x 50 with 10 between them, in a window that shows the upper two.
struct ListPopup : ClipEventHandler {
    explicit ListPopup(game::CorvaneContext& context) : ClipEventHandler(context, {.id = "friends", .slides = false}) {}
    bool selectItem(std::string_view name) override { return taps += name, true; }

    std::string taps;

private:
    void initEveryTime() override {
        ScrollList::Rows rows;
        for (const char* name : {"a", "b", "c", "d"}) {
            rows.push_back(box(100, 50));
            rows.back()->name = name;
            control().connectItem(*rows.back());
        }
        const auto window = box(100, 110);
        clip()->addChild(window);
        list_.show(context_, window.get(), rows, {.spacing = 10});
    }
    ScrollList list_;
};

TEST_F(ScreensTest, NearTapsMeetOnlyTheRowsThatShow) {
    views.switchView("mapView");
    draw("friends", {});
    const auto popup = std::make_shared<ListPopup>(game);
    popup->open();
    platform->step(1000);
    const auto at = [&](double x, double y) { return system.uiFactory->getMovieClip("friends")->toGlobal({x, y}); };
    tap(at(50, 20));
    EXPECT_EQ(popup->taps, "a");
    tap(at(50, 58));
    EXPECT_EQ(popup->taps, "ab") << "between two rows the nearer wins";
    tap(at(50, 150));
    EXPECT_EQ(popup->taps, "ab") << "the third row is there, but out of sight";
    platform->stage->pointerPressed(at(50, 58));
    platform->stage->pointerMoved(at(50, 40));
    platform->stage->pointerReleased(at(50, 58));
    EXPECT_EQ(popup->taps, "ab") << "a drag between the rows is no tap either";
}

TEST(Strips, AreAsLongAsTheirCards) {
    const auto parent = stage::Container::make();
    const auto strip = RowScrollContainer::make(*parent, {0, 0, 400, 250}, 1);
    strip->padding.left = 10;
    strip->spacing = 15;
    for (int i = 0; i < 4; ++i) strip->addChild(box(200, 100));
    EXPECT_EQ(strip->actualWidth(), 855);
    strip->setScrollPosOnAxis(1000);
    EXPECT_EQ(strip->scrollPosOnAxis(), 455);

    const auto grid = ColumnScrollContainer::make(*parent, {0, 0, 400, 250});
    grid->columns = 2;
    grid->spacing = 10;
    grid->padding.bottom = 50;
    for (int i = 0; i < 5; ++i) grid->addChild(box(100, 100));
    EXPECT_EQ(grid->actualHeight(), 380);
}

}  // namespace
}  // namespace screens
