#include "screens/popup_rate_game.h"

#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "frame/mobile_context.h"

namespace screens {
namespace {

constexpr const char *lastShownKey = "ps_rate_game_popup_last_shown_ts", *timesPutOffKey = "ps_rate_game_popup_times_shown",
                     *doneKey = "ps_rate_game_rated_game";
constexpr int mostTimes = 4;  // then putting it off means no
constexpr double week = 604800, minute = 60;

}  // namespace

// It comes by itself. And what leads out of the game takes the place of an answer: the tap of another thumb meant that.
PopupRateGame::PopupRateGame(game::CorvaneContext& context)
    : Popup(context, {.id = "rateGame",
                      .clip = "popup_rate_game",
                      .costs = {"s_rate_game_yes", "s_rate_game_no", "s_rate_game_yes_action", "s_rate_game_no_report_issue"}}) {
    buttons_ = {
        {"btn_close", [this] { putOff(); }},
        // Do you like it?
        {"s_rate_game_yes", [this] { report("yes"), ask("yes"); }},
        {"s_rate_game_no", [this] { report("no"), ask("no"); }},
        // Yes: would you tell others?
        {"s_rate_game_yes_action", [this] { context_.nativeShell->rateMe(), report("rate", timesPutOff()), slideOutThenClose(); }},
        {"s_rate_game_yes_maybe_later", [this] { putOff(); }},
        // No: would you tell us?
        {"s_rate_game_no_report_issue", [this] { openSupport(), report("support"), slideOutThenClose(); }},
    };
}

void PopupRateGame::show(game::CorvaneContext& context) {
    PopupRateGame& popup = getInstance(context);
    commands::IPlayerDataPersistence& values = *context.playerDataPersistence;
    const double pause = popup.debug_ ? minute : context.metaData->getConstantsNumber("c_rate_game_show_again_delay", week);
    const auto now = static_cast<double>(context.serverClock->curServerTime());
    if (popup.isOpen() || values.getPlayerScalar(doneKey) == 1 || values.getPlayerScalar(lastShownKey) + pause > now) return;
    values.setPlayerScalar(lastShownKey, now, true);
    popup.open();
}

void PopupRateGame::showDebug(game::CorvaneContext& context) {
    getInstance(context).debug_ = true;
    show(context);
}

void PopupRateGame::initEveryTime() {
    ask(timesPutOff() > 0 ? "yes" : "rate_game");
    if (timesPutOff() >= mostTimes) setTextField("s_rate_game_yes_maybe_later", "s_rate_game_yes_pass");
}

void PopupRateGame::ask(const char* frame) {
    clip()->gotoAndStop(frame);
    countAsNew();
    context_.viewMaster->convertTextFields(clip());
    connectButtons();
}

void PopupRateGame::putOff() {
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    const int times = timesPutOff();
    if (times >= mostTimes) {
        values.setPlayerScalar(doneKey, 1, true);
        report("pass", mostTimes);
    } else {
        values.setPlayerScalar(timesPutOffKey, times + 1, true);
        report("later", times + 1);
    }
    slideOutThenClose();
}

void PopupRateGame::openSupport() const {
    const std::string usual = context_.systemContext.mobileContext->systemConfiguration("SUPPORT_URL_MOBILE");
    context_.platform->application->openAddress(context_.metaData->getConstantsString("c_support_mobile_url", usual));
}

void PopupRateGame::report(std::string_view choice, int timesPutOff) const {
    analytics::ZestBIEvents(context_.systemContext).logRateGameResponse(context_.maxLevel, choice, timesPutOff);
}

int PopupRateGame::timesPutOff() const { return base::toInt32(context_.playerDataPersistence->getPlayerScalar(timesPutOffKey)); }

}  // namespace screens
