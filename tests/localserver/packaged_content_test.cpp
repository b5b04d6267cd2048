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
    EXPECT_TRUE(content.sheet("Nonsense").entries().empty());
}

}  // namespace
}  // namespace localserver
