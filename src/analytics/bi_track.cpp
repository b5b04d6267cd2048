#include "analytics/bi_track.h"

#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_values.h"
#include "commands/server_communication_manager.h"
#include "content/meta_data.h"
#include "frame/system_context.h"
#include "game/corvane_context.h"

namespace analytics {
namespace {

constexpr const char* name = "BITrack";
constexpr const char* tags[] = {"error",       "game_action", "pageview",     "popup",   "step_timing",  "user_stat_change",
                                "performance", "system",      "money",        "warning", "clicked_link", "network_mapping_info",
                                "device_info", "session",     "purch_verify", "new_user"};

}  // namespace

BITrack::BITrack(frame::SystemContext& context) : context_(context), amplitudeLogger_(context) {
    const platform::DeviceProfile& device = context.platform->device;
    trackIt(SYSTEM, {{"manufacturer", device.manufacturer},
                     {"os", device.operatingSystem},
                     {"player_type", device.name},
                     {"fp_version", device.runtimeVersion}});
}

BITrack::~BITrack() { flush(); }

void BITrack::initialize(Header header) {
    if (initialized_) return context_.log->warning("BITrack already initialized, new parameters do not take effect", name);
    if (header.userID.empty()) context_.log->error("invalidate userID", name);
    if (header.appString.empty()) context_.log->error("invalidate appString", name);
    if (header.viewNetworkID.empty()) header.viewNetworkID = header.networkID;
    for (const char* gameRoom : gameRooms)
        if (base::contains(header.viewNetworkBrowserID, gameRoom)) header.networkID = header.viewNetworkID = "fg";

    appVersion = header.appVersion;
    flushInterval = header.flushInterval;
    header_.emplace();
    header_->addPairs({{"app", header.appString},
                       {"app_version", header.appVersion},
                       {"user_id", header.userID},
                       {"network", header.networkID},
                       {"view_network", header.viewNetworkID},
                       {"lang", header.language},
                       {"app_locale", header.language},
                       {"deviceID", header.deviceID}});
    timer_ = std::make_unique<frame::Quiesce>(*context_.clock, base::on<&BITrack::flush>(this), header.flushInterval);
    timer_->reset();
    initialized_ = true;
    context_.log->info("BiTrack.initialize: ver 0.3 on App: " + header_->toURL());
}

void BITrack::trackIt(Tag tag, const NameValuesContainer& record, bool now) {
    queue_.push_back({{"tag", tags[tag]}});
    queue_.back().addNVC(record);
    if (now) flush();
}

void BITrack::flush() {
    constexpr int quietMisses = 3;
    if (timer_) timer_->reset();
    if (!header_) {
        if (++flushMisses_ > quietMisses)
            context_.log->error("BIBuffer does not have header information flush misses: " + std::to_string(flushMisses_), name);
        return;
    }
    while (!queue_.empty()) {  // the newest first
        NameValuesContainer record = std::move(queue_.back());
        queue_.pop_back();
        addHeaders(record);
        amplitudeLogger_.sendToAmplitude(record.toURL());
    }
}

void BITrack::addHeaders(NameValuesContainer& record) {
    game::CorvaneContext* const game = context_.gameContext;
    if (game && game->serverCommunicationManager && game->metaData) {
        const auto time = game->serverCommunicationManager->commandQueue.curServerTime();
        if (game->lastCommandTime != -1) {
            if (static_cast<double>(time - game->lastCommandTime) > game->metaData->getConstantsNumber("c_session_length", 18)) {
                game->lastCommandTime = base::clampToInt32(time);
                ++game->sessionId;
            }
            record.addNVC({{"meta_session_id", std::to_string(game->sessionId)}}, true);
        }
        const commands::IPlayerDataPersistence* const values = game->playerDataPersistence;
        const std::string tracked =
            game->metaData->getConstantsString("c_scalars_track", "highest_level,ps_softCash,ps_hardCash,ps_supplies");
        if (values && values->deviceSpecificValuesFiltered())
            for (const std::string& key : base::split(tracked, ","))
                record.addNVC({{"meta_" + key, base::numberToText(values->getPlayerScalar(key))}}, true);
    }
    record.addNVC(*header_, true);
}

}  // namespace analytics
