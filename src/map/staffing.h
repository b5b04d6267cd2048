#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"

namespace content {
struct StaffGatesVO;
}
namespace game {
class CorvaneContext;
}

namespace map {

// The gates that open when enough people help: friends, or cooks whom the player hires. Without any they open by themselves, some
// hours after the player has reached them.
class Staffing : public base::Object {
public:
    explicit Staffing(game::CorvaneContext& context) : context_(context) {}

    const content::StaffGatesVO* getStaffingGateForBlockedLevelId(std::string_view level) const;  // null when there is none

    std::vector<std::string> getStaffGateStaffers(std::string_view gate) const;  // ids of friends; "paid" for hired cooks
    bool isStaffingGateFull(const content::StaffGatesVO& gate) const;
    bool isComplete(const content::StaffGatesVO& gate) const;  // full, or its time has passed

    void arrivedAtStaffGate(const content::StaffGatesVO& gate);    // its time begins to run
    double endOfWaiting(const content::StaffGatesVO& gate) const;  // milliseconds of the server's time; 0 before the player is there

private:
    game::CorvaneContext& context_;
};

}  // namespace map
