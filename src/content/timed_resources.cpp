/*
 * Lets the player's supplies grow back with server time, up to a ceiling, and keeps the count and
 * the time of the last growth among his values. After init, a timer calls updateAll, which goes on
 * to update, at once or when a connection is there; update credits what is due, holds the cap and
 * refreshes the display. Spending and gifts come in through incSupplies. Growth is computed from
 * the stored time and not from ticks, so time away from the game counts too.
 */
#include "content/timed_resources.h"

#include <algorithm>
#include <cmath>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "content/energy_regeneration_model.h"
#include "content/meta_data.h"
#include "content/rows/text_rows.h"
#include "frame/gtimer_manager.h"
#include "frame/key_dispatcher.h"

namespace content {
namespace {
constexpr const char* suppliesKey = "ps_supplies";
constexpr const char* updateKey = "ps_supplies_update";  // seconds of server time; 0: the player is new

void log(const std::string& line) { base::Trace::write(base::LogLevel::info, "TimedResources" + line); }
}  // namespace

TimedResources::TimedResources(const MetaData& metaData, commands::IPlayerDataPersistence& values, const commands::ServerClock& clock,
                               EnergyRegenerationModel& boost)
    : metaData_(metaData),
      values_(values),
      clock_(clock),
      boost_(boost),
      max_(base::toInt32(metaData.getConstantsNumber("c_supplies_max"))) {
    updateRefreshPeriod();
}

int TimedResources::init(frame::GTimerManager& timers, frame::KeyDispatcher& dispatcher) {
    boost_.changed = base::on<&TimedResources::updateTimeAfterEnergyBoost>(this);
    updateAll();
    dispatcher.addKeyListener("suppliesStoragePurchased", base::on<&TimedResources::storagePurchased>(this));
    return timers.timerCreateStarted(1000, true, base::on<&TimedResources::updateAll>(this));
}

void TimedResources::updateTimeAfterEnergyBoost() {
    updateRefreshPeriod();
    updateAll();
}

std::int32_t TimedResources::supplies() const { return base::toInt32(values_.getPlayerScalar(suppliesKey)); }

// tellServer runs before the value is stored, so supplies() still answers the old amount inside
// it.
void TimedResources::setSupplies(std::int32_t supplies, bool persist) {
    if (tellServer) tellServer(supplies);
    values_.setPlayerScalar(suppliesKey, supplies, persist);
}

std::int64_t TimedResources::lastUpdate() const { return base::toInt64(values_.getPlayerScalar(updateKey)); }

void TimedResources::setLastUpdate(std::int64_t seconds) { values_.setPlayerScalar(updateKey, static_cast<double>(seconds), true); }

// With the table "20|3 40|4 60|5 9999|6", level 25 passes 20 and stops at 40, which gives 4
// minutes, or 240 seconds. Level 20 gets the same, since an entry must lie beyond the level.
void TimedResources::updateRefreshPeriod() {
    double minutes = metaData_.getConstantsNumber("c_supplies_refresh");
    if (metaData_.find<ConstantsVO>("c_supplies_vari_refresh")) {
        // By the highest level reached: the first entry beyond it, else the last.
        const double reached = values_.getPlayerScalar("highest_level");
        for (const std::string& entry :
             base::split(metaData_.getConstantsString("c_supplies_vari_refresh", "20|3 40|4 60|5 9999|6"), " ")) {
            // Keeps substr in range when an entry has no bar: it then starts at the end of the
            // text.
            const std::size_t bar = std::min(entry.find('|'), entry.size() - 1);
            minutes = base::parseInt(entry.substr(bar + 1));
            if (base::parseInt(entry) > reached) break;
        }
    }
    // At least one second, because due() divides by it.
    usualPeriod_ = std::max(1, base::toInt32(minutes * 60));
}

std::int32_t TimedResources::boostedPeriod() const {
    return std::max(1, base::toInt32(std::round(boost_.energyRegenBoostReduceTime * 60)));
}

std::int32_t TimedResources::refreshPeriod() const { return clock_.curServerTime() < boost_.boostedUntil ? boostedPeriod() : usualPeriod_; }

// Counts the boosted time first and the usual time after it, and changes nothing. With the last
// update at 100, a boost until 600 at 120 seconds a unit, and now 1000 at 300 a unit, it finds 4
// units up to 580, then 1 more up to 880. The 20 seconds left of the boost count towards the usual
// period.
TimedResources::Regained TimedResources::due() const {
    const std::int64_t now = clock_.curServerTime(), room = std::int64_t{max_} - supplies();
    std::int64_t units = 0, until = lastUpdate();
    const auto count = [&](std::int64_t end, std::int32_t period) {
        const std::int64_t more = std::max<std::int64_t>(0, (end - until) / period);
        units += more;
        until += more * period;
    };
    count(std::min(now, boost_.boostedUntil), boostedPeriod());
    if (boost_.boostedUntil <= now) count(now, usualPeriod_);
    // Units stop at the room below the ceiling, and are 0 when the player has more than that; the
    // time covers all periods that have passed.
    return {static_cast<std::int32_t>(std::clamp<std::int64_t>(units, 0, std::max<std::int64_t>(room, 0))), until};
}

void TimedResources::updateAll() {
    if (clock_.curServerTime() == 0) return;  // not known yet
    // A connection is awaited only when there is something to write; other ticks just hold the cap
    // and refresh the display.
    if (whenConnected && (lastUpdate() == 0 || due().units > 0))
        updateWhenConnected();
    else
        update();
}

void TimedResources::updateWhenConnected() {
    // Ticks that come while a connection is awaited end here, so that only one update is queued.
    if (std::exchange(waiting_, true)) return;
    whenConnected(base::guarded(this, [this] {  // a new session makes another one of these meanwhile
        waiting_ = false;
        update();
    }));
}

void TimedResources::update() {
    // Comes before catchUp, since due() measures the room against the ceiling.
    raiseCeiling();
    if (lastUpdate() == 0) {
        setSupplies(base::toInt32(metaData_.getConstantsNumber("c_supplies_default")));
        setLastUpdate(clock_.curServerTime());
        log(".updateResource: ps_supplies set to " + std::to_string(supplies()));
    } else {
        catchUp();
    }
    holdCap();
    if (show) show();
}

void TimedResources::catchUp() {
    const std::int64_t now = clock_.curServerTime();
    // Otherwise nothing would grow until the clock had caught up with the stored time.
    if (lastUpdate() > now) setLastUpdate(now);  // by a clock that was ahead
    const auto [units, until] = due();
    if (units == 0) return;
    // Outside a boost the begun period is kept: 250 seconds at 120 a unit give 2 units, and the
    // other 10 count for the next. During a boost the count starts anew from now.
    setLastUpdate(now < boost_.boostedUntil ? now : until);
    setSupplies(supplies() + units);
    if (regained) regained(units, supplies());
    updateRefreshPeriod();  // the player may have reached new levels since
}

// The ceiling only ends growth, while this cap cuts any amount, however it was reached: with 99
// and a storage of 30, at 129.
void TimedResources::holdCap() {
    const std::int32_t cap = base::toInt32(metaData_.getConstantsNumber("c_supplies_cap", 99)) + (hasStorage() ? storageCapacity() : 0);
    if (supplies() > cap) setSupplies(cap, true);
}

std::int32_t TimedResources::incSupplies(std::int32_t change) {
    const std::int32_t before = supplies(), after = incDecSupplies(change);
    log(".incSupplies: " + std::to_string(before) + " changed by " + std::to_string(change) + " to " + std::to_string(after));
    if (show) show();
    return after;
}

// A gift is refused at the ceiling, but one that starts below it may go past: with a ceiling of
// 50, 48 and 5 make 53. Spending stops at 0.
std::int32_t TimedResources::incDecSupplies(std::int32_t change) {
    const std::int32_t before = supplies();
    if (change == 0 || (change > 0 && before >= max_)) return before;
    if (change < 0) saveUpdateTime();
    const std::int32_t after = base::clampToInt32(std::max<std::int64_t>(std::int64_t{before} + change, 0));
    if (after != before) setSupplies(after);
    return after;
}

// While supplies are full the stored time stands still. It must move to now before the first one
// is spent, or all the full hours would be credited at once.
void TimedResources::saveUpdateTime() {
    if (supplies() >= max_) setLastUpdate(clock_.curServerTime());
}

std::string TimedResources::countdown() const {
    if (supplies() >= max_) return metaData_.getStringValue("s_full", "s_full");
    // Stays at 0 when a unit is due but not yet credited. 65 seconds read "1:05".
    const std::int64_t left = std::max<std::int64_t>(0, refreshPeriod() - (clock_.curServerTime() - lastUpdate()));
    const std::string seconds = base::numberToText(left % 60);
    return base::numberToText(left / 60) + (seconds.size() < 2 ? ":0" : ":") + seconds;
}

bool TimedResources::hasStorage() const { return !values_.getPlayerString("typ_supplies_storage").empty(); }

std::int32_t TimedResources::storageCapacity() const {
    return base::toInt32(metaData_.getConstantsNumber("c_supplies_storage_capacity", 30));
}

// The storage was made for the usual ceiling; any other one stays as it is.
bool TimedResources::raiseCeiling() {
    // Once the ceiling has gone from 50 to, say, 80, this test fails, so the storage isn't added
    // again.
    if (max_ != 50 || !hasStorage()) return false;
    max_ += storageCapacity();
    return true;
}

void TimedResources::storagePurchased() {
    // The ceiling must rise first: at 50 of 50, incSupplies would refuse the gift, but at 50 of 80
    // it fills up to 80.
    if (raiseCeiling()) incSupplies(storageCapacity());
}

}  // namespace content
