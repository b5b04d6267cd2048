#include "map/special_location.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/time_source.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "frame/timer_util.h"
#include "game/corvane_context.h"

namespace map {

SpecialLocation::SpecialLocation(game::CorvaneContext& context) : context_(context) {
    context.dispatcher->addKeyListener("map_shown", base::on<&SpecialLocation::begin>(this));
}

std::int64_t SpecialLocation::opens() const {
    if (const auto date = base::getUTCTime(context_.metaData->getConstantsString("c_special_start"))) return *date;
    const std::int64_t firstDay = base::toInt64(context_.playerDataPersistence->getPlayerScalar("install_time"));
    return firstDay > 0 ? firstDay * 1000 : context_.serverClock->curServerTimeMS();
}

std::int64_t SpecialLocation::currentSpecialLocationExpires() const {
    constexpr std::int64_t day = 86400000;
    if (const auto date = base::getUTCTime(context_.metaData->getConstantsString("c_special_expires"))) return *date;
    const auto days = base::toInt64(context_.metaData->getConstantsNumber("c_special_days"));
    return days > 0 ? opens() + days * day : 0;
}

bool SpecialLocation::isEnabled() const {
    return context_.metaData->getConstantsBoolean("c_special_land_flag") && !getSpecialLandName().empty() &&
           std::max(1.0, context_.playerDataPersistence->getPlayerScalar("highest_level")) >
               context_.metaData->getConstantsNumber("c_special_loc_threshold", 2147483647);
}

bool SpecialLocation::isSpecialLandActive() const {
    const std::int64_t now = context_.serverClock->curServerTimeMS();
    return isEnabled() && opens() <= now && now <= currentSpecialLocationExpires();
}

bool SpecialLocation::isSpecialLocationExpired() const {
    const std::int64_t end = currentSpecialLocationExpires();
    return end > 0 && end < context_.serverClock->curServerTimeMS();
}

std::string SpecialLocation::countdown() const {
    return isSpecialLocationExpired()
               ? context_.metaData->getStringValue("s_special_land_expired")
               : frame::TimerUtil::calculateRemainingTimeDayOrHMS(context_.systemContext, currentSpecialLocationExpires());
}

std::string SpecialLocation::getSpecialLandName() const { return context_.metaData->getConstantsString("c_special_loc"); }

int SpecialLocation::getSpecialLandStartLevel() const {
    return base::toInt32(context_.metaData->getConstantsNumber("c_special_land_level_start"));
}

int SpecialLocation::feastOf(const content::LevelsVO& level) const {
    constexpr int rounds = 3;
    return std::max(0, level.levelSeq - getSpecialLandStartLevel()) / rounds;
}

int SpecialLocation::getLevelStartSupplyCost() const {
    return base::toInt32(context_.metaData->getConstantsNumber("c_special_land_tokens_deducted", 1));
}

// The first time that a player may go there, everything that belongs to an earlier land of this kind begins anew.
void SpecialLocation::begin() {
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    const std::string land = getSpecialLandName();
    constexpr const char* entered = "current_special_location";
    if (!isSpecialLandActive() || values.getPlayerString(entered) == land) return;
    values.setPlayerString(entered, land);
    values.setPlayerScalar("ps_candy", context_.metaData->getConstantsNumber("c_candy_default", 50));
    for (const char* key : {"special_highest_level", "special_land_reward_claimed"}) values.setPlayerScalar(key, 0, true);
    values.setPlayerString("ps_special_highs", "", true);
    context_.playerLoader->activateLocation(land);
}

}  // namespace map
