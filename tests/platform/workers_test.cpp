#include "platform/workers.h"

#include <gtest/gtest.h>

#include <future>

namespace platform {
namespace {

TEST(WorkersTest, TellInTheOrderInWhichTheyWereAsked) {
    const base::SteppedTime time;
    Workers workers(time);
    std::string told;
    const auto tell = [&](std::string name) {
        return [&told, name](const std::string& error) { told += name + (error.empty() ? "" : "(" + error + ")") + " "; };
    };
    std::promise<void> second;
    workers.add([&] { second.get_future().wait(); }, tell("slow"));
    workers.add([&] { second.set_value(); }, tell("quick"));
    workers.add([] { throw std::runtime_error("no such file"); }, tell("failed"));
    EXPECT_EQ(told, "");
    workers.run();
    EXPECT_EQ(told, "slow quick failed(no such file) ");
}

TEST(WorkersTest, LetOthersPassWhileAFileIsOnItsWay) {
    const base::SteppedTime time;
    Workers workers(time);
    std::string told;
    bool here = false;
    workers.add([] {}, [&] { told += "late "; }, [&here] { return here; });
    workers.add([] {}, [&] { told += "quick "; });
    workers.run();
    EXPECT_EQ(told, "quick ");
    EXPECT_FALSE(workers.idle());
    here = true;
    workers.run();
    EXPECT_EQ(told, "quick late ");
    EXPECT_TRUE(workers.idle());
}

TEST(WorkersTest, NeverHoldUpAFrameInRealTime) {
    const base::RealTime time;
    std::promise<void> start;
    bool told = false;
    Workers workers(time);
    workers.add([&] { start.get_future().wait(); }, [&] { told = true; });
    workers.run();
    EXPECT_FALSE(told);
    start.set_value();
    while (!told) workers.run();
}

}  // namespace
}  // namespace platform
