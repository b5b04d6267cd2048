#include "debug/script_driver.h"

#include <gtest/gtest.h>

#include "debug/command_line.h"
#include "stage/bitmap.h"

namespace debug {
namespace {

struct ScriptDriverTest : testing::Test {
    // Plays the script to its end and gives the exit code.
    int play(const char* script) {
        ScriptDriver driver(*platform, script, "test");
        for (int frame = 0; frame < 3000 && !platform->application->ended(); ++frame) {
            platform->step(16);
            if (raise && frame == 5) driver.heard(raise);
            driver.frame();
        }
        return platform->application->ended() ? platform->application->exitCode() : -1;
    }

    std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    std::shared_ptr<stage::Container> popup = stage::Container::make("popup");
    const char* raise = nullptr;
    int clicks = 0;

    void SetUp() override {
        popup->drawing.rectangle({0, 0, 400, 300}, 0xffffff);
        popup->x = 100;
        auto button = stage::Container::make("close");
        button->drawing.rectangle({0, 0, 50, 50}, 0xff0000);
        button->addEventListener(stage::events::click, [this] { ++clicks; });
        popup->addChild(button);
        platform->stage->addChild(popup);
    }
};

TEST_F(ScriptDriverTest, TapsWaitsAndLooks) {
    raise = "ready";
    EXPECT_EQ(
        play("wait ready\ntap popup/close  # the red one\nexpect popup x 100\nexpect popup exists 1\nexpect popup visible true\nquit"), 0);
    EXPECT_EQ(clicks, 1);
}

TEST_F(ScriptDriverTest, EndsWithTheFirstFailure) {
    for (const char* script : {"wait never 500", "tap nobody", "expect popup x 7", "dialog Retry", "console hum"}) {
        platform = platform::Platform::headless();
        EXPECT_EQ(play((std::string(script) + "\nquit").c_str()), 1) << script;
    }
    EXPECT_THROW(play("jump"), std::runtime_error);
}

TEST_F(ScriptDriverTest, DoesNotTapThroughWhatLiesAbove) {
    auto scrim = stage::Shape::make();
    scrim->drawing.rectangle({0, 0, 2048, 1536}, 0, 0);
    auto layer = stage::Container::make("scrim");
    layer->addChild(scrim);
    platform->stage->addChild(layer);
    EXPECT_EQ(play("tap close\nquit"), 1);
    EXPECT_EQ(clicks, 0);
}

TEST(CommandLine, ReadsOptionsAndNamesWhatIsWrong) {
    const Options options = readCommandLine({"--device", "android", "--language=de", "--size", "1600x900", "--fresh", "--server=http://x"});
    EXPECT_EQ(options.server, "http://x/");
    EXPECT_EQ(options.device.manufacturer, "Android");
    EXPECT_EQ(options.device.language, "de");
    EXPECT_EQ(options.height, 900);
    EXPECT_TRUE(options.fresh);
    for (const char* wrong :
         {"--sise", "--size=big", "--speed=0", "--device=toaster", "--server=ftp://x", "--date=monday", "--date=2026/01/03", "--script"})
        EXPECT_THROW(readCommandLine({wrong}), std::runtime_error) << wrong;
}

}  // namespace
}  // namespace debug
