#pragma once
#include "screens/popup.h"

namespace content {
struct StaffGatesVO;
}

namespace map {

// The staffing gate that the player has reached: who helps already, how long it takes without them, and cooks who can be hired. It
// closes by itself when the gate opens.
class PopupTimedStaffingGate : public screens::Popup<PopupTimedStaffingGate> {
public:
    explicit PopupTimedStaffingGate(game::CorvaneContext& context);
    // Nothing happens where the player hasn't come to the gate yet, or it is open.
    static void show(game::CorvaneContext& context, std::string_view gate);

private:
    void initEveryTime() override;
    void removeConnections() override;
    void showHelpers();
    std::string pictureOf(std::string_view helper) const;
    void faceCame(const std::string& key, const base::Value& face);
    void showTime();
    bool mayFindFriends() const;  // by signing in
    bool hasFriends() const;      // whom to ask
    void ask();
    void leave();
    void hire(int cooks, std::string_view button);
    void gateOpened(const std::string& key, const base::Value& gate);

    const content::StaffGatesVO* gate_ = nullptr;
    int emptyPlaces_ = -1;  // that it shows
};

}  // namespace map
