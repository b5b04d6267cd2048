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
// Whoever is new finds by himself what is for sale.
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
bool gachaMachine(const World& world) {
    const store::GachaMachineController& machine = world.room<store::GachaMachineController>();
    return machine.ableToShowGachaHUDButton() && machine.getGachaMachinePopupShown();
}
bool announcement(const World& world) {
    screens::MultiPurposePopupModel& model = world.room<screens::MultiPurposePopupModel>();
    return model.canPopupBeShown(model.getMultiPurposeShownItem());
}
bool webBundle(const World& world) { return world.webVersion && world.room<store::Sales>().hasWebBundleDeal(); }
// "20300131:1": it has shown by itself already.
bool newspaper(const World& world) {
    const auto shown = base::split(world.playerDataPersistence->getPlayerString("news_paper_auto_display"), ":");
    const newspaper::NewspaperModel& model = world.room<newspaper::NewspaperModel>();
    return (shown.size() != 2 || shown[1] != "1") && !model.hasShownInSession && model.canPopupBeShown();
}

// In the order of those that the content doesn't mention.
struct Offer {
    const char *kind, *popup;  // as the content calls it, and its class; the popup itself knows whether the player has seen it
    bool (*isDue)(const World&);
    const char *record = nullptr, *action = nullptr;  // for the analytics
    bool onMap = true;                                // opens there; else it finds its own time
    bool needsRow = false;                            // in the content
    bool sells = false;                               // and only to those who know the game
};
constexpr Offer offers[] = {
    {.kind = "popup_sale_event", .popup = "PopupSaleEvents", .isDue = saleEvent, .sells = true},
    {.kind = "popup_new_payer_deal", .popup = "PopupNewPayerDeal", .isDue = newPayerDeal, .sells = true},
    {.kind = "popup_rate_game", .popup = "PopupRateGame", .isDue = rateGame},
    {.kind = "popup_bank", .popup = "BankSale", .isDue = [](const World& world) { return !world.webVersion; }},
    {.kind = "popup_gacha_machine",
     .popup = "PopupGachaMachineMain",
     .isDue = gachaMachine,
     .record = "gacha_on_load",
     .action = "modal_shown"},
    {.kind = "popup_newspaper", .popup = "PopupNewsPaper", .isDue = newspaper},
    {.kind = "popup_fb_bundle_sale", .popup = "PopupFBBundleSale", .isDue = webBundle, .sells = true},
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

bool isDue(const World& world, const Offer& offer) {
    return popupOf(world, offer) && (!offer.sells || isSettled(world)) && offer.isDue(world);
}

std::vector<const Offer*> inOrderOfContent(const World& world) {
    std::vector<const Offer*> all;
    std::set<std::string_view> seen;
    const screens::PopupPriority& order = world.room<screens::PopupPriority>();
    for (const content::PopupOrderVO* row : order.getPopupsList()) {
        if (!order.canPopupBeShown(*row)) continue;
        seen.insert(row->uid);
        const auto* const named = std::ranges::find(offers, row->uid, &Offer::kind);
        if (named == std::end(offers))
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
        if (change["uid"].textView() == "tut_level_won") context_.viewMaster->game.greetOnMap(base::on<&PopupDisplayer::greet>(this));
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

// What the player has opened himself meanwhile, he knows.
bool PopupDisplayer::hasShown(const screens::IPopup& popup) const {
    return std::ranges::any_of(shown_, [&](const std::string& view) { return view.ends_with(popup.popupID); });
}

// They take turns, also from one run to the next.
bool PopupDisplayer::greet() {
    constexpr const char* last = "last_greeting";
    std::vector<const Offer*> turns = inOrderOfContent(context_);
    const auto before = std::ranges::find(turns, context_.playerDataPersistence->getPlayerString(last), &Offer::kind);
    if (before != turns.end()) std::rotate(turns.begin(), before + 1, turns.end());
    for (const auto* const one : turns) {
        if (!one->onMap || !isDue(context_, *one)) continue;
        const screens::IPopup& popup = *popupOf(context_, *one);
        if (hasShown(popup)) continue;
        open(context_, *one);
        if (!context_.viewMaster->popupShowing()) continue;
        shown_.insert(popup.popupID);  // another one may stand for it
        context_.playerDataPersistence->setPlayerString(last, one->kind, true);
        return true;
    }
    return false;
}

void PopupDisplayer::begin() {
    context_.dispatcher->removeKeyListener("show_initial_popups", base::on<&PopupDisplayer::begin>(this));
    for (const Offer& one : offers)
        if (!one.onMap && isDue(context_, one)) open(context_, one);
    const screens::ViewMaster::Game& map = context_.viewMaster->game;
    map.addMapShownCallback([this, &map] { map.greetOnMap(base::on<&PopupDisplayer::greet>(this)); });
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
