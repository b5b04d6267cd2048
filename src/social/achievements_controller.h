#pragma once
#include <string>
#include <string_view>

#include "base/object.h"

namespace content {
struct LandVO;
}
namespace game {
class CorvaneContext;
}

namespace social {

// Decides when the player has earned an achievement of the platform's game service, where other people see it. Nothing counts while
// nobody is signed in there. How far the player is, is a value of the player under the achievement's uid.
class AchievementsController : public base::Object {
public:
    explicit AchievementsController(game::CorvaneContext& context) : context_(context) {}

    bool enabled() const;

    // What has just happened
    void landCompleted(const content::LandVO& land);
    void landThreeStarsAllLevels(const content::LandVO& land);  // if it has them all
    void landAllGoalsComplete(const content::LandVO& land);
    void chiefOfStaffing();    // a staffing gate has opened
    void starGateTraveller();  // a star gate has
    void poweredUp(int count) { addUp("achv_ten_powerups_boosts_used", count); }
    void generosityFactor(int count) { addUp("achv_ten_free_gifts_sent", count); }
    void newUpgradeCompleted(std::string_view upgradeSetType);  // the last upgrade of a set has been bought
    void checkStationsUpgraded();                               // all machines of a land: the one that the map shows, and the player's

private:
    void checkIngredientsUpgraded();
    void earn(const std::string& uid, double value = 1, double threshold = 1);
    void addUp(const std::string& uid, int count);

    game::CorvaneContext& context_;
};

}  // namespace social
