#include "platform/dialogs.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/time_source.h"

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

TEST_F(DialogsTest, TakeClicksAndKeysOnAStageOfTheirOwn) {
    DialogView view(dialogs, 2048, 1536);
    EXPECT_EQ(view.stage(), nullptr);
    ask("First", {"No", "Yes"});
    ask("Second", {"No", "Yes"});
    ask("Third", {"No", "Yes"});
    stage::Stage* stage = view.stage();
    auto* box = stage->child<stage::Container>("dialog");
    const stage::Rect yes = box->childByName("Yes")->bounds(*stage);
    const stage::Point middle{yes.x + yes.width / 2, yes.y + yes.height / 2};
    stage->pointerPressed({5, 5});
    stage->pointerReleased({5, 5});
    EXPECT_EQ(dialogs.current()->title, "First");
    stage->pointerPressed(middle);
    stage->pointerReleased(middle);
    EXPECT_EQ(dialogs.current()->title, "Second");
    view.stage();
    dialogs.keyPressed(stage::keys::escape);
    dialogs.keyPressed(stage::keys::enter);
    time.step(1);
    timers.run();
    EXPECT_THAT(answers, testing::ElementsAre("First1", "Second0", "Third1"));
    EXPECT_EQ(view.stage(), nullptr);
}

}  // namespace
}  // namespace platform
