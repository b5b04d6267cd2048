#include "game/popup_displayer.h"

#include <algorithm>
#include <set>
#include <utility>

#include "analytics/in_game_bi_tracking.h"
#include "base/text.h"
#include "base/time_source.h"
#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/popup_rows.h"
#include "frame/clock.h"
#include "frame/number_utils.h"
#include "game/corvane_context.h"
#include "newspaper/newspaper_model.h"
#include "screens/multi_purpose_popup_model.h"
#include "screens/popup_controller.h"
#include "screens/popup_priority.h"
#include "screens/view_master.h"
#include "services/iad_manager.h"
#include "shell/inative_shell.h"
#include "store/gacha_machine_controller.h"
#include "store/popup_currency_sale.h"
#include "store/sales.h"

namespace game {

using World = CorvaneContext;

struct Offer {
    const char *kind, *popup;  // as the content calls it, and its class
    bool (*isDue)(const World&);
    bool (*greets)(const World&) = [](const World&) { return true; };  // at the start, if it is due
    const char* lastSeen = nullptr;                   // the player's value that keeps the day: on the web it comes once a day
    const char *record = nullptr, *action = nullptr;  // for the analytics
    bool onMap = true;                                // opens there; else it finds its own time
    bool needsRow = false;                            // in the content, to greet
};

namespace {

bool hasReached(const World& world, const char* constant, double usual) {
    return world.viewMaster->game.highestLevel() >= world.metaData->getConstantsNumber(constant, usual);
}
bool isLearning(const World& world) { return world.nativeShell->game.isTutorialShowing(); }

// Not on all phones.
bool canPay(const World& world) { return !world.platform->device.isPhone() || world.nativeShell->getInAppPurchaseManager(); }

bool saleEvent(const World& world) {
    const content::MetaData& content = *world.metaData;
    return content.getConstantsBoolean("c_generic_sale_flag") && hasReached(world, "c_generic_sale_min_level", 3) && !isLearning(world) &&
           frame::NumberUtils::checkDateInWindowGMT(world.serverClock->curServerTimeMS(),
                                                    content.getConstantsString("c_generic_sale_start_end_date")) &&
           canPay(world);
}
bool newPayerDeal(const World& world) { return world.room<store::Sales>().hasNewPlayerDeal(); }
bool rateGame(const World& world) {
    return world.nativeShell->appStore && hasReached(world, "c_rate_game_level", 17) && !isLearning(world);
}
// The server says when: who has no free turn comes by himself.
bool gachaMachine(const World& world) {
    const store::GachaMachineController& machine = world.room<store::GachaMachineController>();
    return machine.ableToShowGachaHUDButton() && machine.getGachaMachinePopupShown();
}
bool announcement(const World& world) {
    screens::MultiPurposePopupModel& model = world.room<screens::MultiPurposePopupModel>();
    return model.canPopupBeShown(model.getMultiPurposeShownItem());
}
constexpr const char* lastWebSale = "lastSeenSalePopup";
std::string today(const World& world) { return frame::NumberUtils::dateStamp(base::Date::local(world.platform->time->sinceEpoch())); }
bool hasSeenToday(const World& world, const char* what) { return world.playerDataPersistence->getPlayerString(what) == today(world); }
void seenToday(const World& world, const char* what) { world.playerDataPersistence->setPlayerString(what, today(world), true); }
bool webBundle(const World& world) { return world.webVersion && world.room<store::Sales>().hasWebBundleDeal(); }
// "20300131:1": it comes only after a win; "20300131:2": today not at all by itself.
bool forbidsNewspaper(const World& world, std::string_view answer) {
    const auto wish = base::split(world.playerDataPersistence->getPlayerString("news_paper_auto_display"), ":");
    return wish.size() == 2 && wish[1] == answer;
}
bool newspaper(const World& world) { return !forbidsNewspaper(world, "2") && world.room<newspaper::NewspaperModel>().canPopupBeShown(); }
bool newspaperGreets(const World& world) { return !forbidsNewspaper(world, "1"); }
bool disableAds(const World& world) {
    const services::IAdManager* const ads = world.nativeShell->adManager();
    return ads && ads->hasGreeted() && world.areAdsEnabled() && canPay(world);
}

// At the start those that the content doesn't mention come in this order.
constexpr Offer offers[] = {
    {.kind = "popup_sale_event", .popup = "PopupSaleEvents", .isDue = saleEvent},
    {.kind = "popup_new_payer_deal", .popup = "PopupNewPayerDeal", .isDue = newPayerDeal, .lastSeen = "lastSeenNewPayerDeal"},
    {.kind = "popup_rate_game", .popup = "PopupRateGame", .isDue = rateGame},
    {.kind = "popup_bank", .popup = "BankSale", .isDue = [](const World& world) { return !world.webVersion; }},
    {.kind = "popup_gacha_machine",
     .popup = "PopupGachaMachineMain",
     .isDue = gachaMachine,
     .record = "gacha_on_load",
     .action = "modal_shown"},
    {.kind = "popup_disable_ads", .popup = "PopupDisableAds", .isDue = disableAds},
    {.kind = "popup_newspaper", .popup = "PopupNewsPaper", .isDue = newspaper, .greets = newspaperGreets},
    {.kind = "popup_fb_bundle_sale", .popup = "PopupFBBundleSale", .isDue = webBundle, .lastSeen = "lastSeenBundleSale"},
    {.kind = "popup_leaderboard",
     .popup = "PopupLeaderboard",
     .isDue = [](const World&) { return true; },  // it waits for the login
     .onMap = false},
    {.kind = "popup_multipurpose",
     .popup = "PopupMultipurpose",
     .isDue = announcement,
     .record = "multipopup",
     .action = "open",
     .needsRow = true},
};

constexpr const char* afterWins[] = {"popup_new_payer_deal", "popup_fb_bundle_sale", "popup_gacha_machine", "popup_newspaper"};

const Offer* offerOf(std::string_view kind) {
    const auto* const found = std::ranges::find(offers, kind, &Offer::kind);
    return found == std::end(offers) ? nullptr : found;
}

std::vector<const Offer*> inOrderOfContent(const World& world) {
    std::vector<const Offer*> all;
    std::set<std::string_view> seen;
    const screens::PopupPriority& order = world.room<screens::PopupPriority>();
    for (const content::PopupOrderVO* row : order.getPopupsList()) {
        if (!order.canPopupBeShown(*row)) continue;
        seen.insert(row->uid);
        const Offer* const named = offerOf(row->uid);
        if (!named)
            world.log->warning("PopupDisplayer: nobody knows the popup " + row->uid);
        else if (row->uid != "popup_bank" || !seen.count("popup_sale_event"))  // the event already sells what the bank has on sale
            all.push_back(named);
    }
    for (const Offer& one : offers)
        if (!one.needsRow && !seen.count(one.kind)) all.push_back(&one);
    return all;
}

}  // namespace

void PopupDisplayer::connect() {
    context_.room<screens::PopupController>().popups["BankSale"] = {"popupBank", [this](const base::Value&) { showSalePopup(); }};
    context_.dispatcher->addKeyListener("show_initial_popups", base::on<&PopupDisplayer::begin>(this));
    context_.dispatcher->addKeyListener("popup_closed",
                                        [this](const std::string&, const base::Value& view) { shown_.insert(view.text()); });
    context_.dispatcher->addKeyListener("scalar_updated", [this](const std::string&, const base::Value& change) {
        if (change["uid"].textView() == "tut_level_won")  // the next level opens right after it
            context_.clock->schedule(base::on<&PopupDisplayer::offerAfterWin>(this), 0);
    });
    context_.dispatcher->addKeyListener("ad_greeted", [this] {
        if (hasBegun_) queue(*offerOf("popup_disable_ads"));
    });
    for (const char* const key : {"friends_loaded", "high_score_img_loaded", "web_sale_available"})
        context_.dispatcher->addKeyListener(key, base::on<&PopupDisplayer::friendsCame>(this));
}

// The web has its sale once a day, when the map has its friends, even if there are none, or one more of their faces. The payment service
// may be the last to answer.
void PopupDisplayer::friendsCame() {
    if (webSaleIsDue()) context_.viewMaster->game.suggestOnMap(base::on<&PopupDisplayer::showWebSale>(this));
}

bool PopupDisplayer::webSaleIsDue() const {
    return context_.webVersion && hasReached(context_, "c_show_popups_level", 10) && !isLearning(context_) &&
           context_.room<store::Sales>().hasCurrencySale() && !context_.metaData->getConstantsBoolean("c_generic_sale_flag") &&
           !hasSeenToday(context_, lastWebSale);
}

void PopupDisplayer::showWebSale() {
    if (!webSaleIsDue()) return;
    seenToday(context_, lastWebSale);
    store::PopupCurrencySale::show(context_);
}

// What the player has opened himself meanwhile, he knows.
bool PopupDisplayer::hasShown(const screens::IPopup& popup) const {
    return std::ranges::any_of(shown_, [&](const std::string& view) { return view.ends_with(popup.popupID); });
}

// Until its turn comes the player may have opened it himself, or have bought what it offers.
void PopupDisplayer::queue(const Offer& offer) {
    const auto& popups = context_.room<screens::PopupController>().popups;
    const auto found = popups.find(offer.popup);
    if (found == popups.end()) return;
    const auto isDue = [this, &offer, &popup = found->second] {
        return !hasShown(popup) && offer.isDue(context_) &&
               !(context_.webVersion && offer.lastSeen && hasSeenToday(context_, offer.lastSeen));
    };
    const auto open = [this, &offer, &popup = found->second, isDue] {
        if (!isDue()) return;
        shown_.insert(popup.popupID);
        if (offer.lastSeen) seenToday(context_, offer.lastSeen);
        if (offer.record) analytics::InGameBITracking(context_.systemContext).trackGameAction(offer.record, offer.action);
        popup.showPopup({});
    };
    if (isDue()) offer.onMap ? context_.viewMaster->game.suggestOnMap(open) : open();
}

void PopupDisplayer::begin() {
    context_.dispatcher->removeKeyListener("show_initial_popups", base::on<&PopupDisplayer::begin>(this));
    hasBegun_ = true;
    for (const Offer* const offer : inOrderOfContent(context_))
        if (offer->greets(context_)) queue(*offer);
}

void PopupDisplayer::offerAfterWin() {
    for (const char* const kind : afterWins) queue(*offerOf(kind));
}

bool PopupDisplayer::saleIsNews() const {
    return hasReached(context_, "c_mobile_sale_popup_min_level", 14) && context_.room<store::Sales>().hasCurrencySale() &&
           !isLearning(context_) && !context_.room<store::Sales>().hasPurchasedMobileSaleItem() && canPay(context_);
}

void PopupDisplayer::showSalePopup() {
    if (saleIsNews() && !std::exchange(salePopupShown_, true)) context_.nativeShell->showInAppProducts("HARD", "mapView.showSalePopup");
}

void PopupDisplayer::checkNewsAdPopup() {
    if (!saleIsNews() || std::exchange(newsAdChecked_, true)) return;
    const auto popup = context_.room<screens::PopupController>().popups.find("NewsAdPopup");
    if (popup != context_.room<screens::PopupController>().popups.end() && !context_.webVersion &&
        context_.metaData->getConstantsBoolean("c_news_ad_popup_on"))
        popup->second.showPopup({});
}

}  // namespace game
