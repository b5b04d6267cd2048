#include "game/popup_displayer.h"

#include <algorithm>
#include <functional>
#include <set>
#include <utility>

#include "analytics/in_game_bi_tracking.h"
#include "base/text.h"
#include "base/time_source.h"
#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/popup_rows.h"
#include "frame/number_utils.h"
#include "game/corvane_context.h"
#include "newspaper/newspaper_model.h"
#include "screens/multi_purpose_popup_model.h"
#include "screens/popup_controller.h"
#include "screens/popup_priority.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"
#include "store/gacha_machine_controller.h"
#include "store/popup_currency_sale.h"
#include "store/sales.h"

namespace game {
namespace {

using World = CorvaneContext;

bool hasReached(const World& world, const char* constant, double usual) {
    return world.viewMaster->game.highestLevel() >= world.metaData->getConstantsNumber(constant, usual);
}
// Whoever is new gets one greeting at a time, and none that sells.
bool isSettled(const World& world) { return hasReached(world, "c_show_popups_level", 10); }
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
bool mayTurnGacha(const World& world) { return world.room<store::GachaMachineController>().ableToShowGachaHUDButton(); }
bool gachaMachine(const World& world) {
    return mayTurnGacha(world) && world.room<store::GachaMachineController>().getGachaMachinePopupShown();
}
bool announcement(const World& world) {
    screens::MultiPurposePopupModel& model = world.room<screens::MultiPurposePopupModel>();
    return model.canPopupBeShown(model.getMultiPurposeShownItem());
}
bool hasNews(const World& world) {
    const newspaper::NewspaperModel& model = world.room<newspaper::NewspaperModel>();
    return !model.hasShownInSession && model.canPopupBeShown();
}
bool webBundle(const World& world) { return world.webVersion && world.room<store::Sales>().hasWebBundleDeal(); }
// "20300131:1": it has shown by itself already.
bool newspaper(const World& world) {
    const auto shown = base::split(world.playerDataPersistence->getPlayerString("news_paper_auto_display"), ":");
    return (shown.size() != 2 || shown[1] != "1") && hasNews(world);
}

// In the order of those that the content doesn't mention.
struct Offer {
    const char *kind, *popup;  // as the content calls it, and its class; the popup itself knows whether the player has seen it
    bool (*isDue)(const World&);
    const char *record = nullptr, *action = nullptr;  // for the analytics
    bool onMap = true;                                // opens there; else it finds its own time
    bool needsRow = false;                            // in the content
    bool (*isDueAfterWin)(const World&) = nullptr;
    bool sells = false;  // whoever is new finds it himself, on the map or in the bank
};
constexpr Offer offers[] = {
    {.kind = "popup_sale_event", .popup = "PopupSaleEvents", .isDue = saleEvent, .sells = true},
    {.kind = "popup_new_payer_deal", .popup = "PopupNewPayerDeal", .isDue = newPayerDeal, .isDueAfterWin = newPayerDeal, .sells = true},
    {.kind = "popup_rate_game", .popup = "PopupRateGame", .isDue = rateGame},
    {.kind = "popup_bank", .popup = "BankSale", .isDue = [](const World& world) { return !world.webVersion; }},
    {.kind = "popup_gacha_machine",
     .popup = "PopupGachaMachineMain",
     .isDue = gachaMachine,
     .record = "gacha_on_load",
     .action = "modal_shown",
     .isDueAfterWin = mayTurnGacha},
    {.kind = "popup_newspaper", .popup = "PopupNewsPaper", .isDue = newspaper, .isDueAfterWin = hasNews},
    {.kind = "popup_fb_bundle_sale", .popup = "PopupFBBundleSale", .isDue = webBundle, .isDueAfterWin = webBundle, .sells = true},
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
bool mayGreet(const World& world, const Offer& offer) { return !offer.sells || isSettled(world); }

// Null when there is no such popup.
const screens::IPopup* popupOf(const World& world, const Offer& offer) {
    const auto& popups = world.room<screens::PopupController>().popups;
    const auto found = popups.find(offer.popup);
    return found == popups.end() ? nullptr : &found->second;
}

void open(const World& world, const Offer& offer) {
    if (offer.record) analytics::InGameBITracking(world.systemContext).trackGameAction(offer.record, offer.action);
    popupOf(world, offer)->showPopup({});
}

// All of them, each once the one before it has closed. But nobody who is new taps his way through a row of popups: he sees the first that
// opens, and only where nothing else has greeted him since the last level. What he has opened himself meanwhile, he knows.
void greetWith(const World& world, const std::vector<const Offer*>& due, const std::function<bool(const Offer&)>& isKnown) {
    const screens::ViewMaster::Game& map = world.viewMaster->game;
    const auto opens = [&world, isKnown](const Offer* one) {
        if (isKnown(*one) || !mayGreet(world, *one) || !one->isDue(world)) return false;  // it may have waited for long
        open(world, *one);
        return world.viewMaster->popupShowing();
    };
    if (isSettled(world))
        for (const Offer* const one : due) map.addMapShownCallback([opens, one] { opens(one); });
    else
        map.addMapShownCallback([&map, due, opens] { map.greetOnMap([due, opens] { return std::ranges::any_of(due, opens); }); });
}

}  // namespace

void PopupDisplayer::connect() {
    context_.room<screens::PopupController>().popups["BankSale"] = {"popupBank", [this](const base::Value&) { showSalePopup(); }};
    context_.dispatcher->addKeyListener("show_initial_popups", base::on<&PopupDisplayer::showNextPopup>(this));
    context_.dispatcher->addKeyListener("popup_closed",
                                        [this](const std::string&, const base::Value& view) { shown_.insert(view.text()); });
    context_.dispatcher->addKeyListener("scalar_updated", [this](const std::string&, const base::Value& change) {
        if (change["uid"].textView() == "tut_level_won")
            context_.viewMaster->game.greetOnMap(base::on<&PopupDisplayer::offerAfterWin>(this));
    });
    for (const char* const key : {"friends_loaded", "high_score_img_loaded", "web_sale_available"})
        context_.dispatcher->addKeyListener(key, base::on<&PopupDisplayer::friendsCame>(this));
}

// The web has its sale once a day, when the map has its friends, even if there are none, or one more of their faces. The payment service
// may be the last to answer.
void PopupDisplayer::friendsCame() {
    if (context_.webVersion) context_.viewMaster->game.greetOnMap(base::on<&PopupDisplayer::showWebSale>(this));
}

bool PopupDisplayer::showWebSale() {
    constexpr const char* seen = "lastSeenSalePopup";
    const std::string today = frame::NumberUtils::dateStamp(base::Date::local(context_.platform->time->sinceEpoch()));
    if (!isSettled(context_) || isLearning(context_) || !context_.room<store::Sales>().hasCurrencySale() ||
        context_.metaData->getConstantsBoolean("c_generic_sale_flag") || context_.playerDataPersistence->getPlayerString(seen) == today)
        return false;
    context_.playerDataPersistence->setPlayerString(seen, today, true);
    store::PopupCurrencySale::show(context_);
    return true;
}

bool PopupDisplayer::hasShown(const screens::IPopup& popup) const {
    return std::ranges::any_of(shown_, [&](const std::string& view) { return view.ends_with(popup.popupID); });
}

bool PopupDisplayer::offerAfterWin() {
    for (const Offer& one : offers) {
        const auto* const popup = popupOf(context_, one);
        if (!one.isDueAfterWin || !popup || !mayGreet(context_, one) || !one.isDueAfterWin(context_)) continue;
        if (hasShown(*popup)) continue;
        open(context_, one);
        return true;
    }
    return false;
}

void PopupDisplayer::showNextPopup() {
    context_.log->info("showNextPopup - show initial popup ", this);
    std::vector<const Offer*> due;
    const auto offer = [&](const Offer& one) {
        if (!popupOf(context_, one) || !mayGreet(context_, one) || !one.isDue(context_)) return;
        one.onMap ? due.push_back(&one) : open(context_, one);
    };
    std::set<std::string_view> seen;
    for (const content::PopupOrderVO* row : context_.room<screens::PopupPriority>().getPopupsList()) {
        context_.log->info("Popup Id: " + row->uid);
        if (!context_.room<screens::PopupPriority>().canPopupBeShown(*row)) continue;
        seen.insert(row->uid);
        const auto* const named = std::ranges::find(offers, row->uid, &Offer::kind);
        if (named == std::end(offers))
            context_.log->warning(".offer: nobody knows the popup " + row->uid, this);
        else if (row->uid != "popup_bank" || !seen.count("popup_sale_event"))  // the event already sells what the bank has on sale
            offer(*named);
    }
    for (const Offer& one : offers)
        if (!one.needsRow && !seen.count(one.kind)) offer(one);
    greetWith(context_, due, [this](const Offer& one) { return hasShown(*popupOf(context_, one)); });
    context_.dispatcher->removeKeyListener("show_initial_popups", base::on<&PopupDisplayer::showNextPopup>(this));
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
