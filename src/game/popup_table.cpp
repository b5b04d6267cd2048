#include "game/popup_table.h"

#include "guide/grindable_goals_view.h"
#include "guide/popup_collections.h"
#include "levels/popup_coming_soon.h"
#include "levels/popup_special_land_inventroy.h"
#include "map/map_view.h"
#include "map/popup_passed_toll_gate.h"
#include "map/popup_toll_gate.h"
#include "newspaper/newspaper_event_handler.h"
#include "newspaper/newspaper_item_info_event_handler.h"
#include "newspaper/popup_news_paper.h"
#include "screens/mobile_landing_page.h"
#include "screens/popup_controller.h"
#include "screens/popup_fake_notifications_allow_prompt.h"
#include "screens/popup_mobile_credits.h"
#include "screens/popup_mobile_exit_game_confirm.h"
#include "screens/popup_mobile_settings.h"
#include "screens/popup_mobile_update.h"
#include "screens/popup_rate_game.h"
#include "screens/popup_refresh_game.h"
#include "screens/popup_tamberly_tos.h"
#include "social/popup_facebook_connect.h"
#include "social/popup_incentivized_invites_redeem.h"
#include "social/popup_incentivized_invites_share.h"
#include "social/popup_invite_friends.h"
#include "social/popup_leaderboard_fb.h"
#include "social/popup_message_center.h"
#include "social/popup_social_gifting.h"
#include "social/send_gifts_event_handler.h"
#include "store/popup_bank.h"
#include "store/popup_buy_star_tickets.h"
#include "store/popup_buy_supplies.h"
#include "store/popup_currency_sale.h"
#include "store/popup_disable_ads.h"
#include "store/popup_fb_bundle_sale.h"
#include "store/popup_gacha_machine_main.h"
#include "store/popup_multipurpose.h"
#include "store/popup_new_payer_deal.h"
#include "store/popup_sale_events.h"
#include "store/popup_store.h"
#include "store/popup_watch_and_earn.h"

namespace game {
namespace {

struct Row {
    const char *name, *id;  // of the class, and on the stack of views
    void (*show)(CorvaneContext&);
};

constexpr Row rows[] = {
    {"GrindableGoalsView", "popup_land_grindable_goals", guide::GrindableGoalsView::show},
    {"MobileLandingPage", "popup_landing_page",
     [](CorvaneContext& game) {
         const auto playOn = [&game] { screens::MobileLandingPage::getInstance(game).close(); };
         screens::MobileLandingPage::show(game, playOn, playOn);
     }},
    {"PopupBank", "popupBank", [](CorvaneContext& game) { store::PopupBank::show(game, "HARD"); }},
    {"PopupBuyStarTickets", "popup_star_ticket_purchase", [](CorvaneContext& game) { store::PopupBuyStarTickets::show(game); }},
    {"PopupBuySupplies", "popupOutOfEnergy", [](CorvaneContext& game) { store::PopupBuySupplies::show(game); }},
    {"PopupCollections", "PopupCollections", guide::PopupCollections::show},
    {"PopupComingSoon", "lastLevelPopup", levels::PopupComingSoon::show},
    {"PopupCurrencySale", "currencySalePopup", store::PopupCurrencySale::show},
    {"PopupDisableAds", "popupDisableAds", store::PopupDisableAds::show},
    {"PopupFBBundleSale", "popup_fb_bundle_sale", store::PopupFBBundleSale::show},
    {"PopupFakeNotificationsAllowPrompt", "mobilFakeUAClip",
     [](CorvaneContext& game) { screens::PopupFakeNotificationsAllowPrompt::show(game); }},
    {"PopupFacebookConnect", "fbConnect", [](CorvaneContext& game) { social::PopupFacebookConnect::show(game); }},
    {"PopupIncentivizedInvitesRedeemMobile", "popup_incentivized_invites_redeem_mobile", social::PopupIncentivizedInvitesRedeem::show},
    {"PopupIncentivizedInvitesShareMobile", "popup_incentivized_invites_mobile", social::PopupIncentivizedInvitesShare::show},
    {"PopupInviteFriends", "inviteFriends", [](CorvaneContext& game) { social::PopupInviteFriends::show(game, true); }},
    {"PopupLeaderboardFB", "popup_leaderboard_f_connect", social::PopupLeaderboardFB::show},
    {"PopupGachaMachineMain", "popup_gacha_machine", store::PopupGachaMachineMain::show},
    {"PopupMapNavigation", "popup_landnav", [](CorvaneContext& game) { game.mapView->showLands(); }},
    {"PopupMessageCenter", "messageCenterPopup", [](CorvaneContext& game) { social::PopupMessageCenter::show(game); }},
    {"PopupMobileCredits", "popupMobileCredits", screens::PopupMobileCredits::show},
    {"PopupMobileExitGameConfirm", "popup_system_quitAndroid", screens::PopupMobileExitGameConfirm::show},
    {"PopupMobileSettings", "popupMobileSettings", screens::PopupMobileSettings::show},
    {"PopupMobileUpdate", "mobileUpdateClip", [](CorvaneContext& game) { screens::PopupMobileUpdate::show(game); }},
    {"PopupMultipurpose", "popup_multipurpose", store::PopupMultipurpose::show},
    {"PopupNewPayerDeal", store::PopupNewPayerDeal::POPUP_ID, [](CorvaneContext& game) { store::PopupNewPayerDeal::show(game); }},
    {"NewsAdPopup", "newsAdPopup", store::PopupNewsAd::show},
    {"NewspaperEventHandler", "popup_bulletin_board", newspaper::NewspaperEventHandler::show},
    {"NewspaperItemInfoEventHandler", "newspaperInfoPopup", newspaper::NewspaperItemInfoEventHandler::show},
    {"PopupNewsPaper", "popup_newspaper", newspaper::PopupNewsPaper::show},
    {"PopupPassedTollGate", "passedTollGate", [](CorvaneContext& game) { map::PopupPassedTollGate::show(game); }},
    {"PopupRateGame", "rateGame", screens::PopupRateGame::show},
    {"PopupRefreshGame", "GameUpdateEventHandler", screens::PopupRefreshGame::show},
    {"PopupSaleEvents", "saleEventPopup", store::PopupSaleEvents::show},
    {"PopupSocialGifting", "socialGiftingPopup", social::PopupSocialGifting::show},
    {"PopupSpecialLandInventroy", "popup_special_land_inventry", levels::PopupSpecialLandInventroy::show},
    {"PopupTamberlyTOS", "popup_system_tamberly", [](CorvaneContext& game) { screens::PopupTamberlyTOS::tryShow(game); }},
    {"SendGiftsEventHandler", "SendGiftsEventHandler", social::SendGiftsEventHandler::show},
    {"PopupTollGate", "tollGatePopup", map::PopupTollGate::show},
    {"PopupWatchAndEarn", "popupWatchAndEarn", [](CorvaneContext& game) { store::PopupWatchAndEarn::show(game, ""); }},
};

}  // namespace

std::map<std::string, screens::IPopup, std::less<>> popupTable(CorvaneContext& context) {
    std::map<std::string, screens::IPopup, std::less<>> table;
    for (const Row& row : rows) table[row.name] = {row.id, [&context, &row](const base::Value&) { row.show(context); }};
    table["PopupStore"] = {"popupStore", [&context](const base::Value& tab) { store::PopupStore::show(context, tab.text()); }};
    return table;
}

}  // namespace game
