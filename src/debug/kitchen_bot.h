#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "base/object.h"
#include "stage/geometry.h"

namespace game {
class CorvaneContext;
}
namespace kitchen {
class Kitchen;
}

namespace debug {

// Plays kitchen levels. It reads what the guests order, works out by the recipes what must be tapped for it, and taps that on the stage,
// no quicker than a person can. While a tutorial shows, it does that. Between the rounds of a feast it goes on to the next.
class KitchenBot : public base::Object {
public:
    struct Manner {
        std::int64_t betweenTaps;  // milliseconds
        int guestsAtOnce;          // it cooks for so many, the most impatient ones
        bool looksAhead;           // collects drops while the chef walks, and keeps the machines at work
    };
    static constexpr Manner well{400, 4, true};
    static constexpr Manner usually{900, 2, true};
    static constexpr Manner lazily{1600, 1, false};

    explicit KitchenBot(game::CorvaneContext& context, Manner manner = well);
    ~KitchenBot() override;

    void frame();                                    // call it once a frame
    std::function<stage::Point(stage::Point)> slip;  // where its finger comes down that aims there. Unset: it never slips

    // How the level went that was played last, or the feast. None until it is settled.
    struct Result {
        int coins;  // of a feast: the points of all rounds
        int stars, served, lost;
        bool won;
    };
    const std::optional<Result>& result() const { return result_; }

private:
    void play(const kitchen::Kitchen& kitchen);
    void tap(stage::Point point);
    void decline();
    void learn();
    void levelOver() { over_ = true; }
    void readResult(const kitchen::Kitchen& kitchen);

    game::CorvaneContext& context_;
    const Manner manner_;
    std::shared_ptr<kitchen::Kitchen> kitchen_;  // until its result has been read: the map may show at once
    std::int64_t nextTap_ = 0;
    int fingerDown_ = 0;  // frames until it lifts
    bool over_ = false;
    std::optional<Result> result_;
};

// From the first guest of the level to its result, or through all rounds of its feast. For runs without a window. Throws
// std::runtime_error when it doesn't end.
KitchenBot::Result playLevel(game::CorvaneContext& context, const std::string& uid, KitchenBot::Manner manner = KitchenBot::well);

}  // namespace debug
