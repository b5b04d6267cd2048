#include "localserver/turns.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

namespace localserver {
namespace {

// Somebody has his turn while all others come.
struct TurnsTest : testing::Test {
    TurnsTest() { turns.take("somebody", 1); }

    void come(const std::string& who, double takes, double expected = 1) {
        visitors.emplace_back([=, this] {
            if (!turns.take(who, expected)) return void(++refused);
            served += who + " ";
            turns.leave(takes);
        });
        while (turns.waiting() + refused < visitors.size()) std::this_thread::yield();
    }
    void serveAll() {
        turns.leave(1);
        for (std::thread& one : visitors) one.join();
    }

    Turns turns;
    std::vector<std::thread> visitors;
    std::string served;  // one at a time
    std::atomic<std::size_t> refused = 0;
};

TEST_F(TurnsTest, WhoAsksForMuchHoldsUpMostlyHimself) {
    for (int i = 0; i < 4; ++i) come("greedy", 250);
    for (const char* const one : {"ann", "bob"}) come(one, 2);
    come("greedy", 250);
    come("long", 100, 100);
    come("ann", 2);
    serveAll();
    EXPECT_EQ(served, "greedy ann bob ann long greedy greedy greedy greedy ");
    EXPECT_EQ(turns.waiting(), 0u);
}

// Guests can be invented without end.
TEST_F(TurnsTest, NobodyWaitsForEver) {
    for (int i = 0; i < 2; ++i) come("greedy", 250);
    for (int i = 0; i < 30; ++i) come("guest" + std::to_string(i), 250);
    serveAll();
    EXPECT_LT(served.rfind("greedy"), served.find("guest25"));
}

// Whoever comes back after weeks has much to tell.
TEST_F(TurnsTest, ALongRequestIsServedThoughShortOnesGoOnComing) {
    for (const bool haveNames : {true, false}) {
        std::atomic<bool> isServed = false;
        std::thread slow([&] {
            turns.take("", 200);
            isServed = true;
            turns.leave(1);
        });
        while (turns.waiting() < 1) std::this_thread::yield();
        int others = 0;
        for (; !isServed && others < 1000; ++others) {
            std::thread next([&] { turns.take(haveNames ? "guest" + std::to_string(others) : "", 50); });
            while (turns.waiting() < 2) std::this_thread::yield();
            turns.leave(50);
            next.join();
        }
        EXPECT_LT(others, 50);
        turns.leave(1);
        slow.join();
        turns.take("somebody", 1);
    }
}

TEST_F(TurnsTest, WhereTooManyWaitWhoeverStandsLastComesAgain) {
    for (int i = 0; i < 200; ++i) come("greedy", 250, i == 0 ? 0 : 100);
    for (const char* const one : {"ann", "bob"}) come(one, 2);
    serveAll();
    EXPECT_EQ(refused, 2u);
    EXPECT_TRUE(served.starts_with("greedy ann bob greedy ")) << "he goes on with what he has begun";
}

}  // namespace
}  // namespace localserver
