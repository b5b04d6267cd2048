#include "map/map_shown_queue.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

namespace map {
namespace {

struct MapShownQueueTest : testing::Test {
    void pass(std::int64_t milliseconds = 100) {
        time.step(milliseconds);
        timers.run();
    }
    void open() { heard += "popup ", mapRests = false; }

    base::SteppedTime time;
    platform::Timers timers{time};
    bool mapRests = false;
    std::int64_t untouched = 5000;
    MapShownQueue queue{timers, [this] { return mapRests; }, [this] { return untouched; }};
    std::string heard;
};

TEST_F(MapShownQueueTest, OneComesAfterAnotherAlsoWhenOneFails) {
    queue.add([this] { heard += "first ", mapRests = false; });
    queue.add([] { throw std::runtime_error("a popup without its art"); });
    queue.add(base::on<&MapShownQueueTest::open>(this));
    queue.add(base::on<&MapShownQueueTest::open>(this));
    pass(60000);
    EXPECT_EQ(heard, "");
    mapRests = true;
    pass();
    pass();
    EXPECT_EQ(heard, "first ") << "its popup is still open";
    mapRests = true;
    for (int i = 0; i < 5; ++i) pass();
    EXPECT_EQ(heard, "first popup ");
    mapRests = true;
    pass();
    EXPECT_EQ(heard, "first popup ") << "what was added twice comes once";
}

TEST_F(MapShownQueueTest, WithNothingInTheWayItComesAtOnceAndWhatItAddsWaits) {
    mapRests = true;
    queue.add([this] {
        queue.add([this] { heard += "second "; });
        heard += "first ";
    });
    EXPECT_EQ(heard, "first ");
    pass();
    EXPECT_EQ(heard, "first second ");
}

TEST_F(MapShownQueueTest, AHoldKeepsAllOthersBack) {
    mapRests = true;
    base::Hold rest;
    queue.add([&] { rest = queue.hold(); });
    queue.add([this] { heard += "second "; });
    pass(5000);
    EXPECT_EQ(heard, "");
    queue.addFirst([this] { heard += "first "; });
    rest = nullptr;
    pass();
    pass();
    EXPECT_EQ(heard, "first second ");
}

TEST_F(MapShownQueueTest, OneGreetsBetweenTwoLevelsAndTheOthersWait) {
    const auto says = [this](const char* words) {
        return [this, words] {
            heard += words;
            return true;
        };
    };
    const auto visit = [this] {
        heard.clear();
        mapRests = true;
        for (int i = 0; i < 10; ++i) pass();
        mapRests = false;
        queue.levelBegins();
        return heard;
    };
    queue.add([this] { heard += "gate "; });
    queue.greet([] { return false; });
    queue.greet(says("rewards "));
    queue.greet(says("news "));
    queue.greet(says("finds "));
    EXPECT_EQ(visit(), "rewards gate ") << "who has nothing to say takes nobody's place";
    queue.greetNow(says("store "));
    EXPECT_EQ(visit(), "store ");
    queue.greetNow(says("store "));
    queue.addInsteadOfGreeting([this] { heard += "what was asked for "; });
    EXPECT_EQ(visit(), "what was asked for ");
    EXPECT_EQ(visit(), "news ") << "the store was for that moment only";
    EXPECT_EQ(visit(), "finds ");
    EXPECT_EQ(visit(), "");
}

TEST_F(MapShownQueueTest, NothingOpensUnderAFingerAndOffersWaitUntilThePlayerLeavesTheMapAlone) {
    mapRests = true;
    untouched = 0;
    queue.offer([this] { heard += "offer "; });
    queue.greet([this] {
        heard += "rewards ";
        return true;
    });
    EXPECT_TRUE(queue.waitsForPlayer());
    queue.add([this] { heard += "gate "; });
    EXPECT_FALSE(queue.waitsForPlayer());
    const auto after = [this](std::int64_t time) {
        untouched = time;
        for (int i = 0; i < 5; ++i) pass();
        return heard;
    };
    EXPECT_EQ(after(0), "");
    EXPECT_EQ(after(100), "gate ");
    EXPECT_EQ(after(2000), "gate rewards offer ");
}

}  // namespace
}  // namespace map
