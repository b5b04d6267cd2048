#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "commands/command_families.h"
#include "commands/player_values.h"
#include "commands/server_communication_manager.h"
#include "commands/session.h"

namespace content {
class MetaData;
}
namespace social {
class IStrangerGiftManager;
}

namespace commands {

// Tells the game server what the player does, and takes in what it answers: the login, gifts, purchases, friends' help.
class PlayerLoader {
public:
    using Handler = PlayerCommandManager::Handler;

    PlayerLoader(frame::SystemContext& context, Session& session, ServerCommunicationManager& server, IPlayerDataPersistence& values,
                 const content::MetaData& metaData);

    PlayerCommandManager& commands;  // for whatever has no function here: `commands.send<PLAYER_TUT_START_SEQ>(sequence->uid)`
    MapCommands mapCommands{commands};
    KitchenCommands kitchenCommands{commands};
    GoalCommands goalCommands{commands};
    LeaderboardCommands leaderboardCommands{commands};

    // Levels, energy and the map. Starting a level costs energy; in a special world its own rules take it.
    void startLevel(std::string_view level);
    void startLevelSuccess(std::string_view level);  // takes the energy alone
    void restartLevel(std::string_view level);
    int levelCost(std::string_view level) const;  // in the normal world
    void skipLevel(std::string_view level) { commands.send<PLAYER_SKIP_LEVEL>(level); }
    void updateSupplies(int supplies) { commands.send<PLAYER_UPDATE_SUPPLIES>(supplies); }
    void activateLocation(std::string_view location) { commands.send<PLAYER_ACTIVATE_LOCATION>(location); }
    void payToll(std::string_view gate, int starTokens) { commands.send<PLAYER_PAY_TOLL>(gate, starTokens); }
    void startTimeGate(std::string_view gate) { commands.send<PLAYER_TIME_GATE_START>(gate); }
    void endTimeGate(std::string_view gate, bool speedUp) { commands.send<PLAYER_TIME_GATE_END>(gate, speedUp); }
    void completeGoal(std::string_view goal, std::string_view scalar, int amount) {
        commands.send<PLAYER_COMPLETE_GOAL>(goal, scalar, amount);
    }

    // Purchases and what was bought. `type` of an item: "PlayerScalar", "PowerUps", "PremiumIngredients" or "Appliances".
    void purchaseItem(std::string_view scalar, int quantity, std::string_view currency, int cost, std::string_view type,
                      bool doLogging = true) {
        commands.send<PLAYER_PURCHASE>(quantity, scalar, cost, currency, type, doLogging);
    }
    void buyLastChance(int amount) { commands.send<PLAYER_BUY_LAST_CHANCE>(amount); }
    void useBoost(std::string_view boost) { commands.send<PLAYER_USE_BOOST>(boost); }
    void togglePowerUp(std::string_view powerUp, int flag = -1) { commands.send<PLAYER_TOGGLE_POWERUP>(powerUp, flag); }
    void receiveGift(std::string_view scalar) { commands.send<PLAYER_RECEIVE_GIFT>(scalar); }
    void rewardVobi(std::string_view reward, std::string_view scalar, int amount) {
        commands.send<PLAYER_REWARD_VOBI>(reward, scalar, amount);
    }
    // Between two days, "2030-01-31". The answer comes later: this gives what is known now.
    double getPlayerSpentAmount(std::string_view startDate, std::string_view endDate);

    // The gacha machine. The callback gets what the answer holds under the key.
    void getGachaMachineTurn(Handler callback, std::string_view key);
    void getGachaMachineReward(int turnNumber, std::string_view turnKey, const base::Value& value, Handler callback, std::string_view key);
    PlayerCommandManager::Call getGachaMachineRewardRequest(int turnNumber, std::string_view turnKey, const base::Value& value);  // unsent

    // Staff for the gates. Data handlers get the whole answer.
    void staffingGetPlayerData(const Handler& callback, std::string_view keyFull, std::string_view keyPending);
    void staffingBuyPlayerStaffing(int amount, std::string_view gate, std::string_view templateId, base::Callback<void()> bought = {});
    void staffingSendRequests(std::string_view gate, std::string_view templateId, const std::vector<std::string>& recipients,
                              std::string_view message, CommandCall::DataHandler callback);
    void staffingReplyToRequest(std::string_view request, bool isAccepted, CommandCall::DataHandler callback);
    void staffingPlayerNotify(std::string_view sender, std::string_view event) { commands.send<PLAYER_KLV_EVENT_NOTIFIY>(sender, event); }

    // Writes into the log where the server's values differ from the game's.
    void getPlayerState() { commands.sendPlayerCommand(preparePlayerStateRequest()); }
    PlayerCommandManager::Call preparePlayerStateRequest();  // unsent

    void processLoginResponse();  // takes in the session's login answer, and again after each new login
    void handlePatches(const base::Value& patches) { game.loadPatches(patches); }
    void handleTransactions(const base::Value& messages);
    void handleDeltas(const base::Value& messages);
    void handleCodeRedeemChannel(const base::Value& messages);

    // What this room asks of others. They connect it when they are made.
    struct Game {
        std::function<bool()> isNormalWorld = [] { return true; };
        // Takes energy, or gives it; `onScreen` refreshes its counter.
        std::function<void(int change, bool onScreen)> changeSupplies = [](int, bool) {};
        std::function<void(const base::Value& patches)> loadPatches = [](const auto&) {};  // ends with "meta.data.ready"
        std::function<void(const base::Value& messages)> handleAcceptedStaffingRequests = [](const auto&) {};
        std::function<void(const base::Value& data)> processAcceptedStaffRequests = [](const auto&) {};
        // Invite codes that were claimed: shown at once while the map opens, else as soon as it stands still.
        std::function<void(const base::Value::List& results)> showRedeemResults = [](const auto&) {};
        social::IStrangerGiftManager* strangerGifts = nullptr;
        std::function<void()> gachaRewardRefused = [] {};
    } game;

private:
    void addClue(std::string_view clue) const;
    void add(std::string_view key, const base::Value& amount);
    void grantBundles(const base::Value& message);
    void handleStrangerGifts(const base::Value& messages);

    frame::SystemContext& context_;
    Session& session_;
    ServerCommunicationManager& server_;
    IPlayerDataPersistence& values_;
    const content::MetaData& metaData_;
};

}  // namespace commands
