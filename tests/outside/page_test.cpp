// The page around the game: what its dialogs decide, and what waits for them.
#include "map/map_event_handler.h"
#include "map/map_level_dots.h"
#include "social/gifts.h"
#include "social/klv_services.h"
#include "store/popup_store.h"
#include "tests/outside/phone_test.h"

namespace outside {
namespace {

struct PageTest : PhoneTest {
    PageTest() { startOn("web"); }
};

TEST_F(PageTest, AGiftCountsOnceItHasGoneOut) {
    constexpr const char* aiko = "10006945610009911";  // she has come to level 3
    platform->step(5000);
    stage::Clip* const dot = world().levelDots->getLevelDot("land001_lvl0003");
    const auto tapPortrait = [&] {
        const stage::Rect box = debug::findVisible(*dot, "component_map_friend1")->bounds(*platform->stage);
        tap({box.x + box.width / 2, box.y + box.height / 2});
        platform->step(500);
    };
    const auto isTicked = [&] { return debug::findVisible(*dot, "icon_checkMark") != nullptr; };
    for (const char* const answer : {"Not now", "Send"}) {
        ASSERT_FALSE(isTicked());
        tapPortrait();
        EXPECT_FALSE(isTicked()) << "the page still asks";
        ASSERT_TRUE(platform->dialogs->press(answer));
        platform->step(2000);
    }
    EXPECT_TRUE(isTicked());
    EXPECT_GT(world().room<social::Gifts>().getLastGiftTimestamp(aiko), 0);
    tapPortrait();
    EXPECT_FALSE(platform->dialogs->press("Send")) << "once a day";
    world().room<social::KLVServices>().startGifting("", "ps_supplies", std::vector<std::string>());
    EXPECT_FALSE(platform->dialogs->press("Send")) << "nobody isn't everybody";
}

TEST_F(PageTest, ACodeForFriendsIsCopied) {
    store::PopupStore::show(world(), "CRYSTAL");
    platform->step(2000);
    for (const char* const button : {"crystal_1/btn_purchase", "s_incentivized_invites_btn_copy"}) {
        const auto shown = debug::findVisible(*platform->stage, button);
        ASSERT_TRUE(shown) << button;
        const stage::Rect box = shown->bounds(*platform->stage);
        tap({box.x + box.width / 2, box.y + box.height / 2});
        platform->step(3000);
    }
    const std::string code = dynamic_cast<stage::TextField&>(*debug::findVisible(*platform->stage, "txt_incentivized_invites_code")).text();
    EXPECT_THAT(platform->application->clipboard(), testing::HasSubstr(code));
    EXPECT_NE(code, "");
}

TEST_F(PageTest, WhatWaitsForTheMapWaitsForThePageToo) {
    platform->step(5000);
    bool came = false;
    base::Hold dialog = platform->above.show(stage::Stage::make(1024, 768), platform::Above::Place::dialog);
    world().mapEvents->addMapShownCallback([&] { came = true; });
    platform->step(1000);
    EXPECT_FALSE(came);
    dialog = nullptr;
    platform->step(1000);
    EXPECT_TRUE(came);
}

}  // namespace
}  // namespace outside
