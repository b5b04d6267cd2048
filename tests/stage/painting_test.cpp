#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "stage/bitmap.h"
#include "stage/clip.h"
#include "stage/container.h"
#include "stage/painter.h"
#include "stage/text_field.h"

namespace stage {
namespace {

constexpr Argb red = 0xffff0000, green = 0xff00ff00, blue = 0xff0000ff, white = 0xffffffff, black = 0xff000000;

struct Spot {
    int x, y;
    Argb colour;
};

std::shared_ptr<Shape> box(Rect area, Argb rgb, double opacity = 1) {
    auto shape = Shape::make();
    shape->drawing.rectangle(area, rgb & 0xffffff, opacity);
    return shape;
}

Picture picture(int width, int height, Argb colour) { return Picture::whole(std::make_shared<Pixels>(width, height, colour)); }

// Draws a scene on black and looks at a few spots. Channels may be off by 2: they are bytes, and some pass through several hands.
struct Scene {
    const char* name;
    std::function<void(Container&)> build;
    std::vector<Spot> spots;
};

class Scenes : public testing::TestWithParam<Scene> {};

TEST_P(Scenes, look) {
    const auto root = Container::make();
    GetParam().build(*root);
    Pixels target(40, 40, black);
    drawInto(target, *root);
    for (const Spot& spot : GetParam().spots) {
        const Argb found = target.get(spot.x, spot.y);
        for (const int shift : {0, 8, 16, 24})
            EXPECT_NEAR(static_cast<int>(found >> shift & 255), static_cast<int>(spot.colour >> shift & 255), 2)
                << "at " << spot.x << ", " << spot.y << " there is " << std::hex << found;
    }
}

const Scene scenes[] = {
    {"edges_are_sharp_on_whole_pixels_and_soft_between_them",
     [](Container& root) {
         root.addChild(box({5, 5, 10, 10}, red));
         root.addChild(box({20.5, 5, 10, 10}, red));
     },
     {{4, 10, black}, {5, 10, red}, {14, 10, red}, {15, 10, black}, {20, 10, 0xff800000}, {21, 10, red}, {30, 10, 0xff800000}}},
    {"round_corners_and_ellipses",
     [](Container& root) {
         root.drawing.rectangle({0, 0, 20, 20}, 0xff0000, 1, 8);
         root.drawing.ellipse({20, 20, 20, 20}, 0x00ff00);
     },
     {{0, 0, black}, {10, 0, red}, {10, 10, red}, {21, 21, black}, {30, 30, green}, {30, 22, green}}},
    {"a_border_is_a_ring_inside_its_area",
     [](Container& root) {
         root.drawing.border({5, 5, 30, 30}, 0x0000ff, 3, 1, 6);
     },
     {{4, 20, black}, {5, 20, blue}, {7, 20, blue}, {8, 20, black}, {20, 20, black}, {34, 20, blue}, {5, 5, black}}},
    {"a_hole_cuts_what_was_drawn_before_it",
     [](Container& root) {
         root.drawing.rectangle({0, 0, 40, 40}, 0xff0000);
         root.drawing.hole({10, 10, 20, 20}, 5);
         root.drawing.rectangle({18, 18, 4, 4}, 0x00ff00);
     },
     {{9, 20, red}, {10, 20, black}, {29, 20, black}, {30, 20, red}, {10, 10, red}, {20, 20, green}}},
    {"a_tiled_picture_repeats_inside_its_area",
     [](Container& root) {
         const Picture tile = picture(4, 4, red);
         tile.pixels->fill({0, 0, 2, 4}, green);
         root.drawing.picture(tile, {10, 10, 20, 20}, {}, true, false);
     },
     {{9, 15, black}, {12, 15, green}, {14, 15, red}, {16, 15, green}, {28, 28, green}, {30, 15, black}}},
    {"a_group_fades_as_one_picture",
     [](Container& root) {
         auto group = Container::make();
         group->addChild(box({0, 0, 30, 30}, red));
         group->addChild(box({10, 10, 30, 30}, green));
         group->alpha = 0.5;
         root.addChild(group);
     },
     {{5, 5, 0xff800000}, {20, 20, 0xff008000}, {35, 35, 0xff008000}}},
    {"a_picture_is_a_mask_by_its_opacity_and_does_not_show_itself",
     [](Container& root) {
         auto masked = box({0, 0, 40, 40}, red);
         auto mask = Bitmap::make(picture(20, 40, 0x8000ff00));
         masked->setMask(mask);
         root.addChild(mask);
         root.addChild(masked);
     },
     {{10, 10, 0xff800000}, {30, 10, black}}},
    {"a_moved_rectangle_is_a_mask",
     [](Container& root) {
         auto masked = box({0, 0, 40, 40}, red);
         auto mask = box({0, 0, 10, 10}, white);
         mask->x = 20;
         masked->setMask(mask);
         masked->x = 5;
         root.addChild(masked);
         root.addChild(mask);
     },
     {{19, 5, black}, {20, 5, red}, {29, 9, red}, {30, 5, black}, {25, 10, black}}},
    {"an_area_of_an_art_library_is_a_mask",
     [](Container& root) {
         auto masked = box({0, 0, 40, 40}, red);
         const auto area = Bitmap::make(picture(1, 1, 0));
         area->x = 20, area->scaleX = 10, area->scaleY = 10;
         auto mask = Container::make();
         mask->addChild(area);
         masked->setMask(mask);
         root.addChild(mask);
         root.addChild(masked);
     },
     {{19, 5, black}, {20, 5, red}, {29, 9, red}, {30, 5, black}, {25, 10, black}}},
    {"a_scroll_rectangle_clips_and_moves",
     [](Container& root) {
         auto list = Container::make();
         list->addChild(box({0, 0, 40, 20}, red));
         list->addChild(box({0, 20, 40, 20}, green));
         list->x = 10;
         list->scrollRect = Rect{0, 15, 20, 10};
         root.addChild(list);
     },
     {{9, 2, black}, {10, 2, red}, {10, 7, green}, {30, 2, black}, {15, 10, black}}},
    {"blend_modes",
     [](Container& root) {
         root.addChild(box({0, 0, 40, 40}, 0x804020));
         int x = 0;
         for (const BlendMode mode :
              {BlendMode::add, BlendMode::multiply, BlendMode::screen, BlendMode::darken, BlendMode::lighten, BlendMode::difference,
               BlendMode::subtract, BlendMode::invert, BlendMode::overlay, BlendMode::hardlight}) {
             auto shape = box({0, 0, 4, 40}, 0x408080);
             shape->x = x;
             x += 4;
             shape->blendMode = mode;
             root.addChild(shape);
         }
     },
     {{2, 5, 0xffc0c0a0},
      {6, 5, 0xff202010},
      {10, 5, 0xffa0a090},
      {14, 5, 0xff404020},
      {18, 5, 0xff808080},
      {22, 5, 0xff404060},
      {26, 5, 0xff400000},
      {30, 5, 0xff7fbfdf},
      {34, 5, 0xff404020},
      {38, 5, 0xff404020}}},
    {"one_colour_for_everything_keeps_opacity",
     [](Container& root) {
         auto group = Container::make();
         group->addChild(Bitmap::make(picture(10, 10, 0x80ffffff)));
         group->addChild(box({20, 0, 10, 10}, blue));
         group->colour = ColourTransform::paint(0x00ff00);
         root.addChild(group);
     },
     {{5, 5, 0xff008000}, {25, 5, green}}},
    {"a_colour_matrix_changes_only_its_own_branch",
     [](Container& root) {
         auto bitmap = Bitmap::make(picture(10, 10, red));
         bitmap->filters = {Filter::colours({0, 0, 0, 0, 0, 0, 0, 0, 0, 128, 1, 0, 0, 0, 0, 0, 0, 0, 1, 0})};
         root.addChild(bitmap);
         root.addChild(box({20, 0, 10, 10}, red));
     },
     {{5, 5, 0xff0080ff}, {25, 5, red}}},
    {"a_blur_reaches_out_and_a_glow_lies_below",
     [](Container& root) {
         auto soft = box({0, 0, 10, 40}, white);
         soft->filters = {Filter::blur(8, 0)};
         root.addChild(soft);
         auto lit = box({30, 0, 10, 40}, white);
         lit->filters = {Filter::glow(green, 6, 6, 10)};
         root.addChild(lit);
     },
     {{0, 20, white}, {20, 20, black}, {28, 20, green}, {35, 20, white}}},
    {"a_stretched_symbol_keeps_its_corners",
     [](Container& root) {
         const Picture plate = picture(12, 12, red);
         plate.pixels->fill({4, 4, 4, 4}, green);
         auto symbol = std::make_shared<Symbol>();
         symbol->placements = {{.poses = {{1, {}}}, .content = PicturePart{plate, {}}}};
         symbol->stretch = Rect{4, 4, 4, 4};
         auto clip = Clip::make(symbol);
         clip->scaleX = 3;
         clip->scaleY = 2;
         root.addChild(clip);
     },
     {{2, 12, red}, {9, 12, green}, {27, 12, green}, {34, 12, red}, {18, 2, red}, {35, 23, red}, {36, 12, black}}},
    {"a_disposed_picture_draws_nothing",
     [](Container& root) {
         auto bitmap = Bitmap::make(picture(40, 40, red));
         root.addChild(bitmap);
         bitmap->picture.pixels->dispose();
     },
     {{10, 10, black}}},
};

INSTANTIATE_TEST_SUITE_P(Painting, Scenes, testing::ValuesIn(scenes), [](const auto& info) { return std::string(info.param.name); });

TEST(DrawInto, takesTheLookOfTheObjectAndNotItsPlace) {
    const auto parent = Container::make();
    const auto shape = box({0, 0, 4, 4}, white);
    shape->x = 100;
    shape->alpha = 0.5;
    shape->visible = false;
    parent->addChild(shape);
    Pixels target(10, 10);
    const std::uint64_t version = target.version();
    drawInto(target, *shape, Matrix::translation(2, 0));
    EXPECT_EQ(target.get(0, 0), 0u);
    EXPECT_EQ(target.get(3, 1) >> 24, 128u);
    EXPECT_NE(target.version(), version);
}

// Small pictures of large ones must not flicker: each pixel of the source counts.
TEST(DrawInto, makesPicturesSmallerWithAllTheirPixels) {
    const auto stripes = std::make_shared<Pixels>(128, 128, black);
    for (int x = 0; x < 128; x += 8) stripes->fill({static_cast<double>(x), 0, 4, 128}, white);
    Pixels target(16, 16);
    drawInto(target, *Bitmap::make(Picture::whole(stripes)), Matrix::scaling(0.125, 0.125));
    for (int x = 1; x < 15; ++x) EXPECT_NEAR(static_cast<int>(target.get(x, 8) & 255), 128, 2) << x;
}

// Clear edges aren't drawn, and nobody can tell.
TEST(DrawInto, leavesOutWhatIsClear) {
    const auto drawn = [&](int width, const Matrix& matrix) {
        const auto pixels = std::make_shared<Pixels>(width, 600);
        pixels->fill({150, 200, 90, 70}, red);
        Pixels target(200, 200, black);
        drawInto(target, *Bitmap::make(Picture{pixels, 0, 0, 600, 600}), matrix);
        return target;
    };
    for (const double scale : {0.04, 0.11, 0.3, 0.5, 1.0, 3.0})
        for (const double turn : {0.0, 0.4}) {
            const Matrix matrix = Matrix::translation(20.3, -10.6) *
                                  Matrix{std::cos(turn), std::sin(turn), -std::sin(turn), std::cos(turn)} * Matrix::scaling(scale, scale);
            const Pixels cut = drawn(600, matrix), whole = drawn(640, matrix);  // a part of something is always drawn whole
            int farthest = 0;
            for (int i = 0; i < 200 * 200; ++i)
                farthest = std::max(farthest, std::abs(static_cast<int>(whole.data()[i] & 255) - static_cast<int>(cut.data()[i] & 255)));
            EXPECT_LE(farthest, 2) << scale << " " << turn;
        }
}

struct CountingFonts : Fonts {
    int drawn = 0;
    LineHeight height(const TextFormat& format) override { return {format.size, 0}; }
    double width(std::string_view text, const TextFormat& format) override { return static_cast<double>(text.size()) * format.size / 2; }
    void draw(Pixels& target, Point, double, std::string_view, const TextFormat&) override {
        ++drawn;
        target.fill({0, 0, 1000, 1000}, white);
    }
};

// Letters cost more than anything else: they are drawn when the text changes or its size has settled, not in every frame.
TEST(TextPainting, DrawsLettersOnlyWhenItMust) {
    const auto fonts = std::make_shared<CountingFonts>();
    TextField::useFonts(fonts);
    const auto field = TextField::make("Play", {.size = 10});
    Pixels target(100, 50);
    const auto drawnAfter = [&](double scale) {
        drawInto(target, *field, Matrix::scaling(scale, scale));
        return fonts->drawn;
    };
    EXPECT_EQ(drawnAfter(1), 1);
    EXPECT_EQ(drawnAfter(1), 1);
    field->setText("Stop");
    EXPECT_EQ(drawnAfter(1), 2);
    field->setText("Stop");
    EXPECT_EQ(drawnAfter(1), 2) << "it is the same text";
    for (const double growing : {1.1, 1.2, 1.3, 1.4}) EXPECT_EQ(drawnAfter(growing), 2);
    EXPECT_EQ(drawnAfter(1.4), 3);
    EXPECT_EQ(drawnAfter(3), 4) << "too coarse to wait";
    TextField::useFonts(nullptr);
}

// A window may be wider than its stage. What is dark is dark everywhere, and all else ends with the stage.
TEST(StageThatLeavesRoom, IsCoveredWithOneColour) {
    const auto seen = [](const std::function<void(Stage&)>& build) {
        const auto stage = Stage::make(20, 40);
        stage->addChild(box({-10, 0, 15, 15}, red));
        build(*stage);
        Pixels target(40, 40, white);
        drawInto(target, *stage, Matrix::translation(10, 0));
        return std::vector<Argb>{target.get(2, 5), target.get(12, 5), target.get(17, 20), target.get(37, 35)};
    };
    constexpr Argb grey = 0xff7f7f7f, darkRed = 0xff7f0000;
    const Rect all{0, 0, 20, 40};
    EXPECT_EQ(seen([](Stage&) {}), (std::vector{white, red, white, white}));
    EXPECT_EQ(seen([&](Stage& stage) { stage.addChild(box(all, black, 0.5)); }), (std::vector{grey, darkRed, grey, grey}));
    EXPECT_EQ(seen([&](Stage& stage) { stage.addChild(box({0, 0, 20, 30}, black, 0.5)); }), (std::vector{white, darkRed, grey, white}));
    EXPECT_EQ(seen([&](Stage& stage) {
                  stage.drawing.rectangle(all, 0);
                  stage.drawing.ellipse({15, 20, 30, 30}, 0x0000ff);
              }),
              (std::vector{black, red, black, blue}));
    EXPECT_EQ(seen([&](Stage& stage) { stage.addChild(box(all, black)); }), (std::vector{0xff666666, black, black, 0xff666666}));
    const auto lesson = [&](Stage& stage, double opacity) {
        const auto layer = Container::make();
        layer->drawing.rectangle(all, 0, 0.5 / opacity);
        layer->drawing.hole({5, 15, 10, 10});
        layer->addChild(box({0, 0, 1, 1}, green));
        layer->alpha = opacity;
        stage.addChild(layer);
    };
    EXPECT_EQ(seen([&](Stage& stage) { lesson(stage, 1); }), (std::vector{grey, darkRed, white, grey}));
    EXPECT_EQ(seen([&](Stage& stage) { lesson(stage, 0.9); }), (std::vector{grey, darkRed, white, grey})) << "while it fades in";
}

}  // namespace
}  // namespace stage
