/*
 * Holds the state that the game's parts share and answers questions that need several of them at
 * once, such as whether ads may be shown or commands may leave early. The answers are worked out
 * from content constants, player values and the server's clock at each call, so they follow
 * changes without being refreshed. The pointers to the game's own parts start as null, so methods
 * that use them count on the start having set them; levelRow alone allows for absent content.
 */
#include "game/corvane_context.h"

#include <utility>

#include "analytics/bi_track.h"
#include "assets/asset_tracker.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_values.h"
#include "commands/server_communication_manager.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "frame/system_const.h"
#include "guide/tutorial_controller.h"
#include "map/locations.h"
#include "reel/anim_list.h"
#include "shell/inative_shell.h"

namespace game {

CorvaneContext::CorvaneContext(frame::SystemContext& systemContext) : Services(systemContext), systemContext(systemContext) {
    // The system context points back to this object until the destructor clears the pointer.
    systemContext.gameContext = this;
}

const content::LevelsVO* CorvaneContext::levelRow() const { return metaData ? metaData->find<content::LevelsVO>(currLevel) : nullptr; }

void CorvaneContext::setLocationRow(const content::LandVO* land) {
    // Null keeps the present land, and the same land again neither flushes its pictures nor raises
    // the event.
    if (!land || land == locationRow_) return;
    if (locationRow_) assetTracker->flushAssets(locationRow_->uid);
    // Stored before the event goes out, so that listeners who ask for locationRow get the new
    // land.
    locationRow_ = land;
    dispatcher->dispatchKeyEvent("map.location.changed", land->uid);
}

void CorvaneContext::addClue(std::string_view clue) {
    constexpr std::size_t most = 5;
    // The oldest clue makes room before the new one is added, so the list never exceeds five.
    if (clues_.size() == most) clues_.erase(clues_.begin());
    clues_.push_back(std::string(clue) + " (" + base::numberToText(platform->time->sinceStart()) + ")");
}

bool CorvaneContext::hasPlayerSpentMoney(int days) const {
    const std::string last = playerDataPersistence->getPlayerString("mostRecentMonetizationDate");
    // No date means no known payment, and so not a payer.
    if (last.empty()) return false;
    constexpr double day = 86400000;
    // The stored text is a time in milliseconds. For 45 days the limit is 45 * 86400000 =
    // 3888000000, more than a 32-bit int holds, so the sum is done in double. A payment exactly
    // that old still counts.
    return static_cast<double>(serverClock->curServerTimeMS()) - base::Value(last).number() <= days * day;
}

bool CorvaneContext::areAdsEnabled() const {
    const auto constant = [this](const char* uid, double usual) { return base::toInt32(metaData->getConstantsNumber(uid, usual)); };
    // The first reason that applies wins and the later ones aren't evaluated, so the log names one
    // reason even if several hold.
    const char* const reason = tutorials->isShowing()                                             ? "tutorials are showing"
                               : mapLocations->highestLevel() < constant("c_ads_min_level", 14)   ? "min level not reached"
                               : hasPlayerSpentMoney(constant("ads_days_since_last_payment", 45)) ? "player is a payer"
                                                                                                  : nullptr;
    log->info(reason ? std::string("ADs disabled, ") + reason : "ADs enabled");
    return !reason;
}

bool CorvaneContext::incentiveAdsEnabled() const {
    const int least = base::toInt32(metaData->getConstantsNumber("c_incentiveAdsMinLevel"));
    // A minimum of 0 or less turns rewarded ads off for everyone, whatever level they have
    // reached.
    return least > 0 && mapLocations->highestLevel() >= least;
}

bool CorvaneContext::isNotificationsEnabled() const {
    return mobileVersion && systemContext.isPlayerAgeQualified() && !tutorials->isShowing() &&
           mapLocations->highestLevel() >= metaData->getConstantsNumber("c_notification_permission_level", 3) &&
           metaData->getConstantsBoolean("c_teak_init");
}

base::Hold CorvaneContext::canDisableDelayedBatching(bool sendQueue) const {
    commands::CommandQueue& queue = serverCommunicationManager->commandQueue;
    if (!queue.delayBatching() || !nativeShell->game.isLevelPlaying() || tutorials->isShowing()) return nullptr;
    base::Hold pass = queue.pass();
    if (sendQueue) queue.sendQueuedCommands();
    return pass;
}

void CorvaneContext::handleGameDesync(int, std::string_view) {
    // The desktop version ignores the desync; elsewhere a refresh is requested, whatever the code
    // and message say.
    if (!desktopVersion) dispatcher->dispatchKeyEvent(frame::SystemConst::EVENT_REFRESH_NEEDED);
}

base::Object& CorvaneContext::findRoom(std::type_index type) const {
    // Rooms are found by the exact type under which addRoom stored them. Asking for a base class
    // or a derived class of that type ends in the exception.
    const auto found = rooms_.find(type);
    if (found == rooms_.end()) throw std::logic_error(base::className(type) + " needs a line in the table of zestoria_tag_handlers.cpp");
    return *found->second;
}

std::string CorvaneContext::envKey() const {
    const std::string environment = systemContext.parameters["cmsEnvironment"].text();
    // Only "prod" can turn into "inactive"; other environments keep their name whatever the app id
    // contains.
    return environment == "prod" && base::contains(platform->device.appId, "inactive") ? "inactive" : environment;
}

bool CorvaneContext::hasDestinationTag() const {
    const base::Value& parameters = systemContext.parameters;
    return parameters["biTag"].text() == "zestoria_ds" || parameters["cmsEnvironment"].text() == "destqa";
}

void CorvaneContext::setIsBrowserDetails(std::string_view agent) {
    // Starts from "f" each time, so an earlier "fg" doesn't survive a new agent. The loop has no
    // early exit because each room's result goes into the log; one match is enough for "fg".
    browserDetails_ = "f";
    for (const char* room : analytics::BITrack::gameRooms) {
        const bool found = base::contains(agent, room);
        log->info(std::string(".setIsBrowserDetails: ") + room + " = " + (found ? "true" : "false"));
        if (found) browserDetails_ = "fg";
    }
    log->info(".setIsBrowserDetails: " + browserDetails_);
}

std::string CorvaneContext::getClueString() const { return debugClass + ": " + base::join(clues_, " > "); }

void CorvaneContext::showErrorLog(std::string_view message, const base::Object* source) {
    log->error(".showErrorLog: " + std::string(message) + "  " + getClueString(), source);
    // bot is already null while destroy runs, so an error reported from in there doesn't destroy
    // it again, and the returned pointer keeps the list alive until the call is over.
    if (bot) std::exchange(bot, nullptr)->destroy();
}

}  // namespace game
