#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "base/object.h"
#include "reel/movie_clip_anim.h"

namespace game {
class CorvaneContext;
}
namespace reel {
class TaskAnim;
}
namespace stage {
class Clip;
class TextField;
}  // namespace stage

namespace kitchen {

class OrderGoal;

// The coins of the level, on their way from star to star. In a special land they are a score.
class CoinMeter {
public:
    CoinMeter(const game::CorvaneContext& context, const stage::Clip& hud, const std::vector<double>& goals);
    void show(std::int32_t coins);
    const stage::DisplayObject* icon() const { return icon_; }  // where coins fly to

private:
    struct Star {
        stage::Clip* clip;
        double goal;
    };
    void ring(const Star& star) const;
    double fillEnd(double coins) const;

    const game::CorvaneContext& context_;
    stage::TextField* amount_ = nullptr;
    stage::DisplayObject *icon_ = nullptr, *bar_ = nullptr;
    stage::Container* meter_ = nullptr;
    std::vector<Star> stars_;
};

// Fills with the hearts that happy guests leave. When it is full it beats and glitters.
class HeartGauge : public base::Object {
public:
    HeartGauge(const game::CorvaneContext& context, const stage::Clip& hud, int full);
    ~HeartGauge() override;
    void show(std::int32_t hearts);

private:
    void unpackShow() const;
    void beat();
    void rest();

    const game::CorvaneContext& context_;
    const int full_;  // so many hearts; 0: it can't be filled
    std::shared_ptr<stage::DisplayObject> bar_;
    std::vector<std::shared_ptr<stage::Clip>> fullLooks_;
    std::int32_t shown_ = 0;
    std::shared_ptr<reel::TaskAnim> untilFull_;
    reel::ComplexMovieClipAnimManager loops_;
};

// "Five with cheese", and how many of them are missing.
class OrderGoalsView {
public:
    OrderGoalsView(const game::CorvaneContext& context, const stage::Clip& hud, const std::vector<OrderGoal>& goals);
    ~OrderGoalsView();
    void update(const std::vector<OrderGoal>& goals);
    void pulse(const OrderGoal& goal);

private:
    struct Sign {
        std::string ingredient;
        std::shared_ptr<stage::Clip> clip;
        std::shared_ptr<reel::AnimList> pulse{};
    };
    Sign* signOf(const OrderGoal& goal);

    const game::CorvaneContext& context_;
    std::vector<Sign> signs_;
};

}  // namespace kitchen
