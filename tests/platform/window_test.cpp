#include "platform/window.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

#include "platform/dialogs.h"
#include "stage/bitmap.h"
#include "stage/painter.h"
#include "tests/platform/hidden_window.h"

// These run in a window that nobody sees. They need a graphics driver, which the game's own set-up installs.
namespace platform {
namespace {

struct WindowTest : testing::Test {
    std::unique_ptr<base::TimeSource> steppedTime;  // after `playInRealTime`
    std::unique_ptr<Platform> platform = Platform::headless();
    std::vector<std::string> heard;

    // Only there anything is made beside the game.
    void playInRealTime() { steppedTime = std::exchange(platform->time, std::make_unique<base::RealTime>()); }
    template <class Fits>
    bool drawUntil(Fits fits) const {
        constexpr int most = 2000;  // ten seconds; it takes some frames
        for (int frames = 0; frames < most; ++frames) {
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            if (fits(platform->window->draw())) return true;
        }
        return false;
    }
    void open(int width, int height) {
        openHiddenWindow(*platform, width, height);
        if (!platform->window) GTEST_SKIP() << "There is no graphics driver.";
        for (const char* type : {"mouseDown", "mouseUp", "keyDown"})
            platform->stage->addEventListener(type, [this](stage::Event& event) {
                const bool key = event.type == "keyDown";
                heard.push_back(
                    event.type + " " +
                    (key ? std::to_string(event.keyCode)
                         : std::to_string(std::lround(event.position.x)) + "," + std::to_string(std::lround(event.position.y))));
            });
    }
    void press(int x, int y) {
        for (const auto type : {SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP}) {
            SDL_Event event{};
            event.type = type;
            event.button.button = SDL_BUTTON_LEFT;
            event.button.x = x;
            event.button.y = y;
            SDL_PushEvent(&event);
        }
        platform->step(17);
    }
    void type(SDL_Keycode key, Uint16 with = KMOD_NONE) {
        SDL_Event event{};
        event.type = SDL_KEYDOWN;
        event.key.keysym.mod = with;
        event.key.state = SDL_PRESSED;
        event.key.keysym.sym = key;
        SDL_PushEvent(&event);
        platform->step(17);
    }
};

// A window that is wider than the stage may be: boards stand at the sides, and nobody hears of taps on them.
TEST_F(WindowTest, TellsTheStageWhatPeopleDoInItsOwnUnits) {
    open(600, 288);
    if (IsSkipped()) return;
    EXPECT_EQ(platform->stage->stageHeight(), 1152);
    press(44 + 256, 144);
    press(44, 0);
    press(43, 0);
    press(590, 144);
    type(SDLK_a);
    type(SDLK_ESCAPE);
    EXPECT_THAT(heard, testing::ElementsAre("mouseDown 1024,576", "mouseUp 1024,576", "mouseDown 0,0", "mouseUp 0,0", "keyDown 65",
                                            "keyDown 27", "keyDown 16777238"));
    const auto picture = platform->window->picture();
    for (const int x : {20, 580}) EXPECT_GT(picture->get(x, 100) & 0xff0000, 0x400000) << "wood at " << x;
}

TEST_F(WindowTest, HearsTwoThumbsAndWhoeverSlipsOntoTheBoards) {
    open(600, 288);
    if (IsSkipped()) return;
    platform->device.touchType = "finger";
    const auto finger = [](SDL_EventType type, SDL_FingerID id, float x) {
        SDL_Event event{};
        event.tfinger = {.type = static_cast<Uint32>(type), .fingerId = id, .x = x / 600, .y = .5};
        SDL_PushEvent(&event);
    };
    finger(SDL_FINGERDOWN, 0, 300);
    finger(SDL_FINGERDOWN, 1, 300 + 64);
    finger(SDL_FINGERUP, 0, 300);
    finger(SDL_FINGERUP, 1, 300 + 64);
    for (const float x : {34, 20}) {
        finger(SDL_FINGERDOWN, 2, x);
        finger(SDL_FINGERUP, 2, x);
    }
    platform->step(17);
    EXPECT_THAT(heard, testing::ElementsAre("mouseDown 1024,576", "mouseUp 1024,576", "mouseDown 1280,576", "mouseUp 1280,576",
                                            "mouseDown -40,576", "mouseUp -40,576"));
}

TEST_F(WindowTest, PastesIntoTheFieldThatHasTheFocus) {
    open(512, 384);
    if (IsSkipped()) return;
    const auto field = stage::TextField::make();
    field->input = true;
    platform->stage->addChild(field);
    platform->stage->setFocus(field);
    platform->application->setClipboard("ABCD");
    type(SDLK_v, KMOD_LCTRL);
    type(SDLK_v);  // its letter comes as an event of its own
    EXPECT_EQ(field->text(), "ABCD");
}

TEST_F(WindowTest, OpensAlsoWithADamagedIcon) {
    constexpr const char* icon = "deploy_ipad1/images/img_window_icon.png";
    std::string bytes = platform->files->read(Folder::package, icon).value();
    bytes.at(34) ^= 1;  // the length of a chunk
    const std::filesystem::path package = *platform->files->path(Folder::storage, "package");
    ASSERT_TRUE(platform->files->write(Folder::storage, std::string("package/") + icon, bytes));
    const auto before = std::exchange(platform, Platform::headless(1, package));
    open(640, 480);
}

TEST_F(WindowTest, KeepsTheStageStillWhileADialogShows) {
    open(512, 384);
    if (IsSkipped()) return;
    platform->dialogs->show({"Connection lost", "Try again?", {"Quit", "Retry"}, {}});
    press(256, 192);
    type(SDLK_RETURN);
    EXPECT_EQ(platform->dialogs->current(), nullptr);
    EXPECT_THAT(heard, testing::IsEmpty());
}

TEST_F(WindowTest, FillsTheScreenAsLongAsTheStageWantsIt) {
    open(512, 384);
    if (IsSkipped()) return;
    const auto fillsTheScreen = [] { return (SDL_GetWindowFlags(SDL_GL_GetCurrentWindow()) & SDL_WINDOW_FULLSCREEN) != 0; };
    SDL_Rect screen{};
    SDL_GetDisplayBounds(0, &screen);
    platform->stage->setFullScreen(true);
    platform->step(17);
    EXPECT_TRUE(fillsTheScreen());
    EXPECT_EQ(platform->window->picture()->width(), screen.w);
    press(screen.w / 2, screen.h / 2);
    EXPECT_THAT(heard, testing::ElementsAre("mouseDown 1024,768", "mouseUp 1024,768"));
    platform->stage->setFullScreen(false);
    platform->step(17);
    EXPECT_FALSE(fillsTheScreen());
}

TEST_F(WindowTest, TakesTheSizeOfAnotherDevice) {
    open(512, 384);
    if (IsSkipped()) return;
    platform->window->resize(640, 360);
    platform->step(17);
    EXPECT_EQ(platform->window->picture()->width(), 640);
    EXPECT_EQ(platform->window->picture()->height(), 360);
}

// It saves the battery. Whatever changes what is seen must still show at once.
TEST_F(WindowTest, DrawsOnlyWhatIsNew) {
    open(256, 192);
    if (IsSkipped()) return;
    const auto pixels = std::make_shared<stage::Pixels>(8, 8, 0xffff0000);
    const auto bitmap = stage::Bitmap::make(stage::Picture::whole(pixels));
    platform->stage->addChild(bitmap);
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"the start", [] {}},
        {"a move", [&] { bitmap->x = 100; }},
        {"a blur", [&] { bitmap->filters = {stage::Filter::blur(20, 20)}; }},
        {"another blur", [&] { bitmap->filters = {stage::Filter::blur(20, 40)}; }},
        {"new picture data",
         [&] {
             pixels->fill({0, 0, 8, 8}, 0xff00ff00);
         }},
        {"another picture at the same place", [&] { bitmap->picture = stage::Picture::whole(std::make_shared<stage::Pixels>(8, 8)); }},
        {"a dialog",
         [&] {
             platform->dialogs->show({"Connection lost", "Try again?", {"Retry"}, {}});
         }},
        {"its end", [&] { platform->dialogs->press("Retry"); }},
        {"a picture that nobody has seen", [&] { platform->window->picture(); }},
        {"a window that was covered",
         [] {
             SDL_Event event{};
             event.type = SDL_WINDOWEVENT;
             event.window.event = SDL_WINDOWEVENT_EXPOSED;
             SDL_PushEvent(&event);
         }},
    };
    for (const auto& [what, change] : changes) {
        change();
        platform->step(17);
        EXPECT_TRUE(platform->window->draw()) << what;
        for (int i = 0; i < 3; ++i) platform->window->draw();  // letters may become sharp
        EXPECT_FALSE(platform->window->draw()) << what;
    }
}

