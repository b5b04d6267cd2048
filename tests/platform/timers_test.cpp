#include "platform/timers.h"

#include <gtest/gtest.h>

namespace platform {
namespace {

struct TimersTest : testing::Test {
    void pass(std::int64_t milliseconds) {
        time.step(milliseconds);
        timers.run();
    }
    base::SteppedTime time;
    Timers timers{time};
    std::string heard;
};

TEST_F(TimersTest, FireInTheOrderInWhichTheyWereDue) {
    const auto late = timers.after(30, [&] { heard += "late "; });
    const auto early = timers.after(10, [&] { heard += "early "; });
    const auto often = timers.every(
        20, [&] { heard += "often "; }, 2);
    pass(9);
    EXPECT_EQ(heard, "");
    pass(21);
    EXPECT_EQ(heard, "early often late ");
    pass(1000);  // one long frame counts once
    EXPECT_EQ(heard, "early often late often ");
    EXPECT_FALSE(often.running());
    EXPECT_EQ(timers.count(), 0u);
}

TEST_F(TimersTest, MayBeStoppedAndStartedByOthersInTheSameRun) {
    Timers::Timer second, next;
    const auto first = timers.after(10, [&] {
        second.stop();
        next = timers.after(0, [&] { heard += "next "; });
    });
    second = timers.after(10, [&] { heard += "second "; });
    pass(10);
    EXPECT_EQ(heard, "");
    pass(1);
    EXPECT_EQ(heard, "next ");
}

TEST_F(TimersTest, SurviveAnOwnerThatEndsItselfAndAnException) {
    struct Owner {
        Timers::Timer timer;
        std::string name = "a name that is too long to be kept in place";
    };
    auto owner = std::make_unique<Owner>();
    owner->timer = timers.every(10, [&, word = std::string("the closure is still there after its owner has gone ")] {
        owner.reset();
        heard += word;
        throw std::runtime_error("expected in this test");
    });
    const auto other = timers.after(10, [&] { heard += "and the others go on"; });
    pass(10);
    pass(10);
    EXPECT_EQ(heard, "the closure is still there after its owner has gone and the others go on");
}

}  // namespace
}  // namespace platform
