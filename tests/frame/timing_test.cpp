#include <gtest/gtest.h>

#include "base/log.h"
#include "frame/clock.h"
#include "frame/enter_frame_dispatcher.h"
#include "frame/gtimer_manager.h"
#include "frame/key_dispatcher.h"
#include "frame/quiesce.h"
#include "frame/task_sequence.h"

namespace frame {
namespace {

// Frames of any length.
struct TimingTest : testing::Test {
    base::SteppedTime time;
    std::shared_ptr<stage::Stage> stage = stage::Stage::make();
    EnterFrameDispatcher frames{stage};
    Clock clock{time};
    KeyDispatcher bus;
    GTimerManager timers{time, bus, frames};
    std::string heard;

    void SetUp() override {
        clock.init(frames);
        timers.systemStart();
    }
    void frame(std::int64_t milliseconds) {
        time.step(milliseconds);
        stage->advance(static_cast<double>(milliseconds));
    }
    // What was heard in each of so many frames, parted by "|".
    std::string hear(int count, std::int64_t milliseconds) {
        std::string all;
        for (int i = 0; i < count; ++i) {
            heard.clear();
            frame(milliseconds);
            all += heard + "|";
        }
        return all;
    }
    base::Callback<void()> say(std::string word) {
        return [this, word] { heard += word; };
    }
};

TEST_F(TimingTest, WorksInTheOrderOfRegistration) {
    EnterFrameDispatcher order(stage);
    const EnterFrameDispatcher::Step b = say("b");
    EnterFrameDispatcher::Step moving = say("m");
    bool move = true;
    order.register_(say("a"));
    order.register_([&] {
        if (!std::exchange(move, false)) return;
        order.unregister(moving);
        order.register_(moving);
    });
    order.register_(moving);
    order.register_(b);
    order.register_(b);
    EXPECT_EQ(hear(2, 16), "abm|abm|");
    order.register_([] { throw std::runtime_error("a step that fails"); });
    order.register_(say("late"));
    base::Trace::to([](base::LogLevel, std::string_view) {});
    EXPECT_EQ(hear(2, 16), "abmlate|abmlate|");
    base::Trace::to({});
}

TEST_F(TimingTest, SchedulesOneCall) {
    EXPECT_EQ(clock.schedule({}, 5), 0u);
    EXPECT_EQ(clock.schedule(say("a"), 20), 1000u);
    const auto cancelled = clock.schedule(say("x"), 10);
    clock.schedule([&] { heard += clock.cancel(cancelled + 2) ? "c" : "-"; }, 5);
    clock.schedule(say("y"), 6);  // due in the same frame, after the one that cancels it
    clock.schedule([&] { clock.schedule(say("n"), 0); }, 30);
    EXPECT_TRUE(clock.cancel(cancelled));
    EXPECT_FALSE(clock.cancel(cancelled));
    EXPECT_EQ(hear(6, 10), "c||a||n||") << "never in the frame that asked, and later than the delay";
}

TEST_F(TimingTest, WaitsForQuiet) {
    std::unique_ptr<Quiesce> quiet;
    quiet = std::make_unique<Quiesce>(clock, say("q"), 25);
    for (int i = 0; i < 5; ++i) {
        quiet->reset();
        frame(20);
    }
    EXPECT_EQ(heard, "");
    EXPECT_EQ(hear(3, 20), "q|||");
    quiet->reset();
    quiet.reset();
    EXPECT_EQ(hear(3, 20), "|||");
}

TEST_F(TimingTest, CountsTheTimeOfFrames) {
    timers.timerCreateForOnlyOnce(1000, say("1"));
    for (int i = 0; i < 5; ++i) frame(100);
    heard.clear();
    frame(6000);  // the machine was asleep
    EXPECT_EQ(heard, "");
    EXPECT_EQ(timers.systemCurrentTime(), 500);
    EXPECT_EQ(hear(7, 100), "|||||1||");

    const int repeating = timers.timerCreateStarted(100, true, say("r"));
    EXPECT_EQ(hear(1, 350), "r|");  // late by more than two rounds, which it catches up on
    EXPECT_EQ(hear(6, 1), "r|r|||||");
    timers.timerDestroy(repeating);

    struct Owner : base::Object {
        void call() { ADD_FAILURE(); }
    };
    timers.timerCreatePaused(10, base::on<&Owner::call>(std::make_shared<Owner>()));
    frame(1);
    EXPECT_EQ(timers.count(), 0u) << "it went with its owner";
}

TEST_F(TimingTest, PausesTimers) {
    const int timer = timers.timerCreatePaused(50, say("p"));
    EXPECT_EQ(hear(2, 60), "||");
    timers.timerResume(timer);
    EXPECT_EQ(hear(1, 40), "|");
    timers.systemPause();
    EXPECT_FALSE(timers.timerIsRunning(timer) || timers.timerIsPaused(timer));
    EXPECT_EQ(hear(2, 60), "||");
    timers.systemResume();
    EXPECT_EQ(hear(2, 11), "p||");
    timers.timerResume(timer, 5);
    EXPECT_EQ(hear(2, 6), "p|p|");
}

TEST_F(TimingTest, ATimerThatIsDestroyedInItsLastFrameStaysSilent) {
    int older = timers.timerCreateForOnlyOnce(10, say("destroyed"));
    timers.timerCreateForOnlyOnce(10, [&] { timers.timerDestroy(older); });  // the newest comes first
    timers.timerCreateForOnlyOnce(10, [] { throw std::runtime_error("a timer that fails"); });
    timers.timerCreateForOnlyOnce(10, say("first "));
    base::Trace::to([](base::LogLevel, std::string_view) {});
    EXPECT_EQ(hear(2, 20), "first ||");
    base::Trace::to({});
}

TEST_F(TimingTest, TellsSecondsAndMinutes) {
    std::map<std::string, std::vector<std::string>> told;
    for (const char* key : {GTimerManager::timeUpdateSecond, GTimerManager::timeUpdateMinute})
        bus.addKeyListener(key, [&](const std::string& name, const base::Value& value) {
            told[name].push_back(value["secondElapseTime"].text() + value["minuteElapseTime"].text());
        });
    for (int i = 0; i < 101; ++i) frame(600);
    EXPECT_EQ(told[GTimerManager::timeUpdateSecond].size(), 50u);
    EXPECT_EQ(told[GTimerManager::timeUpdateSecond].front(), "1200");
    EXPECT_EQ(told[GTimerManager::timeUpdateMinute], std::vector<std::string>{"60000"});
}

TEST_F(TimingTest, RunsTasksAtOnceOrFrameByFrame) {
    for (const bool byFrame : {false, true}) {
        const auto tasks = TaskSequence::make(byFrame ? stage : nullptr);
        for (const char* word : {"a", "b", "c"})
            tasks->addTask([&, word] {
                heard += word;
                tasks->taskCompleted();
                if (byFrame) tasks->taskCompleted();  // counts once in a frame
            });
        heard.clear();
        tasks->start(say("."));
        EXPECT_EQ(heard, byFrame ? "" : "abc.");
        EXPECT_EQ(hear(5, 16), byFrame ? "a|b|c|.||" : "|||||");
    }
}

TEST_F(TimingTest, ALateAnswerCompletesNoOtherTask) {
    const auto tasks = TaskSequence::make();
    TaskSequence::Task first;
    tasks->addTask([&] { first = tasks->completion(); });
    tasks->addTask(say("second "));
    tasks->addTask(say("third "));
    tasks->start();
    first();
    first();
    EXPECT_EQ(heard, "second ");
}

}  // namespace
}  // namespace frame
