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
    MapShownQueue queue{timers, [this] { return mapRests; }};
    std::string heard;
};

TEST_F(MapShownQueueTest, OneComesAfterAnotherAlsoWhenOneFails) {
    queue.add(base::on<&MapShownQueueTest::open>(this));
    queue.add([this] { heard += "first ", mapRests = false; });
    queue.add([] { throw std::runtime_error("a popup without its art"); });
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
    EXPECT_EQ(heard, "first popup ") << "what was added twice comes once, and last";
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

TEST_F(MapShownQueueTest, SuggestionsGoWithTheirMomentAndAllElseStays) {
    queue.suggest([this] { heard += "offer "; });
    queue.add([this] { heard += "reward "; });
    queue.suggest(base::on<&MapShownQueueTest::open>(this));
    queue.dropSuggestions();
    queue.suggest([this] { heard += "card "; });
    mapRests = true;
    for (int i = 0; i < 5; ++i) pass();
    EXPECT_EQ(heard, "reward card ");
}

TEST_F(MapShownQueueTest, AHoldKeepsAllOthersBack) {
    mapRests = true;
    base::Hold rest;
    queue.add([&] { rest = queue.hold(); });
    queue.add([this] { heard += "second "; });
    pass(5000);
    EXPECT_EQ(heard, "");
    rest = nullptr;
    pass();
    EXPECT_EQ(heard, "second ");
}

}  // namespace
}  // namespace map
