#include "commands/player_values.h"

#include "frame/key_dispatcher.h"

namespace commands {

std::string IPlayerDataPersistence::getNormalizedScalarKey(std::string_view key) { return std::string(key.substr(0, key.find('|'))); }

double PlayerValues::getPlayerScalar(std::string_view key) const { return values_[key].number(); }

std::string PlayerValues::getPlayerString(std::string_view key) const { return values_[key].text(); }

void PlayerValues::setPlayerScalar(std::string_view key, double value, bool) {
    const double delta = value - getPlayerScalar(key);
    values_.set(key, value);
    dispatcher_.dispatchKeyEvent("scalar_updated", base::Value::record({{"uid", key}, {"delta", delta}}));
}

void PlayerValues::setPlayerString(std::string_view key, std::string_view value, bool) {
    values_.set(key, value);
    dispatcher_.dispatchKeyEvent("scalar_updated", base::Value::record({{"uid", key}}));
}

}  // namespace commands
