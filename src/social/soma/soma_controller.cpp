#include "social/soma/soma_controller.h"

#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "frame/system_context.h"
#include "platform/game_function.h"

namespace social {
namespace {

constexpr const char* resultsAreThere = "executeAsyncCallback";

}  // namespace

SOMAController::SOMAController(frame::SystemContext& context)
    : context_(context),
      extension_(std::make_shared<hub::ValtaraExtensionContext>(
          *context.platform, hub::socialBuild,
          hub::ValtaraExtensionContext::Settings{.extensionID = EXTENSION_ID, .logSource = "SOMAController"})) {}

SOMAController::~SOMAController() {
    for (const auto& [id, waiting] : waiting_) waiting.answer.forget();
    extension_->status.remove(base::on<&SOMAController::heard>(this));
    context_.platform->application->invoked.remove(base::on<&SOMAController::invoked>(this));
    context_.platform->application->activated.remove(base::on<&SOMAController::activated>(this));
}

SOMAStatus SOMAController::initializeLibrary(const base::Value& settings) {
    if (!open_) open_ = base::guard(EXTENSION_ID, [this] { extension_->initialize(); });
    if (!open_) return SOMAStatus::OPERATION_NOT_SUPPORTED;
    extension_->status.add(base::on<&SOMAController::heard>(this));
    if (base::contains(context_.platform->device.manufacturer, "iOS")) {  // whose networks log in by addresses that open the game
        context_.platform->application->invoked.add(base::on<&SOMAController::invoked>(this));
        context_.platform->application->activated.add(base::on<&SOMAController::activated>(this));
    }
    return readStatus(ask("initializeLibrary", {toSDK(settings)}), SOMASocialNetwork::ALL);
}

base::Value SOMAController::ask(const char* function, base::Value::List arguments) {
    arguments.insert(arguments.begin(), std::to_string(calls_++));
    base::Value answer;
    if (open_) base::guard(function, [&] { answer = extension_->call(function, arguments); });
    return answer;
}

void SOMAController::call(const SOMAOperation& operation, SOMASocialNetwork network, base::Value::List arguments, Answered answered) {
    platform::Timers& timers = *context_.platform->timers;
    const std::string id = std::to_string(calls_);
    const frame::Awaited<SOMAResult> answer(timers, operation.patience, std::move(answered), {SOMAStatus::NETWORK_ERROR});
    waiting_.insert_or_assign(id, Waiting{answer, network});
    for (base::Value& argument : arguments) argument = toSDK(argument);
    const SOMAStatus atOnce = readStatus(ask(operation.name, std::move(arguments)), network);
    if (!atOnce.goesOn()) answer.soon(timers, {atOnce});
}

// The results come while the SDK is asked for them.
void SOMAController::heard(const std::string& code, const std::string& level) {
    if (code != resultsAreThere) return context_.log->info(code + ": " + level, this);
    auto waiting = waiting_.extract(level);
    const auto take = [&](const base::Value::List& results) {
        if (!waiting.empty())
            base::guard("answer of a network", [&] { waiting.mapped().answer(readResult(results, waiting.mapped().network)); });
    };
    extension_->call("retrieveResult", {level, std::make_shared<platform::GameFunction>(take)});
}

void SOMAController::invoked(const std::string& reason, const base::Value::List& arguments) {
    if (reason != "openUrl" || arguments.empty()) return;
    const auto text = [&](std::size_t at) { return at < arguments.size() && arguments[at].isText() ? arguments[at] : base::Value(); };
    extension_->call("handleOpenURL", {text(0), text(1), arguments.size() > 2 ? arguments[2] : base::Value()});
}

void SOMAController::activated() {
    becomesActive_ = context_.platform->timers->after(0, [this] { extension_->call("didBecomeActive", {}); });
}

}  // namespace social
