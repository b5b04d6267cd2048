#pragma once
#include "levels/popup_level_base.h"

namespace content {
struct PowerUpsVO;
}

namespace levels {

// A level is nearly lost: four more guests would come for a few gems. It stands still until the player has decided.
class PopupLastChance : public screens::Popup<PopupLastChance, PopupLevelBase> {
public:
    explicit PopupLastChance(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, base::Callback<void(bool taken)> answered);

private:
    void initEveryTime() override;
    void removeConnections() override { pause_ = nullptr; }
    std::string missing() const;  // "Coins missing: 139"
    double askCoinsToCome() const;
    bool maySave() const;
    std::string worth() const;  // "4 guests usually bring 60 coins here."
    bool showsMoney() const;
    void buyGuests();
    void answer(bool taken);
    void logSeen(const char* action, const char* message) const;
    void logPurchase() const;

    const content::PowerUpsVO& guests() const;

    base::Hold pause_;
    base::Once<bool> answered_;
    std::string price_;  // "3*ps_hardCash"; this and the next two are from when it opened
    double coinsToCome_ = 0;
    bool affordable_ = false;
};

}  // namespace levels
