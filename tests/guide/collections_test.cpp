// What the player finds, in the whole game.
#include "guide/collections.h"

#include "base/encoding.h"
#include "clips/find_child.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/tutorial_rows.h"
#include "debug/tree.h"
#include "guide/popup_collections.h"
#include "guide/popup_collections_tips.h"
#include "map/map_event_handler.h"
#include "tests/game/game_test.h"

namespace guide {
namespace {

struct CollectionsTest : game::GameTest {
    CollectionsTest() { start(); }
    Collections& collections() const { return world().room<Collections>(); }
    int rewardOf(const char* collection) const { return world().metaData->get<content::CollectionsVO>(collection).rewardQuantity; }
    std::string held(const char* collection) const { return values().getPlayerString(collection); }
    std::string waiting() {  // on the map's button
        platform->step(1100);
        auto* const button = clips::FindChild::byName<stage::Container>("ui_btn_tasks", platform->stage.get());
        const auto* const badge = clips::FindChild::byName<stage::Container>("message_counter", button);
        return badge->visible ? clips::FindChild::byName<stage::TextField>("txt_counter", badge)->text() : "";
    }
};

TEST_F(CollectionsTest, AFullRowPaysInAdditionToWhatThePlayerHasAndTakesOneOfEach) {
    values().setPlayerScalar("ps_softCash", 10000);
    values().setPlayerString("col_beach", "0|1|2|1|0|1|further|fields");
    EXPECT_FALSE(collections().finishCollection("col_beach"));
    collections().updateUserCollection("col_beach", 3, 1);
    EXPECT_EQ(held("col_beach"), "1|1|2|1|1|1|further|fields");
    EXPECT_EQ(waiting(), "1");
    EXPECT_TRUE(collections().finishCollection("col_beach"));
    EXPECT_EQ(waiting(), "");
    EXPECT_FALSE(collections().finishCollection("col_beach"));
    EXPECT_EQ(held("col_beach"), "2|0|1|0|0|0|further|fields");
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 10000 + rewardOf("col_beach"));
}

TEST_F(CollectionsTest, WhoHoldsARowTwiceCollectsTwice) {
    values().setPlayerString("col_drawer", "1|2|3|2|2|2");
    PopupCollections::show(world());
    platform->step(1000);
    for (const int gems : {rewardOf("col_drawer"), 2 * rewardOf("col_drawer")}) {
        const auto button = debug::findVisible(*platform->stage, "collect");
        ASSERT_TRUE(button) << gems;
        PopupCollections::getInstance(world()).selectRowData(world().metaData->get<content::CollectionsVO>("col_drawer"), *button);
        EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), gems);
    }
    EXPECT_FALSE(debug::findVisible(*platform->stage, "collect"));
}

TEST_F(CollectionsTest, WhatTheServerHasDrawnIsKeptAndSeenWithoutATap) {
    world().metaData->read({content::Patch::read("test", R"({"content": {"objects": {"Collections": [
        {"uid": "col_beach", "items": ["pz_shell", "pz_anchor", "pz_compass", "pz_sunglasses", "pz_duck|further|fields"]}]}}})")});
    world().playerLoader->commands.handleResponseSuccess(base::parseJson(R"({"messages": {"finds": [
        {"message": {"collection": "col_drawer", "item": 1}}, {"message": {"collection": "col_beach", "item": 4}}]}})"));
    bool nextCame = false;
    world().mapEvents->addMapShownCallback([&nextCame] { nextCame = true; });
    const auto seen = [this] { return debug::findVisible(*platform->stage, "txt_find"); };
    platform->step(500);
    ASSERT_TRUE(seen());
    EXPECT_EQ(std::dynamic_pointer_cast<stage::TextField>(seen())->text(), world().metaData->getStringValue("s_pz_duck"));
    EXPECT_FALSE(nextCame);
    EXPECT_EQ(waiting(), "2");
    EXPECT_FALSE(seen());
    EXPECT_TRUE(nextCame);
    startAgain();
    EXPECT_EQ(held("col_drawer"), "0|0|1|0|0|0");
    EXPECT_EQ(held("col_beach"), "0|0|0|0|0|1");
    EXPECT_EQ(waiting(), "2") << "he hasn't looked yet";
    collections().open();
    startAgain();
    EXPECT_EQ(waiting(), "");
}

TEST_F(CollectionsTest, TheListBeginsWithWhatIsNewAndLeadsToAllOthers) {
    for (const char* const device : {"android", "web"}) {
        program.reset();
        platform = platform::Platform::headless();
        platform->device = *platform::DeviceProfile::named(device);
        start();
        const auto expectSeen = [&](const char* prize) {
            platform->step(2000);
            const auto placeOf = [this](const char* name) {
                return clips::FindChild::byName(name, platform->stage.get())->bounds(*platform->stage);
            };
            const stage::Rect window = placeOf("mask_collections"), item = placeOf(prize);
            EXPECT_TRUE(window.contains({item.x, item.y}) && window.contains({item.right(), item.bottom()})) << device << " " << prize;
        };
        auto& popup = PopupCollections::getInstance(world());
        world().playerLoader->commands.handleResponseSuccess(
            base::parseJson(R"({"messages": {"finds": [{"message": {"collection": "col_pockets", "item": 1}}]}})"));
        collections().open();
        expectSeen("pz_worm");
        const auto has = [this](const char* arrow) { return debug::findVisible(*platform->stage, arrow) != nullptr; };
        EXPECT_FALSE(has("ui_btn_arrow_right")) << "it is the last page";
        ASSERT_EQ(has("ui_btn_arrow_left"), device == std::string("web"));
        if (has("ui_btn_arrow_left")) {
            popup.selectItem("ui_btn_arrow_left");
            expectSeen("pz_spoon");
            EXPECT_FALSE(has("ui_btn_arrow_left"));
            popup.selectItem("ui_btn_arrow_right");
            expectSeen("pz_worm");
        }
        popup.close();
        platform->step(1000);
        collections().open();
        expectSeen("pz_spoon");
    }
}

TEST_F(CollectionsTest, WhatIsMissingTellsWhereItCanBeFound) {
    const content::MetaData& content = *world().metaData;
    const std::string inOne =
        base::replaceFirst(content.getStringValue("s_collections_where"), "{*land*}", content.get<content::LandVO>("land002").descr);
    for (const auto& [prize, where] :
         {std::pair{"pz_shell", inOne}, {"pz_hook", std::string(content.getStringValue("s_collections_anywhere"))}}) {
        PopupCollectionsTips::show(world(), prize);
        platform->step(1000);
        EXPECT_THAT(clips::FindChild::byName<stage::TextField>("txt_description", platform->stage.get())->text(), testing::EndsWith(where));
        PopupCollectionsTips::getInstance(world()).close();
        platform->step(1000);
    }
}

// The game is killed before the server has heard of the win. It draws then, and tells with the next login.
TEST_F(CollectionsTest, NoFindIsLostWithTheGame) {
    const auto found = [this] { return held("col_drawer"); };
    for (int wins = 0; wins < 12 && found().empty(); ++wins) {  // not every win brings one
        const auto level = queue().hold();
        world().playerLoader->commands.send<commands::PLAYER_START_LEVEL>("land001_lvl0003");
        world().playerLoader->kitchenCommands.endLevelCommand(3, 100);
        startAgain();
    }
    const std::string once = found();
    EXPECT_NE(once, "");
    startAgain();
    EXPECT_EQ(found(), once);
}

}  // namespace
}  // namespace guide
