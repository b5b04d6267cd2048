#include "services/itap_joy_manager.h"

#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "frame/mobile_context.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"

namespace services {
namespace {

constexpr const char* completedKey = "TAPJOY_PPE_ACTION_COMPLETED";

}  // namespace

void TapJoyManagerDesktop::say(const std::string& line) const { context_.log->info(line, this); }

void TapJoyManagerMobile::show(const char* what) const {
    if (!connected_) return context_.log->error("Tapjoy is null");
    if (!context_.systemContext.musicMuted) context_.audio->stopStreamingMusic();
    context_.log->info(std::string("TapJoyManager is attempting to show ") + what);
}

void TapJoyManagerMobile::onConnectSuccess() {
    connected_ = true;
    if (context_.systemContext.parameters["playerId"].text().empty()) context_.log->error("userID is null", this);
}

void TapJoyManagerMobile::onConnectFail() { context_.log->warning("The offer wall can't be reached.", this); }

// "true|3|ID": it runs, from this level on, and what the service calls it.
void TapJoyManagerMobile::loadCampaign() {
    if (!context_.playerDataPersistence->getPlayerString(completedKey).empty()) return;
    const std::string store = context_.systemContext.isAndroid ? "gp" : "ios";
    const std::string usual = "true|3|" + context_.systemContext.mobileContext->config["tapjoy"][store]["campaignAction"].text();
    const auto fields = base::split(context_.metaData->getConstantsString("c_tapjoy_ppe_campaign_" + store, usual), "|");
    const bool runs = fields.size() == 3 && fields[0] == "true";
    minLevel_ = runs ? base::parseInt(fields[1]) : -1;
    action_ = runs ? fields[2] : "";
}

void TapJoyManagerMobile::actionComplete() {
    if (!connected_) return;
    context_.log->info("actionComplete ::" + action_);
    context_.playerDataPersistence->setPlayerString(completedKey, action_, true);
    action_.clear();
}

}  // namespace services
