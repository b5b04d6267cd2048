/*
 * Turns player actions into server commands and spreads what comes back over the session, the
 * player's values and the game's hooks. The constructor registers one handler for each kind of
 * result or message, so a login answer that processLoginResponse() hands to the command manager
 * reaches the same code as later answers. Changes to values mostly wait in whenFiltered(), because
 * a value held per device can't be read under its plain name before the content is there. Rewards
 * from transactions pass through add(), directly or by way of grantBundles().
 */
#include "commands/player_loader.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/encoding.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/server_errors.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/store_rows.h"
#include "content/scalar_util.h"
#include "frame/system_context.h"
#include "game/corvane_context.h"
#include "social/istranger_gift_manager.h"

namespace commands {
namespace {

constexpr const char* name = "PlayerLoader";

std::string described(const base::Value& result) { return result.isNone() ? "result is null" : base::writeJson(result); }

}  // namespace

// The handlers capture `this`, so the loader must stay at its address for as long as the command
// manager may call them. They look up the members of `game` when they run, which lets other parts
// connect their hooks after construction.
PlayerLoader::PlayerLoader(frame::SystemContext& context, Session& session, ServerCommunicationManager& server,
                           IPlayerDataPersistence& values, const content::MetaData& metaData)
    : commands(server.playerCommandManager), context_(context), session_(session), server_(server), values_(values), metaData_(metaData) {
    commands.addResultHandler("liveness", [this](const base::Value& value) {
        session_.lastCommandTime = value["lastCommandTime"].toInt();
        session_.sessionId = value["sessionId"].toInt();
    });
    commands.addResultHandler("protocolVersion", [this](const base::Value& value) {
        // Just a whole number counts as a version: 3 stays 3, while 3.5 or a text gives 0.
        const bool whole = value.isNumber() && value.number() == std::trunc(value.number());
        server_.commandQueue.clientProtocolVersion = whole ? value.toInt() : 0;
    });
    // The factor 1000 needs 64 bits: 1700000000 becomes 1700000000000, far beyond the range of a
    // 32-bit integer.
    commands.addResultHandler("lastPurchase", [this](const base::Value& value) { session_.lastPurchase = value.toInt64() * 1000; });
    commands.addMessageHandler("purchaseChannel", [this](const base::Value& messages) {
        session_.lastPurchase = messages[0]["message"].toInt64() * 1000;
        // The session gets the date at once, the stored text when the values are filtered. The
        // task reads session_.lastPurchase as it runs, so after several purchases in the meantime
        // it writes the latest date.
        values_.whenFiltered([this] { values_.setPlayerString("mostRecentMonetizationDate", base::numberToText(session_.lastPurchase)); });
    });
    commands.addResultHandler("manifestVersion",
                              [this](const base::Value& value) { context_.log->info("._handleManifestVersion: " + value.text(), name); });
    commands.addResultHandler("patches", base::on<&PlayerLoader::handlePatches>(this));
    commands.addResultHandler("transactions", base::on<&PlayerLoader::handleTransactions>(this));
    commands.addMessageHandler("transactions", base::on<&PlayerLoader::handleTransactions>(this));
    commands.addResultHandler("acceptedInvites", base::on<&PlayerLoader::handleDeltas>(this));
    commands.addMessageHandler("acceptedInvites", [this](const base::Value& messages) { game.handleAcceptedStaffingRequests(messages); });
    commands.addMessageHandler("codeRedeemChannel", base::on<&PlayerLoader::handleCodeRedeemChannel>(this));
    commands.addMessageHandler("strangerGiftingMessagesDelta", base::on<&PlayerLoader::handleStrangerGifts>(this));
    // The result replaces both lists as a whole, whereas the message handled by
    // handleStrangerGifts() carries single additions and removals.
    commands.addResultHandler("strangerGiftingMessages", [this](const base::Value& value) {
        if (!game.strangerGifts) return;
        game.strangerGifts->setCurrentRequests(value["currentRequests"]);
        game.strangerGifts->setPendingRequests(value["pendingRequests"]);
    });
}

int PlayerLoader::levelCost(std::string_view level) const {
    // A level with sequence 1 or less is free, so a new player can't be stopped by a lack of
    // energy there. The others cost the content's constant, or 10 if it is missing.
    const bool first = metaData_.get<content::LevelsVO>(level).levelSeq <= 1;
    return first ? 0 : base::toInt32(metaData_.getConstantsNumber("c_supplies_deducted", 10));
}

void PlayerLoader::startLevel(std::string_view level) {
    commands.send<PLAYER_START_LEVEL>(level);
    startLevelSuccess(level);
}

void PlayerLoader::startLevelSuccess(std::string_view level) {
    // The cost is passed as a negative change: a level that costs 10 calls changeSupplies(-10,
    // true).
    if (game.isNormalWorld()) game.changeSupplies(-levelCost(level), true);
}

void PlayerLoader::restartLevel(std::string_view level) {
    commands.send<PLAYER_START_LEVEL>(level);
    game.changeSupplies(-levelCost(level), false);
}

double PlayerLoader::getPlayerSpentAmount(std::string_view startDate, std::string_view endDate) {
    const auto call = commands.make<PLAYER_GET_MONEY_SPENT>(startDate, endDate);
    // The answer is stored in ps_money_spent, the same value the function returns from. A caller
    // may therefore get the amount of an earlier request, even one for other dates.
    call->onSuccessDataHandler([this](const base::Value& entry) {
        for (const auto& [key, amount] : entry["result"].entries()) values_.setPlayerScalar("ps_money_spent", amount.number());
    });
    call->onFailure([] { return true; });  // the game goes on with what it knows
    commands.sendPlayerCommand(call);
    return values_.getPlayerScalar("ps_money_spent");
}

void PlayerLoader::getGachaMachineTurn(Handler callback, std::string_view key) {
    // The handler is registered before the command goes out, so that it is in place whenever the
    // answer comes.
    commands.addResultHandler(key, std::move(callback), true);
    commands.send<PLAYER_GACHA_TURN>();
}

void PlayerLoader::getGachaMachineReward(int turnNumber, std::string_view turnKey, const base::Value& value, Handler callback,
                                         std::string_view key) {
    commands.addResultHandler(key, std::move(callback), true);
    commands.sendPlayerCommand(getGachaMachineRewardRequest(turnNumber, turnKey, value));
}

PlayerCommandManager::Call PlayerLoader::getGachaMachineRewardRequest(int turnNumber, std::string_view turnKey, const base::Value& value) {
    const auto call = commands.make<PALYER_GACHA_REWARDS>(turnNumber, turnKey, value);
    call->onFailure([this](const base::Value& entry) {
        context_.log->info("Failure Gacha reward :" + base::writeJson(entry));
        // The game hears of a refusal just for a status that ServerErrors counts as a verdict;
        // other failures are merely logged here.
        if (ServerErrors::isVerdict(entry["status"].toInt())) game.gachaRewardRefused();
        return false;
    });
    return call;
}

void PlayerLoader::staffingGetPlayerData(const Handler& callback, std::string_view keyFull, std::string_view keyPending) {
    // One callback serves both keys, so it can run twice for one request, once with the full data
    // and once with the pending data.
    commands.addResultHandler(keyFull, callback, true);
    commands.addResultHandler(keyPending, callback, true);
    commands.send<PLAYER_STAFFING_GET_DATA>();
}

void PlayerLoader::staffingBuyPlayerStaffing(int amount, std::string_view gate, std::string_view templateId,
                                             base::Callback<void()> bought) {
    const auto call = commands.make<PLAYER_STAFFING_BUY>(amount, gate, templateId);
    // An empty callback is not attached, since the default argument means that nobody waits for
    // the purchase.
    if (bought) call->onSuccess(std::move(bought));
    commands.sendPlayerCommand(call);
}

void PlayerLoader::staffingSendRequests(std::string_view gate, std::string_view templateId, const std::vector<std::string>& recipients,
                                        std::string_view message, CommandCall::DataHandler callback) {
    // The recipients travel as one text: "a" and "b" become "a|b". An id that holds a bar itself
    // would be split in two.
    const auto call =
        commands.make<PLAYER_STAFFING_SEND_REQUEST>(gate, templateId, base::join(recipients, "|"), message, "", context_.mobileVersion);
    call->onSuccessDataHandler(std::move(callback));
    commands.sendPlayerCommand(call);
}

void PlayerLoader::staffingReplyToRequest(std::string_view request, bool isAccepted, CommandCall::DataHandler callback) {
    const auto call = isAccepted ? commands.make<PLAYER_STAFFING_ACCEPT_REQUEST>(request, context_.mobileVersion)
                                 : commands.make<PLAYER_STAFFING_IGNORE_REQUEST>(request, context_.mobileVersion);
    call->onSuccessDataHandler(std::move(callback));
    commands.sendPlayerCommand(call);
}

PlayerCommandManager::Call PlayerLoader::preparePlayerStateRequest() {
    const auto call = commands.make<PLAYER_GET_STATUS>();
    // The comparison starts from the game's own values, so a key that just the server has is not
    // reported. It is a loose one, and differences are logged without changing either side.
    call->onSuccessDataHandler([this](const base::Value& entry) {
        for (const auto& [key, value] : values_.getAllPlayerData().entries())
            if (const base::Value& known = entry["result"][key]; !base::Value::looselyEqual(value, known))
                context_.log->info(".playerStatsResponder: Mismatch::Local scalar: " + key + "(" + value.text() +
                                       ") mismatches with server response: " + known.text(),
                                   name);
    });
    return call;
}

void PlayerLoader::processLoginResponse() {
    addClue("snd_login_1");
    // This runs the handlers registered in the constructor, so the session, the currencies and the
    // patches are dealt with before the messages are marked as heard below.
    commands.handleResponseSuccess(session_.loginResponse);
    // In one turn with what they bring: the server need not say it again.
    const base::Value& login = session_.loginResponse["result"];
    // messages_heard is set after the handlers have queued their own changes. The session id is
    // captured by value, because the task may wait for the content and a new login could replace
    // the login answer by then. A login without messages leaves the old mark alone.
    if (login["messages"].size() > 0)
        values_.whenFiltered(
            [this, session = login["liveness"]["sessionId"].toInt()] { values_.setPlayerScalar("messages_heard", session); });
    addClue("snd_login_6");
}

void PlayerLoader::addClue(std::string_view clue) const {
    if (context_.gameContext) context_.gameContext->addClue(clue);
}

// Each message tells one amount: the first of these fields that it has. One without any of them is about a bundle.
void PlayerLoader::handleTransactions(const base::Value& messages) {
    context_.log->info("._handleTransactions: " + described(messages), name);
    constexpr std::pair<const char*, const char*> amounts[] = {{"hardCash", "ps_hardCash"},
                                                               {"softCash", "ps_softCash"},
                                                               {"ps_hardCash", "ps_hardCash"},
                                                               {"ps_softCash", "ps_softCash"},
                                                               {"specialTokens", "ps_special_tokens"}};
    for (const base::Value& entry : messages.items()) {
        const base::Value& message = entry["message"];
        if (message.isNone()) continue;
        // The order of the table decides: a message with both hardCash 5 and softCash 3 adds 5 to
        // ps_hardCash and ignores the rest. Short and long field names lead to the same scalar.
        const auto* amount =
            std::find_if(std::begin(amounts), std::end(amounts), [&](const auto& field) { return message.has(field.first); });
        // The task holds a message of its own instead of the loop's reference, since it may run
        // long after this call has returned.
        if (amount == std::end(amounts))
            values_.whenFiltered([this, message] { grantBundles(message); });  // the content tells what they hold
        else
            add(amount->second, message[amount->first]);
    }
}

void PlayerLoader::add(std::string_view key, const base::Value& amount) {
    // The amount is read from its text, so a number and a text such as "250" work alike. Zero and
    // negative amounts are dropped: this path can give but not take away.
    const std::int64_t change = base::toInt64(base::leadingInteger(amount.text()));
    if (change <= 0) return;
    values_.whenFiltered([this, key = std::string(key), change] {
        // The old value is read inside the task, so it is the filtered one and includes what
        // earlier tasks added. Its fraction is cut off first: 10.7 and a change of 5 make 15.
        const double sum = std::trunc(values_.getPlayerScalar(key)) + static_cast<double>(change);
        values_.setPlayerScalar(key, sum);
        context_.log->info("updating scalar value <" + key + "> : <" + base::numberToText(sum) + ">");
    });
}

// What was paid for may be several offers at once. Each gives what it promised, also when it is over by now, and is sold only once.
void PlayerLoader::grantBundles(const base::Value& message) {
    constexpr const char* boughtBundles = "bundles_purchased_mobile";
    // The message maps bundle ids to amounts. The amount just decides whether the bundle counts: 3
    // gives the rewards once, as 1 does, and 0 or an id without a row in the content gives
    // nothing.
    for (const auto& [uid, amount] : message.entries()) {
        const auto* const bundle = metaData_.find<content::MobileBundlesVO>(uid);
        if (!bundle || base::parseInt(amount.text()) <= 0) continue;
        for (const std::string& item : bundle->reward) {
            // Each reward is a text that names a scalar and its amount; add() then applies the
            // same checks as for plain currency.
            const content::Scalar part = content::ScalarUtil::splitScalarString(item);
            add(part.uid, part.amount);
        }
        // The list is read anew for each bundle, so two in one message both end up in it: an empty
        // list becomes "a", then "a,b". The test for empty avoids a leading comma.
        const std::string bought = values_.getPlayerString(boughtBundles);
        values_.setPlayerString(boughtBundles, (bought.empty() ? "" : bought + ",") + uid);
    }
}

void PlayerLoader::handleDeltas(const base::Value& messages) {
    context_.log->info("._handleDeltas: " + described(messages), name);
    for (const base::Value& entry : messages.items()) {
        const base::Value& data = entry["message"]["data"];
        if (data.isNone()) return context_.log->info("._handleDeltas: message data was null", name);
        const base::Value &sum = data["scalarIncrement"], &list = data["arrayAppend"];
        // The key comes from the increment if there is one, else from the list. The branches below
        // keep that order, after staffCountDiff, which goes before both: one entry leads to one
        // kind of change.
        const std::string key = (sum.isNone() ? list : sum)["key"].text();
        if (data["staffCountDiff"].truthy()) {
            game.processAcceptedStaffRequests(data);
        } else if (!sum.isNone()) {
            // Reading and adding happen together in the task, so two increments of 2 that wait for
            // the content add up to 4 and don't overwrite each other.
            values_.whenFiltered(
                [this, key, delta = sum["delta"].toInt()] { values_.setPlayerScalar(key, values_.getPlayerScalar(key) + delta); });
        } else if (!list.isNone()) {
            const std::string before = values_.getPlayerString(key);
            values_.setPlayerString(key, (before.empty() ? "" : before + ",") + list["delta"].text());
        }
    }
}

void PlayerLoader::handleCodeRedeemChannel(const base::Value& messages) {
    base::Value::List results;
    for (const base::Value& entry : messages.items()) results.push_back(entry["message"]);
    // With no messages the hook is not called, so no empty result is shown.
    if (!results.empty()) game.showRedeemResults(results);
}

void PlayerLoader::handleStrangerGifts(const base::Value& messages) {
    social::IStrangerGiftManager* const gifts = game.strangerGifts;
    if (!gifts) return;
    // Within a message additions come before removals, so a request that is named in both ends up
    // removed. For each kind the pending list is changed before the current one.
    for (const base::Value& entry : messages.items()) {
        const base::Value &pending = entry["message"]["pendingRequests"], &current = entry["message"]["currentRequests"];
        if (pending.has("add")) gifts->addPendingRequest(pending["add"]), gifts->awardPendingRequestComplete();
        if (current.has("add")) gifts->addCurrentRequest(current["add"]);
        if (pending.has("remove")) gifts->removePendingRequest(pending["remove"]), gifts->awardPendingRequestComplete();
        if (current.has("remove")) gifts->removeCurrentRequest(current["remove"]);
    }
}

}  // namespace commands
