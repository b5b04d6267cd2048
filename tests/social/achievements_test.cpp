#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "map/locations.h"
#include "shell/desktop_shell.h"
#include "social/achievements_controller.h"
#include "tests/game/game_test.h"

namespace social {
namespace {

struct PlayServices : shell::DesktopShell {
    using DesktopShell::DesktopShell;
    bool isGPGSLoggedIn() const override { return signedIn; }
    bool signedIn = true;
};

struct AchievementsTest : game::GameTest {
    AchievementsTest() {
        start();
        services = std::make_unique<PlayServices>(program->context);
        services->achievementsController = world().nativeShell->achievementsController;
        services->achievementsController->submitAchievement = [this](const std::string& uid) { earned.push_back(uid); };
        shell = std::exchange(world().nativeShell, services.get());
    }
    ~AchievementsTest() override { world().nativeShell = shell; }

    std::vector<std::string> earned;
    std::unique_ptr<PlayServices> services;
    shell::INativeShell* shell;
};

TEST_F(AchievementsTest, AreEarnedOnceByWhatTheyTell) {
    AchievementsController& achievements = *services->achievementsController;
    services->signedIn = false;
    achievements.poweredUp(9);
    services->signedIn = true;
    achievements.poweredUp(8);
    EXPECT_TRUE(earned.empty());
    for (int i = 0; i < 2; ++i) achievements.poweredUp(3);
    EXPECT_EQ(values().getPlayerScalar("achv_ten_powerups_boosts_used"), 11);

    for (const std::string& level : world().metaData->get<content::LandVO>("land001").levels) values().setPlayerScalar(level + "_stars", 3);
    values().setPlayerScalar("starGate_fuel_2", 2);
    for (int i = 0; i < 2; ++i) {
        values().setPlayerScalar("land002_lvl0009", 0);
        world().mapLocations->unlockLevel("land002_lvl0009");
    }
    EXPECT_THAT(earned, testing::ElementsAre("achv_ten_powerups_boosts_used", "achv_completed_land001", "achv_all_three_stars_land001"));
}

}  // namespace
}  // namespace social
