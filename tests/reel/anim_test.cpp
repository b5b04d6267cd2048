#include "clips/recyclable.h"
#include "reel/path.h"
#include "reel/tweens.h"
#include "tests/reel/reel_fixture.h"

namespace reel {
namespace {

// Writes when it starts, each of its frames, and its end.
struct Scribe : AnimBase {
    static std::shared_ptr<Scribe> make(AnimList& alist, std::string& told, char mark, const StepOptions& options = {}) {
        auto made = std::make_shared<Scribe>(told, mark);
        return alist.add(std::move(made), options);
    }
    Scribe(std::string& told, char mark) : told(told), mark(mark) {}
    void start() override { told += mark + std::to_string(time() - 1) + " "; }
    bool step() override {
        if (failures > 0 && failures--) throw std::runtime_error("broken");
        return time() >= stime + wait + dur;
    }
    void finish() override { told += std::string("end-") + mark + " "; }

    std::string& told;
    char mark;
    int failures = 0;
    std::shared_ptr<void> keeps;  // until it is gone
};

struct AnimTest : ReelTest {
    std::shared_ptr<AnimList> alist = control.attachAnimList(this, dob);
};

TEST_F(AnimTest, StepsBehindABlockingOneStartInTheFrameInWhichItEnds) {
    Scribe::make(*alist, told, 'A', {.dur = 500, .block = true});
    Scribe::make(*alist, told, 'B', {.dur = 10});
    Scribe::make(*alist, told, 'C', {.wait = 100});
    run(490);
    EXPECT_EQ(told, "A0 ");
    run(200);
    EXPECT_EQ(told, "A0 end-A B500 end-B C600 end-C ");
    EXPECT_TRUE(alist->ended()) << "with its last step";
}

// A guest who leaves holds steps of the list that let him leave.
TEST_F(AnimTest, AStepThatGoesMayEndOthersOfItsList) {
    struct Guest {
        ~Guest() { shine->destroy(); }
        std::shared_ptr<Scribe> shine;
    };
    alist->keepAlive = true;
    Scribe::make(*alist, told, 'A', {.dur = 500});
    for (const char mark : {'B', 'C', 'D'}) {
        const auto leaving = Scribe::make(*alist, told, mark, {.dur = 10});
        leaving->keeps = std::make_shared<Guest>(Scribe::make(*alist, told, 'x', {.dur = 900}));
    }
    run(100);
    EXPECT_EQ(told, "A0 B0 x0 C0 x0 D0 x0 end-B end-C end-D end-x end-x end-x ");
    EXPECT_EQ(alist->countAnims(), 1u);
}

TEST_F(AnimTest, TimeStandsStillDuringAPause) {
    Fade::make(*alist, 0, 1, {.dur = 1000});
    run(500);
    base::Hold kitchen = control.pause(), popup = control.pause();
    time.step(5000);
    kitchen = nullptr;
    EXPECT_TRUE(control.isPaused()) << "as long as anybody holds it";
    popup = nullptr;
    control.animate();
    EXPECT_DOUBLE_EQ(dob->alpha, 0.5);
    run(490);
    EXPECT_FALSE(alist->ended());
    run(10);
    EXPECT_TRUE(alist->ended());
}

TEST_F(AnimTest, RunsAreCounted) {
    struct Case {
        StepOptions options;
        int runs;  // within a second, of 100 ms each
    };
    for (const Case& one :
         {Case{{}, 1}, {{.repeat = 2}, 3}, {{.loop = true, .repeat = 0}, 1}, {{.osc = true, .repeat = 1}, 2}, {{.loop = true}, 10}}) {
        const auto list = control.attachAnimList(this, dob);
        StepOptions options = one.options;
        options.dur = 100;
        int runs = 0;
        const auto path = Path::make(*list, {1000, 0}, options);
        double before = dob->x = 0;
        path->moveListener = [&] {
            if (dob->x < before && !options.osc) ++runs;
            before = dob->x;
        };
        run(990);
        EXPECT_EQ(options.osc ? one.runs : runs + 1, one.runs);
        EXPECT_EQ(list->ended(), one.runs < 10);
        list->destroy(this);
    }
}

TEST_F(AnimTest, AStepMayReplaceTheListInWhichItRuns) {
    const auto nested = alist->add(AnimList::make(this, dob, control));
    bool ran = false;
    TaskAnim::make(*nested)->addTask([&, nested] {
        nested->destroy(this);
        const auto next = alist->add(AnimList::make(this, dob, control));
        TaskAnim::make(*next)->addTask([&] { ran = true; });
        TaskAnim::make(*nested)->addTask([] { FAIL() << "this list has ended"; });
    });
    run(20);
    EXPECT_TRUE(ran);
    EXPECT_TRUE(nested->ended());
    EXPECT_TRUE(alist->ended());
}

TEST_F(AnimTest, OnlyTheOwnerEndsAList) {
    Scribe::make(*alist, told, 'A', {.dur = 100});
    int stranger = 0;
    EXPECT_THROW(alist->destroy(&stranger), std::logic_error);
    EXPECT_THROW(alist->destroy(), std::logic_error);
    run(10);
    EXPECT_EQ(told, "A0 ");
    EXPECT_EQ(alist->dob, dob);
    alist->destroy(this);
    alist->destroy(&stranger);
    EXPECT_EQ(told, "A0 end-A ") << "a second time is harmless";
}

TEST_F(AnimTest, AStepThatFailsTwiceEndsAndAllOthersGoOn) {
    Scribe::make(*alist, told, 'A', {.dur = 1000, .block = true})->failures = 1;
    const auto other = control.attachAnimList(this);
    const auto broken = Scribe::make(*other, told, 'B', {.dur = 1000, .block = true});
    broken->failures = 2;
    broken->listener = [this](const AnimBase& step) { told += step.gaveUp() ? "gave-up " : "done "; };
    Scribe::make(*other, told, 'C', {.dur = 1000});
    control.clueSource = [] { return "kitchen: opened"; };
    run(50);
    EXPECT_EQ(told, "A0 B0 gave-up end-B C10 ");
    ASSERT_EQ(log.lines.size(), 3u);
    EXPECT_EQ(log.lines.front(), "!!! .animate: broken -> kitchen: opened");
}

TEST_F(AnimTest, TheEndOfAStepCanEndTheListAndItsObject) {
    const auto layer = stage::Container::make();
    for (const bool killDob : {true, false}) {
        layer->addChild(dob);
        const auto list = control.attachAnimList(this, dob, true);
        Scribe::make(*list, told, 'A', {.dur = 1000});
        Scribe::make(*list, told, 'B', {.dur = 20, .killDob = killDob, .killAlist = true});
        run(20);
        EXPECT_TRUE(list->ended()) << "though it was to be kept";
        EXPECT_EQ(dob->parent() == nullptr, killDob);
    }
    const auto list = control.attachAnimList(this, dob);
    Scribe::make(*list, told, 'A', {.listener = [] { return true; }});
    told.clear();
    Scribe::make(*list, told, 'C');
    run(0);
    EXPECT_EQ(told, "A40 end-C end-A ") << "the steps behind it don't run any more";
}

TEST_F(AnimTest, TasksRunOneAFrame) {
    int polls = 0;
    const auto tasks = TaskAnim::make(*alist, {.block = true});
    tasks->addTask([&] { told += "a"; });
    tasks->addTask([&] { return told += "b", ++polls < 3; });
    tasks->addTask([&] { told += "c", throw std::runtime_error("no table"); }, "laying the table");
    tasks->addTask([&] { told += "d"; });
    Scribe::make(*alist, told, 'E');
    run(70);
    EXPECT_EQ(told, "abbbccdE60 end-E ");
    ASSERT_EQ(log.lines.size(), 2u);
    EXPECT_EQ(log.lines.front(), "!!! .animate: no table -> laying the table");
}

TEST_F(AnimTest, TasksCanBeATimer) {
    const auto timer = TaskAnim::make(*alist, {.wait = 100, .loop = true});
    int polls = 0;
    timer->addTask([&] { return told += "a", ++polls % 2 == 1; });
    timer->addTask([&] { told += "b"; });
    run(100);
    EXPECT_EQ(told, "a");
    run(500);
    EXPECT_EQ(told, "aabaab");
    timer->completeTask();
    run(20);
    EXPECT_EQ(told, "aabaabaab");
}

TEST_F(AnimTest, TweensShowExactValues) {
    const auto at = [&](int milliseconds, auto make) {
        dob->x = dob->y = 0;
        const auto list = control.attachAnimList(this, dob);
        make(*list);
        run(milliseconds);
        list->destroy(this);
        return dob->x;
    };
    const auto path = [](Easing easing, bool osc = false) {
        return [=](AnimList& list) { Path::make(list, {1000, -10.7}, {.wait = 100, .dur = 1000, .easing = easing, .osc = osc}); };
    };
    EXPECT_EQ(at(100, path(EASE_IN)), 0);
    EXPECT_EQ(at(600, path(EASE_NONE)), 500);
    EXPECT_EQ(at(600, path(EASE_IN)), 250);
    EXPECT_EQ(at(600, path(EASE_OUT)), 750);
    EXPECT_EQ(at(600, path(EASE_BOTH)), 500);
    EXPECT_EQ(at(1300, path(EASE_IN, true)), 640) << "back as it came";
    EXPECT_EQ(at(2100, path(EASE_IN, true)), 0);
    EXPECT_EQ(at(1100, path(EASE_IN)), 1000);
    EXPECT_EQ(dob->y, -10);
    EXPECT_EQ(at(500, [](AnimList& list) { CircularPath::make(list, 0, 100, true, 360, {.dur = 1000}); }), 200);
    EXPECT_EQ(at(250, [](AnimList& list) { CircularPath::make(list, 0, 100, true, 360, {.dur = 1000}); }), 100);
    EXPECT_EQ(dob->y, -100) << "clockwise";
    EXPECT_EQ(at(500, [](AnimList& list) { BezierPath::make(list, {0, 0}, {100, 100}, {200, 200}, {.dur = 1000}); }), 63);
}

TEST_F(AnimTest, TweensOfAnObjectThatHasGoneKeepTheirTime) {
    int ends = 0;
    const StepOptions options{.wait = 50, .dur = 100, .listener = [&] { ++ends; }};
    Path::make(*alist, {10, 10}, options);
    Scale::make(*alist, 0, 1, options, {.center = true});
    Fade::make(*alist, 0, 1, options);
    run(10);
    alist->destroyDob();
    run(100);
    EXPECT_EQ(ends, 0);
    run(50);
    EXPECT_EQ(ends, 3) << "somebody waits for them";
    EXPECT_TRUE(log.lines.empty());
}

TEST_F(AnimTest, TweensChangeWhatTheyShould) {
    dob->drawing.rectangle({0, 0, 100, 50}, 0xff0000);
    dob->filters = {stage::Filter::grey()};
    dob->scaleX = 2;
    Scale::make(*alist, 0.4, 1, {.dur = 1000}, {.center = true});
    Blur::make(*alist, 8, 0, {.dur = 1000});
    const auto shape = clips::RecyclableShape::make(dob.get(), "rect", 0, 1, 10, 10);
    ColorShift::make(*alist, 0xff0000, 0x0000ff, {.dur = 1000});
    const auto fade = Fade::make(*alist, 0.2, 1, {.wait = 300, .dur = 400});
    run(500);
    EXPECT_DOUBLE_EQ(dob->scaleX, 0.7);
    EXPECT_NEAR(dob->x, -15, 1e-9) << "it grows around the middle that it has at its first size";
    EXPECT_EQ(shape->property("color"), 0x7f007f);
    EXPECT_EQ(dob->property("color"), 0xff0000) << "what fills a group is only its room";
    EXPECT_EQ(dob->filters, std::vector{stage::Filter::blur(4, 4)});
    EXPECT_DOUBLE_EQ(dob->alpha, 0.6);
    run(500);
    EXPECT_TRUE(dob->filters.empty());
}

}  // namespace
}  // namespace reel