TEST_F(WindowTest, WhatMovesInTheShadeOfAPopupIsDrawnNowAndThen) {
    open(256, 192);
    if (IsSkipped()) return;
    const auto make = [this] {
        const auto bitmap = stage::Bitmap::make(stage::Picture::whole(std::make_shared<stage::Pixels>(200, 200, 0xffff0000)));
        platform->stage->addChild(bitmap);
        return bitmap;
    };
    const auto map = make();
    const auto scrim = stage::Container::make();
    scrim->drawing.rectangle({-1000, 0, 4048, 1536}, 0, 0.6);
    platform->stage->addChild(scrim);
    const auto popup = make();
    const auto picturesOf = [this](stage::DisplayObject& moving) {
        int drawn = 0;
        for (int i = 0; i < 60; ++i) {
            moving.x += 10;
            drawn += platform->window->draw();
        }
        return drawn;
    };
    EXPECT_EQ(picturesOf(*popup), 60);
    EXPECT_EQ(picturesOf(*map), 10);
    for (int i = 0; i < 6; ++i) platform->window->draw();
    EXPECT_FALSE(platform->window->draw()) << "where it has stopped is seen, too";
    scrim->drawing.hole({100, 100, 200, 200});
    EXPECT_EQ(picturesOf(*map), 60) << "a lesson shows it";
}

