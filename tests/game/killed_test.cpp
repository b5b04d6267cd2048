// Whoever kills the game between two writes finds what the player did done whole, or not at all.
#include <sqlite3.h>

#include <fstream>
#include <functional>

#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/rule_rows.h"
#include "debug/level_jump.h"
#include "guide/collections.h"
#include "guide/grindable_goal_base.h"
#include "guide/grindable_goals_controller.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_state_machine.h"
#include "kitchen/rules/power_up_shop.h"
#include "kitchen/rules/settlement.h"
#include "levels/skip_level.h"
#include "map/locations.h"
#include "map/staffing.h"
#include "platform/database.h"
#include "tests/game/game_test.h"

namespace game {
namespace {

constexpr int forEver = 1 << 30;
int writesLeft = forEver;  // in all databases; then the disk takes nothing more, as if the program had ended

int watch(sqlite3* database, char**, const sqlite3_api_routines*) {
    sqlite3_commit_hook(
        database, [](void*) { return writesLeft > 0 ? --writesLeft, 0 : 1; }, nullptr);
    return 0;
}

struct KilledTest : GameTest {
    KilledTest() {
        sqlite3_auto_extension(reinterpret_cast<void (*)()>(watch));
        platform = platform::Platform::headless();
        start();
    }
    ~KilledTest() override {
        writesLeft = forEver;
        sqlite3_cancel_auto_extension(reinterpret_cast<void (*)()>(watch));
    }

    using Values = std::vector<std::pair<std::string, std::string>>;
    std::string state(const Values& known) const {
        std::string text;
        for (const auto& [key, value] : known) {
            const bool isLevel = world().mapLocations->findLevelById(key);  // 1 until the map has shown that it is open, then 2
            text += key + " = " + (isLevel ? std::to_string(values().getPlayerScalar(key) > 0) : values().getPlayerString(key)) + "; ";
        }
        return text;
    }
    template <class Row>
    const Row& row(const char* uid) const {
        return world().metaData->get<Row>(uid);
    }
    void inOneTurn(const std::function<void()>& deed) const {
        const auto now = platform->timers->after(0, deed);
        platform->step(17);
    }

    // `before`: what the deed is about, and what it begins with.
    void play(
        const std::string& name, const Values& before, const std::function<void()>& deed, const std::function<void()>& prepare = [] {}) {
        SCOPED_TRACE(name);
        for (const int writes : {1, 2}) {
            inOneTurn([&] {
                for (const auto& [key, value] : before) values().setPlayerString(key, value);
            });
            world().mapLocations->updateHighestLevel();
            prepare();
            platform->step(2000);
            const std::string untouched = state(before);
            writesLeft = writes;
            inOneTurn(deed);
            const std::string after = state(before);
            ASSERT_NE(after, untouched);
            platform->step(1000);
            program.reset();
            platform = platform::Platform::headlessAgain(std::move(platform));
            writesLeft = forEver;
            start();
            const std::string found = state(before);
            EXPECT_TRUE(found == after || found == untouched) << "after " << writes << " writes\n"
                                                              << found << "\nbefore: " << untouched << "\nafter:  " << after;
        }
    }
};

TEST_F(KilledTest, EachDeedCountsWholeOrNotAtAll) {
    const char* const level = "land001_lvl0004";
    debug::openLevelsBefore(world(), level);
    const Values atLevel4 = {{"land001_lvl0004_stars", "0"}, {"land001_lvl0005", "0"}, {"highest_level", "4"}, {"ps_star_tokens", "0"}};
    play(
        "win a level", atLevel4,
        [&] {
            kitchen::Kitchen& kitchen = *world().kitchenController->kitchen();
            kitchen.lootDrops->setLootDropAmount("ps_softCash", 5000);
            kitchen::settle(kitchen);
        },
        [&] {
            debug::jumpToLevel(world(), level);
            ASSERT_TRUE(waitForKitchen());
            world().kitchenController->kitchen()->stateMachine->destroy();  // it doesn't end by itself
        });
    play(
        "skip a level", atLevel4, [&] { EXPECT_TRUE(levels::skipLevel(world(), nullptr)); },
        [&] {
            values().setPlayerScalar("ps_hardCash", 50);
            world().mapLocations->setLevel(level);
        });
    play("pay a gate", {{"starGate_fuel_1", "1"}, {"ps_star_tokens", "15"}, {"land001_lvl0006", "0"}, {"highest_level", "5"}},
         [&] { world().mapLocations->openTollGate(); });
    play("enter a land", {{"land002", "0"}, {"app_icecream", "0"}, {"app_lemonade", "0"}, {"land002_equipment", ""}},
         [&] { world().mapLocations->setLevel("land002_lvl0009"); });
    play("hire a cook", {{"ps_hardCash", "50"}, {"staff_staffGate_1_members", ""}},
         [&] { world().staffing->hire(row<content::StaffGatesVO>("staffGate_1"), 1); });
    play("buy a power-up", {{"ps_hardCash", "50"}, {"pu_magic_wand", "0"}},
         [&] { kitchen::purchasePowerUp(world(), row<content::PowerUpsVO>("pu_magic_wand"), "3*ps_hardCash"); });
    play("collect a goal", {{"ps_softCash", "7"}, {"goal_burgers", std::to_string(guide::GrindableGoalBase::COMPLETE)}}, [&] {
        world().grindableGoals->refreshActiveGoals(row<content::LandVO>("land001"));
        for (const auto& goal : world().grindableGoals->getCompletedGoals()) world().grindableGoals->collectGrindableGoal(*goal);
    });
    play("exchange a find", {{"ps_hardCash", "7"}, {"col_drawer", "1|1|1|1|1|1"}},
         [&] { world().room<guide::Collections>().finishCollection("col_drawer"); });
}

TEST_F(KilledTest, OpenLandsGetWhatTheirKitchensLackButNothingTwice) {
    values().setPlayerString("land001_equipment", "1*app_grill");
    for (const char* machine : {"app_grill", "app_soda"}) values().setPlayerScalar(machine, 0);
    startAgain();
    EXPECT_EQ(values().getPlayerScalar("app_soda"), 1);
    EXPECT_EQ(values().getPlayerScalar("app_grill"), 0) << "a better one has taken its place";
}

TEST_F(KilledTest, ADamagedPageCostsNothingThatLiesElsewhereAndThePlayerIsTold) {
    debug::openLevelsBefore(world(), "land002_lvl0012");
    values().setPlayerScalar("ps_softCash", 1234, true);
    platform->step(3000);
    program.reset();
    const std::filesystem::path file = *platform->files->path(platform::Folder::storage, "server.db");
    platform = platform::Platform::headlessAgain(std::move(platform));
    std::int64_t root = 0;
    {
        platform::Database server(file, "");
        root = server.run("SELECT rootpage FROM sqlite_master WHERE name = 'kept'").at(0).at(0).toInt64();
        server.run("PRAGMA wal_checkpoint(TRUNCATE)");
    }
    constexpr std::int64_t page = 4096;
    std::fstream(file, std::ios::in | std::ios::out | std::ios::binary).seekp((root - 1) * page) << std::string(page, '?');
    start();
    ASSERT_TRUE(platform->dialogs->current());
    EXPECT_EQ(platform->dialogs->current()->title, "Your Progress Was Damaged");
    EXPECT_EQ(values().getPlayerScalar("ps_softCash"), 1234);
    EXPECT_GT(values().getPlayerScalar("land002_lvl0011"), 0);
}

}  // namespace
}  // namespace game
