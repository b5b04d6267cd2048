#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "base/value.h"
#include "map/dot_friends.h"
#include "map/map_layout.h"
#include "reel/movie_clip_anim.h"
#include "stage/clip.h"

namespace content {
struct GateVO;
}
namespace game {
class CorvaneContext;
}

namespace map {

// What stands on the panel that shows, or slides in: a dot for each level, and the gate that blocks the first one. Each bears the uid
// of its row as its name. Whatever isn't on this panel gives null, and nothing happens to it.
class MapLevelDots : public base::Object {
public:
    explicit MapLevelDots(game::CorvaneContext& context);
    void connect();

    void fill(stage::Container& page, const MapPanel& panel);
    void clear();  // the map is gone

    stage::Clip* getLevelDot(std::string_view level) const { return find(level); }
    const stage::Clip* findClosestStop(stage::Point tap) const;  // that was meant, also when the tap went just beside it: dots before gates
    stage::Clip* getGateDOB(std::string_view gate = {}) const;   // without a uid the one in the player's way

    stage::Clip* unlockDot(std::string_view level);       // shows that it is open now, and the gate before it
    void skipLevelDot(std::string_view level) const;      // or what stars it has
    std::int64_t openGateBefore(std::string_view level);  // gives the milliseconds that it takes; 0 where there is none

private:
    stage::Clip* find(std::string_view uid) const;
    std::shared_ptr<stage::Clip> add(stage::Container& layer, const char* symbol, std::string_view uid, stage::Point place) const;
    void addDot(stage::Container& layer, const MapPanel::Dot& dot) const;
    void updateGate(const content::GateVO& gate);
    void valueChanged(const std::string& key, const base::Value& change);
    void askForToll(stage::Container& toll) const;
    void showFriends();
    void showGlow();
    void hideGlow();
    void showState(stage::Clip& dot, const content::LevelsVO& level) const;
    void showStars(stage::Clip& dot, std::string_view level) const;
    void loop(stage::Clip& gate, const char* label);

    game::CorvaneContext& context_;
    std::weak_ptr<stage::Container> layer_;
    reel::ComplexMovieClipAnimManager gates_;  // those that move
    std::map<std::string, std::shared_ptr<DotFriends>, std::less<>> friends_;  // by their levels
    std::shared_ptr<reel::AnimList> glow_;
};

}  // namespace map
