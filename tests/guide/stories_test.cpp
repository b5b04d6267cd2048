// Story chats, in the whole game.
#include "guide/stories.h"

#include "clips/find_child.h"
#include "content/meta_data.h"
#include "guide/popup_story_chat.h"
#include "map/map_event_handler.h"
#include "screens/view_master.h"
#include "tests/game/game_test.h"

namespace guide {
namespace {

struct StoriesTest : game::GameTest {
    StoriesTest() { start(); }
    Stories& stories() const { return *world().stories; }
    PopupStoryChat& chat() const { return PopupStoryChat::getInstance(world()); }
    // On the map, after a level was won. Whoever comes next waits.
    void tell(const char* level, bool isNew = true) {
        world().mapEvents->addMapShownCallback([this, level, isNew] { stories().tellEnd(level, isNew); });
        world().mapEvents->addMapShownCallback([this] { nextCame_ = true; });
        platform->step(1000);
    }
    void tap(const char* button) {
        chat().selectItem(button);
        platform->step(1000);
    }
    bool nextCame_ = false;
};

TEST_F(StoriesTest, AStoryIsToldToItsEndBeforeAnythingElseComesAndNeverAgain) {
    tell("land001_lvl0007");
    EXPECT_TRUE(nextCame_) << "no story belongs to this level";
    nextCame_ = false;
    tell("land001_lvl0004");
    constexpr int steps = 5;
    for (int step = 0; step < steps; ++step) {
        EXPECT_TRUE(chat().isVisible()) << step;
        EXPECT_FALSE(nextCame_) << step;
        tap("btn_next");
    }
    EXPECT_FALSE(chat().isOpen());
    EXPECT_TRUE(nextCame_);
    tell("land001_lvl0004");
    EXPECT_FALSE(stories().isShowing());
}

TEST_F(StoriesTest, WhoWinsALevelAgainHearsOnlyWhatTheContentTellsEachTime) {
    tell("land001_lvl0004", false);
    EXPECT_FALSE(stories().isShowing());
    world().metaData->read({{"test", base::parseJson(R"({"content": {"objects": {"Story": [{"uid": "story_gate_1", "event": "level_end",
        "event_target": "land001_lvl0004", "speech": "s_story_gate_1", "show_again": "true"}]}}})")}});
    tell("land001_lvl0004", false);
    EXPECT_TRUE(stories().isShowing());
}

TEST_F(StoriesTest, QuickTapsTurnNoPageThatNobodyCanHaveReadAndDontMeanTheMapBelowTheLastOne) {
    tell("land001_lvl0002");
    const auto* const next = clips::FindChild::byName("btn_next", platform->stage.get());
    ASSERT_TRUE(next);
    const stage::Rect box = next->bounds(*platform->stage);
    const auto tapQuickly = [&](int taps) {
        for (; taps > 0; --taps) {
            platform->stage->pointerPressed({box.x + box.width / 2, box.y + box.height / 2});
            platform->stage->pointerReleased({box.x + box.width / 2, box.y + box.height / 2});
            platform->step(250);
        }
        platform->step(1000);
    };
    tapQuickly(2);
    EXPECT_EQ(count("next.story.step"), 1);
    tapQuickly(4);
    EXPECT_FALSE(world().viewMaster->popupShowing());
}

TEST_F(StoriesTest, ALevelWaitsForItsStoryWhichCanBeSkipped) {
    world().currLevel = "land001_lvl0001";
    ASSERT_TRUE(stories().checkForStory("level_start"));
    platform->step(1000);
    ASSERT_TRUE(stories().checkForStory("level_start"));
    tap("btn_skip");
    EXPECT_FALSE(stories().checkForStory("level_start")) << "the level begins";
    EXPECT_FALSE(stories().checkForStory("level_start")) << "and the next time it begins at once";
}

TEST_F(StoriesTest, WithoutItsPicturesAStoryWaitsForAnotherTimeAndNobodyWaitsForIt) {
    const auto write = [this](const char* picture) {
        const std::string row = R"({"uid": "story_gate_1", "event": "level_end", "event_target": "land001_lvl0004", "img_left": ")";
        world().metaData->read({content::Patch::read("test", R"({"content": {"objects": {"Story": [)" + row + picture + "\"}]}}}")});
    };
    write("img_nowhere");
    tell("land001_lvl0004");
    EXPECT_FALSE(stories().isShowing());
    EXPECT_TRUE(nextCame_);
    write("img_zita_glad");
    tell("land001_lvl0004");
    EXPECT_TRUE(chat().isVisible());
    EXPECT_TRUE(world().assetHash->has("img_land001_story")) << "the usual backdrop, since the row names none";
}

TEST_F(StoriesTest, ATapAnywhereTurnsThePageOfABookWhereTheContentSaysSo) {
    world().metaData->read({content::Patch::read(
        "test", R"({"content": {"objects": {"Constants": [{"uid": "c_story_chat_tap_anywhere_enabled", "value": "true"}]}}})")});
    stories().triggerStoryEvent("level_start", "land001_lvl0001");
    platform->step(1000);
    ASSERT_TRUE(chat().isVisible());
    for (const stage::Point place : {stage::Point{1000, 500}, {1000, 1000}}) {
        platform->stage->pointerPressed(place);
        platform->stage->pointerReleased(place);
        platform->step(1000);
    }
    EXPECT_EQ(count("next.story.step"), 2);
}

TEST_F(StoriesTest, AStoryThatSomebodyElseClosesHoldsNobodyUp) {
    tell("land001_lvl0004");
    ASSERT_TRUE(chat().isVisible());
    world().viewMaster->clearStackUntil("mapView");
    platform->step(500);
    EXPECT_FALSE(stories().isShowing());
    EXPECT_TRUE(nextCame_);
}

}  // namespace
}  // namespace guide
