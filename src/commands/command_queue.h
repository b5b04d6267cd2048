#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/hold.h"
#include "commands/command_call.h"
#include "commands/journal.h"
#include "commands/server_clock.h"
#include "commands/server_reply.h"
#include "frame/retry.h"
#include "platform/http.h"
#include "platform/timers.h"

namespace frame {
class SystemContext;
}

namespace commands {

// What a status in a reply means for its command and those behind it.
enum class AfterStatus {
    goOn,           // to the next entry of the reply
    resendThis,     // the batch leaves again, from this command on
    resendTheRest,  // the same without this command
    desync,
};
AfterStatus afterStatus(int status, bool handled);

// Carries the player's commands to the game server after the login: in batches, one after another, so that the server sees them in
// the order in which they were given. A batch that isn't answered is sent again until it is; the server knows its commands by
// their tokens and does nothing twice. A server that answers, but refuses the same batch again and again, ends it: the queue is
// desynchronised then, and accepts nothing until the game has logged in again.
class CommandQueue {
public:
    using Call = std::shared_ptr<CommandCall>;

    CommandQueue(frame::SystemContext& context, std::string url);
    ~CommandQueue();

    // The player has logged in. `journal`: null for a server that doesn't keep values. With one, what was given before the login is
    // with the server already, and counts no more here.
    void beginSession(std::int64_t loginTime, std::shared_ptr<Journal> journal);
    // Before somebody logs in again, who brings the journal: what is given from now on waits for that, and no answer counts any more.
    void endSession();
    void start();
    void stop();
    bool isRunning() const { return timer_.running(); }

    void queueCommand(const Call& call);  // waits until five are together, or for half a minute
    void callCommand(const Call& call);   // leaves with the next tick, and all that wait with it
    void asyncCommand(const Call& call);  // leaves at once, alone
    void sendQueuedCommands();            // now, if no batch is on its way

    // Nothing leaves while somebody keeps a hold (a kitchen level, a tutorial), unless somebody else keeps a pass (a purchase). What has
    // waited leaves at once when the last one lets go.
    [[nodiscard]] base::Hold hold() { return holds_.hold(); }
    [[nodiscard]] base::Hold pass() { return passes_.hold(); }
    bool delayBatching() const { return holds_.held() && !passes_.held(); }

    // Hears all messages of one type, whoever sent the command that they came with.
    using MessageReceiver = base::Callback<void(const base::Value& messages, const CommandCall& call)>;
    void addMessageReceiver(std::string_view type, MessageReceiver receiver) { receivers_.emplace_back(type, std::move(receiver)); }

    void desync(int errorCode, std::string_view message);
    bool isDesynced() const { return desynced_; }
    void clearDesynced();

    std::int64_t curServerTime() const { return clock_.curServerTime(); }
    std::int64_t curServerTimeMS() const { return clock_.curServerTimeMS(); }
    Journal* journal() const { return journal_.get(); }

    base::Callback<void(int errorCode, std::string_view message)> desyncHandler;
    std::function<void(const std::string& message)> logError;  // into the log

    std::size_t batchAutoFlushSize = 5;
    std::int64_t batchTimeoutSec = 30;
    int maxBatchRetryCount = 3;
    int clientProtocolVersion = -1;  // that all replies must have; negative: any
    bool verbose = true;             // tells the log about each command
    bool acceptCommandsWhenNotRunning = true;
    bool autoAdjustForFastClientClocks = true;
    bool debugIgnoreDesyncs = false, desyncOnAsyncErrors = false;
    bool pickupMessages = true, failIfNotLatestSession = true;  // what each batch asks of the server
    bool addBatchInfoArgsToCommands = false;                    // "_batchId", "_batchCmdIx" and "_batchTime", to find them again

    // Makes a command for a session that has been quiet for so many seconds of server time.
    base::Callback<Call()> keepaliveCommandBuilder;
    std::int64_t keepaliveIntervalSeconds = 30;
    std::string keepalivePlayerId;

private:
    struct CommandBatch;

    bool isOpen() const { return !desynced_ && (isRunning() || acceptCommandsWhenNotRunning); }
    bool accept(const Call& call);
    void tick();
    void keepAlive();
    void takeBackBatches();
    void post(CommandBatch& batch);
    base::Value batchObject(CommandBatch& batch);
    void answered(CommandBatch& batch, const platform::HttpAnswer& answer);
    void reportOddities(const base::Value& reply) const;
    void handleReply(CommandBatch& batch, const base::Value& reply);
    AfterStatus handleEntry(CommandCall& call, const base::Value& entry, std::int64_t serverTimestamp);
    void handleMessages(const CommandCall& call, const base::Value& messages);
    bool tooManyFailures(CommandBatch& batch);
    void release(const CommandBatch& batch);
    void log(const std::string& message) const;

    frame::SystemContext& context_;
    ServerClock& clock_;
    const std::string url_;
    std::vector<Call> queue_;
    std::int64_t firstQueuedAt_ = 0;  // of those that wait
    bool readyToBeSent_ = false, desynced_ = false, betweenSessions_ = false;
    std::shared_ptr<CommandBatch> activeBatch_;
    std::vector<std::shared_ptr<CommandBatch>> asyncBatches_;
    platform::Timers::Timer timer_;
    base::Holds holds_{[this](bool held) {
        if (!held) sendQueuedCommands();
    }};
    base::Holds passes_;
    std::int64_t lastLoginTime_ = 0, lastKeepAlive_ = 0;
    std::vector<std::pair<std::string, MessageReceiver>> receivers_;
    std::shared_ptr<Journal> journal_;
    int nextRequestId_ = 0, nextBatchId_ = 100;
};

}  // namespace commands
