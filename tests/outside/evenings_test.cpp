// Who comes back each evening, and what opens although he has tapped nothing.
#include "base/time_window.h"
#include "debug/level_jump.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/level_model.h"
#include "levels/popup_level_success.h"
#include "localserver/packaged_content.h"
#include "map/locations.h"
#include "screens/view_master.h"
#include "tests/outside/phone_test.h"

namespace outside {
namespace {

struct EveningsTest : PhoneTest, testing::WithParamInterface<const char*> {
    // He closes each at once. What belongs to the way, and what only gives, isn't among them.
    std::vector<std::string> windows() {
        constexpr std::string_view welcome[] = {"popupLevelStart", "popup_land_grindable_goals"};
        std::vector<std::string> came;
        for (int quiet = 0; quiet < 16; ++quiet, platform->step(250)) {
            press("btn_close");  // an advertisement
            if (!world().viewMaster->popupShowing()) continue;
            const std::string name = base::replaceFirst(world().viewMaster->getCurrentPopupName(), "view-top-", "");
            if (std::ranges::count(welcome, name) == 0) came.push_back(name);
            world().viewMaster->closePopup({}, false);
            quiet = 0;
        }
        return came;
    }
    void win(const std::string& level) {
        world().mapLocations->setLevel(level);
        values().setPlayerScalar("ps_supplies", 50);
        values().setPlayerScalar(level + "_stars", 0);
        world().kitchenController->init();
        ASSERT_TRUE(waitForKitchen());
        const kitchen::Kitchen& kitchen = *world().kitchenController->kitchen();
        kitchen.lootDrops->setLootDropAmount("ps_softCash", 5000);
        kitchen.level->setLevelEnded();
        kitchen.level->doPostLevelEnd();
        platform->step(1500);
        levels::PopupLevelSuccess::getInstance(world()).selectItem("s_levelsuccess_next");
        ASSERT_TRUE(wait("map_shown"));
    }
};

TEST_P(EveningsTest, TwoWindowsAtMostGreetHimAndOneFollowsAWin) {
    startOn(GetParam());
    constexpr const char* level = "land003_lvl0022";
    debug::openLevelsBefore(world(), level);
    win(level);
    windows();  // some come once in a player's life
    for (int evening = 1; evening <= 5; ++evening) {
        static_cast<base::SteppedTime&>(*platform->time).sleep(24 * 3600 * 1000);
        startAgain();
        std::vector<std::string> came = windows();
        EXPECT_LE(came.size(), 2) << evening << ": " << base::join(came, " ");
        win(level);
        const std::vector<std::string> then = windows();
        EXPECT_LE(then.size(), 1) << evening << ": " << base::join(then, " ");
        came.insert(came.end(), then.begin(), then.end());
        std::ranges::sort(came);
        EXPECT_EQ(std::ranges::adjacent_find(came), came.end()) << evening << ": twice";
    }
}

INSTANTIATE_TEST_SUITE_P(, EveningsTest, testing::Values("android", "web"));

// So that no evening brings two of them.
TEST(OfferDaysTest, NoTwoAreOnTheSameDay) {
    const auto platform = platform::Platform::headless();
    const localserver::Content content = localserver::packagedContent(*platform->files);
    const auto constant = [&](const char* uid) { return content.sheet("Constants")[uid]["value"].text(); };
    const auto bundle = [&](const char* uid) {
        const base::Value row = content.sheet("MobileBundles")[uid];
        return row["start_date_time"].text() + "-" + row["end_date_time"].text();
    };
    const std::string news = content.sheet("MultipurposePopup")["news_land003"]["start_end_date"].text();
    const std::vector<std::string> onPhones{constant("c_generic_sale_start_end_date"), news},
        onPages{constant("c_web_sale_start_end_time"), bundle("bundle_snack"), bundle("c_mobile_bundle_tasting"), news};
    for (const auto& offers : {onPhones, onPages}) {
        std::vector<int> hours(offers.size());
        for (int hour = 0; hour < 28 * 24; ++hour) {
            int together = 0;
            for (std::size_t i = 0; i < offers.size(); ++i) {
                const bool runs = base::runs(offers[i], platform->time->sinceEpoch() + hour * std::int64_t{3600000});
                hours[i] += runs;
                together += runs;
            }
            EXPECT_LE(together, 1) << hour;
        }
        EXPECT_THAT(hours, testing::Each(testing::Ge(24)));
    }
}

}  // namespace
}  // namespace outside
