#include "social/invite_tab_component.h"

#include "frame/system_const.h"
#include "screens/popup_system_feedback.h"
#include "social/isocial_networks.h"
#include "social/klv_services.h"
#include "social/popup_social_select_friends.h"
#include "social/stranger_gift_manager.h"

namespace social {

int connectBonus(const game::CorvaneContext& context, int usual) {
    const content::MetaData& metaData = *context.metaData;
    const bool claimed = context.scalarUtil->getScalar("ps_facebook_connect_bonus_claim") >=
                         metaData.getConstantsNumber("c_facebook_connect_bonus_max_claim");
    return claimed ? 0 : base::toInt32(metaData.getConstantsNumber("c_facebook_connect_bonus_amount", usual));
}

std::string connectBonusPicture(const game::CorvaneContext& context) {
    return context.scalarUtil->getImageForScalar(context.metaData->getConstantsString("c_facebook_connect_bonus_reward"));
}

void inviteFriends(game::CorvaneContext& context, base::Callback<void(bool)> ended) {
    const auto answered = [&context, ended = std::move(ended)](bool invited) {
        context.log->info(invited ? "Invites Sent" : "Invites Cancelled");
        if (invited) screens::PopupSystemFeedback::show(context, screens::PopupSystemFeedback::MSG_INVITE_SENT);
        if (ended) ended(invited);
    };
    if (context.webVersion) return context.room<KLVServices>().startInvite([answered] { answered(true); }, [answered] { answered(false); });
    PopupSocialSelectFriends::show(context, SOMARequestType::INVITE, [&context, answered](const SOMAUsers& friends) {
        if (friends.empty()) return;
        context.nativeShell->social->sendRequest(SOMARequestType::INVITE, "", friends,
                                                 [answered](SOMAStatus status) { answered(status.reachedSomebody()); });
    });
}

void InviteTabComponent::initEveryTime() {
    inviteFriends(context_);
    PopupSocialSelectFriends::getInstance(context_).afterClose(base::guarded(&center_, [&center = center_] {
        if (center.isVisible()) center.goToTab(PopupMessageCenter::MESSAGES);
    }));
}

void FacebookConnectTabComponent::initEveryTime() {
    place("component_social_connect_facebook", 0, 50);
    if (!content_) return;
    content_->gotoAndStop(isForGifts_ ? "gifts" : "invite");
    context_.viewMaster->convertTextFields(content_.get());
    buttons_ = {{"s_fbconnect_connect", [this] { center_.connectFacebook(); }},
                {"s_msg_ask_strangers", [this] { context_.room<StrangerGiftManager>().giftRequest("ps_supplies"); },
                 [this] { return isForGifts_; }}};
    connectButtons();
    constexpr int usual = 1137;
    const int bonus = connectBonus(context_, usual);
    clips::ViewUtils::showChild(content_.get(), "rewards_counter", bonus > 0);
    setIcon("img_container", connectBonusPicture(context_), content_.get());
    setTextField("s_fbconnect_connect_with", bonus > 0 ? "s_fbconnect_connect_with" : "s_fbconnect_connect_with_no_bonus", content_.get());
    setTextField("reward_amount", "x" + std::to_string(bonus), content_.get());
    if (isForGifts_) context_.dispatcher->dispatchKeyEvent(frame::SystemConst::EVENT_GAME_DATA_CHANGE, 1);  // how often he may still wish
}

}  // namespace social
