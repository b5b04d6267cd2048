#pragma once
#include "outside/world.h"

namespace outside {

// The network of advertisements, for places of Zestoria that nobody can visit. A page shows for some seconds and then has a cross; a film
// brings its reward at the end, and whoever leaves before gets none. Without a network there is nothing to load.
//
// Reports: interstitial… Ready, LoadFailed, Opened, Closed; rewardedVideo… Opened, Started, Ended, Rewarded, Closed.
class Ads : public Half {
public:
    explicit Ads(World& world) : world_(world) {}
    base::Value call(std::string_view function, const base::Value::List& arguments) override;

private:
    bool isOnline() const;
    void show(bool film);
    void draw(stage::Stage& stage);
    void drawClock();
    void tick();
    void close();
    void report(const char* event) { status.call((film_ ? "rewardedVideo" : "interstitial") + std::string(event), ""); }

    World& world_;
    bool film_ = false;
    int secondsLeft_ = 0, shown_ = 0;
    std::shared_ptr<stage::Container> clock_;
    base::Hold page_;
    platform::Timers::Timer clockTimer_;
};

}  // namespace outside
