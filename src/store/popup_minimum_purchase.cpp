#include "store/popup_minimum_purchase.h"

#include "services/iin_app_purchase_manager.h"
#include "services/in_app_purchase_utils.h"
#include "social/klv_services.h"
#include "store/packs.h"
#include "store/sales.h"

namespace store {

using analytics::ZestBIEvents;

struct PopupMinimumPurchase::Currency {
    std::string_view uid, word;  // the types of its packs contain the word
    const char *bankTab, *name, *imageConstant, *image;
};

namespace {

constexpr const char* id = "popupMinimumPurchase";

}  // namespace

PopupMinimumPurchase::PopupMinimumPurchase(game::CorvaneContext& context)
    : Popup(context, {.id = id, .clip = "popup_minimum_purchase", .costs = {"btn_purchase"}}), saleEnds_(context) {
    const auto leadsToPage = [this] { return context_.webVersion && pack_ && !pointOnPage(); };
    const auto close = [this] { leave(ZestBIEvents::ACTION_MODAL_CLOSED); };
    buttons_ = {
        {"btn_close", close, {}, "PM.close"},
        {"s_minimum_purchase_earn", close, {}, "PM.close"},
        {"btn_purchase", [this] { purchase(); }, [this, leadsToPage] { return sells() && !leadsToPage(); }, "PM.buy"},
        {"s_more_options", [this] { openBank(); }, [this] { return !context_.webVersion && pack_; }, "PM.more"},
        {"s_go_to_store", [this] { goToStore(); }, leadsToPage, "PM.buy"},
    };
}

void PopupMinimumPurchase::show(game::CorvaneContext& context, const std::vector<std::string>& costs, base::Callback<void()> closed) {
    static constexpr Currency currencies[] = {
        {"ps_hardCash", "hard", "HARD", "s_minimum_purchase_hard", "c_minimum_purchase_suggestion_off_generic_image_hard",
         "img_cash_iap_3"},
        {"ps_softCash", "soft", "SOFT", "s_minimum_purchase_soft", "c_minimum_purchase_suggestion_off_generic_image_soft",
         "img_coins_iap_1"},
        {"bank_bundles", "bundle", "BUNDLE", "s_minimum_purchase_bundle", "c_minimum_purchase_suggestion_off_generic_image_bundle",
         "img_cash_iap_3"},
    };
    const std::vector<std::string> missing = context.scalarUtil->getScalarsCostDifference(costs);
    const content::Scalar shortage = missing.empty() ? content::Scalar() : content::ScalarUtil::splitScalarString(missing.back());
    const auto* const currency = std::ranges::find(currencies, shortage.uid, &Currency::uid);
    if (currency == std::end(currencies)) return context.log->info(".show: no money is missing, but \"" + shortage.uid + "\"");
    PopupMinimumPurchase& popup = getInstance(context);
    popup.currency_ = currency;
    popup.missing_ = shortage.amount;
    popup.closed_ = std::move(closed);
    popup.open();
}

std::vector<std::string> PopupMinimumPurchase::getAssetList() {
    std::vector<std::string> pictures{genericImage()};
    if (const auto pack = suggestion()) pictures.push_back(pack->rowData->image);
    return pictures;
}

std::string PopupMinimumPurchase::genericImage() const {
    return context_.metaData->getConstantsString(currency_->imageConstant, currency_->image);
}

void PopupMinimumPurchase::initEveryTime() {
    auto* const manager = context_.nativeShell->getInAppPurchaseManager();
    fill();
    if (manager && !manager->getProducts()) manager->whenProductsAreKnown(base::on<&PopupMinimumPurchase::fill>(this));
}

// As long as the store hasn't answered, and when it has nothing that fits, the button leads to the bank.
void PopupMinimumPurchase::fill() {
    if (!isOpen()) return;
    const auto text = [this](const char* key) { return context_.metaData->getStringValue(key, key); };
    const Sales& sales = context_.room<Sales>();
    pack_ = context_.metaData->getConstantsBoolean("c_minimum_purchase_suggestion_enabled", true) ? suggestion() : std::nullopt;
    if (pack_ && !(context_.webVersion ? sells() : pack_->isSold())) pack_.reset();
    message_.clear();
    const bool onSaleHere = !context_.webVersion && pack_ && pack_->isValidSaleItem() && sales.hasCurrencySale();
    const bool onSale = onSaleHere || pointOnPage();
    saleEnds_.stop();
    if (onSaleHere) saleEnds_.start(Sales::getSaleEndDate(sales.getMobileSaleDate()), {}, base::on<&PopupMinimumPurchase::fill>(this));
    clip()->gotoAndStop(!pack_ ? "bank" : onSale ? "mp_sale" : "mp");
    context_.viewMaster->convertTextFields(clip());
    connectButtons();
    centerButtons({"s_minimum_purchase_earn", "btn_purchase", "s_go_to_store", "s_more_options"}, 22);
    setTextField("s_minimum_purchase_title", text("s_minimum_purchase_title") + " " + text(currency_->name));
    setTextField("txt_missing", text("s_minimum_purchase_missing") + " " + formatted(missing_));
    setDefaultButton("s_minimum_purchase_earn");
    if (pack_) return showPack();
    setTextField("txt_amount", "s_go_to_store");
    setIcon("img_container", genericImage());
}

bool PopupMinimumPurchase::sells() const {
    return context_.webVersion ? context_.platform->page->has("PAGE.showMonetization") : !!context_.nativeShell->getInAppPurchaseManager();
}

std::optional<services::InAppPurchaseItem> PopupMinimumPurchase::suggestion() const {
    const services::InAppPurchaseModel& catalogue = *context_.nativeShell->iapModel;
    const int level = base::toInt32(context_.metaData->getConstantsNumber("c_minimum_purchase_suggestion_level", 0));
    std::optional<services::InAppPurchaseItem> last;
    int enough = 0;
    for (const auto& item : catalogue.getProductIdsByCurrecyTypeAmount(catalogue.ofThisStore())) {
        const std::size_t place = item.getCurrencyUID().find(currency_->word);
        if (place == std::string::npos || place == 0) continue;
        last = item;
        if (item.rowData->currencyAmount > missing_ && item.rowData->newPayer != "Y" && enough++ == level) break;
    }
    return last;
}

const WebOffers::PricePoint* PopupMinimumPurchase::pointOnPage() const {
    const Sales& sales = context_.room<Sales>();
    const bool onSale = context_.webVersion && pack_ && pack_->isValidSaleItem() && sales.hasCurrencySale();
    return onSale ? sales.web.currencySale.insteadOf(pack_->rowData->currencyAmount) : nullptr;
}

void PopupMinimumPurchase::showPack() {
    const content::InAppPurchaseVO& row = *pack_->rowData;
    message_ = context_.localization->amountOf(currency_->name, row.currencyAmount);
    const bool onSale = clip()->currentLabel() == "mp_sale";
    setTextField(onSale ? "txt_qty_old" : "txt_qty", message_);
    if (onSale) {
        setTextField("txt_qty_new", context_.localization->amountOf(currency_->name, row.saleCurrencyAmount));
        setTextField("txt_percent", salePercent(context_, row));
    }
    const auto* const point = pointOnPage();
    setTextField("txt_amount",
                 point ? services::InAppPurchaseUtils::formatPrice(context_, base::wholeNumber(point->price)) : pack_->priceFormatted());
    showEnergyBoost(context_, *clip(), row);
    setIcon("img_container", row.image);
    log(ZestBIEvents::ACTION_MODAL_SHOWN);
}

void PopupMinimumPurchase::purchase() {
    const auto* const point = pointOnPage();
    if (context_.webVersion && !point) return goToStore();
    log(ZestBIEvents::ACTION_MODAL_BUY_DIRECT);
    if (point)
        context_.room<Sales>().web.payOnSale(*point);
    else if (!pack_)
        return openBank();
    else
        context_.nativeShell->getInAppPurchaseManager()->buyProduct(pack_->rowData->productId, id, clip()->currentLabel() == "mp_sale");
    slideOutThenClose(std::exchange(closed_, nullptr));
}

void PopupMinimumPurchase::openBank() {
    if (pack_) log(ZestBIEvents::ACTION_MODAL_ACCEPTED);
    closed_ = nullptr;
    close();
    context_.nativeShell->showInAppProducts(currency_->bankTab, id);
}

void PopupMinimumPurchase::goToStore() {
    context_.room<social::KLVServices>().showMonetization(currency_->word);
    leave(ZestBIEvents::ACTION_MODAL_ACCEPTED);
}

void PopupMinimumPurchase::leave(const char* action) {
    log(action);
    slideOutThenClose(std::exchange(closed_, nullptr));
}

void PopupMinimumPurchase::log(const char* action) const { ZestBIEvents(context_.systemContext).logPopupInteraction(action, id, message_); }

}  // namespace store
