#include "frame/log.h"

#include <gtest/gtest.h>

#include "base/log.h"
#include "base/text.h"

namespace frame {
namespace {

struct MapView : base::Object {};

struct LogTest : testing::Test {
    std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    std::unique_ptr<Log> log = std::make_unique<Log>(*platform, 1000, "Test");
    std::shared_ptr<stage::TextField> console = stage::TextField::make();

    std::string file() { return platform->files->read(platform::Folder::storage, "QZ.log").value_or("none"); }
    void init() { log->init(true, true, true, {console, nullptr}, false); }
};

TEST_F(LogTest, FormatsLines) {
    init();
    const auto view = std::make_shared<MapView>();
    console->setText("");
    const auto line = [&] {
        const std::string text = console->text().substr(console->text().rfind('\n') + 1);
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
    EXPECT_EQ(base::split(console->text(), "\n").back(), "[1] 8 shop opens") << "a hidden line has its number, too";
}

TEST_F(LogTest, KeepsTheLastEarlyLinesForTheConsole) {
    for (int i = 0; i < 500; ++i) {  // the log's own first line counts, too
        platform->step(1);
        log->info("line");
    }
    platform->step(1000);
    init();
    const auto lines = base::split(console->text(), "\n");
    ASSERT_EQ(lines.size(), 50u);
    EXPECT_EQ(lines.front(), "[452] 452 line");
    EXPECT_EQ(lines.back(), "[501] 501 line");
}

TEST_F(LogTest, CutsALongConsole) {
    init();
    console->setText(std::string(1000, 'a'));
    log->info("b");
    EXPECT_GT(console->text().size(), 1000u);
    console->setText(std::string(600, 'a') + "ä" + std::string(399, 'c'));
    log->info("d");
    EXPECT_EQ(console->text().substr(0, 2), "ä") << "1001 bytes: the cut falls between letters";
    console->setText(std::string(599, 'a') + "ä" + std::string(400, 'c'));
    log->info("d");
    EXPECT_EQ(console->text().substr(0, 2), "cc");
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

    log = std::make_unique<Log>(*platform, 1000, "Next");
    EXPECT_FALSE(base::contains(file(), "Test"));
    platform->step(4000);
    log->info("at once");
    EXPECT_TRUE(base::contains(file(), "at once"));
}

}  // namespace
}  // namespace frame
