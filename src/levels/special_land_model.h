#pragma once
#include <algorithm>
#include <array>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/object.h"

namespace content {
struct LevelsVO;
}
namespace game {
class CorvaneContext;
}
namespace kitchen {
class Kitchen;
}

namespace levels {

// The feasts of the special land. Each has three rounds, which are levels of their own: one names the next in "Internal_load". The player
// pays once for all of them. What is left on one clock is added to the next, and in the end the points of all rounds count together.
//
// Whoever leaves in the middle, or ends the game, has lost the feast: nothing of it is kept.
class SpecialLandModel : public base::Object {
public:
    static constexpr int rounds = 3;

    explicit SpecialLandModel(game::CorvaneContext& context) : context_(context) {}

    const content::LevelsVO& firstRoundOf(const content::LevelsVO& round) const;  // of the same feast

    // What awaits the player, from the first round on
    struct Target {
        int points = 0;
        bool isOwnBest = false;  // it is his own record
    };
    Target targetOf(const content::LevelsVO& firstRound) const;
    int timeOf(const content::LevelsVO& firstRound) const;  // seconds

    // The feast that the player is at
    void beginRound(const content::LevelsVO& round);  // the first one begins another feast
    struct Points {
        int coins = 0, guests = 0, time = 0;
        int all() const { return coins + guests + time; }
    };
    static Points pointsOf(const kitchen::Kitchen& round);
    bool isWorthACheer(const kitchen::Kitchen& round) const;       // somebody was fed, and the feast isn't lost
    bool endRound(const content::LevelsVO& round, Points points);  // true: it was the last one, and the feast is a record
    int getTotalScore() const { return target_; }                  // to beat
    int getRoundScore() const;                                     // of all rounds until now
    std::string explainScore() const;                              // what they were for
    std::string explainRules() const;                              // what brings them, and what they bring
    int roundScore(int round) const { return scores_.at(round - 1).all(); }
    bool hasFed(int round) const { return scores_.at(round - 1).coins > 0; }
    void logComplete(const content::LevelsVO& round) const;
    void logQuit(const content::LevelsVO& round, int coins) const;  // that were earned in it

    // The land thanks whoever has mastered its last feast, once.
    std::vector<std::string> landCompleteReward() const;  // "10*ps_hardCash"; none when there is nothing to thank for
    void claimReward();
    bool prizesAwait() const;  // whoever goes on to win the last feast

private:
    int bestOf(const content::LevelsVO& round) const;  // the record of its feast; 0: it hasn't been won yet
    int toBeat(const content::LevelsVO& lastRound) const { return std::max(target_, bestOf(lastRound)); }
    void log(std::string_view action, const content::LevelsVO& round, int points) const;
    std::string fillIn(std::string_view key, std::initializer_list<std::pair<const char*, int>> numbers) const;
    std::vector<const content::LevelsVO*> chainFrom(const content::LevelsVO& round) const;

    game::CorvaneContext& context_;
    std::array<Points, rounds> scores_{};
    int target_ = 0, seconds_ = 0;
};

}  // namespace levels
