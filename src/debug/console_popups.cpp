// The console's words for popups.
#include <algorithm>

#include "debug/popup_preview.h"
#include "debug/zestoria_debug_commands.h"
#include "game/corvane_context.h"
#include "screens/popup_rate_game.h"
#include "screens/popup_system_feedback.h"
#include "shell/inative_shell.h"

namespace debug {
namespace {

constexpr struct {
    const char *message, *image;
} feedback[] = {{"s_msg_soma_problem", ""},
                {"s_msg_gift_received_limit_reached", "img_tq_gift"},
                {"s_msg_gift_sent_limit_reached", "img_tq_gift"},
                {"s_msg_invite_requested", ""},
                {"s_msg_gift_requested", "img_tq_gift"},
                {"s_msg_gift_sent", "img_tq_gift"},
                {"s_msg_gift_request_game_community", "img_tq_gift"},
                {"s_msg_gift_request_limit_reached", "img_tq_gift"},
                {"s_payment_screen_purchase_denied", ""},
                {"s_payment_screen_cash_received", "img_cash"},
                {"s_payment_screen_coins_received", "img_coins"},
                {"s_payment_screen_purchase_failed", "img_cook_burn_icon"}};

void showFeedback(game::CorvaneContext& context) {
    screens::PopupSystemFeedback::show(context, "s_msg_gift_received_limit_reached", "img_tq_gift");
}
void showAllFeedback(game::CorvaneContext& context) {
    for (const auto& [message, image] : feedback) screens::PopupSystemFeedback::showInTurn(context, message, image);
}

// By the names of their classes, see `game/popup_table.cpp` and `popup_preview.cpp`, or with a way of their own
struct PopupWord {
    std::string_view word, popup;
    Outcome outcome = Outcome::closes;
    void (*open)(game::CorvaneContext& context) = nullptr;
};
constexpr PopupWord popupWords[] = {
    {.word = "rateGame", .open = screens::PopupRateGame::showDebug},
    {.word = "mobupdate", .open = [](game::CorvaneContext& context) { context.nativeShell->showMobileUpdate(); }},
    {.word = "systemFeedback", .open = showFeedback},
    {.word = "systemFeedbackAll", .open = showAllFeedback},
    {"gifts", "SendGiftsEventHandler"},
    {"invite", "PopupInviteFriends"},
    {"last", "PopupComingSoon"},
    {"news", "PopupNewsPaper"},
    {"pause", "PopupPause"},
    {"pracend", "PopupPracticeEnd"},
    {"staff", "PopupTimedStaffingGate"},
    {"toll", "PopupTollGate"},
    {"tollpass", "PopupPassedTollGate"},
    {"fakeua", "PopupFakeNotificationsAllowPrompt"},
    {"upgrade", "PopupStore"},
    {"store", "PopupStore"},
    {"fail", "PopupLevelFail"},
    {"lastChance", "PopupLastChance"},
    {"success", "PopupLevelSuccess"},
    {"fbconnect", "PopupFacebookConnect"},
    {"passedFriend", "PopupPassedFriend"},
    {"messagecenter", "PopupMessageCenter"},
    {"mc", "PopupMessageCenter"},
    {"start", "PopupLevelStart"},
    {"mpf", "PopupMinimumPurchase"},
    {"bank", "PopupBank", Outcome::stays},
    // Other words open these.
    {"disableAds", "PopupDisableAds"},
    {"frustration", "PopupPlayerFrustration"},
    {"newsad", "NewsAdPopup"},
    {"sale", "PopupCurrencySale"},
    {"newpayer", "PopupNewPayerDeal"},
    {"newsinfo", "NewspaperItemInfoEventHandler"},
    {"refresh", "PopupRefreshGame"},
    {"redeem invite", "PopupIncentivizedInvitesShareMobile"},
    {"redeem claim", "PopupIncentivizedInvitesRedeemMobile"},
    {"redeem success", "PopupIncentivizedInvitesSuccess"},
    {"collections", "PopupCollections"},
};

}  // namespace

Outcome ZestoriaDebugCommands::openPopup(const std::string& word) {
    const auto found = std::ranges::find(popupWords, word, &PopupWord::word);
    if (found == std::end(popupWords)) return Outcome::unknown;
    if (found->open)
        found->open(context);
    else if (!PopupPreview::showNow(context, std::string(found->popup)))
        log("There is no popup for \"" + word + "\" here.");
    return found->outcome;
}

std::string ZestoriaDebugCommands::popupNames() {
    std::vector<std::string> names;
    for (const PopupWord& popup : popupWords) names.emplace_back(popup.word);
    std::sort(names.begin(), names.end());
    return base::join(names, ", ");
}

}  // namespace debug