// The graphics card and the painter in main memory must show the same.
TEST_F(WindowTest, LooksLikeAPictureMadeWithoutIt) {
    open(256, 192);
    if (IsSkipped()) return;
    stage::Stage& stage = *platform->stage;
    stage.drawing.rectangle({0, 0, 2048, 1536}, 0x3fb9fa);
    const auto large = std::make_shared<stage::Pixels>(2048, 1536, 0xff3fb9fa);  // it goes to the card in pieces
    for (int y = 0; y < 1536; y += 24) large->fill({0, double(y), double(y), 12}, 0xfffff7e6);
    const auto wall = stage::Bitmap::make(stage::Picture::whole(large));
    wall->scaleX = wall->scaleY = 8;  // a pixel for each of the window
    wall->x = -3000;
    wall->y = -3300;
    wall->rotation = 2;
    stage.addChild(wall);
    const auto plate = [&](double x, double y, stage::Argb rgb) {
        auto group = stage::Container::make();
        group->drawing.rectangle({0, 0, 400, 300}, 0x4a1f0d, 1, 90);
        group->drawing.rectangle({40, 40, 320, 220}, rgb, 1, 60);
        group->x = x;
        group->y = y;
        stage.addChild(group);
        return group;
    };
    plate(100, 100, 0x7fd52b)->alpha = 0.5;
    plate(600, 100, 0xf9574a)->filters = {stage::Filter::blur(60, 30)};
    plate(1100, 100, 0xffc42e)->filters = {stage::Filter::glow(0xff00ffff, 50, 50, 3)};
    plate(1600, 100, 0xfff7e6)->rotation = 20;
    plate(100, 600, 0x7fd52b)->blendMode = stage::BlendMode::multiply;
    plate(600, 600, 0x7fd52b)->blendMode = stage::BlendMode::difference;
    plate(1100, 600, 0xf9574a)->colour = stage::ColourTransform::paint(0xffffff);
    auto masked = plate(1500, 600, 0x7fd52b), mask = plate(1600, 700, 0);
    masked->setMask(mask);

    const auto window = platform->window->picture();
    stage::Pixels memory(256, 192, 0xff000000);
    stage::drawInto(memory, stage, stage::Matrix::scaling(0.125, 0.125));
    int different = 0;
    for (int y = 0; y < 192; ++y)
        for (int x = 0; x < 256; ++x)
            for (const int shift : {0, 8, 16})
                if (std::abs(static_cast<int>(window->get(x, y) >> shift & 255) - static_cast<int>(memory.get(x, y) >> shift & 255)) > 16) {
                    ++different;
                    break;
                }
    EXPECT_LT(different, 256 * 192 / 200);
}

