#include "content/patch_manager.h"

#include "base/text.h"
#include "commands/player_values.h"
#include "content/corvane_metadata.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"
#include "start/startup_sequence.h"
#include "tests/assets/assets_fixture.h"

namespace content {
namespace {

struct PatchManagerTest : assets::AssetsTest {
    PatchManagerTest() {
        context.dispatcher->addKeyListener("meta.data.ready", [this] { ++ready; });
    }
    static std::string land(const char* uid) { return R"({"content": {"objects": {"Land": [{"uid": ")" + std::string(uid) + R"("}]}}})"; }
    std::string lands() const {
        std::string uids;
        for (const LandVO* land : metaData.all<LandVO>()) uids += land->uid + " ";
        return uids;
    }

    MetaData metaData{*context.log};
    commands::PlayerValues values{*context.dispatcher};
    const std::shared_ptr<PatchManager> manager = std::make_shared<PatchManager>(context, metaData, values);
    int ready = 0;
};

TEST_F(PatchManagerTest, ABrokenPatchIsNamedAndLeftOut) {
    ship("patches/one.json", land("one"));
    ship("patches/broken.json", "{\"content\": ");
    ship("patches/two.gz", base::gzip(land("two")));
    ship("patches/plain.json", land("plain"));
    manager->loadPatchList(
        {"one.json", "patches/broken.json", "patches/missing.json", "patches/../secret.json", "patches/two.gz", "patches/plain.gz"});
    EXPECT_EQ(ready, 0) << "nobody can have been told inside the call";
    platform->step(100);
    EXPECT_EQ(ready, 1);
    EXPECT_EQ(lands(), "one two plain ");
    for (const char* file : {"patches/broken.json", "patches/missing.json", "patches/../secret.json"})
        EXPECT_TRUE(base::contains(lines, file)) << lines;
}

TEST_F(PatchManagerTest, ADamagedCopyOnTheDiskIsFetchedAgain) {
    const std::string whole = base::gzip(land("far_away"));
    const std::string onDisk = "cached-assets/cdn/patches/far.gz";
    platform->files->write(platform::Folder::cache, onDisk, whole.substr(0, whole.size() / 2));
    int asked = 0;
    platform->http->bind("https://cdn/", [&](const platform::HttpRequest&) {
        ++asked;
        return platform::Http::LocalAnswer{.answer = {.status = 200, .body = whole}};
    });
    manager->getFileUri = [](const std::string& file) { return "https://cdn/" + file; };
    manager->loadPatchList({"patches/far.gz"});
    platform->step(100);
    EXPECT_EQ(lands(), "far_away ");
    EXPECT_EQ(platform->files->read(platform::Folder::cache, onDisk), whole);
    manager->loadPatchList({"patches/far.gz", "patches/far.gz"});
    platform->step(100);
    EXPECT_EQ(asked, 1);
    EXPECT_EQ(ready, 2);
}

TEST_F(PatchManagerTest, AnUnreadablePatchIsAskedForAgain) {
    int asked = 0;
    platform->http->bind("https://cdn/", [&](const platform::HttpRequest&) {
        return platform::Http::LocalAnswer{.answer = {.status = 200, .body = ++asked < 3 ? "{\"content\": " : land("far_away")}};
    });
    context.urlPrefix = "https://cdn/";
    manager->loadPatchList({"patches/far.json"});
    platform->step(5000);
    EXPECT_EQ(lands(), "far_away ");
    EXPECT_EQ(ready, 1);
    EXPECT_EQ(count(lines, "reloading patch: patches/far.json"), 2u) << lines;
}

// The service names no web address for what the package has in the same version.
TEST_F(PatchManagerTest, WhatThePackageHasIsntFetched) {
    platform->http->bind("https://cdn/", [&](const platform::HttpRequest&) {
        return platform::Http::LocalAnswer{.answer = {.status = 200, .body = land("far_away")}};
    });
    ship("patches/Base.json", land("one"));
    manager->getFileUri = [](const std::string& file) { return file == "patches/base.json" ? "patches/Base.json" : "https://cdn/" + file; };
    manager->loadPatchList({"patches/base.json", "patches/far.json"});
    platform->step(100);
    EXPECT_EQ(lands(), "one far_away ");
}

TEST_F(PatchManagerTest, TheListFollowsLanguageAndPlayer) {
    for (const char* file : {"patches/strings_de_DE.json", "patches/extra_de_DE.json"}) ship(file, "{}");
    context.language = "de_DE";
    const base::Value server = base::Value::list({"patches/base.json", "patches/extra_en_US.json", "patches/more_en_US.json"});
    const std::string head = "patches/patch_control.json patches/strings_en_US.json patches/strings_de_DE.json ";
    EXPECT_EQ(base::join(manager->getFullPatchList(server), " "), head + "patches/base.json patches/extra_de_DE.json");

    metaData.read({Patch::read("control", R"({"content": {"objects": {"Patches": [{"uid": "land2", "list": ["base", "patch_land2"]},
                                                                                  {"uid": "odd", "list": ["patch_land2"]}]}}})")});
    context.mobileVersion = true;
    manager->processPatchListCommand("odd");
    EXPECT_EQ(values.getPlayerString("patch_set"), "");
    for (int i = 0; i < 2; ++i) manager->processPatchListCommand("land2");
    EXPECT_EQ(values.getPlayerString("patch_set"), "base.json,base_mobile.json,patch_land2.json");
    manager->useGzip = true;
    EXPECT_EQ(manager->getFullPatchList(server).back(), "patches/patch_land2.gz");
    manager->processPatchListCommand("unknown");
    EXPECT_EQ(values.getPlayerString("patch_set"), "");
}

