#include "social/soma/soma_controller.h"

#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "frame/system_context.h"

namespace social {
namespace {

constexpr const char* resultsAreThere = "executeAsyncCallback";

base::Value answerWithoutNetworks(std::string_view function) {
    if (function == "initializeLibrary" || function == "setRunFrameInterval") return SOMAStatus().value;
    if (function == "getSessionState") return SOMASessionState::NOT_LOGGED_IN | SOMASessionState::APP_NOT_AUTHORIZED;
    if (function == "getPlayerHandle") return "DUMMY_PLAYER_HANDLE";
    return {};
}

}  // namespace

SOMAController::SOMAController(frame::SystemContext& context)
    : context_(context),
      extension_(std::make_shared<hub::ValtaraExtensionContext>(
          *context.platform, hub::socialBuild,
          hub::ValtaraExtensionContext::Settings{.extensionID = EXTENSION_ID, .logSource = "SOMAController"})) {}

SOMAController::~SOMAController() {
    for (const auto& [id, waiting] : waiting_) waiting.answer.forget();
    extension_->status.remove(base::on<&SOMAController::heard>(this));
    context_.platform->dialogs->changed.remove(base::on<&SOMAController::boxChanged>(this));
    context_.platform->application->invoked.remove(base::on<&SOMAController::invoked>(this));
    context_.platform->application->activated.remove(base::on<&SOMAController::activated>(this));
}

SOMAStatus SOMAController::initializeLibrary(const base::Value& settings) {
    if (!context_.platform->device.isPhone()) return answerWithoutNetworks("initializeLibrary").toInt();
    if (!open_) open_ = base::guard(EXTENSION_ID, [this] { extension_->initialize(); });
    if (!open_) return SOMAStatus::OPERATION_NOT_SUPPORTED;
    extension_->status.add(base::on<&SOMAController::heard>(this));
    context_.platform->dialogs->changed.add(base::on<&SOMAController::boxChanged>(this));
    if (hub::ValtaraExtensionContext::isIOS(*context_.platform)) {  // whose networks log in by addresses that open the game
        context_.platform->application->invoked.add(base::on<&SOMAController::invoked>(this));
        context_.platform->application->activated.add(base::on<&SOMAController::activated>(this));
    }
    return readStatus(ask("initializeLibrary", {toSDK(settings)}), SOMASocialNetwork::ALL);
}

bool SOMAController::supports(const SOMAOperation& operation) const {
    return operation.kit == SOMAOperation::Kit::phones ||
           (operation.kit == SOMAOperation::Kit::ios && hub::ValtaraExtensionContext::isIOS(*context_.platform));
}

base::Value SOMAController::ask(const char* function, base::Value::List arguments) {
    arguments.insert(arguments.begin(), std::to_string(calls_++));
    if (!context_.platform->device.isPhone()) return answerWithoutNetworks(function);
    return open_ ? extension_->ask(function, arguments) : base::Value();
}

void SOMAController::call(const SOMAOperation& operation, SOMASocialNetwork network, base::Value::List arguments, Answered answered) {
    platform::Timers& timers = *context_.platform->timers;
    const frame::Awaited<SOMAResult> answer(timers, operation.patience, std::move(answered), {SOMAStatus::NETWORK_ERROR});
    const auto take = std::make_shared<platform::GameFunction>([answer, network](const base::Value::List& results) {
        base::guard("answer of a network", [&] { answer(readResult(results, network)); });
    });
    waiting_.insert_or_assign(std::to_string(calls_), Waiting{answer, take, operation.patience});
    if (!supports(operation)) return ++calls_, answer.soon(timers, {SOMAStatus::OPERATION_NOT_SUPPORTED});
    for (base::Value& argument : arguments) argument = toSDK(argument);
    arguments.push_back(take);
    const SOMAStatus atOnce = readStatus(ask(operation.name, std::move(arguments)), network);
    if (!atOnce.goesOn()) answer.soon(timers, {atOnce});
}

void SOMAController::boxChanged() {
    const bool somebodyReads = context_.platform->dialogs->current();
    for (const auto& [id, waiting] : waiting_)
        waiting.answer.waitAnew(*context_.platform->timers, somebodyReads ? patienceWithPeople : waiting.patience);
}

void SOMAController::heard(const std::string& code, const std::string& level) {
    if (code == resultsAreThere) return fetchResults(level);
    const std::optional<SOMACompleteEvent> event = SOMACompleteEvent::read(code, level);
    if (!event) return context_.log->info("ERROR unsupported statusEvent type, code = " + code + "!", this);
    completed.call(*event);
}

// They come while the SDK is asked for them.
void SOMAController::fetchResults(const std::string& call) {
    const auto waiting = waiting_.extract(call);
    extension_->tell("retrieveResult", {call, waiting ? base::Value(waiting.mapped().take) : base::Value()});
}

void SOMAController::invoked(const std::string& reason, const base::Value::List& arguments) {
    if (reason != "openUrl" || arguments.empty()) return;
    const auto text = [&](std::size_t at) { return at < arguments.size() && arguments[at].isText() ? arguments[at] : base::Value(); };
    extension_->tell("handleOpenURL", {text(0), text(1), arguments.size() > 2 ? arguments[2] : base::Value()});
}

void SOMAController::activated() {
    becomesActive_ = context_.platform->timers->after(0, [this] { extension_->tell("didBecomeActive"); });
}

}  // namespace social
