#pragma once
#include <deque>
#include <vector>

#include "screens/popup.h"

namespace social {

// A code was used: by the player, or by somebody whom he gave his.
struct RedeemResult {
    std::string senderId, receiverId, scalar, type, redeemCode;
    std::int64_t timestamp = 0;

    static RedeemResult from(const base::Value& result);
};

// What the code has brought. Several of them come one after the other.
class PopupIncentivizedInvitesSuccess : public screens::Popup<PopupIncentivizedInvitesSuccess> {
public:
    explicit PopupIncentivizedInvitesSuccess(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, const std::vector<RedeemResult>& results);
    static void showOnMap(game::CorvaneContext& context, const std::vector<RedeemResult>& results);  // once it is free

    std::vector<std::string> getAssetList() override;

private:
    void initEveryTime() override;
    void removeConnections() override;
    void take(const std::vector<RedeemResult>& results);
    void credit(const RedeemResult& result, bool isClaimer) const;
    void openForNext();

    std::deque<RedeemResult> results_;
};

}  // namespace social
