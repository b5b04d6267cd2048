#include "assets/asset_groups.h"

#include "assets/asset_manager.h"
#include "assets/asset_tracker.h"
#include "assets/preload_handler.h"
#include "assets/sprite_sheets.h"
#include "assets_fixture.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "content/rows/level_rows.h"
#include "frame/hashtable.h"
#include "game/corvane_context.h"
#include "reel/anim_control.h"
#include "reel/loading.h"
#include "reel/task_anim.h"

namespace assets {
namespace {

struct GroupsTest : AssetsTest {
    GroupsTest() {
        context.metaData = game.metaData = &content;
        context.screenResolutionX = 2048, context.screenResolutionY = 1536;
        read(R"("Assets": [
            {"uid": "img_star", "value": "star.png", "load": ["mp", "mp1", "lsp"]},
            {"uid": "img_dot", "value": "dot.png", "load": ["mp", "mp1"]},
            {"uid": "img_lost", "value": "lost.png", "load": ["mp", "mp1"]},
            {"uid": "img_panel", "value": "panel.png"},
            {"uid": "img_sky", "value": "panel.png"},
            {"uid": "img_sea", "value": "panel.png"},
            {"uid": "img_arrow", "value": "arrow.png", "load": ["tt"]},
            {"uid": "an_grill_", "value": "grill.png", "load": ["kt"]}],
            "Sheets": [{"uid": "sheet_grill", "base": "an_grill_", "cols": "2", "rows": "1"}],
            "Land": [{"uid": "land001", "panels": ["img_panel"]}, {"uid": "land002"}])");
        for (const char* name : {"star", "dot", "panel", "arrow", "grill"})
            ship("deploy_ipad1/images/" + std::string(name) + ".png", png());
        ship("deploy_ipad1/art/main/spinners.art", library({{"main_load_screen", 40}}));
        loader.load({.type = TYPE_ART, .url = "art/main/spinners.art"});
        platform->step(50);
    }
    void read(const std::string& sheets) {
        content.read({{"test.json", base::parseJson("{\"content\": {\"objects\": {" + sheets + "}}}")}});
        context.spriteSheets->addSheetData(content.all<content::SheetsVO>());
    }
    // Which of these pictures are there.
    std::string there() const {
        std::string found;
        for (const char* id :
             {"img_star", "img_dot", "img_lost", "img_panel", "img_arrow", "an_grill_", "an_grill_1", "img_sky", "img_sea"})
            if (store.has(id)) found += std::string(id) + " ";
        return found;
    }
    base::Callback<void()> say(std::string word) {
        return [this, word] { told += word + " "; };
    }

