#include "social/popup_incentivized_invites_success.h"

#include "analytics/in_game_bi_tracking.h"
#include "map/map_event_handler.h"
#include "social/friends.h"
#include "social/portrait.h"

namespace social {

RedeemResult RedeemResult::from(const base::Value& result) {
    return {result["senderId"].text(), result["receiverId"].text(), result["scalar"].text(),
            result["type"].text(),     result["redeemCode"].text(), result["timestamp"].toInt64()};
}

PopupIncentivizedInvitesSuccess::PopupIncentivizedInvitesSuccess(game::CorvaneContext& context)
    : Popup(context, {.id = "popup_incentivized_invites_success"}) {
    buttons_ = {{"btn_close"}, {"s_incentivized_invites_success_btn"}};
}

void PopupIncentivizedInvitesSuccess::show(game::CorvaneContext& context, const std::vector<RedeemResult>& results) {
    getInstance(context).take(results);
    getInstance(context).openForNext();
}

void PopupIncentivizedInvitesSuccess::showOnMap(game::CorvaneContext& context, const std::vector<RedeemResult>& results) {
    getInstance(context).take(results);
    context.mapEvents->addMapShownCallback(base::on<&PopupIncentivizedInvitesSuccess::openForNext>(&getInstance(context)));
}

// What comes while one shows waits behind it. Each counts at once: the game may end before its turn.
void PopupIncentivizedInvitesSuccess::take(const std::vector<RedeemResult>& results) {
    for (const RedeemResult& result : results) {
        credit(result, result.receiverId == context_.systemContext.playerId);
        results_.push_back(result);
    }
}

void PopupIncentivizedInvitesSuccess::openForNext() {
    if (!results_.empty()) open();
}

void PopupIncentivizedInvitesSuccess::credit(const RedeemResult& result, bool isClaimer) const {
    const content::Scalar reward = content::ScalarUtil::splitScalarString(result.scalar);
    const double before = context_.scalarUtil->getScalar(reward.uid);
    if (isClaimer || context_.lastLoginTimeSec < result.timestamp) context_.scalarUtil->addScalar(reward.uid, reward.amount);
    analytics::InGameBITracking analytics(context_.systemContext);
    const analytics::Money money{.currency = reward.uid, .amount = base::toInt32(reward.amount), .balance = base::toInt32(before)};
    if (!isClaimer) return analytics.trackIncentiveInviteRedeemSender(money);
    const std::string claimed = result.type + "_claimed";
    std::vector<std::string> codes = base::split(context_.scalarUtil->getString(claimed), ",");
    codes.push_back(result.redeemCode);
    context_.scalarUtil->setString(claimed, base::join(codes, ","));
    analytics.trackIncentiveInviteRedeemReceiver(money);
}

std::vector<std::string> PopupIncentivizedInvitesSuccess::getAssetList() {
    return {context_.scalarUtil->getImageForScalar(content::ScalarUtil::splitScalarString(results_.front().scalar).uid)};
}

void PopupIncentivizedInvitesSuccess::initEveryTime() {
    const RedeemResult& result = results_.front();
    const bool isClaimer = result.receiverId == context_.systemContext.playerId;
    const std::string& other = isClaimer ? result.senderId : result.receiverId;
    const std::string name = context_.room<Friends>().nameOf(other);
    auto* const face = clips::FindChild::byName<stage::Container>("component_friend_info", clip());
    if (face) face->visible = !name.empty();
    if (face && !name.empty()) showPortrait(context_, other, fetchImgCont(face));
    setTextField("txt_friend_name", name);
    const content::Scalar reward = content::ScalarUtil::splitScalarString(result.scalar);
    setTextField("txt_incentivized_invites_reward", formatted(reward.amount));
    setIcon("reward_image", context_.scalarUtil->getImageForScalar(reward.uid));
    setTextField("txt_incentivized_invites_success",
                 isClaimer ? "s_incentivized_invites_success_new" : "s_incentivized_invites_success_player");
    setNextButton("s_incentivized_invites_success_btn");
}

void PopupIncentivizedInvitesSuccess::removeConnections() {
    results_.pop_front();
    afterClose(base::on<&PopupIncentivizedInvitesSuccess::openForNext>(this));
}

}  // namespace social
