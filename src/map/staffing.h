#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "base/value.h"

namespace content {
struct StaffGatesVO;
}
namespace game {
class CorvaneContext;
}
namespace stage {
class DisplayObject;
}

namespace map {

// The gates that open when enough people help: friends, or cooks whom the player hires. Without any they open by themselves, some
// hours after the player has first seen their window, also while the game is closed.
class Staffing : public base::Object {
public:
    static constexpr const char* GATE_COMPLETE = "time.gate.complete";  // on the bus, with the gate's uid: once for each gate

    explicit Staffing(game::CorvaneContext& context);

    const content::StaffGatesVO* getStaffingGateForBlockedLevelId(std::string_view level) const;  // null when there is none

    std::vector<std::string> getStaffGateStaffers(std::string_view gate) const;  // ids of friends; "paid" for hired cooks
    int emptyPlaces(const content::StaffGatesVO& gate) const;
    bool isStaffingGateFull(const content::StaffGatesVO& gate) const { return emptyPlaces(gate) == 0; }
    bool isComplete(const content::StaffGatesVO& gate) const;  // full, or its time has passed

    void standsAt(const content::StaffGatesVO& gate);              // each time that the map shows
    void startWaiting(const content::StaffGatesVO& gate);          // its time runs from the first call on
    double endOfWaiting(const content::StaffGatesVO& gate) const;  // milliseconds of the server's time; 0 before it runs

    // Helpers come. A friend helps once.
    void addFriend(const content::StaffGatesVO& gate, std::string_view id);
    // False when the player can't pay them: a popup tells him so. The price flies up from `source`.
    bool hire(const content::StaffGatesVO& gate, int cooks, const stage::DisplayObject* source = nullptr);

    // Opens the gates that are complete, and the levels behind them. It looks by itself while the map shows.
    void checkGates();

private:
    void friendAccepted(const base::Value& request);
    void add(const content::StaffGatesVO& gate, std::string_view helper);
    void watch();
    bool asksForFriends() const;
    void askServer();
    void friendsCame(const base::Value& gates);

    game::CorvaneContext& context_;
    int secondsToNextAsking_ = 0;
    base::Value::List accepted_;  // before the content was read
};

}  // namespace map
