#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "stage/clip.h"
#include "stage/library.h"
#include "stage/painter.h"
#include "stage/text_field.h"
#include "tools/art/atlas.h"
#include "tools/art/drawing.h"
#include "tools/art/files.h"
#include "tools/art/page.h"
#include "tools/art/rendering.h"
#include "tools/art/screen.h"
#include "tools/art/sharing.h"

namespace {

using testing::HasSubstr;

// Each letter is half as wide as it is high.
struct PlainFonts : stage::Fonts {
    stage::LineHeight height(const stage::TextFormat& format) override { return {format.size * .8, format.size * .2}; }
    double width(std::string_view text, const stage::TextFormat& format) override { return double(text.size()) * format.size / 2; }
    void draw(stage::Pixels&, stage::Point, double, std::string_view, const stage::TextFormat&) override {}
};

// A kit with one plate that stretches, a button, and one icon.
class ArtCompiler : public testing::Test {
protected:
    ArtCompiler() {
        std::filesystem::create_directories(folder_);
        write("icons.json",
              "{\n\t\"icons\": {\n\t\t\"dot\": {\n\t\t\t\"body\": \"<circle cx=\\\"16\\\" cy=\\\"16\\\" r=\\\"8\\\" "
              "fill=\\\"#f00\\\"/>\"\n\t\t}\n\t}\n}\n");
        write("kit.svg", R"svg(<svg xmlns="http://www.w3.org/2000/svg" width="50" height="50" viewBox="0 0 100 100">
            <style>.words { font-family: Fredoka; fill: #123456; text-anchor: middle }</style>
            <defs>
              <g id="plate" data-size="100 40" data-smallest="60 40"><rect x="-50" y="-20" width="100" height="40" rx="20"/></g>
              <g id="button" data-size="100 40" font-size="20">
                <use data-name="up" href="#plate"/><use data-slot="icon" href="icon:none" x="-30" width="32"/>
                <text data-name="txt_label" class="words" data-box="60">Go</text>
              </g>
            </defs></svg>)svg");
    }
    ~ArtCompiler() override { std::filesystem::remove_all(folder_); }

    void write(const char* name, std::string_view text) { std::ofstream(folder_ / name) << text; }

    std::shared_ptr<stage::Clip> clip(const std::string& inside) {
        write("drawing.svg",
              R"svg(<svg xmlns="http://www.w3.org/2000/svg" width="50" height="50" viewBox="0 0 100 100">)svg" + inside + "</svg>");
        const art::Kit kit(folder_);
        const art::Icons icons(folder_ / "icons.json");
        screen_ = art::compile(*art::expand(folder_ / "drawing.svg", kit, icons), fonts_);
        return stage::Clip::make(screen_.symbols.at(0));
    }

    std::filesystem::path folder_ = std::filesystem::temp_directory_path() / ("zestoria-art-" + std::to_string(getpid()));
    PlainFonts fonts_;
    art::Screen screen_;
};

TEST_F(ArtCompiler, PartsGrowAndTheirChildrenAreFilled) {
    const auto popup = clip(R"svg(<g id="popup" transform="translate(500,500)">
        <rect class="area" data-name="border" x="-100" y="-50" width="200" height="100"/>
        <use data-name="btn_play" href="kit.svg#button" x="20" width="160" height="40" data-icon="dot" data-dye="0 120" data-label="Play"/></g>)svg");
    EXPECT_EQ(popup->childByName("border")->x, 0);
    EXPECT_EQ(popup->childByName("border")->width(), 100);
    auto* button = popup->child<stage::Clip>("btn_play");
    ASSERT_NE(button, nullptr);
    EXPECT_EQ(button->x, (100 + 20) / 2);  // from the corner of the border, in units of the game

    auto* up = button->child<stage::Clip>("up");
    ASSERT_NE(up, nullptr);
    EXPECT_NEAR(up->width(), 80, 1);
    EXPECT_NEAR(up->localBounds().width, 30, 1);  // kept small
    ASSERT_TRUE(up->symbol().stretch);
    auto* label = button->child<stage::TextField>("txt_label");
    ASSERT_NE(label, nullptr);
    EXPECT_EQ(label->text(), "Play");
    EXPECT_EQ(label->fieldWidth(), (60 + 60) / 2 + 2 * stage::TextField::margin);
    EXPECT_EQ(label->defaultFormat().colour, 0x123456u);
    EXPECT_EQ(label->defaultFormat().size, 10);

    stage::Pixels pixels(100, 50);
    stage::drawInto(pixels, *popup);
    EXPECT_EQ(pixels.get(60 - 30, 25), 0xff00ff00);  // the icon moved with its corner, and was dyed with its part
    EXPECT_EQ(pixels.get(90, 25), 0xff000000);
}

TEST_F(ArtCompiler, FramesPosesAndMasks) {
    const auto door = clip(R"svg(<g id="door" data-frames="shut opens:10 open">
        <rect data-name="frame" width="20" height="20" fill="#0f0"/>
        <g data-name="wing" data-mask="frame" data-poses="1; opens; open x=40"><rect width="60" height="20" fill="#00f"/></g>
        <rect data-name="lock" data-frame="shut-opens" width="4" height="4"/></g>)svg");
    EXPECT_EQ(door->totalFrames(), 12);
    EXPECT_EQ(door->childByName("wing")->x, 0);
    EXPECT_EQ(door->childByName("wing")->mask().get(), door->childByName("frame"));
    EXPECT_NE(door->childByName("lock"), nullptr);
    door->gotoAndStop(7);
    EXPECT_EQ(door->childByName("wing")->x, 10);
    door->gotoAndStop("open");
    EXPECT_EQ(door->childByName("wing")->x, 20);
    EXPECT_EQ(door->childByName("lock"), nullptr);
}

TEST_F(ArtCompiler, SaysWhatIsWrongAndWhere) {
    const std::pair<const char*, const char*> mistakes[] = {
        {"<rect/>", "nothing to compile"},
        {R"svg(<g id="a"><use href="kit.svg#lamp"/></g>)svg", "no part of this name"},
        {R"svg(<g id="a"><use href="icon:lamp" width="9"/></g>)svg", "no icon of this name"},
        {R"svg(<g id="a"><use href="kit.svg#button" data-icon="dot" data-colour="red"/></g>)svg", "\"data-colour\""},
        {R"svg(<g id="a"><g data-name="b" data-mask="c"/></g>)svg", "must stand before it"},
        {R"svg(<g id="a"><g data-name="b" data-poses="5 x=1"/></g>)svg", "has 1 frames"},
        {R"svg(<g id="a"><text data-name="b" font-size="9" fill="url(#x)">c</text></g>)svg", "plain colours"},
        {R"svg(<g id="a" transform="skewX(3)"><g transform="skewX(3)"><g data-name="b"/></g></g>)svg", "can only translate"},
    };
    for (const auto& [drawing, complaint] : mistakes) try {
            clip(drawing);
            ADD_FAILURE() << drawing;
        } catch (const art::Mistake& mistake) {
            EXPECT_THAT(mistake.what(), HasSubstr(complaint));
        }
}

// A place that nobody sees, beside one that everybody does
TEST_F(ArtCompiler, PlacesToTapCanBeTappedOnAPageToo) {
    const auto layOut = [&](std::uint32_t faint) -> std::string {
        stage::Pixels pixels(96, 48);
        pixels.fill({2, 2, 28, 44}, 0xffff8000);
        pixels.fill({34, 2, 60, 44}, faint << 24 | 0x888888);
        art::writeFile(folder_ / "package/button.png", art::png(pixels));
        try {
            art::layOutForPage(folder_ / "package", folder_ / "page", folder_ / "cache");
            return "";
        } catch (const std::exception& error) {
            return error.what();
        }
    };
    EXPECT_THAT(layOut(3), HasSubstr("button.png: It takes taps at 48, 16"));
    EXPECT_EQ(layOut(8), "");
}

// Many megabytes at once would hold up the game on their way to the graphics card.
TEST(Atlas, TakesNeighboursTogetherUntilItIsFull) {
    constexpr int sides[] = {900, 300, 800, 1200};
    const auto colour = [](int side) { return 0xff000000u + static_cast<unsigned>(side); };
    art::Atlas atlas;
    for (const int side : sides) atlas.add({std::make_shared<stage::Pixels>(side, side, colour(side))});
    const std::vector<art::Atlas::Place> places = atlas.pack();
    EXPECT_EQ(places[0].pixels, places[1].pixels);
    EXPECT_NE(places[1].pixels, places[2].pixels);
    EXPECT_NE(places[2].pixels, places[3].pixels);
    for (std::size_t i = 0; i < places.size(); ++i) EXPECT_EQ(places[i].pixels->get(places[i].x, places[i].y), colour(sides[i]));
}

// A plate that many popups show is in memory once, and what each has for itself stays its own.
TEST(SharedArt, IsThereOnceForAllScreens) {
    constexpr int plateSide = 80;
    std::vector<std::string> screens;
    for (const char* name : {"a", "b", "c", "d"}) {
        const auto atlas = std::make_shared<stage::Pixels>(plateSide + 10, plateSide, 0xff336699);
        atlas->fill({plateSide, 0, 10, 10}, 0xff000000u | static_cast<unsigned char>(name[0]));
        const auto popup = std::make_shared<stage::Symbol>();
        popup->linkageName = name;
        for (const stage::Picture& picture :
             {stage::Picture{atlas, 0, 0, plateSide, plateSide}, stage::Picture{atlas, plateSide, 0, 10, 10}})
            popup->placements.push_back({.poses = {{1, {}}}, .content = stage::PicturePart{picture, {}}});
        screens.push_back(stage::packScreen({popup}));
    }
    const std::vector<std::string> shared = art::shareAmong(screens);
    const std::string whole = stage::packLibrary(shared);
    // A page brings each atlas by itself.
    const stage::CutLibrary cut = stage::cutLibrary(whole);
    const auto atlas = [&](int number, int, int) { return cut.atlases.at(static_cast<std::size_t>(number)); };
    for (const auto& library : {stage::Library::read(whole, "shared.art"), stage::Library::read(cut.bytes, "cut.art", atlas)}) {
        const auto picture = [&](const char* name, std::size_t part) {
            return std::get<stage::PicturePart>(library->find(name)->placements.at(part).content).picture;
        };
        for (const char* name : {"a", "b", "c", "d"}) {
            const stage::Picture plate = picture(name, 0), own = picture(name, 1);
            EXPECT_EQ(plate.pixels, picture("a", 0).pixels);
            EXPECT_EQ(plate.pixels->get(plate.x + plateSide - 1, plate.y), 0xff336699);
            EXPECT_EQ(own.pixels->get(own.x, own.y), 0xff000000u | static_cast<unsigned char>(name[0]));
            EXPECT_LT(own.pixels->width() * own.pixels->height(), plateSide * plateSide);
        }
    }
    EXPECT_THROW(stage::Library::read(stage::packLibrary({shared[0]}), "alone.art")->find("a"), stage::ArtError);
}

}  // namespace