    content::MetaData content{*context.log};
    game::CorvaneContext game{context};
    AssetGroups& groups = *context.assetGroups;
    std::string told;
};

TEST_F(GroupsTest, LoadsThePicturesOfAScreenBehindTheSpinner) {
    game.setLocationRow(content.find<content::LandVO>("land001"));
    groups.loadGroup("map", say("map"), Spinner::scrim);
    EXPECT_TRUE(groups.isShowSpinner());
    EXPECT_EQ(context.spinnerLayer->childCount(), 1u);
    platform->step(100);
    EXPECT_EQ(told, "map ") << "one picture is missing, and the map shows all the same";
    EXPECT_EQ(there(), "img_star img_dot img_panel ");
    EXPECT_FALSE(groups.isShowSpinner());
    EXPECT_EQ(context.spinnerLayer->childCount(), 0u);
    read(R"("Constants": [{"uid": "c_refresh_game_for_missing_assets", "value": "true"}])");
    context.dispatcher->addKeyListener("refresh.needed", say("refresh"));
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(store.getBitmapData("img_lost"));
    EXPECT_EQ(count(lines, "lost"), 1u) << lines;
    EXPECT_EQ(std::exchange(told, {}), "map refresh ");

    groups.game.tutorialIsShowing = [] { return true; };
    groups.loadGroup("levelStartPopup", say("start"), Spinner::scrim);
    platform->step(100);
    EXPECT_EQ(there(), "img_star img_dot img_panel img_arrow ");
    groups.loadAssets({"", "img_star"}, say("nothing"), Spinner::scrim);
    EXPECT_FALSE(groups.isShowSpinner());
    EXPECT_EQ(told, "start ") << "never at once";
    platform->step(100);
    EXPECT_EQ(told, "start nothing ");
}

TEST_F(GroupsTest, ShowsTheMapBeforeWhatItsPopupsShowHasCome) {
    read(
        R"("Assets": [{"uid": "img_prize", "value": "prize.png", "load": ["mp"]}, {"uid": "img_gift", "value": "star.png", "load": ["mp"]}])");
    ship("picture_sizes.json", R"({"deploy_ipad1/images/prize.png": [2, 1]})");
    ship("deploy_ipad1/images/prize.png", png());
    groups.loadGroup("map", say("map"));
    platform->step(100);
    EXPECT_EQ(told, "map ");
    EXPECT_FALSE(store.getBitmapData("img_gift").pixels->packed()) << "nobody says how large it is, so it has to be here";
    const stage::Picture prize = store.getBitmapData("img_prize");
    EXPECT_TRUE(prize.pixels->packed());
    EXPECT_EQ(prize.width(), 1);
    groups.loadAssets({"img_prize"}, say("prize"));
    platform->step(100);
    EXPECT_EQ(told, "map prize ");
    EXPECT_FALSE(prize.pixels->packed());
}

TEST_F(GroupsTest, UnpacksAgainWhatHadGivenItsMemoryBack) {
    groups.loadAssets({"img_star"});
    platform->step(100);
    stage::Pixels& star = *store.getBitmapData("img_star").pixels;
    EXPECT_TRUE(star.giveBack());
    groups.loadAssets({"img_star"}, [&](const auto& missing) { told = star.packed() || !missing.empty() ? "too early" : "there"; });
    EXPECT_EQ(told, "");
    platform->step(100);
    EXPECT_EQ(told, "there");
    EXPECT_EQ(star.get(1, 0), 0xffff0000);
}

// Otherwise the sheet might give its memory back while its frames are shown.
TEST_F(GroupsTest, ASheetThatIsAskedForTwiceBeforeItIsHereComesOnce) {
    for (int i = 0; i < 2; ++i) groups.loadAssets({"an_grill_"}, say("grill"));
    platform->step(100);
    EXPECT_EQ(told, "grill grill ");
    EXPECT_EQ(store.getBitmapData("an_grill_0").pixels, store.getBitmapData("an_grill_").pixels);
}

TEST_F(GroupsTest, WhoWaitsForAPictureGetsItThoughTheMapWouldHaveShownItLater) {
    ship("picture_sizes.json", R"({"deploy_ipad1/images/star.png": [2, 1]})");
    groups.loadAssets({"img_star"}, [&](const auto&) { told = store.getBitmapData("img_star").pixels->packed() ? "too early" : "there"; });
    groups.loadGroup("map");
    platform->step(100);
    EXPECT_EQ(told, "there");
}

TEST_F(GroupsTest, ASpinnerEndsWithItsLastHolder) {
    struct Popup : base::Object {
        base::Hold spinner;
    };
    auto first = std::make_shared<Popup>(), second = std::make_shared<Popup>();
    first->spinner = groups.showSpinner();
    second->spinner = groups.showSpinner();
    first.reset();
    EXPECT_TRUE(groups.isShowSpinner());
    second.reset();
    EXPECT_FALSE(groups.isShowSpinner());
    EXPECT_EQ(context.spinnerLayer->childCount(), 0u);
    const base::Hold forgotten = groups.showSpinner();
    groups.hideSpinner();
    EXPECT_EQ(context.spinnerLayer->childCount(), 0u);
}

TEST_F(GroupsTest, LoadsWhileTheGameIsPausedAndHoldsATaskUntilThen) {
    const base::Hold paused = context.animControl->pause();
    const auto list = context.pauseAnimControl->attachAnimList(this), later = context.pauseAnimControl->attachAnimList(this);
    const auto tasks = reel::TaskAnim::make(*list);
    groups.addTask(*tasks, AssetGroups::TYPE_KITCHEN, "kitchen");
    tasks->addTask([this] { told += there(); });
    groups.game.storyImages = [this] {
        told += "story: " + there();
        return AssetGroups::Ids();
    };
    groups.addTask(*reel::TaskAnim::make(*later), AssetGroups::TYPE_STORY, "story");
    platform->step(300);
    EXPECT_EQ(told, "story: an_grill_ an_grill_1 an_grill_ an_grill_1 ") << "one group after another, and a sheet comes with its frames";
}

TEST_F(GroupsTest, LetsGoOfPicturesThatNobodyNeeds) {
    game.setLocationRow(content.find<content::LandVO>("land001"));
    context.assetTracker->trackAssetIDS("land001", {"an_grill_", "img_dot"});
    context.assetTracker->trackAssetIDS("land002", {"img_dot"});
    groups.loadAssets({"an_grill_", "img_dot", "img_star"});
    platform->step(100);
    game.setLocationRow(content.find<content::LandVO>("land002"));
    EXPECT_EQ(there(), "img_star ");
    EXPECT_TRUE(context.spriteSheets->isSheet("an_grill_"));
    EXPECT_FALSE(context.spriteSheets->sheetIsReady("an_grill_"));

    read(R"("Constants": [{"uid": "c_flush_assets", "value": "true"}])");
    groups.game.mapImagesShown = [] { return std::vector<std::string>{"img_panel"}; };
    for (const char* id : {"img_panel", "img_star", "img_sky", "img_sea"}) groups.loadGroup(id);
    platform->step(100);
    for (int i = 0; i < 799; ++i) groups.loadGroup("img_arrow");
    platform->step(100);
    EXPECT_EQ(there(), "img_star img_panel img_arrow img_sea ") << "the map and its popups show them, or they are young";
}

TEST_F(GroupsTest, PreloadsWhatAScriptNames) {
    ship("deploy_ipad1/art/popup/common.art", library({{"popup_a", 10}}));
    ship("deploy_ipad1/art/popup/ui_popup_mobile.art", library({{"popup_b", 10}}));
    ship("deploy_ipad1/images/entry.png", png());
    ship("deploy_ipad1/images/detail.png", png());
    ship("deploy_ipad1/images/ending.png", png());
    ship("deploy_ipad1/sounds/loop.mp3", "");
    ship("reel/effects.xml", R"(<script><set store="state" name="effects" value="there"/></script>)");
    read(R"("Sounds": [{"uid": "music_map", "value": "loop.mp3", "streamable": "true"}, {"uid": "snd_none", "value": "none.mp3"}])");
    context.language = "de_DE";
    bool ended = false;
    const auto preload = [&](const reel::Preload& wanted) {
        ended = false;
        context.preloadHandler->handlePreload(wanted, base::whenAllLetGo([&] { ended = true; }));
        platform->step(100);
        EXPECT_TRUE(ended) << wanted.list << wanted.metadata;
    };
    preload({.list = "ui_popup:common.art", .base = "art/popup/", .loadMobile = true});
    EXPECT_TRUE(clips.getMovieClip("popup_a") && clips.getMovieClip("popup_b"));
    EXPECT_TRUE(context.gameState->getBoolean("ui_popup"));
    ship("deploy_hd/deploy_ipad1/images/wide.png", png());
    preload({.list = "img_wide:wide.png:_hd,img_entry:entry.png,img_ending:ending.png,img_unknown,img_star", .base = "images/"});
    EXPECT_TRUE(store.has("img_wide") && store.has("img_entry") && store.has("img_ending") && store.has("img_star"));
    context.preloadHandler->handlePreload({.base = "sounds/", .metadata = "Sounds"}, {});
    EXPECT_TRUE(store.isComing("snd_none")) << "who wants it now goes without, and the log says nothing";
    platform->step(100);
    EXPECT_FALSE(store.isComing("snd_none"));
    EXPECT_EQ(store.getSoundUrl("music_map"), "deploy_ipad1/sounds/loop.mp3");
    preload({.base = "images/", .metadata = "Assets"});
    EXPECT_FALSE(store.has("img_dot")) << "screens bring their pictures";
    for (const char* missing : {"img_unknown", "none.mp3"}) EXPECT_EQ(count(lines, missing), 1u) << lines;
}

TEST_F(GroupsTest, LoadsTheBundlesOfTheLevelsThatComeSoon) {
    AssetManager& manager = *context.assetMgr;
    context.dispatcher->addKeyListener("assetArts.processed", say("processed"));
    EXPECT_TRUE(manager.bundlesAreReady(100));
    read(R"("Constants": [{"uid": "c_assets_totals", "value": "10|20|30"}, {"uid": "c_test_restrict_bundles", "value": "a|b"}])");
    manager.preloadAssets();
    platform->step(1000);
    EXPECT_EQ(told, "processed ");
    EXPECT_EQ(game.totalAssetsSize(), 20) << "of the second band";

    read(R"("Constants": [{"uid": "c_use_resource_bundling", "value": "true"}, {"uid": "c_assets_levs", "value": "1|11|21"}],
            "Assets": [{"uid": "img_a", "group": "a"}, {"uid": "img_b", "group": "b"}, {"uid": "an_grill_", "group": "a"}],
            "Levels": [{"uid": "lev_09", "level_seq": "9"}])");
    context.language = "en_US";
    ship("art/assetArt_en_a.art", library({{"img_a", 5}, {"img_b", 5}, {"an_grill_", 8}}));
    ship("art/assetArt_all_b.art", library({{"img_b", 7}}));
    game.maxLevel = "lev_09";
    manager.preloadAssets();
    EXPECT_FALSE(manager.bundlesAreReady(1));
    platform->step(1000);
    EXPECT_EQ(told, "processed processed ") << "two bundles are missing, and the start goes on";
    EXPECT_EQ(store.getBitmapData("img_a").width(), 5);
    EXPECT_EQ(store.getBitmapData("img_b").width(), 7);
    EXPECT_EQ(store.getBitmapData("an_grill_1").width(), 4) << "a sheet comes with its frames";
    EXPECT_TRUE(manager.bundlesAreReady(20));
    EXPECT_FALSE(manager.bundlesAreReady(21));

    groups.loadAssets({"img_star"}, say("nothing"));
    platform->step(100);
    EXPECT_FALSE(store.has("img_star")) << "no bundle has it";
    read(R"("Assets": [{"uid": "img_star", "value": "star.png", "group": "b"}, {"uid": "img_dot", "value": "dot.png", "group": "c"}])");
    context.restrictBundlesTest = {"a", "b"};
    groups.loadAssets({"img_star", "img_dot"});
    platform->step(100);
    EXPECT_TRUE(store.has("img_star"));
    EXPECT_FALSE(store.has("img_dot"));
}

}  // namespace
}  // namespace assets
