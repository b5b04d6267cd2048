#include "services/in_app_purchase_manager_desktop.h"

#include "base/encoding.h"
#include "base/numbers.h"
#include "commands/player_command_manager.h"
#include "commands/server_communication_manager.h"
#include "frame/mobile_context.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"
#include "services/in_app_purchase_model.h"
#include "services/in_app_purchase_utils.h"
#include "shell/inative_shell.h"

namespace services {

InAppPurchaseManagerDesktop::InAppPurchaseManagerDesktop(game::CorvaneContext& context) : IInAppPurchaseManager(context) {
    context.log->info("This store takes no money. The player can buy whatever he wants.", this);
    context.dispatcher->addKeyListener("meta.data.ready", base::on<&InAppPurchaseManagerDesktop::newSession>(this));
    newSession();
}

// What became of purchases that the last session didn't live to hear of.
void InAppPurchaseManagerDesktop::newSession() {
    context_.viewMaster->game.addMapShownCallback(base::on<&InAppPurchaseManagerDesktop::hearLateAnswers>(this));
}

void InAppPurchaseManagerDesktop::hearLateAnswers() {
    if (commands::Journal* const journal = context_.serverCommunicationManager->commandQueue.journal())
        for (const base::Value& late : journal->takeLateAnswers().items()) judged(late["userData"].text(), late["answer"]);
}

const std::vector<std::string>* InAppPurchaseManagerDesktop::getProducts() const {
    return &context_.nativeShell->iapModel->getProductIds({"ios", "dev"});
}

std::string InAppPurchaseManagerDesktop::getPrice(std::string_view productId) const {
    const auto item = context_.nativeShell->iapModel->getItemByProductID(productId);
    return item ? item->rowData->premiumPrice : InAppPurchaseUtils::noPrice;
}

std::string InAppPurchaseManagerDesktop::getPriceFormatted(std::string_view productId) const {
    return InAppPurchaseUtils::formatPrice(context_, base::Value(getPrice(productId)).number());
}

void InAppPurchaseManagerDesktop::purchase(const std::string& productId) {
    send(context_.systemContext.mobileContext->config["testStoreReceipt"].text(), productId);
}

void InAppPurchaseManagerDesktop::send(const std::string& receipt, const std::string& productId) {
    const std::string product = "{\"productId\": " + base::writeJson(productId) + "}";
    const auto call =
        commands::PlayerCommandManager::make<commands::PLAYER_VERIFY_RECEIPT>(context_.nativeShell->appStore->name, receipt, product);
    call->userData = productId;
    verify(call, productId);
}

}  // namespace services
