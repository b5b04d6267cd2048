#include "social/popup_incentivized_invites_redeem.h"

#include "commands/server_errors.h"
#include "content/rows/social_rows.h"
#include "social/isocial_networks.h"
#include "social/popup_incentivized_invites_share.h"
#include "social/popup_incentivized_invites_success.h"
#include "social/redeem_manager.h"
#include "social/social_screens.h"

namespace social {
namespace {

using clips::FindChild::byName;
constexpr const char* fields[] = {"txt_incentivized_invites_code", "txt_incentivized_invites_code2", "txt_incentivized_invites_code3"};
constexpr const char *error = "txt_incentivized_invites_redeem_error", *waits = "s_redeem_code_waits";
constexpr std::size_t lettersInField = 4;

}  // namespace

PopupIncentivizedInvitesRedeem::PopupIncentivizedInvitesRedeem(game::CorvaneContext& context)
    : Popup(context, {.id = context.webVersion ? "popup_incentivized_invites_redeem_web" : "popup_incentivized_invites_redeem_mobile"}) {
    buttons_ = {{"btn_close"},
                {"btn_faq", [this] { PopupIncentivizedInvitesShare::openHelp(context_); }},
                {"s_incentivized_invites_redeem_btn", [this] { claim(); }},
                {"s_incentivized_invites_btn_connect", [this] { connectForInvites(*this); }, [this] { return !context_.webVersion; }}};
}

void PopupIncentivizedInvitesRedeem::initEveryTime() {
    const bool connect = context_.room<SocialScreens>().hasNetworks() && !context_.nativeShell->social->isFacebookLoggedIn();
    if (clip()->gotoAndStop(connect ? "connect" : "redeem")) context_.viewMaster->convertTextFields(clip());
    connectButtons();
    const std::string reward =
        RedeemManager::inCapitals(context_.room<RedeemManager>().getReceiverReward(PopupIncentivizedInvitesShare::offer(context_)));
    constexpr const char* promise = "s_incentivized_invites_redeem_desc2";
    setTextField(promise, base::replaceFirst(context_.systemContext.text(promise), "{*reward*}", reward));
    stage::TextField* last = nullptr;
    for (const char* const name : fields)
        if (auto* const field = byName<stage::TextField>(name, clip())) {
            field->input = true;
            field->maxCharacters = lettersInField;
            field->allowedCharacters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";  // no hyphens
            field->setText("");
            if (last) last->next = std::static_pointer_cast<stage::TextField>(field->shared());
            last = field;
        }
    say("");
}

void PopupIncentivizedInvitesRedeem::say(std::string_view problem) const {
    if (!isOpen()) return;
    if (auto* const field = byName(error, clip())) field->visible = !problem.empty();
    setTextField(error, problem);
}

void PopupIncentivizedInvitesRedeem::claim() {
    std::string code;
    for (const char* const name : fields)
        if (const auto* const field = byName<stage::TextField>(name, clip())) code += field->text();
    say(asking_.held() ? waits : "");
    if (code.empty() || asking_.held()) return;
    const base::Hold asking = asking_.hold();  // ends with the command, also when no answer to it comes here: a new session has begun
    slowAnswer_ = context_.platform->timers->after(2000, [this] {
        if (asking_.held()) say(waits);
    });
    const auto claimed = [this, asking](const base::Value& answer) {
        say("");
        if (isOpen())
            for (const char* const name : fields) byName<stage::TextField>(name, clip())->setText("");
        PopupIncentivizedInvitesSuccess::show(context_, {RedeemResult::from(answer["result"])});
    };
    const auto refused = [this, asking](const base::Value& answer) {
        const int status = answer["status"].toInt();
        if (!commands::ServerErrors::isVerdict(status)) return false;
        say(commands::ServerErrors::getErrorStringFromCode(*context_.metaData, status));
        return true;
    };
    context_.room<RedeemManager>().redeemCode(code, base::guarded(this, claimed), base::guarded(this, refused));
}

}  // namespace social
