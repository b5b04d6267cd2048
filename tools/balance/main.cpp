// What a level brings in, in coins or, for a feast, in points: the bot plays it well, like most people, lazily and not at all, several
// times each. The goals in data/patches/lands.json are set by this table.
#include <fmt/format.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <deque>
#include <exception>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "base/numbers.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/upgrade_rows.h"
#include "content/scalar_util.h"
#include "debug/headless_game.h"
#include "debug/kitchen_bot.h"
#include "debug/level_jump.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen_controller.h"
#include "levels/special_land_model.h"
#include "store/upgrades.h"

namespace {

using debug::KitchenBot;

struct Level {
    std::string uid;
    std::vector<double> goals;
};

// Of a feast the first round stands for all.
std::vector<Level> findLevels(const std::string& part) {
    const debug::HeadlessGame game;
    std::vector<Level> levels;
    for (const auto* const row : game.world().metaData->all<content::LevelsVO>())
        if (row->uid.find(part) != std::string::npos && row->roundSeq <= 1) {
            const bool isFeast = !row->world.empty();
            const double points = isFeast ? game.world().kitchenController->feasts->targetOf(*row).points : 0;
            levels.push_back({row->uid, isFeast ? std::vector{points} : row->goal});
        }
    return levels;
}

// How much of what there is to upgrade in the lands up to the level the player has bought, by its price: 0 to 1.
double upgrades = 0;

// The cheapest steps first. A gem is worth what it costs in coins.
void buyUpgrades(game::CorvaneContext& world) {
    constexpr double coinsForGem = 50;
    const auto priceOf = [&](const content::UpgradeVO& upgrade) {
        return world.scalarUtil->getScalarTotals(upgrade.cost, "ps_softCash") +
               world.scalarUtil->getScalarTotals(upgrade.cost, "ps_hardCash") * coinsForGem;
    };
    std::vector<const content::UpgradeSetVO*> sets = store::upgradeSetsOf(world, "MACHINE");
    for (const auto* const set : store::upgradeSetsOf(world, "INGREDIENT")) sets.push_back(set);
    double all = 0, spent = 0;
    for (const auto* const set : sets)
        for (const std::string& step : set->sets) all += priceOf(world.metaData->get<content::UpgradeVO>(step));
    for (;;) {
        std::erase_if(sets, [&](const auto* set) { return !store::isUnlocked(world, *set) || !store::nextUpgradeOf(world, *set); });
        const auto next = std::ranges::min_element(sets, {}, [&](const auto* set) { return priceOf(*store::nextUpgradeOf(world, *set)); });
        if (next == sets.end()) return;
        const content::UpgradeVO& step = *store::nextUpgradeOf(world, **next);
        spent += priceOf(step);
        if (spent > all * upgrades) return;
        world.scalarUtil->rewardScalars(step.cost);
        if (!store::buyUpgrade(world, **next, step.cost, nullptr)) sets.erase(next);  // its machine comes with a later level
    }
}

KitchenBot::Result play(const std::string& level, KitchenBot::Manner manner, int seed) {
    const debug::HeadlessGame game(seed);
    debug::openLevelsBefore(game.world(), level);
    buyUpgrades(game.world());
    return debug::playLevel(game.world(), level, manner);
}

// Coins in the worst, the usual and the best play, and how many plays reached no goal, one, two and three.
std::string summary(const Level& level, KitchenBot::Manner manner, int plays) {
    std::vector<int> coins;
    int reached[4] = {};
    for (int seed = 1; seed <= plays; ++seed) {
        const KitchenBot::Result result = play(level.uid, manner, seed);
        coins.push_back(result.coins);
        ++reached[result.won ? std::max(1, result.stars) : 0];
    }
    std::sort(coins.begin(), coins.end());
    return fmt::format(" |{:5}{:5}{:5} {:3}{:3}{:3}{:3}", coins.front(), coins[coins.size() / 2], coins.back(), reached[0], reached[1],
                       reached[2], reached[3]);
}

std::string rowOf(const Level& level, int plays) {
    std::string goals;
    for (const double goal : level.goals) goals += fmt::format("{:5}", goal);
    std::string row = fmt::format("{:16}{:15}", level.uid, goals);
    for (const auto& manner : {KitchenBot::well, KitchenBot::usually, KitchenBot::lazily}) row += summary(level, manner, plays);
    return row + fmt::format(" |{:5}", play(level.uid, {.guestsAtOnce = 0}, 1).coins);
}

// Runs in a process of its own. No game may be there when it starts: its threads don't come along.
class Row {
public:
    Row(const Level& level, int plays) : level_(level.uid) {
        int ends[2];
        if (pipe(ends) != 0 || (process_ = fork()) < 0) throw std::runtime_error("No more processes can be started.");
        text_ = ends[0];
        if (process_ == 0) write(ends[1], level, plays);
        close(ends[1]);
    }
    // Waits for it. False when the level couldn't be played.
    bool print() const {
        char text[200];
        ssize_t length = 0;
        while ((length = read(text_, text, sizeof text)) > 0) std::fwrite(text, 1, static_cast<std::size_t>(length), stdout);
        std::fflush(stdout);
        close(text_);
        int status = 0;
        const bool ended = waitpid(process_, &status, 0) == process_;
        if (ended && WIFSIGNALED(status)) fmt::print("{:16}crashes: {}\n", level_, strsignal(WTERMSIG(status)));
        std::fflush(stdout);
        return ended && status == 0;
    }

private:
    [[noreturn]] static void write(int end, const Level& level, int plays) {
        try {
            const std::string row = rowOf(level, plays) + "\n";
            _exit(::write(end, row.data(), row.size()) == static_cast<ssize_t>(row.size()) ? 0 : 1);
        } catch (const std::exception& error) {
            fmt::print(stderr, "{}: {}\n", level.uid, error.what());
            _exit(1);
        }
    }

    const std::string level_;
    pid_t process_ = 0;
    int text_ = -1;
};

// As many rows side by side as there are cores.
bool printTable(const std::vector<Level>& levels, int plays) {
    const std::size_t cores = std::max(1u, std::thread::hardware_concurrency());
    bool whole = true;
    std::deque<Row> rows;
    const auto printFirst = [&] {
        whole = rows.front().print() && whole;
        rows.pop_front();
    };
    for (const Level& level : levels) {
        if (rows.size() == cores) printFirst();
        rows.emplace_back(level, plays);
    }
    while (!rows.empty()) printFirst();
    return whole;
}

}  // namespace

int main(int count, char** words) {
    const int plays = count > 1 ? base::parseInt(words[1]) : 10;
    const std::string equipment = count > 3 ? words[3] : "none";
    upgrades = equipment == "all" ? 1 : equipment == "half" ? 0.5 : 0;
    if (plays < 1 || count > 4 || (upgrades == 0 && equipment != "none")) {
        std::puts(
            "Usage: balance [PLAYS [PART [none|half|all]]]    plays all levels with this part in their uid so often, else all of them\n"
            "ten times; without upgrades of the store, with half of them or with all");
        return 1;
    }
    try {
        const std::vector<Level> levels = findLevels(count > 2 ? words[2] : "");
        fmt::print("{:31} | well: coins, and plays that | like most people            | lazily                      | not\n", "goals");
        fmt::print("{:31} | reached 0 to 3 goals        |                             |                             | at all\n", "");
        std::fflush(stdout);
        return printTable(levels, plays) ? 0 : 1;
    } catch (const std::exception& error) {
        fmt::print(stderr, "{}\n", error.what());
        return 1;
    }
}
