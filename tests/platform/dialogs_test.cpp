#include "platform/dialogs.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/time_source.h"
#include "platform/platform.h"

namespace platform {
namespace {

struct DialogsTest : testing::Test {
    base::SteppedTime time;
    Timers timers{time};
    DialogQueue dialogs{timers};
    std::vector<std::string> answers;

    void ask(const std::string& title, std::vector<std::string> buttons) {
        dialogs.show({title, "Text", std::move(buttons), [this, title](int button) { answers.push_back(title + std::to_string(button)); }});
    }
};

TEST_F(DialogsTest, ShowOneAfterTheOtherAndAnswerBetweenFrames) {
    ask("Lost", {"Quit", "Retry"});
    ask("Found", {});
    EXPECT_FALSE(dialogs.press("OK"));
    EXPECT_TRUE(dialogs.press("Retry"));
    EXPECT_EQ(dialogs.current()->title, "Found");
    EXPECT_TRUE(dialogs.press("OK"));
    EXPECT_EQ(dialogs.current(), nullptr);
    EXPECT_FALSE(dialogs.press("OK"));
    EXPECT_THAT(answers, testing::IsEmpty());
    time.step(1);
    timers.run();
    EXPECT_THAT(answers, testing::ElementsAre("Lost1", "Found0"));
}

TEST(DialogViewTest, TakesTapsAndKeysOnAStageOfItsOwn) {
    for (const char* device : {"desktop", "android", "ios"}) {
        const auto platform = Platform::headless();
        platform->device = *DeviceProfile::named(device);
        std::vector<std::string> answers;
        for (const char* title : {"First", "Second", "Third", "Fourth"})
            platform->dialogs->show(
                {title, "Text", {"No", "Yes"}, [&answers, title](int button) { answers.push_back(title + std::to_string(button)); }});
        ASSERT_EQ(platform->above.stages().size(), 1u);
        const auto press = [&](stage::Point point) {
            platform->listener(point)->pointerPressed(point);
            platform->listener(point)->pointerReleased(point);
        };
        const auto stage = platform->above.stages()[0];
        const stage::Rect yes = stage->child<stage::Container>("dialog")->childByName("Yes")->bounds(*stage);
        press({5, 5});
        EXPECT_EQ(platform->dialogs->current()->title, "First");
        press({yes.x + yes.width / 2, yes.y + yes.height / 2});
        for (const int key : {stage::keys::escape, stage::keys::enter, stage::keys::back}) platform->keyListener()->keyPressed(key, 0);
        platform->step(20);
        EXPECT_THAT(answers, testing::ElementsAre("First1", "Second0", "Third1", "Fourth0")) << device;
        EXPECT_EQ(platform->keyListener(), platform->stage);
    }
}

TEST(DialogViewTest, TheSecondHalfOfADoubleTapReachesNeitherTheNextDialogNorTheGame) {
    const auto platform = Platform::headless();
    int taps = 0;
    const auto game = stage::Container::make();
    game->drawing.rectangle({0, 0, 2048, 1536}, 0);
    game->addEventListener(stage::events::mouseDown, [&] { ++taps; });
    platform->stage->addChild(game);
    for (int i = 0; i < 2; ++i) platform->dialogs->show({"Lost", "Text", {"Retry"}});
    const auto stage = platform->above.stages()[0];
    const stage::Rect retry = stage->child<stage::Container>("dialog")->childByName("Retry")->bounds(*stage);
    const auto press = [&](int after, double aside = 0) {
        const stage::Point point{retry.x + retry.width / 2 + aside, retry.y + retry.height / 2};
        platform->listener(point)->tap(point);
        platform->step(after);
    };
    press(210);
    press(310);
    EXPECT_TRUE(platform->dialogs->current());
    press(210);
    EXPECT_FALSE(platform->dialogs->current());
    press(310);
    EXPECT_EQ(taps, 0);
    press(0);
    press(0, 50);
    EXPECT_EQ(taps, 2) << "here soon, and elsewhere at once";
}

}  // namespace
}  // namespace platform
