#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "base/value.h"

namespace game {
class CorvaneContext;
}

namespace map {

struct FriendScore {
    base::Value person;       // see `social::Friends`
    int score = 0, rank = 0;  // the best one is the first
    bool operator==(const FriendScore&) const = default;
};

// The player's best results: in coins for each normal level, counted from 0, and in points for each feast of a special land. Both
// are kept as texts of the player, "0|450|380", so that each best outlives all others. Only a better result replaces the old one
// where the caller says so.
class HighScores : public base::Object {
public:
    explicit HighScores(game::CorvaneContext& context) : context_(context) {}

    int getUserHighScore(int level) const;  // 0 when there is none
    void setUserHighScore(int score, int level);
    std::string getHighScoresScalarValue() const;  // what the server keeps

    int getUserSpecialLandHighScore(int feast) const;
    void setUserSpecialLandHighScore(int score, int feast);
    std::string getSpecialLandHighScoresScalarValue() const;

    // What friends have reached. The server is asked once, as soon as it is known who they are; "high_scores_loaded" tells that it has
    // answered.
    void loadHighScores();
    void resetFriendHighScores();  // it is asked again; until it answers, what it has said before counts
    bool isReady() const { return loaded_; }
    std::vector<FriendScore> getFriendsByLastLevel(int levelSeq) const;  // they have come so far, and no further
    // At a level, the player among them; `most`: so many friends at most. Empty when no friend has played it.
    std::vector<FriendScore> getFriendsHighScores(std::string_view level, std::size_t most) const;
    // The friend whom the player's last best result has outdone, until somebody has told the player and clears it.
    std::string passedFriendFBId;

private:
    void lookForPassedFriend(int score, int level);
    void showPassedFriend();
    void publishTotal() const;
    void take(const base::Value& answer);
    int read(const char* key, int index) const;
    void write(const char* key, int index, int score);

    game::CorvaneContext& context_;
    std::map<std::string, std::vector<int>> friends_;  // by their ids: their best results, level by level
    bool asked_ = false, loaded_ = false;
};

}  // namespace map
