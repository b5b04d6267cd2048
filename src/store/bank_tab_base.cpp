#include "store/bank_tab_base.h"

#include "assets/asset_groups.h"
#include "clips/find_child.h"
#include "content/rows/store_rows.h"
#include "services/iin_app_purchase_manager.h"
#include "shell/inative_shell.h"
#include "store/popup_bank.h"

namespace store {

using clips::FindChild::byName;
using screens::ScreenArt;

BankTabBase::BankTabBase(PopupBank& bank) : BankTabBase(bank, bank.logLocationCaller) {}

BankTabBase::BankTabBase(screens::ClipEventHandler& popup, const std::string& location)
    : UITabWindowBase(popup), location_(location), countdown_(context_) {}

void BankTabBase::initEveryTime() {
    showSaleDisplay({});
    say({});
    auto* const manager = context_.nativeShell->getInAppPurchaseManager();
    if (!manager) return say("s_bank_no_store");
    if (!manager->getProducts() && context_.envKey() == "ia") return setupProducts();  // a server for trials, whose store never answers
    if (!manager->getProducts()) spinner_ = context_.assetGroups->showSpinner(assets::Spinner::plain);
    manager->whenProductsAreKnown(base::on<&BankTabBase::productsReceived>(this));
}

void BankTabBase::productsReceived() {
    if (!clip()) return;  // another tab shows by now
    spinner_ = nullptr;
    setupProducts();
}

void BankTabBase::removeConnections() {
    spinner_ = nullptr;
    countdown_.stop();
}

void BankTabBase::showSaleDisplay(std::string_view header, std::string_view timerCaption, std::int64_t end) {
    for (const char* part : {"bg_bank_sale", "anim_bank_sale"}) ScreenArt::showDob(byName(part, clip()), !header.empty());
    for (const char* part : {"s_sale", "s_bundle_limited_time"}) ScreenArt::showDob(byName(part, clip()), header == part);
    ScreenArt::showDob(byName("sale_timer", clip()), end > 0);
    countdown_.stop();
    if (end <= 0) return;
    setTextField("s_sale_timer", timerCaption);
    countdown_.start(end, base::on<&BankTabBase::updateTimer>(this), base::on<&BankTabBase::close>(this));
}

void BankTabBase::say(std::string_view text) const { setTextField("txt_bank_message", text); }

void BankTabBase::handlePurchaseClicked(const content::InAppPurchaseVO& row, bool showsSale, base::Callback<void()> unsold) const {
    context_.log->info(".buyProduct - " + row.productId, this);
    context_.nativeShell->getInAppPurchaseManager()->buyProduct(row.productId, location_, showsSale, std::move(unsold));
}

}  // namespace store
