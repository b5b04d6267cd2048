#include "screens/clip_event_handler.h"

#include <future>
#include <map>
#include <thread>

#include "assets/simple_assets.h"
#include "base/text.h"
#include "reel/anim_control.h"
#include "screens/button_effects.h"
#include "screens/popup_refresh_game.h"
#include "screens_fixture.h"
#include "tests/platform/hidden_window.h"

namespace screens {
namespace {

struct TestPopup : ClipEventHandler {
    TestPopup(game::CorvaneContext& context, const std::string& name, std::vector<PageButton> buttons)
        : ClipEventHandler(context, {.id = name}) {
        buttons_ = std::move(buttons);
    }

    std::function<void()> building = [] {};
    int firstTimes = 0, times = 0, ends = 0;
    using ClipEventHandler::description_, ClipEventHandler::setDefaultButton;
    stage::DisplayObject* tapped = nullptr;
    void selectItemObj(stage::DisplayObject& object) override { tapped = &object; }

private:
    void initFirstTime() override { ++firstTimes; }
    void initEveryTime() override {
        ++times;
        building();
    }
    void removeConnections() override { ++ends; }
};

struct PopupTest : ScreensTest {
    std::string taps;

    void SetUp() override { views.switchView("mapView"); }
    std::shared_ptr<TestPopup> make(const char* name) {
        draw(name, {{"btn_close", 300, 0}, {"left", 100, 100}, {"right", 220, 100}});
        return std::make_shared<TestPopup>(
            game, name,
            std::vector<PageButton>{{"btn_close"}, {"left", [this] { taps += "left "; }}, {"right", [this] { taps += "right "; }}});
    }
};

TEST_F(PopupTest, OneThatCantBeBuiltDoesntLockThePlayerOut) {
    const auto popup = make("shop");
    bool closed = false;
    popup->afterClose([&] { closed = true; });
    popup->building = [] { throw std::runtime_error("no prices"); };
    popup->open();
    EXPECT_FALSE(popup->isOpen());
    EXPECT_TRUE(views.scrimStack().empty());
    EXPECT_EQ(game.popupLayer->childCount(), 0u);
    platform->step(100);
    EXPECT_TRUE(closed);
    popup->building = [] {};
    popup->open();
    EXPECT_TRUE(popup->isVisible());
}

TEST_F(PopupTest, OpensAndClosesAgainAndAgain) {
    const auto popup = make("shop");
    const auto clip = system.uiFactory->getMovieClip("shop");
    stage::Rect place;
    for (int show = 1; show <= 3; ++show) {
        popup->open();
        platform->step(1000);
        const stage::Rect now = clip->bounds(*game.stage);
        if (show == 1) place = now;
        EXPECT_EQ(now, place);
        EXPECT_NEAR(now.x + now.width / 2, 1024, 2);
        EXPECT_NEAR(now.y + now.height / 2, 768 + 5 * 1.6, 2) << "five units below the middle";
        EXPECT_EQ(clip->alpha, 1);
        taps.clear();
        tapButton("shop", "left");
        EXPECT_EQ(taps, "left ");
        platform->step(300);
        tapButton("shop", "btn_close");
        platform->step(600);
        EXPECT_FALSE(popup->isOpen());
        EXPECT_EQ(views.numHarness(), 1u);
        EXPECT_EQ(popup->ends, show);
        EXPECT_EQ(std::count(sounds.played.begin(), sounds.played.end(), "snd_popup_dismissed"), show);
    }
    EXPECT_EQ(popup->firstTimes, 1);
    EXPECT_EQ(popup->times, 3);
}

TEST_F(PopupTest, ComesAndGoesByItsFramesIfItHasThem) {
    const auto popup = make("shop");
    stage::Symbol symbol = system.uiFactory->getMovieClip("shop")->symbol();
    symbol.frames = 12;
    symbol.labels = {{"in", 1}, {"still", 5}, {"out", 9}};
    const auto mask = std::make_shared<stage::Symbol>(stage::Symbol{.frames = 12}), other = std::make_shared<stage::Symbol>();
    symbol.placements.push_back({.name = "mask0", .poses = {{1, {}}}, .content = stage::SymbolPart(mask)});
    symbol.placements.push_back({.name = "mask1", .poses = {{1, {}}}, .content = stage::SymbolPart(other)});
    for (stage::Placement& part : symbol.placements) part.lastFrame = symbol.frames;
    const auto clip = stage::Clip::make(std::make_shared<stage::Symbol>(symbol));
    system.uiFactory->setMovieClip("shop", clip);
    popup->open();
    platform->step(100);
    EXPECT_EQ(clip->currentLabel(), "in");
    EXPECT_EQ(clip->alpha, 1);
    platform->step(2000);
    EXPECT_EQ(clip->currentLabel(), "still");
    EXPECT_EQ(clip->child<stage::Clip>("mask0")->currentFrame(), clip->currentFrame());
    tapButton("shop", "btn_close");
    platform->step(100);
    EXPECT_EQ(clip->currentLabel(), "out");
    platform->step(500);
    EXPECT_FALSE(popup->isOpen());
}

TEST_F(PopupTest, IsThereAtOnceOnSlowDevices) {
    const auto popup = make("shop");
    game.isDeviceLowEnd = true;
    popup->open();
    platform->step(100);
    const auto clip = system.uiFactory->getMovieClip("shop");
    EXPECT_EQ(clip->alpha, 1);
    EXPECT_NEAR(clip->bounds(*game.stage).y + clip->bounds(*game.stage).height / 2, 768 + 5 * 1.6, 2);
    popup->slideOutThenClose();
    platform->step(100);
    EXPECT_FALSE(popup->isOpen());
    EXPECT_EQ(game.pauseAnimControl->durationModifier, 1) << "all else takes its time";
}

TEST_F(PopupTest, ButtonsOfOneNameAreToldApart) {
    const auto popup = make("shop");
    const auto clip = system.uiFactory->getMovieClip("shop");
    popup->building = [&] {
        for (const char* name : {"left", "right"}) {
            auto* const button = clip->child<stage::Clip>(name);
            popup->control().disconnectItem(*button);
            popup->connectButton(*button, {.passEvent = true});
        }
    };
    popup->open();
    platform->step(1000);
    tapButton("shop", "right");
    EXPECT_EQ(popup->tapped, clip->childByName("right"));
    EXPECT_EQ(taps, "");
}

TEST_F(PopupTest, TheSecondHalfOfADoubleTapPressesNothing) {
    const auto popup = make("shop");
    popup->open();
    platform->step(1000);
    const stage::Rect button = system.uiFactory->getMovieClip("shop")->childByName("left")->bounds(*game.stage);
    const stage::Point place{button.x + button.width / 2, button.y + button.height / 2};
    popup->close();
    game.stage->pointerPressed(place);
    game.stage->pointerReleased(place);
    popup->open();
    for (const auto& [wait, heard] : {std::pair(250, ""), {350, "left "}}) {
        platform->step(wait);
        game.stage->pointerPressed(place);
        game.stage->pointerReleased(place);
        EXPECT_EQ(taps, heard);
    }
}

TEST_F(PopupTest, TakesOneTapIn300Milliseconds) {
    const auto popup = make("bank");
    popup->open();
    platform->step(1000);
    tapButton("bank", "left");
    platform->step(100);
    tapButton("bank", "left");
    platform->step(200);
    tapButton("bank", "left");
    EXPECT_EQ(taps, "left left ");
}

TEST_F(PopupTest, TwoQuickThumbsPressTwoButtonsOneAfterTheOther) {
    const auto popup = make("bank");
    popup->open();
    platform->step(1000);
    for (const char* const button : {"left", "right", "right", "left"}) tapButton("bank", button);
    EXPECT_EQ(taps, "left right left ");
    platform->step(1000);
    EXPECT_EQ(taps, "left right left ");

    taps.clear();
    popup->description_.costs = {"right"};
    for (const char* const button : {"left", "right", "left", "btn_close", "right"}) tapButton("bank", button);
    platform->step(1000);
    EXPECT_EQ(taps, "left right left ") << "then the popup has gone";
}

TEST_F(PopupTest, WhatLiesBehindAPopupCanBeTappedAsSoonAsThatIsAnswered) {
    const auto bank = make("bank"), shop = make("shop");
    bank->open();
    platform->step(1000);
    std::map<std::string, stage::Point> places;  // of the buttons of both
    for (const char* const button : {"btn_close", "left", "right"})
        places[button] = clips::FindChild::byName(button, platform->stage.get())->toGlobal({50, 20});
    const auto closeShop = [&] {
        taps.clear();
        shop->open();
        platform->step(1000);
        tap(places["btn_close"]);
        platform->step(100);
    };
    closeShop();
    tap(places["left"]);
    platform->step(200);
    tap(places["right"]);
    EXPECT_EQ(taps, "left right ") << "the picture of the other one still slides out";
    platform->step(1500);
    EXPECT_EQ(taps, "left right ");

    closeShop();
    platform->step(150);
    tap(places["btn_close"]);
    platform->step(1500);
    EXPECT_TRUE(bank->isVisible()) << "that was a double tap";

    taps.clear();
    shop->open();
    platform->step(1000);
    platform->stage->pointerPressed(places["left"]);
    shop->slideOutThenClose();
    platform->step(100);
    platform->stage->pointerReleased(places["left"]);
    platform->step(100);
    tap(places["right"]);
    EXPECT_EQ(taps, "right ") << "the finger had come down on what has gone by itself";
}

TEST_F(PopupTest, AGameThatPlaysByItselfPressesTheDefaultButton) {
    const auto popup = make("shop");
    popup->setDefaultButton("btn_close");
    game.isAutoPlayEnabled = true;
    for (const bool clicks : {false, true}) {
        game.isAutoClickEnabled = clicks;
        popup->open();
        platform->step(4900);
        EXPECT_TRUE(popup->isVisible());
        platform->step(200);
        EXPECT_EQ(popup->isVisible(), !clicks);
        popup->close();
    }
}

TEST_F(PopupTest, AButtonIsDownAsLongAsAFingerRestsOnIt) {
    const auto popup = make("shop");
    popup->open();
    platform->step(1000);
    auto* const button = clips::FindChild::byName<stage::Clip>("left", system.uiFactory->getMovieClip("shop").get());
    const auto look = [&] {  // the topmost layer that shows
        std::string top;
        for (const auto& layer : button->children())
            if (layer->visible) top = layer->name;
        return top;
    };
    const auto at = [&](double x) { return button->toGlobal({x, 20}); };
    stage::Stage& stage = *platform->stage;
    stage.pointerMoved(at(50));
    EXPECT_EQ(look(), "over");
    stage.pointerPressed(at(50));
    EXPECT_EQ(look(), "down");
    stage.pointerMoved(at(52));
    EXPECT_EQ(look(), "down");
    stage.pointerMoved(at(-30));
    stage.pointerReleased(at(-30));
    EXPECT_EQ(look(), "up");
    EXPECT_EQ(taps, "");
    tap(at(50));
    EXPECT_EQ(look(), "down") << "long enough to be seen";
    platform->step(310);
    EXPECT_EQ(look(), "up");
    EXPECT_EQ(taps, "left ");
    tap(at(50));
    tapButton("shop", "right");
    platform->step(1000);
    EXPECT_EQ(look(), "up") << "another thumb has pressed another one";
}

TEST_F(PopupTest, APriceCountsOnceItCanHaveBeenRead) {
    const auto popup = make("shop");
    popup->description_.costs = {"left"};
    popup->open();
    platform->step(500);
    const auto* const price = clips::FindChild::byName<stage::Clip>("left", platform->stage.get());
    EXPECT_FALSE(price->counts);
    EXPECT_TRUE(clips::FindChild::byName("right", platform->stage.get())->counts);
    platform->stage->pointerMoved(price->toGlobal({50, 20}));
    platform->stage->pointerPressed(price->toGlobal({50, 20}));
    EXPECT_FALSE(clips::FindChild::byName("down", price)->visible) << "it doesn't look pressed either";
    platform->step(1000);
    platform->stage->pointerReleased(price->toGlobal({50, 20}));
    EXPECT_TRUE(price->counts);
    EXPECT_EQ(taps, "");
    tapButton("shop", "left");
    EXPECT_EQ(taps, "left ");

    popup->close();
    popup->open();
    platform->step(500);
    EXPECT_FALSE(price->counts);
    popup->disconnectButton("left");
    EXPECT_TRUE(price->counts) << "it is a picture now";
}

TEST_F(PopupTest, AButtonThatSlidesOffTheFingerIsMeantAndOneThatOnlyPassesBelowItIsNot) {
    const auto tapsWhile = [&](std::int64_t since) {
        const auto popup = make("shop");
        popup->open();
        platform->step(since);
        const auto* const button = clips::FindChild::byName("left", platform->stage.get());
        const stage::Point finger = button->toGlobal({50, 1});
        platform->stage->pointerPressed(finger);
        platform->step(80);
        EXPECT_FALSE(button->bounds(*platform->stage).contains(finger)) << since;
        platform->stage->pointerReleased(finger);
        popup->close();
        return std::exchange(taps, {});
    };
    EXPECT_EQ(tapsWhile(100), "");
    EXPECT_EQ(tapsWhile(245), "left ");
}

TEST_F(PopupTest, ANearMissSelectsTheNearestButton) {
    const auto popup = make("shop");
    popup->open();
    platform->step(1000);
    const struct {
        double dx, dy;
        const char* hits;
    } cases[] = {{50, -10, "left "}, {50, -14, "left "},  {50, -16, ""},    {50, 50, "left "},
                 {109, 20, "left "}, {111, 20, "right "}, {50, 20, "left "}};
    for (const auto& one : cases) {
        taps.clear();
        tapButton("shop", "left", one.dx, one.dy);
        EXPECT_EQ(taps, one.hits) << one.dx << ", " << one.dy;
        platform->step(300);
    }
    const auto shop = system.uiFactory->getMovieClip("shop");
    for (const auto& [slip, hits] : {std::pair{60, ""}, {20, "left "}}) {
        taps.clear();
        const stage::Point beside = shop->childByName("left")->toGlobal({50, -10});
        platform->stage->pointerPressed({beside.x, beside.y - slip});
        platform->stage->pointerReleased(beside);
        EXPECT_EQ(taps, hits) << "whoever strokes means no button";
        platform->step(300);
    }
    const auto group = stage::Container::make("group");
    shop->addChild(group);
    group->addChild(clips::FindChild::byName("left", shop.get())->shared());
    group->visible = false;
    taps.clear();
    tapButton("shop", "left", 50, -10);
    EXPECT_EQ(taps, "") << "nobody sees it";
    platform->step(300);
    group->visible = true;
    // Whoever came by with the mouse doesn't miss more often than others.
    platform->stage->pointerMoved(system.uiFactory->getMovieClip("shop")->toGlobal({150, 120}));
    platform->stage->pointerMoved({0, 0});
    taps.clear();
    tapButton("shop", "left", 50, -10);
    EXPECT_EQ(taps, "left ");
    platform->step(300);
    tapButton("shop", "btn_close", 116, 20);
    platform->step(700);
    EXPECT_TRUE(popup->isOpen());
    tapButton("shop", "btn_close", 110, 20);
    platform->step(700);
    EXPECT_FALSE(popup->isOpen()) << "also beyond the popup's edge";
}

TEST_F(PopupTest, ClosesItselfAndNotTheOneThatOpenedMeanwhile) {
    const auto a = make("shop"), b = make("bank");
    a->open();
    platform->step(1000);
    bool told = false;
    a->slideOutThenClose([&] { told = !a->isOpen(); });
    platform->step(200);
    b->open();
    platform->step(1000);
    EXPECT_FALSE(a->isOpen());
    EXPECT_TRUE(b->isOpen());
    EXPECT_TRUE(told);
    EXPECT_EQ(views.scrimStack().size(), 1u);
    tapButton("bank", "right");
    EXPECT_EQ(taps, "right ");
}

TEST_F(PopupTest, MayCloseAtAnyMoment) {
    const auto popup = make("shop");
    popup->building = [&] { popup->close(); };
    popup->open();
    EXPECT_FALSE(popup->isOpen());
    EXPECT_EQ(views.numHarness(), 1u);
    EXPECT_TRUE(views.scrimStack().empty());
    EXPECT_EQ(base::join(sounds.played, " "), "snd_popup_dismissed");

    draw("sudden", {{"now", 0, 0}});
    std::shared_ptr<TestPopup> sudden;
    sudden = std::make_shared<TestPopup>(game, "sudden", std::vector<PageButton>{{"now", [&] { views.clearStackUntil("mapView"); }}});
    sudden->open();
    platform->step(300);
    tapButton("sudden", "now");
    EXPECT_FALSE(sudden->isOpen());
    platform->step(1000);
    sudden->open();
    platform->step(1000);
    EXPECT_TRUE(sudden->isOpen()) << "nothing is left of the first time";
    EXPECT_TRUE(system.uiFactory->getMovieClip("sudden")->stage());
}

TEST_F(PopupTest, TheBackKeyClosesOneAfterTheOther) {
    const auto a = make("shop"), b = make("bank");
    EXPECT_FALSE(views.onBackButtonHandler());
    a->open();
    platform->step(600);
    b->open();
    platform->step(600);
    EXPECT_TRUE(views.onBackButtonHandler());
    platform->step(600);
    EXPECT_TRUE(a->isOpen());
    EXPECT_FALSE(b->isOpen());
    EXPECT_TRUE(views.onBackButtonHandler());
    platform->step(600);
    EXPECT_FALSE(a->isOpen());
    EXPECT_FALSE(views.onBackButtonHandler());

    a->open();
    platform->step(600);
    a->selectItem("some_tab");
    EXPECT_TRUE(views.onBackButtonHandler());
    platform->step(600);
    EXPECT_FALSE(a->isOpen());
}

TEST_F(PopupTest, WithoutItsArtItIsNotInTheWay) {
    auto missing = std::make_shared<TestPopup>(game, "popup_nowhere", std::vector<PageButton>{});
    missing->open();
    EXPECT_EQ(views.numHarness(), 1u);
    EXPECT_TRUE(views.scrimStack().empty());
}

TEST_F(PopupTest, LightRunsOverOneButtonAtATimeAndLeavesNothingBehind) {
    system.assetHash->putBitmapData("img_shine", stage::Picture::whole(std::make_shared<stage::Pixels>(30, 40, 0x80ffffff)));
    draw("shop", {{"left", 0, 0}, {"right", 200, 0}});
    const auto clip = system.uiFactory->getMovieClip("shop");
    game.topLayer->addChild(clip);
    auto& left = *clip->child<stage::Clip>("left");
    auto& right = *clip->child<stage::Clip>("right");
    const std::size_t parts = left.childCount();
    const stage::Rect box = left.bounds(*clip);
    ButtonEffects::makeButtonRollover(game, left, true);
    EXPECT_EQ(left.childCount(), parts) << "it has no mask";
    ButtonEffects::makeButtonRollover(game, left, true, true);
    platform->step(100);
    EXPECT_EQ(left.childCount(), parts + 1);
    EXPECT_EQ(left.bounds(*clip), box);
    ButtonEffects::makeButtonRollover(game, right, true, true);
    platform->step(50);
    EXPECT_EQ(left.childCount(), parts);
    ButtonEffects::makeButtonRollover(game, left, true);
    platform->step(50);
    EXPECT_EQ(right.childCount(), parts + 1) << "a button without light leaves it alone";
    platform->step(600);
    EXPECT_EQ(right.childCount(), parts);
}

TEST_F(PopupTest, TheRefreshPopupStartsOneRefresh) {
    draw("popup_system_error", {{"s_refresh_game_button", 100, 200}});
    int refreshes = 0, shown = 0;
    game.stage->addEventListener(frame::SystemContext::GAME_REFRESH_EVENT, [&] { ++refreshes; });
    game.dispatcher->addKeyListener("refresh.popup.shown", [&] { ++shown; });
    PopupRefreshGame::show(game);
    const auto pause = game.animControl->pause();
    platform->step(500);
    EXPECT_TRUE(PopupRefreshGame::getInstance(game).isVisible());
    for (int tap = 0; tap < 2; ++tap) tapButton("popup_system_error", "s_refresh_game_button");
    platform->step(1000);
    EXPECT_EQ(refreshes, 1);
    EXPECT_EQ(shown, 1);
    EXPECT_FALSE(PopupRefreshGame::getInstance(game).isVisible());
    EXPECT_EQ(views.numHarness(), 1u);
}

// Art is unpacked beside the game, as in a real run, and takes until the test lets it come.
struct LateArtTest : ScreensTest {
    static inline std::unique_ptr<base::TimeSource> timersTime;  // moves as far as the real one
    std::promise<void> come;
    std::shared_ptr<TestPopup> popup;
    std::shared_ptr<stage::Clip> clip;

