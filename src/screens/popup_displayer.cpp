/*
 * Runs through the offers once, when "show_initial_popups" comes. Rooms register a function for
 * each kind in `offers`; showNextPopup calls those whose rows are in season, by rising priority,
 * and then the usual ones that haven't had their turn. The functions decide for themselves whether
 * to queue a popup, so the order of the calls is the order in which they ask for the map.
 */
#include "screens/popup_displayer.h"

#include <algorithm>
#include <set>

#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/popup_rows.h"
#include "frame/number_utils.h"
#include "game/corvane_context.h"
#include "screens/popup_rate_game.h"
#include "shell/inative_shell.h"

namespace screens {
namespace {

// Those that come also without a row in the content.
constexpr const char* usualOffers[] = {
    "popup_sale_event",  "popup_new_payer_deal", "popup_rate_game",      "popup_bank",        "popup_gacha_machine",
    "popup_disable_ads", "popup_newspaper",      "popup_fb_bundle_sale", "popup_leaderboard",
};

}  // namespace

PopupDisplayer::PopupDisplayer(game::CorvaneContext& context) : context_(context) {
    offers["popup_rate_game"] = [&context] {
        const ViewMaster::Game& game = context.viewMaster->game;
        // The level is looked at now, not when the map shows: with the fallback of 17, a player at
        // level 16 isn't asked in this run.
        if (game.highestLevel() < context.metaData->getConstantsNumber("c_rate_game_level", 17) ||
            context.nativeShell->game.isTutorialShowing())
            return;
        game.addMapShownCallback([&context] { PopupRateGame::show(context); });
    };
    context.dispatcher->addKeyListener("show_initial_popups", base::on<&PopupDisplayer::showNextPopup>(this));
}

void PopupDisplayer::showNextPopup() {
    context_.log->info("showNextPopup - show initial popup ", this);
    auto rows = context_.metaData->all<content::PopupOrderVO>();
    // Stable, so rows of equal priority keep the order of the content.
    std::stable_sort(rows.begin(), rows.end(), [](const auto* a, const auto* b) { return a->priority < b->priority; });
    std::set<std::string_view> seen;
    for (const content::PopupOrderVO* row : rows) {
        context_.log->info("Popup Id: " + row->uid);
        if (!canPopupBeShown(*row)) continue;
        seen.insert(row->uid);
        // The event already sells what the bank has on sale.
        if (row->uid != "popup_bank" || !seen.count("popup_sale_event")) offer(row->uid);
    }
    for (const char* kind : usualOffers)
        if (!seen.count(kind)) offer(kind);
    context_.dispatcher->removeKeyListener("show_initial_popups", base::on<&PopupDisplayer::showNextPopup>(this));
}

void PopupDisplayer::offer(std::string_view kind) const {
    // A kind that no room has registered is passed over silently.
    if (const auto found = offers.find(kind); found != offers.end()) found->second();
}

bool PopupDisplayer::canPopupBeShown(const content::PopupOrderVO& row) const {
    return frame::NumberUtils::checkDateInRangeGMT(context_.serverClock->curServerTimeMS(), row.startDate, row.endDate);
}

}  // namespace screens
