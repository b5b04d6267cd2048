#include "commands/server_clock.h"

#include <gtest/gtest.h>

namespace commands {
namespace {

constexpr std::int64_t S = 1900000000;

TEST(ServerClock, StartsAtTheFloorAndRunsThreeSecondsBehind) {
    base::SteppedTime time;
    ServerClock clock(time);
    EXPECT_EQ(clock.curServerTime(), 0);
    clock.reset(S);
    std::int64_t passed = 0;
    for (const auto& [at, expected] : {std::pair<std::int64_t, std::int64_t>{0, S}, {2500, S}, {3900, S}, {4000, S + 1}, {10200, S + 7}}) {
        time.step(at - passed);
        passed = at;
        EXPECT_EQ(clock.curServerTime(), expected) << at;
    }
}

TEST(ServerClock, StandsStillWhenTheClientProvesTooFast) {
    base::SteppedTime time;
    ServerClock clock(time);
    clock.reset(S);
    time.step(10000);
    EXPECT_FALSE(clock.answered(S, S + 10));
    EXPECT_EQ(clock.answered(S + 7, S + 9), 2);  // two seconds lead: stands for two
    time.step(1000);
    EXPECT_FALSE(clock.answered(S + 7, S + 7));  // none: four, from the first pause's start
    time.step(2900);
    EXPECT_FALSE(clock.tick());
    EXPECT_EQ(clock.curServerTime(), S + 7);
    time.step(100);
    EXPECT_TRUE(clock.tick());
    EXPECT_EQ(clock.curServerTime(), S + 7);
    time.step(1000);
    EXPECT_EQ(clock.curServerTime(), S + 8);
}

TEST(ServerClock, SleepsNeverAndIsSetWhenItIsFarOff) {
    base::SteppedTime time;
    ServerClock clock(time);
    clock.reset(S);
    time.sleep(8 * 3600000);
    EXPECT_EQ(clock.curServerTime(), S + 8 * 3600 - 3);
    clock.heard(S + 8 * 3600 + 30);
    EXPECT_EQ(clock.curServerTime(), S + 8 * 3600 - 3) << "that is close enough";
    EXPECT_EQ(clock.answered(S + 8 * 3600 - 3, S + 8 * 3600 - 50), 51);
    for (const std::int64_t now : {S, S + 86400}) {  // somebody has set the clock back, or forward
        clock.heard(now);
        EXPECT_EQ(clock.curServerTime(), now);
        time.step(10000);
        EXPECT_EQ(clock.curServerTime(), now + 7) << "no pause is left";
    }
    EXPECT_EQ(clock.answered(S + 90000, S + 86410), 0) << "a call from before it was set";
}

}  // namespace
}  // namespace commands