// Green, and as large as the screen: it takes longer than a frame.
struct Packed {
    std::atomic<int> unpacked = 0;
    std::thread::id where{};
    std::shared_ptr<stage::Bitmap> bitmap = stage::Bitmap::make(stage::Picture::whole(std::make_shared<stage::Pixels>(2048, 1152, [this] {
        ++unpacked;
        where = std::this_thread::get_id();
        return stage::Pixels::Premultiplied(2048 * 1152, 0xff00ff00);
    })));
};

TEST_F(WindowTest, APictureThatWasBroughtAheadIsDrawnWithoutFurtherWork) {
    playInRealTime();
    open(256, 192);
    if (IsSkipped()) return;
    const Packed packed;
    platform->stage->addChild(packed.bitmap);
    packed.bitmap->visible = false;
    bool ready = false;
    platform->window->prepare(*packed.bitmap, base::whenAllLetGo([&ready] { ready = true; }));
    ASSERT_TRUE(drawUntil([&ready](bool) { return ready; }));
    EXPECT_NE(packed.where, std::this_thread::get_id());
    packed.bitmap->picture.pixels->giveBack();
    packed.bitmap->visible = true;
    EXPECT_EQ(platform->window->picture()->get(20, 20), 0xff00ff00);
    EXPECT_EQ(packed.unpacked, 1);
}

TEST_F(WindowTest, TheLastPictureStaysUntilAllOfTheNextOneIsThere) {
    playInRealTime();
    open(256, 192);
    if (IsSkipped()) return;
    EXPECT_TRUE(platform->window->draw());
    const Packed packed;
    platform->stage->addChild(packed.bitmap);
    EXPECT_FALSE(platform->window->draw());
    ASSERT_TRUE(drawUntil([](bool drawn) { return drawn; }));
    EXPECT_NE(packed.where, std::this_thread::get_id());
    EXPECT_EQ(packed.unpacked, 1);
}

// To a page they come one by one.
TEST_F(WindowTest, NoPictureWaitsForFilesThatAreOnTheirWay) {
    playInRealTime();
    open(256, 192);
    if (IsSkipped()) return;
    static constexpr stage::Argb green = 0xff00ff00, red = 0xffff0000;
    std::atomic<bool> here = false;
    const auto late = stage::Bitmap::make(stage::Picture::whole(std::make_shared<stage::Pixels>(
        2048, 1152, [&here] { return stage::Pixels::Premultiplied(here ? 2048 * 1152 : 0, green); }, [&here] { return here.load(); })));
    const auto prompt = stage::Bitmap::make(stage::Picture::whole(std::make_shared<stage::Pixels>(200, 200, red)));
    platform->stage->addChild(late);
    platform->stage->addChild(prompt);
    bool ready = false;
    platform->window->prepare(*late, base::whenAllLetGo([&ready] { ready = true; }));
    EXPECT_TRUE(platform->window->draw());
    EXPECT_EQ(platform->window->picture()->get(20, 20), red);
    EXPECT_EQ(platform->window->picture()->get(100, 100), 0xff000000);
    EXPECT_EQ(late->picture.pixels->get(0, 0), 0u) << "whoever reads it finds it clear";
    EXPECT_FALSE(ready);
    here = true;
    ASSERT_TRUE(drawUntil([&ready](bool) { return ready; }));
    EXPECT_EQ(platform->window->picture()->get(100, 100), green);
    EXPECT_EQ(late->picture.pixels->get(0, 0), green);
}

TEST_F(WindowTest, APictureInOtherColoursShowsAlsoWhenItsFileComesLate) {
    playInRealTime();
    open(256, 192);
    if (IsSkipped()) return;
    std::atomic<bool> here = false;
    const auto late = stage::Bitmap::make(stage::Picture::whole(std::make_shared<stage::Pixels>(
        200, 200, [&here] { return stage::Pixels::Premultiplied(here ? 200 * 200 : 0, 0xff00ff00); }, [&here] { return here.load(); })));
    late->filters = {stage::Filter::grey()};
    platform->stage->addChild(late);
    platform->window->draw();
    here = true;
    EXPECT_TRUE(drawUntil([this](bool) { return platform->window->picture()->get(20, 20) == 0xffb7b7b7; }));
}

}  // namespace
}  // namespace platform
