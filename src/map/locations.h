#pragma once
#include <algorithm>
#include <string>
#include <string_view>

#include "base/object.h"

namespace content {
struct LandVO;
struct LevelsVO;
}  // namespace content
namespace game {
class CorvaneContext;
}

namespace map {

// How far the player has come: which levels are open, which is the highest, and where the player stands. Levels are counted over all
// lands, from 1.
class Locations : public base::Object {
public:
    // The player's value under a level's uid
    enum Status { STATUS_LOCKED, STATUS_JUST_UNLOCKED, STATUS_UNLOCKED };  // "just": the map hasn't shown it yet

    explicit Locations(game::CorvaneContext& context);

    Status statusOf(std::string_view level) const;
    int highestLevel() const { return highestLevel_; }
    void setHighestLevel(int sequence);
    void updateHighestLevel();  // from the player's values

    const content::LevelsVO* findLevelBySeq(int sequence) const;                // null when there is none
    const content::LandVO* getLocationByLevel(std::string_view level) const;    // the land that lists it
    int getLevelSeq(const content::LevelsVO* level, int otherwise = -1) const;  // only of levels in the present world
    int findHighestLevelInWorldNumber() const;                                  // that isn't locked; -1 when all are

    // What a level of the present world costs at its start, and of which of the player's values.
    int getLevelStartSupplyCost() const;
    const char* getLevelStartSupplyType() const;
    static std::string getLargeIconKey(std::string_view resource) {  // the picture of "ps_supplies" that fills a bar
        return "img_lvl_end_reward_" + std::string(resource.substr(std::min<std::size_t>(3, resource.size())));
    }

    void setLevel(std::string_view level);                                           // the player stands there now
    bool unlockLevel(std::string_view level, Status status = STATUS_JUST_UNLOCKED);  // false when it was open already

private:
    void enter(const content::LandVO* land);

    game::CorvaneContext& context_;
    int highestLevel_ = 1;
};

}  // namespace map
