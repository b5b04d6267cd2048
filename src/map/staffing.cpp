#include "map/staffing.h"

#include <algorithm>

#include "base/text.h"
#include "commands/player_loader.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "game/corvane_context.h"

namespace map {

const content::StaffGatesVO* Staffing::getStaffingGateForBlockedLevelId(std::string_view level) const {
    for (const auto* gate : context_.metaData->all<content::StaffGatesVO>())
        if (gate->levelBlocked == level) return gate;
    return nullptr;
}

std::vector<std::string> Staffing::getStaffGateStaffers(std::string_view gate) const {
    return base::split(context_.playerDataPersistence->getPlayerString("staff_" + std::string(gate) + "_members"), ",");
}

bool Staffing::isStaffingGateFull(const content::StaffGatesVO& gate) const {
    return static_cast<int>(getStaffGateStaffers(gate.uid).size()) >= std::max(1, gate.staffCount);
}

bool Staffing::isComplete(const content::StaffGatesVO& gate) const {
    const double end = endOfWaiting(gate);
    return isStaffingGateFull(gate) || (end > 0 && end <= static_cast<double>(context_.serverClock->curServerTimeMS()));
}

void Staffing::arrivedAtStaffGate(const content::StaffGatesVO& gate) {
    if (endOfWaiting(gate) > 0) return;
    context_.playerDataPersistence->setPlayerScalar("start_" + gate.uid, static_cast<double>(context_.serverClock->curServerTimeMS()),
                                                    true);
    context_.playerLoader->startTimeGate(gate.uid);
}

double Staffing::endOfWaiting(const content::StaffGatesVO& gate) const {
    constexpr double hour = 3600000;
    const double start = context_.playerDataPersistence->getPlayerScalar("start_" + gate.uid);
    return start > 0 ? start + gate.timer * hour : 0;
}

}  // namespace map
