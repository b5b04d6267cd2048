// The game server inside the program, for somebody who plays 40 levels a day for three months: how much it keeps, which each start reads,
// and how long it works for an answer.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <string>
#include <vector>

#include "base/encoding.h"
#include "base/text.h"
#include "debug/headless_game.h"
#include "debug/kitchen_bot.h"
#include "game/corvane_context.h"
#include "localserver/packaged_content.h"
#include "localserver/server.h"

namespace {

using base::Value;
using Clock = std::chrono::steady_clock;

// What the game asks of its server while somebody plays this level.
std::vector<Value> playLevel(const debug::HeadlessGame& game, localserver::Server& server, const std::string& level) {
    std::vector<Value> asked;
    // The handler stands between the game and the server: it notes the batch and lets the server
    // answer, so the game goes on as usual. Requests without a batch are answered but not noted.
    game.platform->http->bind("http://game.invalid/", [&](const platform::HttpRequest& request) {
        if (const std::string batch = request.field("batch"); !batch.empty()) asked.push_back(base::parseJson(batch));
        return server.answer(request, game.platform->time->sinceEpoch());
    });
    debug::playLevel(game.world(), level);
    game.waitFor("map_shown");
    game.step(40000);  // what isn't urgent waits for half a minute
    return asked;
}

// The same once more, later.
void renew(Value& batch, std::int64_t now) {
    // Counts on through all calls, so two commands never get the same token, even within one
    // second: at 5000 ms they may be 5_1 and 5_2.
    static int given = 0;
    for (Value command : batch["commands"].items()) command.set("token", std::to_string(now / 1000) + "_" + std::to_string(++given));
    Value values = Value::record();
    // Keeps the first part of a change and puts the new time in second place: a 3 that was set at
    // 1000 becomes 3 at 5000.
    for (const auto& [key, change] : batch["values"].entries()) values.set(key, Value::list({change[0], now}));
    batch.set("values", values);
}

// Has the bot play five levels, notes what the game asks, and then sends these batches to the same
// server again and again with a clock that is moved by hand. Three months pass without the game
// being played for them: 90 times 40 makes 3600 levels, taken from the five in turn.
void playForThreeMonths(benchmark::State& state) {
    constexpr int days = 90, levelsADay = 40;
    constexpr std::int64_t day = 24 * 3600 * 1000;
    for (auto _ : state) {
        const debug::HeadlessGame game;
        game.world().isAutoPlayEnabled = game.world().isAutoClickEnabled = true;  // of the popups on the way
        const std::filesystem::path file = *game.platform->files->path(platform::Folder::storage, "server.db");
        localserver::Server server(file, localserver::packagedContent(*game.platform->files));
        std::vector<std::vector<Value>> levels;
        for (const char* const level : {"land001_lvl0004", "land001_lvl0005", "land001_lvl0006", "land001_lvl0007", "land001_lvl0008"})
            levels.push_back(playLevel(game, server, level));

        std::int64_t now = game.platform->time->sinceEpoch();
        Clock::duration all{}, longest{};
        int answers = 0;
        // Sends one batch and adds up the time of the answer. The request is put together before
        // the clock starts, so writing the JSON isn't counted.
        const auto ask = [&](const Value& batch) {
            const platform::HttpRequest request{.address = "http://game.invalid/",
                                                .method = platform::HttpRequest::Method::post,
                                                .form = {{"batch", base::writeJson(batch)}}};
            const Clock::time_point begin = Clock::now();
            server.answer(request, now);
            const Clock::duration passed = Clock::now() - begin;
            all += passed;
            longest = std::max(longest, passed);
            ++answers;
        };
        // Any noted batch would do to learn who plays, but there has to be at least one.
        const Value& anybody = levels[0][0];
        const Value who = Value::record({{"playerId", anybody["deviceId"]}, {"deviceId", anybody["deviceId"]}});
        const Value login = Value::record(
            {{"authKey", anybody["authKey"]}, {"commands", Value::list({Value::record({{"action", "player.login"}, {"args", who}})})}});
        for (int played = 0; played < days * levelsADay; ++played) {
            // One login at the start of each day, ahead of levels 0, 40, 80 and so on: 90 in all.
            if (played % levelsADay == 0) ask(login);
            for (Value& batch : levels[static_cast<std::size_t>(played) % levels.size()]) {
                // Changes the noted batch in place, so the next round starts from this one's
                // tokens and times and replaces them again. Each batch gets a millisecond of its
                // own.
                renew(batch, ++now);
                ask(batch);
            }
            // 86,400,000 ms divided by 40 levels: the clock moves on by 36 minutes.
            now += day / levelsADay;
        }
        const auto megabytes = [](const std::filesystem::path& path) {
            return static_cast<double>(std::filesystem::file_size(path)) / 1e6;
        };
        state.counters["MB"] = megabytes(file);
        // Measured while the server is still open, because SQLite normally removes this file when
        // the last connection closes.
        state.counters["MB of log"] = megabytes(file.string() + "-wal");
        state.counters["longest ms"] = std::chrono::duration<double, std::milli>(longest).count();
        // The reported time is the mean of one answer; the slowest has its own counter.
        state.SetIterationTime(std::chrono::duration<double>(all).count() / answers);
    }
}
BENCHMARK(playForThreeMonths)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
