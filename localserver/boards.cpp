#include <algorithm>
#include <limits>
#include <optional>
#include <vector>

#include "base/has.h"
#include "base/numbers.h"
#include "base/time_source.h"
#include "base/time_window.h"
#include "localserver/commands.h"
#include "localserver/world.h"

// Leaderboards. A row of the content comes back again and again, and each of its rounds is a board of its own.
namespace localserver {
namespace {

using base::Value;

std::string boardName(const std::string& uid, std::int64_t start) { return "leaderboard " + uid + " " + base::numberToText(start); }

struct Board {
    std::string uid;
    Value row;
    base::TimeWindow window;
    std::string name() const { return boardName(uid, window.start); }
};

constexpr base::TimeWindow forEver{0, std::numeric_limits<std::int64_t>::max()};

Board boardAt(const Asked& asked, const std::string& uid, std::int64_t moment) {
    const Value row = asked.content.sheet("Leaderboard")[uid];
    const auto window =
        base::TimeWindow::parse(base::presentWindow(row["start_date_time"].text() + "-" + row["end_date_time"].text(), moment));
    return {uid, row, window.value_or(forEver)};
}

// Boards on which the player has scored, until he has heard how they ended: the oldest first.
constexpr const char* playedBoards = "leaderboards";

std::optional<Board> firstEnded(const Asked& asked) {
    for (const Value& one : asked.records.note(asked.player, playedBoards).items())
        if (const Board board = boardAt(asked, one["uid"].text(), one["start"].toInt64()); board.window.end < asked.now) return board;
    return std::nullopt;
}

constexpr std::size_t most = 10;

// The first ten, and below them the player.
Value rankingOf(const Asked& asked, const Board& board) {
    std::vector<Records::Place> places = asked.records.best(board.name(), most);
    const std::int64_t own = asked.records.score(board.name(), asked.player);
    const auto isHis = [&](const Records::Place& place) { return place.player == asked.player; };
    const auto length = static_cast<double>(std::max<std::int64_t>(1, board.window.end - board.window.start));
    const double over = std::clamp(static_cast<double>(asked.now - board.window.start) / length, 0.0, 1.0);
    const double pace = board.row["type"] == "use" ? 0.12 : 1;  // boosts don't come by as often as guests
    std::int64_t ahead = asked.records.countAbove(board.name(), own);
    for (const Friend& person : friendsWhoPlay(asked)) {
        const std::int64_t score = boardScoreOf(person, board.name(), over * pace);
        if (score > 0) places.push_back({person.id, score});
        ahead += score > own;
    }
    std::stable_sort(places.begin(), places.end(), [](const auto& one, const auto& other) { return one.score > other.score; });
    if (places.size() > most) places.resize(most);
    Value list = Value::list();
    for (std::size_t i = 0; i < places.size(); ++i)
        list.push(Value::record({{"_id", places[i].player}, {"rank", i + 1}, {"value", places[i].score}}));
    if (own > 0 && std::ranges::none_of(places, isHis))
        list.push(Value::record({{"_id", asked.player}, {"rank", std::max<std::int64_t>(ahead, most) + 1}, {"value", own}}));
    return list;
}

// Points come no faster than levels can be won: anybody can invent guests, and say that they have won. Who has played for days without a
// line brings many at once.
std::int64_t possiblePoints(const Asked& asked, const Board& board) {
    constexpr std::int64_t ahead = 60;
    const std::int64_t arrival = asked.records.arrivalOf(asked.player) * 1000;
    const std::int64_t from = std::max(board.window.start, arrival > asked.now ? 0 : arrival);  // the clock was wrong
    const std::int64_t perSecond = board.row["sub_param"] == "special_land" ? 100 : 1;          // coins, else guests or dishes
    return perSecond * (ahead + (asked.now - from) / 1000);
}

}  // namespace

Value addScore(Asked& asked) {
    // The three rounds of a feast bring some thousands. What was counted in feasts without a record comes together, too.
    constexpr std::int64_t mostPoints = 20000;
    const std::string uid = asked.text("leaderboardId");
    std::int64_t points = asked.arguments["amount"].toInt64();
    if (asked.content.sheet("Leaderboard")[uid].isNone()) throw Refusal(warningStatus, "There is no such leaderboard.");
    if (points > mostPoints) throw Refusal(warningStatus, "No level brings so many points.");
    const Board board = boardAt(asked, uid, asked.now);
    if (!board.window.contains(asked.now)) return Value::record();
    points = std::min(points, possiblePoints(asked, board) - asked.records.score(board.name(), asked.player));
    if (points <= 0) return Value::record();
    asked.records.addScore(board.name(), asked.player, points);
    const Value scored = Value::record({{"uid", board.uid}, {"start", board.window.start}});
    Value all = asked.records.note(asked.player, playedBoards);
    if (!all.isList()) all = Value::list();
    if (!base::has(all.items(), scored)) asked.records.setNote(asked.player, playedBoards, all.push(scored));
    return Value::record();
}

void takeScoresAlong(Records& records, const std::string& from, const std::string& to) {
    for (const Value& one : records.note(from, playedBoards).items())
        records.takeScore(boardName(one["uid"].text(), one["start"].toInt64()), from, to);
    records.setNote(from, playedBoards, {});
    records.setNote(to, Records::arrival, records.note(from, Records::arrival));  // since then he has had time to win all that
}

Value score(Asked& asked) { return asked.records.score(boardAt(asked, asked.text("leaderboardId"), asked.now).name(), asked.player); }

Value topPlayers(Asked& asked) { return rankingOf(asked, boardAt(asked, asked.text("leaderboardId"), asked.now)); }

Value lastBoard(Asked& asked) {
    const auto board = firstEnded(asked);
    return board ? Value(board->uid) : Value();
}

Value winners(Asked& asked) {
    const std::string uid = asked.text("leaderboardId");
    const auto ended = firstEnded(asked);
    return rankingOf(asked, ended && ended->uid == uid ? *ended : boardAt(asked, uid, asked.now));
}

// The game has added it to the player's values, and shows it in its own time.
Value takePrize(Asked& asked) {
    const auto ended = firstEnded(asked);
    Value rest = Value::list();
    for (const Value& one : asked.records.note(asked.player, playedBoards).items())
        if (!ended || one["uid"] != ended->uid || one["start"] != ended->window.start) rest.push(one);
    asked.records.setNote(asked.player, playedBoards, rest);
    return Value::record();
}

}  // namespace localserver
