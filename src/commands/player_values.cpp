/*
 * Checks and announces each write of a player value, whatever class keeps it. The setters refuse
 * bad input, hand the rest to the virtual store() and then raise "scalar_updated", so listeners
 * already read the new value. A refused write leaves a warning and raises no event.
 */
#include "commands/player_values.h"

#include <fmt/format.h>

#include <cmath>

#include "base/log.h"
#include "frame/key_dispatcher.h"

namespace commands {
namespace {

bool refused(std::string_view key, const std::string& value, bool senseless = false) {
    if (!senseless && !key.empty() && key != "null") return false;
    const char* const why = senseless ? "senseless number" : "null key";
    base::Trace::write(base::LogLevel::warning, fmt::format("Attempting to set a PlayerString with a {}. -> Value was {}", why, value));
    return true;
}

}  // namespace

// Without a bar, find() gives npos and the whole key is returned.
std::string IPlayerDataPersistence::getNormalizedScalarKey(std::string_view key) { return std::string(key.substr(0, key.find('|'))); }

void PlayerValues::setPlayerScalar(std::string_view key, double value, bool persist) {
    if (refused(key, base::Value(value).text(), !std::isfinite(value))) return;
    // Must be computed before store() replaces the old value: going from 10 to 7 gives -3.
    const double delta = value - values_[key].number();
    store(key, value, persist);
    dispatcher_.dispatchKeyEvent("scalar_updated", base::Value::record({{"uid", key}, {"delta", delta}}));
}

void PlayerValues::setPlayerString(std::string_view key, std::string_view value, bool persist) {
    if (refused(key, std::string(value))) return;
    store(key, value, persist);
    dispatcher_.dispatchKeyEvent("scalar_updated", base::Value::record({{"uid", key}}));
}

}  // namespace commands
