#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/encoding.h"
#include "base/log.h"
#include "base/text.h"
#include "commands/player_command_manager.h"

namespace commands {

// Commands that belong together. The player loader has one of each.

struct MapCommands {
    PlayerCommandManager& commands;

    // 1: unlocked; 2: and the map has shown it.
    void setUnlockStatus(std::string_view level, int status) { commands.send<PLAYER_LEVEL_SET_UNLOCK_STATUS>(level, status); }
};

struct KitchenCommands {
    PlayerCommandManager& commands;

    void makeProductCommand(std::string_view level, const base::Value& order, std::string_view customer, int chainCount) {
        commands.send<PLAYER_MAKE_PRODUCT>(level, order, customer, chainCount);
    }
    void throwAwayCommand(int moneyLost) { commands.send<PLAYER_THROW_AWAY>(moneyLost); }  // below 0
    // The last three: the new high scores, if there are any.
    void endLevelCommand(int stars, int softCashEarned, const base::Value& highScoresKey = {}, const base::Value& highScoresValue = {},
                         bool highScoresUpdated = false) {
        commands.send<PLAYER_END_LEVEL>(stars, softCashEarned, highScoresKey, highScoresValue, highScoresUpdated);
    }
};

struct GoalCommands {
    PlayerCommandManager& commands;

    void setActiveGoalServerCommand(std::string_view land, const std::vector<std::string>& goals) {
        commands.send<PLAYER_SET_ACTIVE_GOAL>(land, base::join(goals, "|"));
    }
    void trackGoalServerCommand(std::string_view goal, int newAmount) { commands.send<PLAYER_TRACK_GOAL>(goal, newAmount); }
    void sendGoalCompleteServerCommand(std::string_view goal) { commands.send<PLAYER_COMPLETE_LAND_GOAL>(goal); }
    void sendGoalCollectServerCommand(std::string_view goal) { commands.send<PLAYER_COLLECT_GOAL>(goal); }
};

struct LeaderboardCommands {
    using Success = CommandCall::DataHandler;
    using Failure = CommandCall::FailureHandler;
    PlayerCommandManager& commands;

    void addPlayerScoreCommand(std::string_view board, int score) {
        const auto log = [](const base::Value& value) { base::Trace::write(base::LogLevel::info, base::writeJson(value)); };
        const auto failed = [log](const base::Value& entry) { return log(entry), false; };
        if (score > 0)
            ask(
                commands.make<LEADERBOARD_ADD_SCORE>(board, score), [log](const auto& entry) { log(entry["result"]); }, failed);
    }
    void getTopRankedPlayer(std::string_view board, Success success, Failure failure) {
        ask(commands.make<LEADERBOARD_TOP>(board), success, failure);
    }
    void getLeaderboardScore(std::string_view board, Success success, Failure failure) {
        ask(commands.make<LEADERBOARD_SCORE>(board), success, failure);
    }
    void getLeaderboardWinnerList(std::string_view board, Success success, Failure failure) {
        ask(commands.make<LEADERBOARD_WINNERS>(board), success, failure);
    }
    void getLastParticipatedLeaderboard(Success success, Failure failure) {
        ask(commands.make<LEADERBOARD_LAST_PARTICIPATED>(), success, failure);
    }
    void distributeReward(Success success, Failure failure) { ask(commands.make<LEADERBOARD_REWARDS>(), success, failure); }

private:
    void ask(const PlayerCommandManager::Call& call, const Success& success, const Failure& failure) {
        call->onSuccessDataHandler(success).onFailure(failure);
        commands.sendPlayerCommand(call);
    }
};

}  // namespace commands
