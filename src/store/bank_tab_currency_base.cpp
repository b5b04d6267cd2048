#include "store/bank_tab_currency_base.h"

#include <algorithm>

#include "assets/ui_factory.h"
#include "base/numbers.h"
#include "base/text.h"
#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/rule_rows.h"
#include "services/iin_app_purchase_manager.h"
#include "services/in_app_purchase_utils.h"
#include "shell/inative_shell.h"
#include "store/packs.h"
#include "store/sales.h"

namespace store {

using clips::FindChild::byName;

namespace {

stage::Rect borderOf(stage::DisplayObject& tile) {
    auto& clip = static_cast<stage::Clip&>(tile);
    const auto* const border = clip.childByName("border");
    return border ? border->bounds(clip) : stage::Rect();
}

}  // namespace

std::vector<BankTabCurrencyBase::Item> BankTabCurrencyBase::products() const {
    std::vector<Item> items;
    const auto* const ids = context_.nativeShell->getInAppPurchaseManager()->getProducts();
    if (!ids) return items;
    for (const std::string& id : *ids)
        if (const auto item = context_.nativeShell->iapModel->getItemByProductID(id);
            item && item->getCurrencyUID() == currency_ && item->rowData->newPayer != "Y")
            items.push_back(*item);
    std::ranges::stable_sort(items, {}, [](const Item& item) { return item.rowData->sortOrder; });
    return items;
}

std::vector<std::string> BankTabCurrencyBase::getAssetList() {
    std::vector<std::string> pictures;
    const services::InAppPurchaseModel& catalogue = *context_.nativeShell->iapModel;
    for (const Item& item : catalogue.getFilteredListOfInAppPurchaseItems(catalogue.ofThisStore()))
        if (item.getCurrencyUID() == currency_) {
            pictures.push_back(item.rowData->image);
            if (!item.rowData->rewardBoost.empty())
                pictures.push_back(context_.metaData->get<content::PowerUpsVO>(item.rowData->rewardBoost).image);
        }
    return pictures;
}

void BankTabCurrencyBase::setupProducts() {
    const Sales& sales = context_.room<Sales>();
    const std::vector<Item> items = products();
    onSale_ = !context_.webVersion && sales.hasCurrencySale() && std::ranges::any_of(items, &Item::isValidSaleItem);
    double most = 0;
    screens::ScrollList::Rows tiles;
    for (const Item& item : items) {
        tiles.push_back(makeTile(item));
        if (item.isValidSaleItem()) most = std::max(most, moreInSale(*item.rowData));
    }
    constexpr double gap = 20;  // from border to border: the shadows reach beyond them
    const double shadow = tiles.empty() ? 0 : tiles[0]->displayHeight() - borderOf(*tiles[0]).height;
    list_.show(context_, byName("container_mask", clip()), tiles,
               {.columns = 3,
                .spacing = gap - shadow,
                .columnSpacing = 55,
                .padding = {.left = 47, .bottom = 50},
                .bar = {.offsetRight = 5, .offsetBottom = -35, .librarySymbol = "component_nav_scroll_button_bank"}});
    for (std::size_t i = 0; i < items.size(); ++i)
        if (auto* const button = byName<stage::Clip>("btn_purchase", static_cast<stage::Clip*>(tiles[i].get()))) {
            connectButton(*button);
            connectRowData(*button, *items[i].rowData);
        }
    say(items.empty() ? "s_bank_no_products" : "");
    if (!onSale_) return;
    showSaleDisplay("s_sale", "s_sale_timer", Sales::getSaleEndDate(sales.getMobileSaleDate()));
    setTextField("s_mobile_sale_popup_description",
                 context_.viewMaster->formatString(context_.metaData->getStringValue("s_mobile_sale_popup_description", "value"), "percent",
                                                   std::to_string(base::toInt32(most))));
}

std::shared_ptr<stage::Clip> BankTabCurrencyBase::makeTile(const Item& item) const {
    const bool holdsMore = onSale_ && item.isValidSaleItem();
    const auto tile = context_.uiFactory->getNewMovieClip(holdsMore ? "component_bank_item_sale" : tile_);
    tile->name = item.rowData->uid;
    setIcon("img_container", item.rowData->image, tile.get());
    setTextField(holdsMore ? "txt_qty_old" : "txt_qty", item.currencyAmountFormatted(), tile.get());
    setTextField("txt_label", item.priceFormatted(), byName<stage::Container>("btn_purchase", tile.get()));
    showEnergyBoost(context_, *tile, *item.rowData);
    if (holdsMore) {
        tile->gotoAndStop(currency_);
        setTextField("txt_qty_new", services::InAppPurchaseUtils::formatAmount(context_, item.rowData->saleCurrencyAmount), tile.get());
        setTextField("txt_percent", salePercent(context_, *item.rowData), addSign(*tile, "component_monetizationBurst"));
        if (base::lowerCase(item.rowData->saleBestDeal) == "y") addSign(*tile, "component_monetizationBestDeal");
    } else if (!onSale_) {
        addSigns(*tile, item);
    }
    return tile;
}

// Its 0,0 lies on the corner of the goods. It takes no taps from them.
stage::Clip* BankTabCurrencyBase::addSign(stage::Clip& tile, const char* symbol) const {
    const auto sign = context_.uiFactory->getNewMovieClip(symbol);
    if (!sign) return nullptr;
    const stage::Rect room = borderOf(tile);
    sign->x = room.x;
    sign->y = room.y;
    sign->mouseEnabled = sign->mouseChildren = false;
    context_.viewMaster->convertTextFields(sign.get());
    tile.addChild(sign);
    return sign.get();
}

void BankTabCurrencyBase::selectRowData(const content::BaseVO& row, stage::DisplayObject& object) {
    if (object.name != "btn_purchase") return;
    const auto& pack = dynamic_cast<const content::InAppPurchaseVO&>(row);
    handlePurchaseClicked(pack, onSale_ && pack.saleCurrencyAmount > 0);
}

void BankTabCurrencyBase::removeConnections() {
    BankTabBase::removeConnections();
    list_.clear();
}

void BankTabHardCurrency::addSigns(stage::Clip& tile, const Item& item) const {
    const content::InAppPurchaseVO& row = *item.rowData;
    if (row.bonusAmount > 0)
        setTextField("txt_bonus", "+" + formatted(row.bonusAmount) + " ", addSign(tile, "component_monetizationCrystalBonus"));
    if (row.mostPopular) addSign(tile, "component_monetizationPopular");
    if (row.bestDeal) addSign(tile, "component_monetizationValue");
}

}  // namespace store