TEST_F(PatchManagerTest, TheConsoleAsksForPatchesByName) {
    std::string asked;
    context.dispatcher->addKeyListener("load.patches", [&](const std::string&, const base::Value& files) { asked += files.text(); });
    manager->processPatchCommand("two words");
    manager->processPatchCommand("icecream,patches/land2.json");
    EXPECT_EQ(asked, "patches/icecream.json,patches/land2.json");
}

TEST_F(PatchManagerTest, DevelopersHaveTheBaseInOnePiece) {
    ship("patches/base.json", land("one"));
    context.localDev = true;
    manager->loadPatchList({"patches/base1.json", "patches/base2.json"});
    platform->step(100);
    EXPECT_EQ(lands(), "one ");
}

TEST_F(PatchManagerTest, TheLoadBarMovesOnWithEachCompressedPatchAndAtTheEnd) {
    start::StartupSequence startup(context);
    context.startupSeq = &startup;
    context.loaderMc = stage::Clip::make(std::make_shared<stage::Symbol>(stage::Symbol{.frames = 100}));
    startup.updateLoaderMc(10);
    for (const char* name : {"one", "two"}) ship("patches/" + std::string(name) + ".gz", base::gzip(land(name)));
    ship("patches/plain.json", land("plain"));
    ship("patches/broken.gz", "{");
    manager->loadPatchList({"one.gz", "broken.gz", "plain.json", "two.gz"});
    platform->step(100);
    EXPECT_EQ(context.loadPercent, 10 + 2 * 15 + 15);
    context.startupSeq = nullptr;
}

TEST_F(PatchManagerTest, AStepHoldsAScriptUntilTheContentIsThere) {
    ship("patches/one.json", land("one"));
    reel::AnimControl control(*platform->time, context.log);
    const auto list = control.attachAnimList({}, std::shared_ptr<stage::DisplayObject>());
    CorvaneMetadata::make(*list, *manager, {"patches/one.json"}, {.block = true});
    std::string seen = "nothing";
    reel::TaskAnim::make(*list)->addTask([&] { seen = lands(); });
    for (int frame = 0; frame < 4; ++frame) {
        control.animate();
        platform->step(20);
    }
    EXPECT_EQ(seen, "one ");
}

}  // namespace
}  // namespace content
