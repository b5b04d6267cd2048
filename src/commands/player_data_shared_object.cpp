/*
 * Keeps the player's values in a store on the device and reads them back at the next start. Writes
 * come through the setters of PlayerValues into store(), which saves the whole record or, for a
 * text not meant to persist, sets it aside in unpersisted_. Both getters look there first and then
 * in values_.
 */
#include "commands/player_data_shared_object.h"

#include "base/text.h"
#include "frame/key_dispatcher.h"
#include "frame/system_context.h"

namespace commands {
namespace {

constexpr const char* version = "0.20";

}  // namespace

PlayerDataSharedObject::PlayerDataSharedObject(frame::SystemContext& context, PlayerCommandManager& commands)
    : PlayerValues(*context.dispatcher), file_(context.platform->stores->open("corvane.player.data")) {
    // Values kept under another version are wiped, not converted: clearAll() empties the file and
    // at once writes the current version into it.
    if (file_.get("ver").text() == version)
        values_ = file_.get("playerData")["result"]["scalars"].copy();
    else
        clearAll();
    if (!values_.isRecord()) values_ = base::Value::record();
    commands.addResultHandler("scalars", [this, &context] {
        context.dispatcher->dispatchKeyEvent("scalars.ready");
        std::vector<std::string> pairs;
        for (const auto& [key, value] : values_.entries()) pairs.push_back(key + "=" + value.text());
        context.log->info(base::join(pairs, ","));
    });
    context.log->info(std::string("The player's values lie on this device, version ") + version);
}

double PlayerDataSharedObject::getPlayerScalar(std::string_view key) const {
    return unpersisted_.has(key) ? unpersisted_[key].number() : PlayerValues::getPlayerScalar(key);
}

std::string PlayerDataSharedObject::getPlayerString(std::string_view key) const {
    return unpersisted_.has(key) ? unpersisted_[key].text() : PlayerValues::getPlayerString(key);
}

void PlayerDataSharedObject::store(std::string_view key, const base::Value& value, bool persist) {
    // Numbers are saved even without `persist`; a text without it lasts until clearAll() or the
    // end of the run.
    if (value.isText() && !persist) {
        unpersisted_.set(key, value);
        return;
    }
    values_.set(key, value);
    save();
}

void PlayerDataSharedObject::clearAll() {
    file_.clear();
    values_ = base::Value::record();
    unpersisted_ = base::Value::record();
    save();
}

void PlayerDataSharedObject::save() {
    // The nesting playerData, result, scalars must match the path the constructor reads.
    const base::Value result = base::Value::record({{"scalars", values_}});
    file_.setAll(base::Value::record({{"ver", version}, {"playerData", base::Value::record({{"result", result}})}}));
}

}  // namespace commands
