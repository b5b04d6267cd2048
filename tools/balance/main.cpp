// What a level brings in, in coins or, in the special land, in points: the bot plays it well, lazily and not at all, several times each.
// The goals in data/patches/lands.json are set by this table.
#include <fmt/format.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <functional>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/numbers.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "debug/command_line.h"
#include "debug/kitchen_bot.h"
#include "debug/level_jump.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen_controller.h"
#include "levels/special_land_model.h"
#include "map/worlds.h"
#include "start/program.h"

namespace {

constexpr int frame = 17;

struct Game {
    explicit Game(int seed) : platform(debug::openHeadless({})) {
        *platform->random = base::Random(seed);
        while (!started) platform->step(frame);
    }
    game::CorvaneContext& context() const { return *program.context().gameContext; }

    std::unique_ptr<platform::Platform> platform;
    bool started = false;
    start::Program program{*platform, {.witness = [this](std::string_view key) { started = started || key == "startup_finished"; }}};
};

debug::KitchenBot::Result play(const std::string& level, debug::KitchenBot::Manner manner, int seed) {
    const Game game(seed);
    debug::jumpToLevel(game.context(), level);
    debug::KitchenBot bot(game.context(), manner);
    while (!bot.result()) {
        game.platform->step(frame);
        bot.frame();
    }
    debug::KitchenBot::Result result = *bot.result();
    if (game.context().worlds->isSpecialWorld()) result.coins = game.context().kitchenController->feasts->getRoundScore();
    return result;
}

// Coins in the worst, the usual and the best play, and how many plays brought no star, one, two and three.
std::string summary(const std::string& level, debug::KitchenBot::Manner manner, int plays) {
    std::vector<int> coins;
    int stars[4] = {};
    for (int seed = 1; seed <= plays; ++seed) {
        const auto result = play(level, manner, seed);
        coins.push_back(result.coins);
        ++stars[result.stars];
    }
    std::sort(coins.begin(), coins.end());
    return fmt::format(" | {:5}{:5}{:5}  {:3}{:3}{:3}{:3}", coins.front(), coins[coins.size() / 2], coins.back(), stars[0], stars[1],
                       stars[2], stars[3]);
}

std::string rowOf(const content::LevelsVO& level, int plays) {
    std::string row = level.uid + " ";
    for (const double goal : level.goal) row += fmt::format("{:5}", goal);
    return row + summary(level.uid, debug::KitchenBot::well, plays) + summary(level.uid, debug::KitchenBot::lazily, plays) +
           fmt::format(" | {:5}\n", play(level.uid, {.guestsAtOnce = 0}, 1).coins);
}

// Each in a process of its own, side by side. Gives the end from which its text can be read.
int writeApart(const std::function<std::string()>& text) {
    int ends[2];
    if (pipe(ends) != 0) throw std::runtime_error("There are no pipes left.");
    if (const pid_t child = fork(); child != 0) {
        close(ends[1]);
        return ends[0];
    }
    const std::string written = text();
    const bool whole = write(ends[1], written.data(), written.size()) == static_cast<ssize_t>(written.size());
    _exit(whole ? 0 : 1);
}

}  // namespace

int main(int count, char** words) {
    const int plays = count > 1 ? base::parseInt(words[1]) : 10;
    if (plays < 1 || count > 2) {
        std::puts("Usage: balance [PLAYS]    plays all levels so often, ten times if nothing is said");
        return 1;
    }
    std::vector<int> rows;
    {
        const Game game(1);
        for (const auto* const level : game.context().metaData->all<content::LevelsVO>())
            rows.push_back(writeApart([&] { return rowOf(*level, plays); }));
    }
    std::puts("                    goals     | well: coins, plays with 0-3 stars | lazily                        | not at all");
    for (const int row : rows) {
        char text[200];
        const ssize_t length = read(row, text, sizeof text);
        std::fwrite(text, 1, length > 0 ? static_cast<std::size_t>(length) : 0, stdout);
        std::fflush(stdout);
    }
    while (wait(nullptr) > 0) {
    }
    return 0;
}
