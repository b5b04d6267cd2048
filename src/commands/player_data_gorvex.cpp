/*
 * Holds the player's values from the login on, and passes changes on to the journal and the
 * server. A login's scalars go into values_ first; filterDeviceSpecificValues then picks those of
 * this device and runs the tasks that waited for it. The mobile class keeps device-specific values
 * under a key with the device's id behind it, and under the plain key for reading.
 */
#include "commands/player_data_gorvex.h"

#include <stdexcept>
#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/reward_rows.h"
#include "frame/key_dispatcher.h"
#include "frame/system_context.h"

namespace commands {

PlayerDataGorvex::PlayerDataGorvex(frame::SystemContext& context, const Session& session, ServerCommunicationManager& server,
                                   const content::MetaData& metaData)
    : PlayerValues(*context.dispatcher),
      playerDataQueue(context, session, server.playerCommandManager),
      context_(context),
      metaData_(metaData),
      server_(server) {
    server.playerCommandManager.addResultHandler("scalars", base::on<&PlayerDataGorvex::take>(this));
    // Named with its class, since a constructor reaches no override of a derived class.
    PlayerDataGorvex::resetLocalScalars();
}

void PlayerDataGorvex::take(const base::Value& scalars) {
    // Merges into what is there: keys that the login doesn't mention keep their values.
    for (const auto& [key, value] : scalars.entries()) values_.set(key, value);
    if (const Journal* const journal = server_.commandQueue.journal())  // newer than what the server knows
        for (const auto& [key, change] : journal->values().entries()) values_.set(key, change[0]);
    // The flag has to be cleared first, or the filter would return at once. At the first login it
    // is still false, and filtering is left to a later call.
    if (std::exchange(filtered_, false)) filterDeviceSpecificValues();  // another login, and the content is there
    dispatcher_.dispatchKeyEvent("scalars.ready");
}

void PlayerDataGorvex::store(std::string_view key, const base::Value& value, bool persist) {
    const std::string kept = keptUnder(key);
    // Both names are the same for an ordinary key. For a device-specific one, readers find the new
    // value under the plain key at once, while the journal gets only the longer one.
    for (const std::string_view name : {key, std::string_view(kept)}) values_.set(name, value);
    // Tutorials begin by values that tell what the player has just done. Their own states have rows in the content.
    const bool onlyATrigger = !persist && base::startsWith(key, "tut_") && !metaData_.find(key);
    CommandQueue& queue = server_.commandQueue;
    // A mere trigger is set in values_ but stays out of the journal.
    if (queue.journal() && !onlyATrigger) queue.journal()->changed(kept, value, queue.curServerTimeMS());
    if (!persist) return;
    playerDataQueue.setPlayerString(key, value.text());
    playerDataQueue.sendStrings();
}

void PlayerDataGorvex::clearAll() {
    server_.playerCommandManager.send<TEST_PLAYER_INIT>(true);
    resetLocalScalars();
}

void PlayerDataGorvex::resetLocalScalars() {
    values_ = base::Value::record();
    filtered_ = false;
    waiting_.clear();                             // the next login brings what they were about
    server_.commandQueue.pickupMessages = false;  // they would be lost with a game that ends while it loads
}

void PlayerDataGorvex::filterDeviceSpecificValues() {
    // Set before the tasks run: a second call does nothing, and a task that calls whenFiltered has
    // its own run at once.
    if (std::exchange(filtered_, true)) return;
    server_.commandQueue.pickupMessages = true;
    chooseOwnValues();
    // The list is emptied before the first task starts, so none runs twice.
    for (const auto& task : std::exchange(waiting_, {})) base::guard("player's values", task);
}

void PlayerDataGorvex::whenFiltered(base::Callback<void()> task) {
    // Once filtered, the task runs before this returns; callers must be ready for both orders.
    if (filtered_) return task();
    waiting_.push_back(std::move(task));
}

void PlayerDataGorvex::setPatchlist(const std::vector<std::string>& patches) {
    resetPatchlist();
    server_.playerCommandManager.send<TEST_CONTENT_ADD>(false, base::Value::List(patches.begin(), patches.end()));
}

void PlayerDataGorvex::resetPatchlist() { server_.playerCommandManager.send<TEST_CONTENT_RESET>(); }

bool PlayerDataGorvexMobile::isDeviceSpecific(std::string_view key) const {
    const auto* row = metaData_.find<content::PlayerScalarVO>(key);
    // A key without a row in the content counts as shared by all devices.
    return row && row->deviceSpecific;
}

std::string PlayerDataGorvexMobile::keptUnder(std::string_view key) const {
    // On device "d1", a device-specific "a" becomes "a|d1"; any other key stays as it is.
    return std::string(key) + (isDeviceSpecific(key) ? "|" + context_.deviceId : "");
}

// Rebuilds values_ for this device. Say "a" is device-specific and the device is "d1": from "a" =
// 1, "a|d1" = 5 and "a|d2" = 7, the first and the last are dropped, and "a|d1" = 5 stays and is
// copied to "a". A plain device-specific key without an entry for this device is therefore gone
// afterwards.
void PlayerDataGorvexMobile::chooseOwnValues() {
    base::Value kept = base::Value::record(), own = base::Value::record();
    for (const auto& [key, value] : values_.entries()) {
        const std::string plain = getNormalizedScalarKey(key);
        const std::string device = plain == key ? "" : base::split(key, "|")[1];
        if (isDeviceSpecific(plain) && device != context_.deviceId) continue;
        kept.set(key, value);
        if (plain != key) own.set(plain, value);
    }
    // Written last, so that a value from a longer key wins over a plain one, whatever order they
    // came in.
    for (const auto& [key, value] : own.entries()) kept.set(key, value);
    values_ = kept;
}

void PlayerDataGorvexMobile::checkEarlyRead(std::string_view key) const {
    // Only this one key is refused before the filtering; reads of others go through.
    if (!filtered_ && key == "ps_hardCash")
        throw std::logic_error("Metadata not loaded, but we tried to use a known device independent scalar.");
}

double PlayerDataGorvexMobile::getPlayerScalar(std::string_view key) const {
    checkEarlyRead(key);
    return PlayerValues::getPlayerScalar(key);
}

std::string PlayerDataGorvexMobile::getPlayerString(std::string_view key) const {
    checkEarlyRead(key);
    return PlayerValues::getPlayerString(key);
}

}  // namespace commands
