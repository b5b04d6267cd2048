#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/upgrade_rows.h"
#include "map/locations.h"
#include "shell/inative_shell.h"
#include "social/achievements_controller.h"
#include "social/isocial_networks.h"
#include "tests/game/game_test.h"

namespace social {
namespace {

struct PlayServices : ISocialNetworks {
    bool isGPGSLoggedIn() const override { return signedIn; }
    void submitAchievement(const std::string& uid) override { earned.push_back(uid); }
    bool signedIn = true;
    std::vector<std::string> earned;
};

struct AchievementsTest : game::GameTest {
    AchievementsTest() {
        start();
        before = std::exchange(world().nativeShell->social, &services);
    }
    ~AchievementsTest() override { world().nativeShell->social = before; }
    AchievementsController& achievements() const { return *world().nativeShell->achievementsController; }

    PlayServices services;
    ISocialNetworks* before;
    std::vector<std::string>& earned = services.earned;
};

TEST_F(AchievementsTest, AreEarnedOnceByWhatTheyTell) {
    services.signedIn = false;
    achievements().poweredUp(9);
    services.signedIn = true;
    achievements().poweredUp(8);
    EXPECT_TRUE(earned.empty());
    for (int i = 0; i < 2; ++i) achievements().poweredUp(3);
    EXPECT_EQ(values().getPlayerScalar("achv_ten_powerups_boosts_used"), 11);

    for (const std::string& level : world().metaData->get<content::LandVO>("land001").levels) values().setPlayerScalar(level + "_stars", 3);
    values().setPlayerScalar("starGate_fuel_2", 2);
    for (int i = 0; i < 2; ++i) {
        values().setPlayerScalar("land002_lvl0009", 0);
        world().mapLocations->unlockLevel("land002_lvl0009");
    }
    EXPECT_THAT(earned, testing::ElementsAre("achv_ten_powerups_boosts_used", "achv_completed_land001", "achv_all_three_stars_land001"));

    earned.clear();
    const map::Locations& locations = *world().mapLocations;
    world().mapLocations->unlockNextLevel(*locations.findFinalLevel());
    EXPECT_THAT(earned, testing::ElementsAre("achv_completed_" + locations.getLocations().back()->uid)) << "no land lies behind it";
}

TEST_F(AchievementsTest, TheMachinesOfALandAndTenIngredientsCountOnceTheyAreFullyUpgraded) {
    for (const auto* const set : world().metaData->all<content::UpgradeSetVO>())
        if (set->type == "MACHINE") values().setPlayerScalar(set->uid, 9);
    std::string sets = R"(
        {"uid": "up_grill", "type": "MACHINE", "land": ["land001"], "sets": ["up_1", "up_2"]},
        {"uid": "up_fryer", "type": "MACHINE", "land": ["land001", "land002"], "sets": ["up_3"]},
        {"uid": "up_tank", "type": "MACHINE", "land": ["land002"], "sets": ["up_4"]})";
    for (int i = 0; i < 10; ++i) sets += R"(, {"uid": "up_food)" + std::to_string(i) + R"(", "type": "INGREDIENT", "sets": ["up_5"]})";
    world().metaData->read({content::Patch::read("test", R"({"content": {"objects": {"UpgradeSet": [)" + sets + "]}}}")});
    const auto buy = [this](const std::string& set, int upgrades, const char* type) {
        values().setPlayerScalar(set, upgrades);
        achievements().newUpgradeCompleted(type);
    };
    buy("up_grill", 1, "MACHINE");
    buy("up_fryer", 1, "MACHINE");
    for (int i = 0; i < 9; ++i) buy("up_food" + std::to_string(i), 1, "INGREDIENT");
    EXPECT_TRUE(earned.empty());
    buy("up_grill", 2, "MACHINE");
    buy("up_food9", 1, "INGREDIENT");
    EXPECT_THAT(earned, testing::ElementsAre("achv_fully_upgraded_land001", "achv_ten_ingredients_fully_upgraded"));

    earned.clear();
    world().mapLocations->setLevel("land002_lvl0009");
    world().setLocationRow(world().metaData->find<content::LandVO>("land003"));  // the map shows a land that is still shut
    buy("up_tank", 1, "MACHINE");
    EXPECT_THAT(earned, testing::Contains("achv_fully_upgraded_land002"));
}

}  // namespace
}  // namespace social
