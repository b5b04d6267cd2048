#include "map/special_location.h"

#include <algorithm>
#include <optional>

#include "base/numbers.h"
#include "base/time_source.h"
#include "base/time_window.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "frame/timer_util.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen_controller.h"
#include "levels/special_land_model.h"
#include "map/worlds.h"

namespace map {
namespace {

constexpr const char *begunLand = "current_special_location", *begunOpening = "special_land_opened";

constexpr std::int64_t day = 86400000;

std::int64_t firstDayOf(const game::CorvaneContext& context) {
    return base::toInt64(context.playerDataPersistence->getPlayerScalar("install_time")) * 1000;
}

// When somebody's clock is set back by some hours, the land doesn't close to him before it has opened.
std::int64_t present(const game::CorvaneContext& context) {
    const std::int64_t now = context.serverClock->curServerTimeMS();
    const std::int64_t been = std::max(firstDayOf(context), base::toInt64(context.playerDataPersistence->getPlayerScalar(begunOpening)));
    return been > now && been - now < day ? been : now;
}

// The days that count now: those on which it is open, else the last ones. It comes back every so many days ("c_special_every").
base::TimeWindow window(const game::CorvaneContext& context) {
    const content::MetaData& content = *context.metaData;
    const std::int64_t now = present(context), firstDay = firstDayOf(context);
    const auto date = [&content](const char* constant, std::int64_t otherwise) {
        const std::string text = content.getConstantsString(constant);
        return text.empty() ? otherwise : base::getUTCTime(text);
    };
    const std::optional<std::int64_t> start = date("c_special_start", firstDay > 0 ? firstDay : now);
    const std::int64_t days = base::toInt64(content.getConstantsNumber("c_special_days"));
    const std::optional<std::int64_t> end = date("c_special_expires", start && days > 0 ? *start + days * day : 0);
    if (!start || !end) return {};  // a date that can't be read never comes
    const std::string every = content.getConstantsString("c_special_every");
    const std::string times =
        base::numberToText(*start) + "-" + base::numberToText(*end) + (every.empty() ? "" : " every " + every + " days");
    return base::TimeWindow::parse(base::presentWindow(times, now)).value_or(base::TimeWindow{});
}

}  // namespace

SpecialLocation::SpecialLocation(game::CorvaneContext& context) : context_(context) {
    context.dispatcher->addKeyListener("map_shown", base::on<&SpecialLocation::begin>(this));
}

std::int64_t SpecialLocation::opens() const { return window(context_).start; }
std::int64_t SpecialLocation::currentSpecialLocationExpires() const { return window(context_).end; }

bool SpecialLocation::isEnabled() const {
    return context_.metaData->getConstantsBoolean("c_special_land_flag") && !getSpecialLandName().empty() &&
           std::max(1.0, context_.playerDataPersistence->getPlayerScalar("highest_level")) >
               context_.metaData->getConstantsNumber("c_special_loc_threshold", 2147483647);
}

bool SpecialLocation::isSpecialLandActive() const {
    return isEnabled() && window(context_).contains(present(context_));
}

bool SpecialLocation::isSpecialLocationExpired() const {
    const std::int64_t end = currentSpecialLocationExpires();
    return end > 0 && end < present(context_);
}

std::string SpecialLocation::countdown() const {
    return isSpecialLandActive() ? frame::TimerUtil::calculateRemainingTimeDayOrHMS(context_.systemContext, currentSpecialLocationExpires())
                                 : context_.metaData->getStringValue("s_special_land_expired");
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

bool SpecialLocation::hasBegun() const {
    const commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    return values.getPlayerString(begunLand) == getSpecialLandName() && values.getPlayerScalar(begunOpening) == static_cast<double>(opens());
}

void SpecialLocation::begin() const {
    if (!isSpecialLandActive() || hasBegun() || context_.worlds->isSpecialWorld()) return;
    if (!context_.kitchenController->feasts->landCompleteReward().empty()) return;
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    const std::string land = getSpecialLandName();
    values.setPlayerString(begunLand, land);
    values.setPlayerScalar(begunOpening, static_cast<double>(opens()));
    values.setPlayerScalar("ps_candy", context_.metaData->getConstantsNumber("c_candy_default", 50));
    for (const char* key : {"special_highest_level", "special_land_reward_claimed"}) values.setPlayerScalar(key, 0, true);
    values.setPlayerString("ps_special_highs", "", true);
    context_.playerLoader->activateLocation(land);
}

}  // namespace map
