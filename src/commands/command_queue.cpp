#include "commands/command_queue.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "base/encoding.h"
#include "base/log.h"
#include "base/numbers.h"
#include "frame/system_context.h"

namespace commands {
namespace {

constexpr const char* name = "CommandQueue";
constexpr std::int64_t rhythm = 500;  // milliseconds between two ticks
constexpr int whilePlaying = -1;      // who plays needn't know that the server is away

}  // namespace

AfterStatus afterStatus(int status, bool handled) {
    constexpr int warnings[] = {922, 923};
    if (status == 0) return AfterStatus::goOn;
    if (status == notNow) return AfterStatus::resendThis;
    if (handled) return AfterStatus::resendTheRest;
    return status == warnings[0] || status == warnings[1] ? AfterStatus::goOn : AfterStatus::desync;
}

// What travels together, also when it has to travel again.
struct CommandQueue::CommandBatch : std::enable_shared_from_this<CommandBatch> {
    CommandBatch(int id, std::shared_ptr<frame::Retry> retry) : id(id), retry(std::move(retry)) {}
    const int id;
    int failures = 0;
    std::vector<Call> commands;
    std::shared_ptr<frame::Retry> retry;
    std::shared_ptr<platform::Http::Request> inFlight;
    std::shared_ptr<Journal> journal;  // of whom it carries the values
    base::Value values;
    std::int64_t sentAt = 0;
};

CommandQueue::CommandQueue(frame::SystemContext& context, std::string url)
    : logError([&context](const std::string& message) { context.log->error(message, name); }),
      context_(context),
      clock_(*context.serverClock),
      url_(std::move(url)) {}
CommandQueue::~CommandQueue() = default;

void CommandQueue::log(const std::string& message) const {
    if (verbose) context_.log->info(message, name);
}

void CommandQueue::beginSession(std::int64_t loginTime, std::shared_ptr<Journal> journal) {
    lastLoginTime_ = loginTime;
    lastKeepAlive_ = clock_.startupServerTime();
    const std::int64_t now = context_.platform->time->sinceStart();
    log(fmt::format(".initialize: Setting serverTime.  now: {}, platformTime: {}, serverTime: {}, loginTime: {}", now, now, lastKeepAlive_,
                    loginTime));
    journal_ = std::move(journal);
    betweenSessions_ = false;
    if (!journal_) return;
    takeBackBatches();
    std::erase_if(queue_, [this](const Call& call) { return !journal_->holds(call->token); });
}

void CommandQueue::endSession() {
    if (!journal_) return;  // nobody else brings what waits here
    betweenSessions_ = true;
    takeBackBatches();
}

void CommandQueue::takeBackBatches() {
    asyncBatches_.clear();
    if (const auto batch = std::exchange(activeBatch_, nullptr))
        queue_.insert(queue_.begin(), batch->commands.begin(), batch->commands.end());
}

void CommandQueue::start() {
    if (isRunning()) return logError("CommandQueue.start() called while it was already started.");
    timer_ = context_.platform->timers->every(rhythm, base::on<&CommandQueue::tick>(this));
}

void CommandQueue::stop() {
    if (!isRunning()) context_.log->warning("CommandQueue.stop() called, but it isn't running.", name);
    timer_.stop();
}

bool CommandQueue::accept(const Call& call) {
    if (!isOpen()) return false;
    call->initRequestIdAndToken(nextRequestId_, clock_.startupServerTime(), context_.platform->time->sinceStart());
    ++nextRequestId_;
    call->commandTime = curServerTime();
    if (!context_.deviceId.empty()) call->param("isMobile", context_.mobileVersion).param("deviceId", context_.deviceId);
    if (!journal_) return true;
    base::Value kept = call->asObject();
    if (!call->userData.isNone()) kept.set("userData", call->userData);
    journal_->given(call->token, kept);
    return true;
}

void CommandQueue::queueCommand(const Call& call) {
    if (!accept(call)) return;
    if (queue_.empty()) firstQueuedAt_ = context_.platform->time->sinceStart();
    log(".queueCommand: Queueing request (#" + std::to_string(queue_.size()) + " in batch): " + std::string(call->apiCall.action));
    queue_.push_back(call);
}

void CommandQueue::callCommand(const Call& call) {
    queueCommand(call);
    readyToBeSent_ = true;
}

void CommandQueue::asyncCommand(const Call& call) {
    if (!accept(call)) return;
    const auto batch = std::make_shared<CommandBatch>(nextBatchId_++, frame::Retry::make(context_, whilePlaying));
    asyncBatches_.push_back(batch);
    batch->commands.push_back(call);
    post(*batch);
}

void CommandQueue::sendQueuedCommands() {
    if (!isOpen()) return;
    readyToBeSent_ = true;
    tick();
}

void CommandQueue::tick() {
    if (desynced_) return;
    if (clock_.tick())
        log(".process: Unpausing server time simulation, _startupServerTimeSec now = " + std::to_string(clock_.startupServerTime()));
    if (activeBatch_ || betweenSessions_) return;
    keepAlive();
    if (queue_.empty() || delayBatching()) return;
    const std::int64_t age = context_.platform->time->sinceStart() - firstQueuedAt_;
    if (!readyToBeSent_ && queue_.size() < batchAutoFlushSize && age <= batchTimeoutSec * 1000) return;
    activeBatch_ = std::make_shared<CommandBatch>(nextBatchId_++, frame::Retry::make(context_, whilePlaying));
    post(*activeBatch_);
}

void CommandQueue::keepAlive() {
    if (!keepaliveCommandBuilder || curServerTime() - lastKeepAlive_ <= keepaliveIntervalSeconds) return;
    lastKeepAlive_ = curServerTime();
    const Call call = keepaliveCommandBuilder();
    call->param("playerId", keepalivePlayerId);
    callCommand(call);
}

void CommandQueue::post(CommandBatch& batch) {
    if (desynced_ || betweenSessions_) return;  // it leaves when the game has logged in again
    if (&batch == activeBatch_.get()) {
        std::move(queue_.begin(), queue_.end(), std::back_inserter(batch.commands));
        queue_.clear();
        readyToBeSent_ = false;
    }
    std::erase_if(batch.commands, [&](const Call& call) {
        const std::string player = call->args["playerId"].text();
        const bool somebodyElse = !player.empty() && !context_.playerId.empty() && player != context_.playerId;
        if (somebodyElse) context_.log->warning(".postCommands: SKIPPING COMMAND " + call->forLog(), name);  // another one plays now
        return somebodyElse;
    });
    for (std::size_t i = 0; addBatchInfoArgsToCommands && i < batch.commands.size(); ++i)
        batch.commands[i]->param("_batchId", batch.id).param("_batchCmdIx", i).param("_batchTime", context_.platform->time->sinceStart());
    log(".postCommands: batch #" + std::to_string(batch.id) + " with " + std::to_string(batch.commands.size()) + " commands");

    const platform::HttpRequest request{.address = url_,
                                        .method = platform::HttpRequest::Method::post,
                                        .form = {{"batch", base::writeJson(batchObject(batch))}},
                                        .silenceTimeout = (batchTimeoutSec + 1) * 1000};
    batch.sentAt = context_.platform->time->sinceStartWithSleep();
    batch.retry->asked(base::guarded(&batch, [this, &batch] { post(batch); }));
    batch.inFlight = context_.platform->http->send(
        request, base::guarded(&batch, [this, &batch](const platform::HttpAnswer& answer) { answered(batch, answer); }));
}

base::Value CommandQueue::batchObject(CommandBatch& batch) {
    base::Value commands = base::Value::list();
    for (const Call& call : batch.commands) {
        commands.push(call->asObject());
        log(".postCommands: " + call->forLog());
    }
    base::Value object = base::Value::record({
        {"commands", commands},
        {"authKey", context_.authKey},
        {"pickupMessages", pickupMessages},
        {"deviceInfo", base::Value::record({{"network", context_.network},
                                            {"view_network", context_.network},
                                            {"viewNetwork", context_.network},
                                            {"locale", context_.language}})},
    });
    if (failIfNotLatestSession) object.set("lastLoginTime", lastLoginTime_);
    batch.journal = journal_ && journal_->playerId == context_.playerId ? journal_ : nullptr;
    if (batch.journal) object.set("deviceId", context_.deviceId).set("values", batch.values = batch.journal->values());
    return object;
}

void CommandQueue::answered(CommandBatch& batch, const platform::HttpAnswer& answer) {
    batch.inFlight.reset();
    const auto [reply, problem] = ServerReply(answer);
    if (!reply.isNone()) return handleReply(batch, reply);

    context_.log->warning("._onRequestFail: Batch #" + std::to_string(batch.id) + " returned with IO failure! ", name);
    context_.log->warning("._onRequestFail:   Reason: " + problem, name);
    const bool refused = answer.status >= 400 && answer.status < 500;
    if (refused && tooManyFailures(batch)) return release(batch);
    batch.retry->failed(answer.status);
}

void CommandQueue::reportOddities(const base::Value& reply) const {
    if (clientProtocolVersion >= 0 && reply["protocolVersion"].toInt() != clientProtocolVersion)
        logError(
            "handleRequestSuccess: Incompatible Protocol - response received from server with a incompatible "
            "protocolVersion. -> Server reported protocolVersion " +
            reply["protocolVersion"].text() + ", client expects " + std::to_string(clientProtocolVersion) + ".");
    if (reply["data"].size() == 0)
        context_.log->warning(
            "'data' property returned from server was empty. The client cannot remove any commands from queue as server did not "
            "acknowledge them",
            name);
}

void CommandQueue::handleReply(CommandBatch& batch, const base::Value& reply) {
    batch.retry->answered();
    // An answer that lay here while the machine slept tells the time of yesterday.
    const bool justSaid = context_.platform->time->sinceStartWithSleep() - batch.sentAt < ServerClock::mostError * 1000;
    if (const std::int64_t now = reply["serverTimestamp"].toInt64(); now > 0 && justSaid) clock_.heard(now);
    const auto journal = batch.journal;
    if (journal && knowsPlayer(reply) && reply["data"].size() >= batch.commands.size()) journal->arrived(batch.values);
    reportOddities(reply);

    const bool alone = &batch != activeBatch_.get() && !desyncOnAsyncErrors;
    for (std::size_t i = 0; i < batch.commands.size(); ++i) {
        if (journal && !journal->holds(batch.commands[i]->token)) continue;  // a login on its way brings what came of it
        const base::Value& entry = reply["data"][i];
        if (!entry.isRecord()) logError("Response doesn't contain data for command #" + std::to_string(i));
        const AfterStatus next = handleEntry(*batch.commands[i], entry, reply["serverTimestamp"].toInt64());
        const bool again = next == AfterStatus::resendThis || entry["status"].toInt() == loginMismatch;  // now, or before the next login
        if (journal && !again) journal->answered(batch.commands[i]->token);
        if (betweenSessions_) return;  // since this very answer
        if (next == AfterStatus::goOn || (next == AfterStatus::desync && alone)) continue;
        if (next == AfterStatus::desync) {
            const std::string status = entry["status"].text();
            desync(entry["status"].toInt(), "Desync because of unhandled error response -> " + status);
            break;
        }
        if (tooManyFailures(batch)) break;
        const auto rest = batch.commands.begin() + static_cast<std::ptrdiff_t>(next == AfterStatus::resendTheRest ? i + 1 : i);
        batch.commands.erase(batch.commands.begin(), rest);
        if (!batch.commands.empty()) return post(batch);
    }
    release(batch);
}

AfterStatus CommandQueue::handleEntry(CommandCall& call, const base::Value& entry, std::int64_t serverTimestamp) {
    if (serverTimestamp > 0 && autoAdjustForFastClientClocks)
        if (const std::int64_t seconds = clock_.answered(call.commandTime, serverTimestamp); seconds > 0)
            log(".updateTimeManagerFromCommand: Pausing simulation at " + std::to_string(curServerTime()) + " for " +
                std::to_string(seconds) + " seconds.");
    const int status = entry.isRecord() ? entry["status"].toInt() : notNow;  // asks for it again
    const std::string action = "(" + std::string(call.apiCall.action) + ") ";
    if (status == 0) {
        handleMessages(call, entry["messages"]);
        log(".handleResponse: " + action + "SUCCESSFUL. Calling onSuccess callback.");
        call.successWrapper(serverTimestamp, entry);
        return AfterStatus::goOn;
    }
    const AfterStatus next = afterStatus(status, entry.isRecord() && call.failureWrapper(entry));
    const std::string code = "(" + std::to_string(status) + ")";
    if (next == AfterStatus::desync)
        logError(action + "FAILED with status " + code + ": " + entry["reason"].text());
    else if (next == AfterStatus::goOn)
        context_.log->warning(std::to_string(status) + " " + entry["reason"].text(), name);
    else
        context_.log->warning(
            action + "failed with status " + code + ", but command says to " + (next == AfterStatus::resendThis ? "retry." : "skip."),
            name);
    return next;
}

void CommandQueue::handleMessages(const CommandCall& call, const base::Value& messages) {
    if (messages.has("keepAlive")) lastKeepAlive_ = messages["keepAlive"][0]["message"]["keepAliveTime"].toInt64();
    for (const auto& [type, receiver] : receivers_)
        if (messages.has(type)) base::guard("message " + type, [&, &type = type, &receiver = receiver] { receiver(messages[type], call); });
}

bool CommandQueue::tooManyFailures(CommandBatch& batch) {
    if (++batch.failures < maxBatchRetryCount) return false;
    desync(0, "Batch has retried too many times.  Desyncing. -> Batch #" + std::to_string(batch.id));
    return true;
}

void CommandQueue::release(const CommandBatch& batch) {
    if (&batch == activeBatch_.get())
        activeBatch_.reset();
    else
        log("._onRequestComplete: Asynchronous Batch #" + std::to_string(batch.id) + " is finished.");
    std::erase_if(asyncBatches_, [&](const auto& other) { return other.get() == &batch; });
}

void CommandQueue::desync(int errorCode, std::string_view message) {
    if (debugIgnoreDesyncs) return;
    desynced_ = true;
    timer_.stop();
    if (activeBatch_) activeBatch_->retry->answered();  // it waits, too
    logError("Client has desynced with error code " + std::to_string(errorCode) + ": " + std::string(message));
    if (desyncHandler) desyncHandler(errorCode, message);
}

void CommandQueue::clearDesynced() {
    desynced_ = false;
    if (!isRunning()) start();
    if (activeBatch_) post(*activeBatch_);
}

}  // namespace commands
