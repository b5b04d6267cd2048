/*
 * Offers to play or to switch the Facebook account, with texts, bonus and visible buttons chosen
 * by the login state. `show` stores both callbacks before it opens the page, and the buttons lead
 * to them. Play runs its callback directly; the other waits until the account call has reported
 * back and a refresh of the game has completed.
 */
#include "screens/mobile_landing_page.h"

#include "clips/control_harness.h"
#include "commands/player_values.h"
#include "commands/server_communication_manager.h"
#include "social/isocial_networks.h"

namespace screens {

MobileLandingPage::MobileLandingPage(game::CorvaneContext& context) : Popup(context, {.id = "popup_landing_page", .slides = false}) {
    // The third entry is asked when the buttons are connected, and hides the button if it says no.
    // Play has none and so shows whenever it is connected.
    buttons_ = {
        {"s_landing_page_play", [this] { play_(); }},
        {"s_landing_page_fb_connect", [this] { switchAccount(); }, [this] { return showsFacebook(); }},
    };
}

void MobileLandingPage::show(game::CorvaneContext& context, base::Callback<void()> play, base::Callback<void()> loggedIn) {
    MobileLandingPage& page = getInstance(context);
    page.play_ = std::move(play);
    page.loggedIn_ = std::move(loggedIn);
    page.open();
}

// Without a listener for the login key there is no button. A player who is logged in sees it only
// where the content allows disconnecting.
bool MobileLandingPage::showsFacebook() const {
    return context_.dispatcher->hasKeyListener("login.facebook") &&
           (!context_.nativeShell->social->isFacebookLoggedIn() ||
            context_.metaData->getConstantsBoolean("c_landing_page_show_fb_disconnect"));
}

void MobileLandingPage::initEveryTime() {
    addToContainer(*context_.introLayer);
    const content::MetaData& content = *context_.metaData;
    const bool loggedIn = context_.nativeShell->social->isFacebookLoggedIn();
    if (loggedIn) setTextField("s_landing_page_fb_connect", "s_landing_page_fb_disconnect");
    if (!showsFacebook()) centerButtons({"s_landing_page_play"});

    // The invitation is for players who are logged out. The bonus also needs claims left: with a
    // maximum of 1 it shows at 0 claims and not at 1.
    const bool invites = !loggedIn && showsFacebook();
    const bool hasBonus = invites && context_.playerDataPersistence->getPlayerScalar("ps_facebook_connect_bonus_claim") <
                                         content.getConstantsNumber("c_facebook_connect_bonus_max_claim");
    clips::ViewUtils::showChild(clip(), "s_landing_page_fb_desc", invites);
    clips::ViewUtils::showChild(clip(), "component_landing_page_bonus", hasBonus);
    if (hasBonus)
        setTextField("txt_bonus_qty", context_.localization->amountOf(context_.scalarUtil->getUnitForScalar(
                                                                          content.getConstantsString("c_facebook_connect_bonus_reward")),
                                                                      content.getConstantsNumber("c_facebook_connect_bonus_amount")));
}

// What the player has done so far belongs to the account that did it.
void MobileLandingPage::switchAccount() {
    commands::CommandQueue& queue = context_.serverCommunicationManager->commandQueue;
    // Held until the function returns, so it spans both the sending and the call to the network.
    const auto pass = queue.pass();
    queue.sendQueuedCommands();
    // The listener is added once the network has answered, so a refresh that completed before
    // doesn't count as the new session.
    const auto switched = [this] { context_.systemContext.viewHarness->addKeyListener("game_refresh_complete", [this] { loggedIn_(); }); };
    if (context_.nativeShell->social->isFacebookLoggedIn())
        context_.nativeShell->social->logoutOfFBNetwork(switched);
    else
        context_.nativeShell->social->facebookConnect(switched, {});
}

}  // namespace screens
