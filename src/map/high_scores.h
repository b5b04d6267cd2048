#pragma once
#include <string>

#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace map {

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

private:
    int read(const char* key, int index) const;
    void write(const char* key, int index, int score);

    game::CorvaneContext& context_;
};

}  // namespace map
