#include "social/redeem_manager.h"

#include "base/encoding.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "content/rows/social_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "shell/inative_shell.h"

namespace social {
namespace {

std::string nameOfFirst(const game::CorvaneContext& context, const std::vector<std::string>& rewards) {
    if (rewards.empty()) return {};
    return context.systemContext.text(context.scalarUtil->getUnitForScalar(content::ScalarUtil::splitScalarString(rewards.front()).uid));
}

template <const commands::ServerApiCall& command>
void send(const game::CorvaneContext& context, std::string_view argument, RedeemManager::Succeeded succeeded,
          RedeemManager::Failed failed) {
    const auto call = commands::PlayerCommandManager::make<command>(argument);
    call->onSuccessDataHandler(std::move(succeeded)).onFailure(std::move(failed));
    context.playerLoader->commands.sendPlayerCommand(call);
}

}  // namespace

void RedeemManager::generateCode(std::string_view offer, Succeeded succeeded, Failed failed) const {
    send<commands::PLAYER_REDEEM_CREATE>(context_, offer, std::move(succeeded), std::move(failed));
}

void RedeemManager::redeemCode(std::string_view code, Succeeded succeeded, Failed failed) const {
    send<commands::PLAYER_REDEEM_CLAIM>(context_, code, std::move(succeeded), std::move(failed));
}

RedeemManager::Share RedeemManager::shareCode(const content::RedeemVO& offer, std::string_view code, const base::Value& more) const {
    const std::string host = context_.systemContext.parameters["nginxUrl"].text();
    base::Value words = more.isRecord() ? more.copy() : base::Value::record();
    words.set("code", code)
        .set("link", host.empty() ? "" : host + "/redeem/?code=" + base::uriEncode(code))
        .set("sender_reward", getSenderReward(offer))
        .set("receiver_reward", getReceiverReward(offer));
    Share share{offer.title, offer.desc, offer.imagePath};
    for (const auto& [gap, word] : words.entries())
        for (std::string* const text : {&share.title, &share.text}) *text = base::replaceFirst(*text, "{*" + gap + "*}", word.text());
    context_.nativeShell->copyStringToClipBoard(share.text);
    const bool filled = context_.metaData->getConstantsBoolean("c_incentive_invite_mobile_share_prepopulate");  // else the player pastes
    if (const auto sheet = context_.platform->extensions.open("com.zestoria.share"))
        sheet->tell("share", filled ? base::Value::List{share.title, share.text, share.imagePath} : base::Value::List{"", "", ""});
    return share;
}

// Latin letters, also with accents
std::string RedeemManager::inCapitals(std::string name) {
    bool accented = false;
    for (char& c : name) {
        const auto letter = static_cast<unsigned char>(c);
        if (accented ? letter >= 0xa0 && letter != 0xb7 && letter != 0xbf : letter >= 'a' && letter <= 'z')
            c = static_cast<char>(letter - 0x20);
        accented = letter == 0xc3;
    }
    return name;
}

std::string RedeemManager::getSenderReward(const content::RedeemVO& offer) const { return nameOfFirst(context_, offer.senderRewards); }
std::string RedeemManager::getReceiverReward(const content::RedeemVO& offer) const { return nameOfFirst(context_, offer.receiverRewards); }

}  // namespace social
