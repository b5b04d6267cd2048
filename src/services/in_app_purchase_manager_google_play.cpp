#include "services/in_app_purchase_manager_google_play.h"

#include "analytics/in_game_bi_tracking.h"
#include "base/encoding.h"
#include "base/log.h"
#include "commands/player_command_manager.h"
#include "frame/mobile_context.h"
#include "game/corvane_context.h"
#include "screens/popup_system_feedback.h"
#include "services/in_app_purchase_model.h"
#include "services/in_app_purchase_utils.h"
#include "shell/inative_shell.h"

namespace services {

using analytics::InGameBITracking;

namespace {

// Some stores say why as JSON, others in plain words.
std::string wordsOf(const std::string& level) {
    try {
        return base::parseJson(level).text();
    } catch (const base::ParseError&) {
        return level;
    }
}

}  // namespace

InAppPurchaseManagerGooglePlay::InAppPurchaseManagerGooglePlay(game::CorvaneContext& context)
    : IInAppPurchaseManager(context),
      billing_(context.platform->extensions.open(extension)),
      restricted_(context.nativeShell->isAccountRestricted()) {
    if (!billing_) {
        context.log->info(".init: this phone has no store", this);
        return;
    }
    billing_->status.add([this](const std::string& code, const std::string& level) { hear(code, level); });
    context.dispatcher->addKeyListener("meta.data.ready", base::on<&InAppPurchaseManagerGooglePlay::newSession>(this));
    setUp();
}

InAppPurchaseManagerGooglePlay::~InAppPurchaseManagerGooglePlay() {
    if (billing_) billing_->status.clear();
}

// A store that fails here may work by the time when the player wants to buy something.
void InAppPurchaseManagerGooglePlay::setUp() {
    if (billing_ && !isSetUp_) isSetUp_ = billing_->tell("init", {context_.systemContext.mobileContext->config["gp-key"], false});
}

void InAppPurchaseManagerGooglePlay::hear(const std::string& code, const std::string& level) {
    if (code == "setupSucceeded") {
        ready_ = true;
        loadProducts();
    } else if (code == "productsReceived") {
        takeProducts(base::parseJson(level));
    } else if (code == "productsFailed") {
        context_.log->warning("MonetizationManagerAndroid::onProductListReceiveFailed");
    } else if (code == "purchaseSucceeded") {
        purchaseSucceeded(level);
    } else if (code == "purchaseFailed" || code == "purchaseDisabled") {
        purchaseRefused(wordsOf(level));
    } else if (code == "restored") {
        for (const base::Value& purchase : base::parseJson(level).items()) check(purchase);
    }
}

void InAppPurchaseManagerGooglePlay::loadProducts() {
    if (!ready_) return setUp();
    if (details_.size() > 0) return;
    base::Value ids = base::Value::list();
    for (const std::string& id : context_.nativeShell->iapModel->getProductIds(context_.nativeShell->iapModel->ofThisStore())) ids.push(id);
    billing_->tell("getProducts", {ids, base::Value::list()});
}

void InAppPurchaseManagerGooglePlay::takeProducts(const base::Value& details) {
    details_ = details;
    productIds_.emplace();
    for (const base::Value& product : details.items()) productIds_->push_back(product["productId"].text());
    if (productIds_->empty()) return;
    productsReceived();
    restore();
}

std::string InAppPurchaseManagerGooglePlay::getPrice(std::string_view productId) const {
    return InAppPurchaseUtils::findProductPrice(details_, productId, "productId");
}

void InAppPurchaseManagerGooglePlay::purchase(const std::string& productId) {
    if (restricted_ || !billing_) {
        context_.log->warning("IAP is restricted");
        return purchaseDenied();
    }
    if (!billing_->tell("buy", {productId})) purchaseRefused("The store has failed.");
}

// It is paid, and stays open until the game has finished it: what can't be read here, the store tells again.
void InAppPurchaseManagerGooglePlay::purchaseSucceeded(const std::string& written) {
    sold();
    base::Value purchase;
    if (!base::guard("purchaseSucceeded", [&] { purchase = base::parseJson(written); })) return restore();
    check(purchase);
    InGameBITracking(context_.systemContext)
        .trackGameAction("InAppPurchaseManagerGooglePlay._onPurchaseSucceeded", "purchase_success",
                         base::Value::record({{"message", "Waiting for server verification"}, {"package_name", purchase["packageName"]}}),
                         true);
}

void InAppPurchaseManagerGooglePlay::purchaseRefused(const std::string& why) {
    context_.log->info("_onPurchaseFailed:" + why);
    InGameBITracking(context_.systemContext)
        .trackGameAction("InAppPurchaseManagerGooglePlay._onPurchaseFailed", "purchase_failed",
                         base::Value::record({{"message", "Purchase failed event: " + why}}), true);
    purchaseFailed();
}

// What the last session has left open, its server has not judged.
void InAppPurchaseManagerGooglePlay::newSession() {
    checked_.clear();
    context_.viewMaster->game.addMapShownCallback(base::on<&InAppPurchaseManagerGooglePlay::restore>(this));
}

std::string InAppPurchaseManagerGooglePlay::getReceiptString(const base::Value& purchase) {
    return "{\"signature\": " + base::writeJson(purchase["signature"]) + ", \"signedData\": " + base::writeJson(purchase["signedData"]) +
           "}";
}

void InAppPurchaseManagerGooglePlay::check(const base::Value& purchase) {
    if (!context_.systemContext.useRealServer) return;  // it stays open until there is a server
    const std::string order = purchase["orderId"].text(), product = purchase["productId"].text(), receipt = getReceiptString(purchase);
    if (!checked_.insert(order).second) return;
    keepPromise(order, product);
    const auto settled = [this, order, product, receipt] {
        checked_.erase(order);
        billing_->tell("finish", {product, receipt});
    };
    verify(commands::PlayerCommandManager::make<commands::PLAYER_VERIFY_STORE_RECEIPT>(context_.nativeShell->appStore->name, receipt, order,
                                                                                       product, purchase, context_.systemContext.language),
           product, settled);
}

}  // namespace services
