#pragma once
#include <algorithm>
#include <limits>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "map/special_location.h"

namespace content {
struct GateVO;
struct LandVO;
struct LevelsVO;
struct StaffGatesVO;
struct StarGatesVO;
}  // namespace content
namespace game {
class CorvaneContext;
}
namespace stage {
class DisplayObject;
}
namespace store {
struct Pack;
}

namespace map {

// The journey: which lands and levels follow each other, which of them are open, and where the player stands. It needs no display:
//
//   locations.setLevel("land001_lvl0003");   // somebody tapped its dot,
//   locations.unlockNextLevel();             // has won it, and level 4 is open, or the gate before it is reached
//
// Levels are counted over all lands, from 1. All questions are about the world that the player is in, see `Worlds`.
class Locations : public base::Object {
public:
    // The player's value under the uid of a level or gate. "Just unlocked": the map hasn't shown it yet. A gate is closed, reached,
    // and open.
    enum Status { STATUS_LOCKED, STATUS_JUST_UNLOCKED, STATUS_UNLOCKED };

    explicit Locations(game::CorvaneContext& context);

    const SpecialLocation specialLocation;

    // Lands, null when there is none
    std::vector<const content::LandVO*> getLocations() const;  // in the order of the journey
    const content::LandVO* getLocationById(std::string_view uid) const;
    const content::LandVO* getLocationByLevel(std::string_view level) const;
    const content::LandVO* findNextLocationByLandName(const content::LandVO& land) const;
    int countMaxStarsInLocation(std::string_view land) const;
    int countEarnedStarsInLocation(std::string_view land) const;

    // Levels, null when there is none
    const content::LevelsVO* findLevelById(std::string_view uid) const;
    const content::LevelsVO* findLevelBySeq(int sequence) const;
    const content::LevelsVO* findNextLevelRowData(std::string_view level) const;
    const content::LevelsVO* findFinalLevel() const;              // of the normal world
    bool endsJourney(const content::LevelsVO& level) const;       // some may have been further before the content ended it there
    const content::LevelsVO* findSpecialWorldFinalLevel() const;  // of the special land that the content names
    int getLevelSeq(const content::LevelsVO* level, int otherwise = -1) const;  // of another world: `otherwise`
    int getLevelSeqById(std::string_view uid) const { return getLevelSeq(findLevelById(uid)); }

    // How far the player has come
    Status statusOf(std::string_view levelOrGate) const;
    bool isLockedLevel(std::string_view level) const { return statusOf(level) == STATUS_LOCKED; }
    int starsOf(std::string_view level) const;           // 0 to 3
    const content::LevelsVO* findLevelForStars() const;  // an open one that lacks most of them, the latest of these; null: none lacks any
    int highestLevel() const { return highestLevel_; }
    void setHighestLevel(int sequence);
    void updateHighestLevel();                                                             // from the player's values
    const content::LevelsVO* findHighestUnlockedLevel(const content::LandVO& land) const;  // null when all are locked
    int findHighestLevelInWorldNumber() const;                                             // that isn't locked; -1 when all are
    int getHighestUnlockedLevelSeq() const { return std::max(0, findHighestLevelInWorldNumber()); }

    void setLevel(std::string_view level);  // the player stands there now
    void equipLands();                      // that are open, with whatever they have got since
    // Opens a level. False when it was open already.
    bool unlockLevel(std::string_view level, Status status = STATUS_JUST_UNLOCKED);
    // The present level is won or skipped: what comes next opens, be it a level, a land or the way to a gate.
    void unlockNextLevel();
    void unlockNextLevel(const content::LevelsVO& after);
    // The map shows the first level that it hasn't shown yet. With none, "truck_stopped" comes at once. Called whenever the map shows,
    // it also opens what a win should have opened: the game may have ended in between, or the content has grown.
    void lookForUnlocks();
    void openUnseen();                              // what it would show: the player wants something else
    void checkUnlockLevel(std::string_view level);  // the player has seen that it is open

    // Star gates open for star tokens. At most one is reached and not paid yet; null when there is none.
    const content::StarGatesVO* activeStarGate() const;
    bool hasActiveStarGate() const { return activeStarGate(); }
    const content::StaffGatesVO* activeStaffGate() const;  // likewise, for one that takes cooks or time
    static const char* getGateTollType() { return "ps_star_tokens"; }
    bool hasFuel() const;                                             // enough to pay it
    store::Pack missingFuel() const;                                  // what it takes beyond that, and what that costs
    void openTollGate(const stage::DisplayObject* source = nullptr);  // pays it; nothing without enough. The price flies up from `source`
    void openGate(const content::GateVO& gate);                       // of either kind, and the level behind it
    std::string gateSeen;                                             // whose window has come in this run, last
    std::vector<const content::GateVO*> gatesBefore(std::string_view level) const;  // of both kinds, also open ones
    // The gate, of either kind, that still keeps the level after this one shut. Null when the way is free.
    const content::GateVO* getBlockingGateForLevel(std::string_view level) const;

    // What a level costs at its start, and of which of the player's values.
    int getLevelStartSupplyCost() const;
    const char* getLevelStartSupplyType() const;
    bool hasEnoughSupplies() const;
    static std::string getLargeIconKey(std::string_view resource) {  // the picture of "ps_supplies" that fills a bar
        return "img_lvl_end_reward_" + std::string(resource.substr(std::min<std::size_t>(3, resource.size())));
    }

private:
    const content::LevelsVO* findLastLevelOf(std::string_view world, double limit = std::numeric_limits<double>::max()) const;
    bool isAvailable(const content::LevelsVO& level) const;
    void enter(const content::LandVO* land);
    void tellLandCompleted(const content::LevelsVO& last) const;
    void reach(const content::GateVO& gate);
    void arrive(const content::GateVO& gate);
    template <class Gate>
    const Gate* activeGate() const;
    void tellPage(std::string_view event, std::string_view landOrLevel) const;

    game::CorvaneContext& context_;
    int highestLevel_ = 1;
};

}  // namespace map
