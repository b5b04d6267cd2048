#pragma once
#include <string>
#include <vector>

#include "frame/interfaces.h"

namespace frame {
class SystemContext;
}
namespace stage {
class Container;
}

namespace clips {

// What an upgrade changes, before and after. The texts come from the content.
struct UpgradeStat {
    std::string uid, title, icon, suffix;
    double oldStatVal = 0, newStatVal = 0;
    double pip = 1;  // what one light stands for
};

namespace UpgradeUtil {

// Fills the rows "component_upgrade_element1", "…2" and so on of a panel with what changes, and hides those that are left over; all
// of them when nothing is left to upgrade. Lights "pip1" and on show how much it is: the same gain has as many of them everywhere.
void setupUpgradeStats(const frame::SystemContext& context, const std::vector<UpgradeStat>& stats, stage::Container* panel,
                       frame::IBitmaps& pictures, bool isMax = false);

}  // namespace UpgradeUtil
}  // namespace clips