    LateArtTest() : ScreensTest(inRealTime()) {
        views.switchView("mapView");
        const auto atlas = std::make_shared<stage::Pixels>(400, 300, [came = come.get_future().share()] {
            came.wait();
            return stage::Pixels::Premultiplied(400 * 300, 0xff00ff00);
        });
        const auto symbol = std::make_shared<stage::Symbol>(stage::Symbol{.linkageName = "shop"});
        symbol->placements.push_back(
            {.name = "border", .poses = {{1, {}}}, .content = stage::PicturePart{stage::Picture::whole(atlas), {}}});
        clip = stage::Clip::make(symbol);
        system.uiFactory->setMovieClip("shop", clip);
        popup = std::make_shared<TestPopup>(game, "shop", std::vector<PageButton>{{"btn_close"}});
    }
    static std::unique_ptr<platform::Platform> inRealTime() {
        auto platform = platform::Platform::headless();
        timersTime = std::exchange(platform->time, std::make_unique<base::RealTime>());
        platform::openHiddenWindow(*platform, 256, 192);
        return platform;
    }
    void SetUp() override {
        if (!platform->window) GTEST_SKIP() << "There is no graphics driver.";
    }
    bool isSeen() const { return clip->stage() && clip->parent()->visible; }
    void turn() const {
        constexpr int frame = 5;
        std::this_thread::sleep_for(std::chrono::milliseconds(frame));
        static_cast<base::SteppedTime&>(*timersTime).step(frame);
        platform->turn(frame);
        platform->window->draw();
    }
    template <class Fits>
    bool turnUntil(Fits fits) const {
        constexpr int most = 2000;  // ten seconds; it takes some turns
        for (int turns = 0; turns < most && !fits(); ++turns) turn();
        return fits();
    }
};

TEST_F(LateArtTest, APopupShowsWhenItCanBeDrawnAndHoldsUpNothingUntilThen) {
    popup->open();
    popup->open();
    for (int i = 0; i < 10; ++i) turn();
    EXPECT_EQ(popup->times, 1) << "it is built";
    EXPECT_FALSE(isSeen());
    EXPECT_EQ(views.scrimStack().size(), 1u);
    come.set_value();
    ASSERT_TRUE(turnUntil([this] { return isSeen(); }));
    EXPECT_EQ(sounds.played, std::vector<std::string>{"snd_popup_appears"});
}

enum class Before { onlyPoints, tapsOn, holds };
struct HurryTest : LateArtTest, testing::WithParamInterface<Before> {};

TEST_P(HurryTest, WhoIsTappingAsItComesMeansNothingOfItAndAMouseThatWaitsThereDoes) {
    int heard = 0;
    popup = std::make_shared<TestPopup>(game, "shop", std::vector<PageButton>{{"left", [&] { ++heard; }}});
    popup->description_.slides = false;
    const auto button = stage::Clip::make(std::make_shared<stage::Symbol>(stage::Symbol{.linkageName = "left"}));
    button->name = "left";
    button->drawing.rectangle({0, 0, 100, 100}, 0xff, 1);
    clip->addChild(button);
    popup->open();
    for (int i = 0; i < 100; ++i) turn();
    const stage::Rect box = button->bounds(*game.stage);
    const stage::Point place{box.x + 50, box.y + 50};
    game.stage->pointerMoved(place);
    if (GetParam() == Before::holds) game.stage->pointerPressed(place);
    come.set_value();
    ASSERT_TRUE(turnUntil([&] {
        if (GetParam() == Before::tapsOn && !isSeen()) game.stage->tap(place);
        return isSeen();
    }));
    if (GetParam() == Before::holds) game.stage->pointerReleased(place);
    game.stage->tap(place);
    EXPECT_EQ(heard, GetParam() == Before::onlyPoints ? 1 : 0);
}

INSTANTIATE_TEST_SUITE_P(MouseAndFinger, HurryTest, testing::Values(Before::onlyPoints, Before::tapsOn, Before::holds));

TEST_F(LateArtTest, APopupThatIsClosedBeforeAnybodySawItStaysAway) {
    popup->open();
    turn();
    bool closed = false;
    popup->slideOutThenClose([&] { closed = true; });
    come.set_value();
    bool seen = false;
    ASSERT_TRUE(turnUntil([&] {
        seen = seen || isSeen();
        return closed;
    }));
    EXPECT_FALSE(seen);
    EXPECT_TRUE(views.scrimStack().empty());
    EXPECT_EQ(game.popupLayer->childCount(), 0u);
    popup->open();
    EXPECT_TRUE(turnUntil([this] { return isSeen(); })) << "it hadn't waited for its art";
}

}  // namespace
}  // namespace screens
