/*
 * Gathers values that are to be kept and sends them as one command, whose argument is a line of
 * key='value' pairs. A send takes everything out of pending_; during a reset it does nothing, and
 * the values go on waiting there.
 */
#include "commands/corvane_player_data.h"

#include <utility>

#include "base/text.h"
#include "frame/key_dispatcher.h"
#include "frame/system_context.h"
#include "game/corvane_context.h"

namespace commands {

CorvanePlayerData::CorvanePlayerData(frame::SystemContext& context, const Session& session, PlayerCommandManager& commands)
    : context_(context), session_(session), commands_(commands) {
    context.dispatcher->addKeyListener("app.closing", base::on<&CorvanePlayerData::sendStrings>(this));
}

CorvanePlayerData::~CorvanePlayerData() {
    // The dispatcher was given this object's address, so the listener has to go before the object
    // does.
    context_.dispatcher->removeKeyListener("app.closing", base::on<&CorvanePlayerData::sendStrings>(this));
}

void CorvanePlayerData::sendStrings() {
    if (session_.resetting || pending_.size() == 0) return;
    std::vector<std::string> pairs;
    // Values of another player than the present one are taken out here too, and dropped.
    const base::Value pending = std::exchange(pending_, base::Value::record());
    for (const auto& [key, entry] : pending.entries())
        if (entry[1] == player()) pairs.push_back(key + "='" + entry[0].text() + "'");
    if (pairs.empty()) return;
    const std::string line = ".sendStrings: " + std::to_string(pairs.size()) + " values";
    if (context_.gameContext) context_.gameContext->addClue(line);
    context_.log->info(line, "CorvanePlayerData");
    commands_.send<PLAYER_SET_STRINGS>(base::join(pairs, " "));
}

}  // namespace commands
