#include "frame/log.h"

#include <gtest/gtest.h>

#include "base/log.h"
#include "base/text.h"

namespace frame {
namespace {

struct MapView : base::Object {};

struct LogTest : testing::Test {
    std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    std::unique_ptr<Log> log = std::make_unique<Log>(*platform, "Test");
    std::vector<std::string> console;

    std::string file() { return platform->files->read(platform::Folder::storage, "QZ.log").value_or("none"); }
    void init() {
        log->init(true, true, true, {[this](std::string_view line) { console.emplace_back(line); }}, false);
    }
};

TEST_F(LogTest, FormatsLines) {
    init();
    const auto view = std::make_shared<MapView>();
    const auto line = [&] {
        const std::string& text = console.back();
        return text.substr(text.find(' ', text.find(' ') + 1) + 1);
    };
    log->info("opens", view.get());
    EXPECT_EQ(line(), "[MapView] opens");
    log->warning(".show: late", view.get());
    EXPECT_EQ(line(), "! MapView.show: late");
    log->error("gone", "shop");
    EXPECT_EQ(line(), "[shop] !!! gone");
    base::Trace::write(base::LogLevel::error, "from below");
    EXPECT_EQ(line(), "!!! from below");

    log->logFilter = "shop";
    log->info("hidden", view.get());
    log->warning("stays");
    EXPECT_EQ(line(), "! stays");
    log->info("shop opens");
    EXPECT_EQ(console.back(), "[1] 8 shop opens") << "a hidden line has its number, too";
}

TEST_F(LogTest, KeepsTheLastEarlyLinesForTheConsole) {
    for (int i = 0; i < 500; ++i) {  // the log's own first line counts, too
        platform->step(1);
        log->info("line");
    }
    platform->step(1000);
    init();
    ASSERT_EQ(console.size(), 50u);
    EXPECT_EQ(console.front(), "[452] 452 line");
    EXPECT_EQ(console.back(), "[501] 501 line");
}

TEST_F(LogTest, WritesTheFileInARhythm) {
    const std::string start = file();
    EXPECT_EQ(start, "[1] 1 Test.<init>\n");
    std::string sizes;
    std::size_t before = start.size();
    for (int second = 1; second <= 13; ++second) {
        log->info("tick");
        platform->step(1000);
        sizes += file().size() > before ? std::to_string(second) + " " : "";
        before = file().size();
    }
    EXPECT_EQ(sizes, "4 8 12 ");
    log->info("last words");
    log.reset();
    EXPECT_TRUE(base::contains(file(), "last words\n"));

    Log::forgetEarlierRun(*platform);
    log = std::make_unique<Log>(*platform, "Next");
    EXPECT_FALSE(base::contains(file(), "Test"));
    platform->step(4000);
    log->info("at once");
    EXPECT_TRUE(base::contains(file(), "at once"));
}

}  // namespace
}  // namespace frame
