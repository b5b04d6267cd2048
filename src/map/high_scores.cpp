#include "map/high_scores.h"

#include <cstddef>
#include <vector>

#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_values.h"
#include "game/corvane_context.h"

namespace map {
namespace {

constexpr const char *levels = "ps_highs", *feasts = "ps_special_highs";

}  // namespace

int HighScores::getUserHighScore(int level) const { return read(levels, level); }
void HighScores::setUserHighScore(int score, int level) { write(levels, level, score); }
std::string HighScores::getHighScoresScalarValue() const { return context_.playerDataPersistence->getPlayerString(levels); }

int HighScores::getUserSpecialLandHighScore(int feast) const { return read(feasts, feast); }
void HighScores::setUserSpecialLandHighScore(int score, int feast) { write(feasts, feast, score); }
std::string HighScores::getSpecialLandHighScoresScalarValue() const { return context_.playerDataPersistence->getPlayerString(feasts); }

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
