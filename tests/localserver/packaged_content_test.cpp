/*
 * Checks how the local server reads the patch files shipped in a package folder into sheets that
 * are looked up by name and uid. One test reads the real package, the other a small folder written
 * for the run with one broken file.
 */
#include "localserver/packaged_content.h"

#include <gtest/gtest.h>

namespace localserver {
namespace {

TEST(PackagedContentTest, TheServerKnowsWhatShipsWithTheGame) {
    const platform::Files files(platform::packageFolder(), {});
    const Content content = packagedContent(files);
    EXPECT_GT(content.patches.size(), 2u);
    for (const std::string& patch : content.patches) EXPECT_TRUE(files.exists(platform::Folder::package, patch)) << patch;
    EXPECT_GT(content.sheet("IncentiveAdPrizeTable")["pt_energy"]["rewardTiers"].size(), 0u);
    EXPECT_EQ(content.sheet("Redeem")["rdm_incentive_invite"]["uid_claim_limit"].toInt(), 1) << "it pays each player once";
    // An unknown sheet name yields an empty sheet, not a failure.
    EXPECT_TRUE(content.sheet("Nonsense").entries().empty());
}

TEST(PackagedContentTest, ADamagedFileDoesntStopTheServer) {
    const auto folder = platform::Files::forThisRun({});
    const auto ship = [&](const char* name, const char* text) { folder->write(platform::Folder::cache, name, text); };
    ship("patches/patch_control.json", R"({"content": {"objects": {"Patches": [{"uid": "full", "list": ["base", "stories"]}]}}})");
    ship("patches/base.json", R"({"content": {"objects": {"Constants": [{"uid": "c_first_level", "value": "lvl1"}]}}})");
    // The JSON stops after the colon, so it can't be parsed, though the control file lists it.
    ship("patches/stories.json", R"({"content": )");
    // The parent of "patches" serves as the package folder, so the files written through the cache
    // are found as shipped ones.
    const platform::Files files(folder->path(platform::Folder::cache, "patches")->parent_path(), {});
    const Content content = packagedContent(files);
    EXPECT_EQ(content.sheet("Constants")["c_first_level"]["value"].text(), "lvl1");
    // Three files were written and three are counted, so the damaged one stays in the list.
    EXPECT_EQ(content.patches.size(), 3u) << "the game hears of it, and tries";
}

}  // namespace
}  // namespace localserver
