#include "map/high_scores.h"

#include <algorithm>
#include <cstddef>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "frame/key_dispatcher.h"
#include "frame/number_utils.h"
#include "game/corvane_context.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "shell/inative_shell.h"
#include "social/friends.h"
#include "social/isocial_networks.h"
#include "social/klv_services.h"
#include "social/popup_passed_friend.h"

namespace map {
namespace {

constexpr const char *levels = "ps_highs", *feasts = "ps_special_highs";

}  // namespace

int HighScores::getUserHighScore(int level) const { return read(levels, level); }
void HighScores::setUserHighScore(int score, int level) {
    write(levels, level, score);
    lookForPassedFriend(score, level);
    publishTotal();
}
std::string HighScores::getHighScoresScalarValue() const { return context_.playerDataPersistence->getPlayerString(levels); }

// To the page around the game. It wants a number that is new each day.
void HighScores::publishTotal() const {
    if (!context_.platform->page->available()) return;
    int total = frame::NumberUtils::dayOfYear(base::Date::local(context_.platform->time->sinceEpoch()));
    for (const std::string& score : base::split(getHighScoresScalarValue(), "|")) total += base::parseInt(score);
    context_.room<social::KLVServices>().sendScore(total);
}

int HighScores::getUserSpecialLandHighScore(int feast) const { return read(feasts, feast); }
void HighScores::setUserSpecialLandHighScore(int score, int feast) { write(feasts, feast, score); }
std::string HighScores::getSpecialLandHighScoresScalarValue() const { return context_.playerDataPersistence->getPlayerString(feasts); }

// ---- Friends

void HighScores::loadHighScores() {
    std::vector<std::string> ids{context_.systemContext.playerId};
    for (const base::Value& person : context_.room<social::Friends>().getFriendsDataArray()) ids.push_back(person["id"].text());
    if (ids.size() < 2 || std::exchange(asked_, true)) return;
    context_.playerLoader->commands.addResultHandler("highscores", base::on<&HighScores::take>(this), true);
    context_.playerLoader->commands.send<commands::PLAYER_NEIGHBORS_GET_HIGHSCORES>(base::join(ids, ","));
}

void HighScores::resetFriendHighScores() { asked_ = loaded_ = false; }

// The player's own results are never taken from there: what he has reached since is better.
void HighScores::take(const base::Value& answer) {
    for (const base::Value& person : answer.items()) {
        std::vector<int>& scores = friends_[person["key"].text()];
        scores.clear();
        for (const std::string& score : base::split(person["value"].text(), "|")) scores.push_back(base::parseInt(score));
    }
    loaded_ = true;
    context_.dispatcher->dispatchKeyEvent("high_scores_loaded");
}

namespace {

void rank(std::vector<FriendScore>& people) {
    std::stable_sort(people.begin(), people.end(), [](const auto& one, const auto& other) { return one.score > other.score; });
    for (std::size_t i = 0; i < people.size(); ++i) people[i].rank = static_cast<int>(i) + 1;
}

}  // namespace

std::vector<FriendScore> HighScores::getFriendsByLastLevel(int levelSeq) const {
    std::vector<FriendScore> there;
    for (const base::Value& person : context_.room<social::Friends>().getFriendsDataArray())
        if (const auto known = friends_.find(person["id"].text());
            known != friends_.end() && levelSeq > 0 && known->second.size() == static_cast<std::size_t>(levelSeq))
            there.push_back({person, known->second.back()});
    rank(there);
    return there;
}

std::vector<FriendScore> HighScores::getFriendsHighScores(std::string_view level, std::size_t most) const {
    const int index = context_.mapLocations->getLevelSeqById(level) - 1;
    std::vector<FriendScore> people;
    for (const base::Value& person : context_.room<social::Friends>().getFriendsDataArray()) {
        const auto known = friends_.find(person["id"].text());
        if (known == friends_.end() || index < 0 || known->second.size() <= static_cast<std::size_t>(index)) continue;
        if (const int score = known->second[static_cast<std::size_t>(index)]; score > 0) people.push_back({person, score});
    }
    if (people.empty()) return people;
    rank(people);
    if (people.size() > most) people.resize(most);
    if (const int own = getUserHighScore(index); own > 0)
        people.insert(people.begin(), {base::Value::record({{"id", context_.systemContext.playerId}}), own});  // before equal ones
    rank(people);
    return people;
}

// Not in the first levels, where all pass each other. Of those who have been told about today there is no more talk.
void HighScores::lookForPassedFriend(int score, int level) {
    if (!context_.webVersion && !context_.nativeShell->social->isFacebookLoggedIn()) return;
    const content::MetaData& content = *context_.metaData;
    if (level <= content.getConstantsNumber("c_friend_passed_threshold", 15)) return;
    constexpr const char *closedDay = "passed_friend_viral_date", *told = "passed_friend_virals_sent";
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    const int today = base::Date::local(context_.platform->time->sinceEpoch()).day;
    if (values.getPlayerScalar(closedDay) == today) return;
    if (values.getPlayerScalar(told) > content.getConstantsNumber("c_passed_friend_virals_sent_today", 9999)) {
        values.setPlayerScalar(closedDay, today, true);
        values.setPlayerScalar(told, 0, true);
        return;
    }
    for (const FriendScore& each :
         getFriendsHighScores(context_.currLevel, context_.room<social::Friends>().getFriendsDataArray().size())) {
        const std::string id = each.person["id"].text();
        const auto last = context_.friendsPassedSent.find(id);
        const bool toldToday = last != context_.friendsPassedSent.end() && last->second == today;
        if (id == context_.systemContext.playerId || toldToday || each.score >= score) continue;
        passedFriendFBId = id;
        return context_.mapEvents->suggest(base::on<&HighScores::showPassedFriend>(this));
    }
}

void HighScores::showPassedFriend() { social::PopupPassedFriend::show(context_); }

int HighScores::read(const char* key, int index) const {
    const std::vector<std::string> scores = base::split(context_.playerDataPersistence->getPlayerString(key), "|");
    const auto place = static_cast<std::size_t>(index);  // below 0: beyond the end
    return place < scores.size() ? base::parseInt(scores[place]) : 0;
}

void HighScores::write(const char* key, int index, int score) {
    if (index < 0) return;
    std::vector<std::string> scores = base::split(context_.playerDataPersistence->getPlayerString(key), "|");
    const auto place = static_cast<std::size_t>(index);
    if (place >= scores.size()) scores.resize(place + 1, "0");
    scores[place] = std::to_string(score);
    context_.playerDataPersistence->setPlayerString(key, base::join(scores, "|"));
}

}  // namespace map
