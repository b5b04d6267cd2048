/*
 * Measures loading steps and sends a record for each start, end and page step. A start puts the
 * current time under a key into the tracker's startTimes, and the matching end takes it out again
 * to get the elapsed milliseconds. Times and known locations are kept in the tracker, so separate
 * LoadBITracking objects on one context share them.
 */
#include "analytics/load_bi_tracking.h"

#include <algorithm>
#include <string>

#include "analytics/bi_track.h"
#include "base/has.h"
#include "frame/system_context.h"

namespace analytics {
namespace {

// start, end and forgetGameLoading have to build the same key, or a timing is never found:
// "data_load" and "manifest" give "data_load_manifest".
std::string keyOf(std::string_view block, std::string_view step) { return std::string(block) + "_" + std::string(step); }

}  // namespace

void LoadBITracking::start(std::string_view block, std::string_view step) {
    startTiming(keyOf(block, step));
    trackStepTiming(block, keyOf(block, step) + "_start", 0);
}

void LoadBITracking::end(std::string_view block, std::string_view step) {
    trackStepTiming(block, keyOf(block, step) + "_end", getElapsedTimeMS(keyOf(block, step)));
}

void LoadBITracking::forgetGameLoading(std::string_view step) {
    if (context_.tracker) context_.tracker->startTimes.erase(keyOf("game_load", step));
}

void LoadBITracking::trackOncePageLoadStep(std::string_view location, std::int64_t elapsed) {
    if (!context_.tracker) return;
    auto& known = context_.tracker->trackedLocations;
    if (base::has(known, location)) return;
    known.emplace_back(location);
    trackPageLoadStep(location, elapsed);
}

void LoadBITracking::startTiming(std::string_view key) {
    if (!context_.tracker) return;
    // A second start under the same key logs an error but still replaces the time, so the end
    // counts from the latest start.
    const auto [entry, isNew] = context_.tracker->startTimes.insert_or_assign(std::string(key), context_.platform->time->sinceStart());
    if (!isNew) context_.log->error("Timing as already started for " + entry->first);
}

std::int64_t LoadBITracking::getElapsedTimeMS(std::string_view key) {
    if (!context_.tracker) return 0;
    // extract removes the entry, so a second end finds nothing, logs an error and gets 0.
    const auto timing = context_.tracker->startTimes.extract(std::string(key));
    if (timing) return context_.platform->time->sinceStart() - timing.mapped();
    context_.log->error("LoadBITracking.getElapsedTime: Key does not exist   " + std::string(key));
    return 0;
}

void LoadBITracking::trackStepTiming(std::string_view block, std::string_view location, std::int64_t elapsed) {
    if (!context_.tracker) return;
    NameValuesContainer record{{"context", block}, {"location", location}, {"path_name", "default"}};
    // Start records pass 0 and so carry no time.
    if (elapsed > 0) record.addPair("elapsed_time_ms", std::to_string(elapsed));
    context_.tracker->trackIt(BITrack::STEP_TIMING, record, true);
}

}  // namespace analytics
