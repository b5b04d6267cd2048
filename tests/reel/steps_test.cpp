#include "reel/animate.h"
#include "reel/motion.h"
#include "reel/movie_clip_anim.h"
#include "reel/path.h"
#include "reel/speller.h"
#include "tests/allocations.h"
#include "tests/reel/reel_fixture.h"

namespace reel {
namespace {

struct StepTest : ReelTest {
    std::shared_ptr<AnimList> alist = control.attachAnimList(this, dob, true);
};

TEST_F(StepTest, MovesKeepTheirExactSpeed) {
    const auto slow = Move::make(*alist, 20, 90, {.dur = 1000});
    Move::make(*alist, 100, 0, {.dur = 1000}, {100, 0});
    run(1000);
    EXPECT_NEAR(dob->y, 20, 1e-6) << "also when it is less than a unit each frame";
    EXPECT_NEAR(dob->x, 150, 1);
    run(10);
    EXPECT_TRUE(slow->ended());

    dob->x = 0;
    const auto caged = Move::make(*alist, 1000, 0, {}, {}, stage::Rect{0, 0, 55, 100});
    run(100);
    EXPECT_TRUE(caged->ended());
    EXPECT_NEAR(dob->x, 50, 1e-6) << "the last place inside";
}

TEST_F(StepTest, WhatIsAddedToAnEndedListEndsAtOnce) {
    alist->destroy(this);
    EXPECT_TRUE(MotionBlur::make(*alist, 1, 10)->ended());
    EXPECT_TRUE(Animate::make(*alist, {})->ended());
    EXPECT_TRUE(TaskAnim::make(*alist)->addTask([] {})->ended());
    EXPECT_EQ(alist->countAnims(), 0u);
}

TEST_F(StepTest, ObjectsFaceWhereTheyGo) {
    Facing::make(*alist);
    run(0);
    for (const auto& [x, mirrored] : {std::pair{11.0, true}, {10.2, true}, {9.0, false}, {9.5, false}, {12.0, true}}) {
        dob->x = x;
        run(0);
        EXPECT_EQ(dob->scaleX < 0, mirrored) << x;
    }
}

TEST_F(StepTest, FramesGetEqualTime) {
    const auto bitmap = stage::Bitmap::make();
    std::vector<stage::Picture> frames;
    for (int i = 0; i < 4; ++i) frames.push_back({.columns = i});
    const auto shown = [&] { return bitmap->picture.columns; };
    for (auto& frame : frames) frame.pixels = std::make_shared<stage::Pixels>(1, 1);
    dob->addChild(bitmap);

    int rounds = 0;
    const auto animate = Animate::make(*alist, frames, {.dur = 400, .loop = true}, {.dx = {0, 5, 5, 5}});
    animate->loopListener = [&] { ++rounds; };
    for (const int frame : {0, 1, 2, 3}) {
        run(50);
        EXPECT_EQ(shown(), frame);
        run(40);
        EXPECT_EQ(shown(), frame);
        time.step(10);
    }
    EXPECT_EQ(dob->x, 15);
    run(60);
    EXPECT_EQ(rounds, 1);
    EXPECT_EQ(shown(), 0);
    animate->setFrame(2);
    run(1000);
    EXPECT_EQ(shown(), 2) << "it is paused";
    for (const int frame : {3, 1}) {
        animate->setSeq({frames[frame]}, 100);
        run(10);
        EXPECT_EQ(shown(), frame);
    }
}

std::shared_ptr<const stage::Symbol> symbol(int frames, std::vector<stage::Label> labels = {},
                                            std::shared_ptr<const stage::Symbol> inside = {}, int from = 1) {
    stage::Symbol made{.frames = frames, .labels = std::move(labels)};
    if (inside)
        made.placements.push_back({.name = "inside", .firstFrame = from, .lastFrame = frames, .poses = {{from, {}}}, .content = inside});
    return std::make_shared<const stage::Symbol>(std::move(made));
}

TEST_F(StepTest, ClipsPlayFromLabelToLabel) {
    const auto clip = stage::Clip::make(symbol(30, {{"a", 1}, {"b", 10}, {"c", 20}}));
    for (const auto& [label, first, last] : {std::tuple{"b", 10, 19}, {"c", 20, 30}, {"", 1, 30}}) {
        const auto anim = MovieClipAnim::make(*alist, clip, label);
        EXPECT_EQ(clip->currentFrame(), first) << "at once";
        const int count = last - first + 1;
        EXPECT_EQ(anim->duration(), count * 1000 / 15);
        run((count - 1) * 66 + 10);
        EXPECT_EQ(clip->currentFrame(), last);
        EXPECT_FALSE(anim->ended()) << "the last frame has its time, too";
        run(90);
        EXPECT_TRUE(anim->ended());
        EXPECT_EQ(clip->currentFrame(), last);
    }
    const auto twice = MovieClipAnim::make(*alist, clip, "b", {.loop = true, .repeat = 1});
    run(2 * 10 * 67 + 100);
    EXPECT_TRUE(twice->ended());
    EXPECT_EQ(clip->currentFrame(), 19) << "it stays where it ended";

    const auto still = MovieClipAnim::make(*alist, clip, "b", {.loop = true});
    EXPECT_THROW(still->addChildMovieClip(stage::Clip::make(symbol(2))), std::invalid_argument);
    run(10 * 66 + 20);
    EXPECT_EQ(clip->currentFrame(), 10) << "again";
    time.step(3600000);
    control.animate();
    const int frame = clip->currentFrame();
    run(60);
    EXPECT_EQ(clip->currentFrame(), frame) << "what was missed stays so";
    EXPECT_THROW(MovieClipAnim::make(*alist, clip, "d"), std::invalid_argument);
}

TEST_F(StepTest, ClipsInsidePlayToTheirEnd) {
    const auto clip = stage::Clip::make(symbol(3, {}, symbol(6), 2));
    ComplexMovieClipAnimManager clips;
    int ends = 0;
    const StepOptions options{.listener = [&] { ++ends; }};
    clips.make(*alist, clip, {}, options);
    const auto anim = clips.make(*alist, clip, {}, options);
    EXPECT_EQ(alist->countAnims(), 1u) << "one for each clip";
    run(4 * 66 + 20);
    const auto inside = clip->child<stage::Clip>("inside");
    ASSERT_NE(inside, nullptr);
    EXPECT_EQ(clip->currentFrame(), 3);
    EXPECT_GT(inside->currentFrame(), 2);
    EXPECT_FALSE(anim->ended()) << "it waits";
    run(4 * 66);
    EXPECT_EQ(inside->currentFrame(), 6);
    EXPECT_EQ(ends, 1);
    EXPECT_FALSE(clips.itemHasActiveAnimation(*clip));
    clips.make(*alist, clip, {}, options);
    clips.endAll();
    EXPECT_EQ(ends, 1) << "who ends it himself knows";

    clips.make(*alist, clip, {}, {.listener = [&] {
        EXPECT_FALSE(clips.itemHasActiveAnimation(*clip));
        clips.make(*alist, clip, {}, {.loop = true});
    }});
    run(12 * 66);
    EXPECT_TRUE(clips.itemHasActiveAnimation(*clip)) << "the second one, which began at the end of the first";
}

TEST_F(StepTest, TextsAreTyped) {
    for (const auto& [speed, after, expected] : {std::tuple{120, 50, "Grüß dich"}, {100, 50, "Grüß d"}, {10, 250, "Grü"}, {0, 20, "Grü"}}) {
        const auto field = stage::TextField::make("Grüß dich, Koch");
        const auto list = control.attachAnimList(this, field);
        Speller::make(*list, speed);
        EXPECT_EQ(field->text(), "");
        run(after);
        EXPECT_EQ(field->text(), expected) << speed;
        run(2000);
        EXPECT_EQ(field->text(), "Grüß dich, Koch");
        EXPECT_TRUE(list->ended());
    }
    const auto counter = stage::TextField::make();
    Seek::make(*control.attachAnimList(this, counter), 0, 100, {.dur = 1000})->zeros = 4;
    run(500);
    EXPECT_EQ(counter->text(), "0050");
}

TEST_F(StepTest, RunningStepsNeedNoMemory) {
    const StepOptions swing{.dur = 70, .easing = EASE_BOTH, .osc = true};
    Fade::make(*alist, 0, 1, swing);
    Scale::make(*alist, 1, 2, swing, {.center = true});
    Blur::make(*alist, 1, 5, swing);
    Path::make(*alist, {100, 100}, swing);
    Move::make(*alist, 10, 90);
    int tasks = 0;
    TaskAnim::make(*alist, {.wait = 20, .loop = true})->addTask([&] { ++tasks; });
    run(500);
    const auto allocations = allocationsOf([&] { run(500); });
    if (!allocations) GTEST_SKIP();
    EXPECT_EQ(allocations, 0);
    EXPECT_GT(tasks, 20);
}

}  // namespace
}  // namespace reel
