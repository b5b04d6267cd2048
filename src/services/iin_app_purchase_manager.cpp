#include "services/iin_app_purchase_manager.h"

#include <utility>

#include "analytics/in_game_bi_tracking.h"
#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "commands/server_errors.h"
#include "content/meta_data.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen_controller.h"
#include "screens/leave_app.h"
#include "screens/popup_system_feedback.h"
#include "screens/view_master.h"
#include "services/in_app_purchase_model.h"
#include "services/in_app_purchase_utils.h"
#include "shell/inative_shell.h"
#include "store/sales.h"

namespace services {

using analytics::InGameBITracking;

namespace {

const std::string onSale = "on_sale_";  // values of the player, by product and by order

}  // namespace

void IInAppPurchaseManager::whenProductsAreKnown(base::Callback<void()> callback) {
    if (getProducts()) return callback();
    constexpr std::int64_t limit = 10000;
    if (!base::has(waiting_, callback)) waiting_.push_back(std::move(callback));
    noProducts_ = context_.platform->timers->after(limit, [this] {
        context_.log->warning(".whenProductsAreKnown: the store doesn't say what it sells", this);
        answerWaiting();
    });
    loadProducts();
}

void IInAppPurchaseManager::productsReceived() { answerWaiting(); }

void IInAppPurchaseManager::answerWaiting() {
    noProducts_.stop();
    for (const auto& callback : std::exchange(waiting_, {})) base::guard("the store's products", callback);
}

void IInAppPurchaseManager::settle(bool sold) {
    underWay_.stop();
    if (const auto unsold = std::exchange(unsold_, nullptr); unsold && !sold) unsold();
}

void IInAppPurchaseManager::buyProduct(std::string_view productId, std::string_view caller, bool showsSale, base::Callback<void()> unsold) {
    if (underWay_.running()) return unsold();
    constexpr std::int64_t limit = 60000;  // whoever taps again after a minute means it
    unsold_ = std::move(unsold);
    if (!context_.systemContext.useRealServer) return purchaseDenied();  // nobody would bring what was paid
    underWay_ = context_.platform->timers->after(limit, [this] { settle(false); });
    caller_ = caller;
    // The server credits what the player has seen, also when the sale has ended before it hears of the purchase.
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    const std::string promised = onSale + std::string(productId);
    if (values.getPlayerScalar(promised) != showsSale) values.setPlayerScalar(promised, showsSale, true);
    purchase(std::string(productId));
}

void IInAppPurchaseManager::keepPromise(const std::string& order, const std::string& productId) {
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    if (values.getPlayerString(onSale + order).empty()) values.setPlayerScalar(onSale + order, values.getPlayerScalar(onSale + productId));
}

void IInAppPurchaseManager::verify(const commands::CommandQueue::Call& call, const std::string& productId, base::Callback<void()> settled) {
    const auto pass = std::make_shared<base::Hold>();  // commands are held back while a level plays; this one isn't
    call->onSuccess([=, this] {
        pass->reset();
        settled();
    });
    call->onSuccessDataHandler([this, productId](const base::Value& entry) { judged(productId, entry); });  // before its credits count
    call->onFailure([=, this](const base::Value& entry) {
        const int status = entry["status"].toInt();
        if (!commands::ServerErrors::isVerdict(status)) return false;
        pass->reset();
        settled();
        judged(productId, entry);
        return true;
    });
    context_.playerLoader->commands.sendPlayerCommand(call);
    *pass = context_.canDisableDelayedBatching(true);
}

void IInAppPurchaseManager::judged(const std::string& productId, const base::Value& answer) {
    constexpr int seenBefore = 922, doubtful = 923;
    const int status = answer["status"].toInt();
    if (status != 0) {
        const std::string text = base::writeJson(answer);
        context_.log->warning("InAppPurchaseCommand: Purchase Verify Fail " + productId + " " + text);
        if (isPaid())
            InGameBITracking(context_.systemContext)
                .trackError("purchase_failed", "InAppPurchaseCommandGP._purchaseFail",
                            "Receipt verification failed: " + productId + " error:" + text);
    }
    const bool received = status == 0 || status == seenBefore || status == doubtful;
    // What was paid is no longer under way: by now the store may ask about something else.
    if (!isPaid() || !underWay_.running()) settle(received);
    received ? productReceived(productId) : productUnverified();
}

void IInAppPurchaseManager::productReceived(const std::string& productId) {
    if (isPaid()) InAppPurchaseAnalytics::trackPurchase(context_, "", productId, InGameBITracking::IN_APP_PURCHASE_RECEIVED, caller_);
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    values.setPlayerString("mostRecentMonetizationDate", base::numberToText(context_.serverClock->curServerTimeMS()));
    const auto item = context_.nativeShell->iapModel->getItemByProductID(productId);
    if (!item) {  // the content doesn't sell it any more
        context_.log->warning(".productReceived: no row for " + productId, this);
        return screens::PopupSystemFeedback::showInTurn(context_, screens::PopupSystemFeedback::PBC_BUNDLE_RECEIVED);
    }
    if (item->isValidSaleItem()) context_.room<store::Sales>().trackMobileSale();
    InAppPurchaseUtils::showIAPResultPopup(context_, item->getCurrencyUID(), item->rowData->rewardBoost);
}

// The store may have taken the money all the same.
void IInAppPurchaseManager::productUnverified() {
    using screens::PopupSystemFeedback;
    constexpr double timeToReadAnAddress = 8;
    constexpr const char* icon = "img_cook_burn_icon";
    if (!isPaid()) return PopupSystemFeedback::showInTurn(context_, PopupSystemFeedback::PBC_PURCHASE_FAILED, icon);
    const auto tell = [&context = context_] {
        const std::string words = context.systemContext.text(PopupSystemFeedback::PBC_PURCHASE_REFUSED);
        const std::string address = screens::supportAddress(context),
                          whom = address.empty() ? context.systemContext.text("s_your_store") : address;
        PopupSystemFeedback::showInTurn(context, base::replaceFirst(words, "{*address*}", whom), icon, timeToReadAnAddress);
    };
    // Who cooks has no time to read, and the guests wouldn't wait. In a pause they do, and he may be about to pay again.
    const bool cooks = context_.nativeShell->game.isLevelPlaying() && !context_.kitchenController->gamePaused();
    cooks ? context_.viewMaster->game.addMapShownCallback(tell) : tell();
}

void IInAppPurchaseManager::purchaseDenied() {
    settle(false);
    screens::PopupSystemFeedback::showInTurn(context_, screens::PopupSystemFeedback::PBC_PURCHASE_DENIED);
}

void IInAppPurchaseManager::purchaseFailed() {
    settle(false);
    InAppPurchaseUtils::showIAPResultPopup(context_, "failed");
}

}  // namespace services
