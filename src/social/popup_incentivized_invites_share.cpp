#include "social/popup_incentivized_invites_share.h"

#include "analytics/zest_bi_events.h"
#include "base/has.h"
#include "commands/server_errors.h"
#include "content/rows/social_rows.h"
#include "map/map_event_handler.h"
#include "social/isocial_networks.h"
#include "social/popup_facebook_connect_feedback.h"
#include "social/popup_incentivized_invites_redeem.h"
#include "social/redeem_manager.h"
#include "social/social_screens.h"

namespace social {
namespace {

constexpr const char *redeemButton = "s_incentivized_invites_friend_invite", *loginButton = "s_incentivized_invites_btn_connect";

}  // namespace

PopupIncentivizedInvitesShare::PopupIncentivizedInvitesShare(game::CorvaneContext& context)
    : Popup(context, {.id = context.webVersion ? "popup_incentivized_invites_web" : "popup_incentivized_invites_mobile"}) {
    buttons_ = {{"btn_close"},
                {"btn_faq", [this] { openHelp(context_); }},
                {"s_incentivized_invites_btn_copy", [this] { share(); }},
                {redeemButton,
                 [this] {
                     if (mayClaim()) slideOutThenClose([&context = context_] { PopupIncentivizedInvitesRedeem::show(context); });
                 }},
                {loginButton, [this] { connectForInvites(*this); }, [this] { return !context_.webVersion; }}};
}

const content::RedeemVO& PopupIncentivizedInvitesShare::offer(const game::CorvaneContext& context) {
    return context.metaData->get<content::RedeemVO>(context.metaData->getStringValue("c_incentive_invite_uid", "rdm_incentive_invite"));
}

void PopupIncentivizedInvitesShare::openHelp(const game::CorvaneContext& context) {
    context.platform->application->openAddress(
        context.metaData->getConstantsString("c_constant_incentive_invite_url", "https://zestoria.example/codes"));
}

bool PopupIncentivizedInvitesShare::mustConnect() const {
    return context_.room<SocialScreens>().hasNetworks() && base::has(offer(context_).senderConstraints, "1=fbConnected") &&
           !context_.nativeShell->social->isFacebookLoggedIn();
}

// One code for each player.
bool PopupIncentivizedInvitesShare::mayClaim() const { return context_.scalarUtil->getString(offer(context_).uid + "_claimed").empty(); }

void PopupIncentivizedInvitesShare::initEveryTime() {
    const bool connect = mustConnect();
    if (clip()->gotoAndStop(connect ? "connect" : "invite")) context_.viewMaster->convertTextFields(clip());
    connectButtons();
    const std::string reward = context_.room<RedeemManager>().getSenderReward(offer(context_));
    for (const auto& [text, name] : {std::pair{"s_incentivized_invites_title", reward},
                                     {"s_incentivized_invites_desc1", RedeemManager::inCapitals(reward)},
                                     {"s_incentivized_invites_desc3", reward}})
        if (clips::FindChild::byName(text, clip()))
            setTextField(text, base::replaceFirst(context_.systemContext.text(text), "{*reward*}", name));
    setTextField(redeemButton, connect ? "s_incentivized_invites_friend_invite_connect" : redeemButton);
    if (auto* const button = clips::FindChild::byName(redeemButton, clip())) button->visible = connect || mayClaim();
    analytics::ZestBIEvents(context_.systemContext).logPopupInteraction("modal_shown", "incent_invite");
    if (!connect) fetchCode();
}

void PopupIncentivizedInvitesShare::fetchCode() {
    code_.clear();
    setTextField("txt_incentivized_invites_code", "");
    context_.room<RedeemManager>().generateCode(
        offer(context_).uid,
        base::guarded(this,
                      [this](const base::Value& answer) {
                          code_ = answer["result"]["_id"].text();
                          if (isOpen()) setTextField("txt_incentivized_invites_code", code_);
                      }),
        [](const base::Value& answer) { return commands::ServerErrors::isVerdict(answer["status"].toInt()); });
}

void PopupIncentivizedInvitesShare::share() const {
    if (code_.empty()) return;
    analytics::ZestBIEvents(context_.systemContext).logIncentiveInviteShare();
    context_.room<RedeemManager>().shareCode(offer(context_), code_);
}

void connectForInvites(screens::ClipEventHandler& popup) {
    game::CorvaneContext& context = popup.context();
    logInOrSaySo(popup, [&popup, &context] {
        popup.slideOutThenClose(base::guarded(
            &popup, [&popup, &context] { context.mapEvents->addMapShownCallback(base::on<&screens::ClipEventHandler::open>(&popup)); }));
    });
}

}  // namespace social
