#pragma once
#include <cstdint>
#include <string>

namespace content {
struct LevelsVO;
}
namespace game {
class CorvaneContext;
}

namespace map {

// The special land: a world of its own that is open for some days. This alone knows when; everybody else asks it, through
// `Locations::specialLocation`. The content gives the days as dates ("c_special_start", "c_special_expires"), or as a number
// ("c_special_days") that counts from the start, and without one from the player's first day.
class SpecialLocation {
public:
    explicit SpecialLocation(game::CorvaneContext& context);

    bool isEnabled() const;                              // there is one, and this player has come far enough to go there
    bool isSpecialLandActive() const;                    // and it is open now
    bool isSpecialLocationExpired() const;               // it was open, and is no more
    std::int64_t currentSpecialLocationExpires() const;  // milliseconds of the server's time; 0: never open
    std::string countdown() const;                       // while it is open: "6 days", then "2:3:4"; else that it is over

    std::string getSpecialLandName() const;             // the uid of the land, which is the name of its world, too
    int getSpecialLandStartLevel() const;               // its levels are counted from here on,
    int feastOf(const content::LevelsVO& level) const;  // three rounds make a feast, counted from 0
    int getLevelStartSupplyCost() const;                // tickets for a feast

    // The first time that a player may go there since it has opened, everything that belongs to the last time begins anew: before he is
    // there, and not while its reward still waits for him.
    void begin() const;
    bool hasBegun() const;

private:
    std::int64_t opens() const;

    game::CorvaneContext& context_;
};

}  // namespace map
