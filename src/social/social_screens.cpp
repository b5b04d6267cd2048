#include "social/social_screens.h"

#include <algorithm>

#include "base/time_source.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/scalar_util.h"
#include "frame/number_utils.h"
#include "game/corvane_context.h"
#include "guide/tutorial_controller.h"
#include "map/hud_view.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/worlds.h"
#include "screens/popup_system_feedback.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"
#include "social/friends.h"
#include "social/gifts.h"
#include "social/isocial_networks.h"
#include "social/klv_services.h"
#include "social/popup_facebook_connect.h"
#include "social/popup_facebook_connect_feedback.h"
#include "social/popup_incentivized_invites_success.h"
#include "social/popup_message_center.h"
#include "social/popup_social_select_friends.h"

namespace social {

void SocialScreens::connect() {
    connectShell();
    connectMap();
    context_.playerLoader->game.showRedeemResults = [this](const base::Value::List& answers) {
        std::vector<RedeemResult> results;
        for (const base::Value& answer : answers) results.push_back(RedeemResult::from(answer));
        PopupIncentivizedInvitesSuccess::showOnMap(context_, results);
    };
}

void SocialScreens::connectShell() {
    ISocialNetworks::Popups& popups = context_.nativeShell->social->popups;
    game::CorvaneContext& context = context_;
    popups.connect = [&context](ISocialNetworks::Done finished) { PopupFacebookConnect::show(context, std::move(finished)); };
    popups.feedback = [&context](std::string_view state, ISocialNetworks::Done finished) {
        PopupFacebookConnectFeedback::show(context, state, std::move(finished));
    };
    popups.messageCenter = [&context](std::string_view tab) { PopupMessageCenter::show(context, tab); };
}

// A computer has none, and the web page has a mailbox of its own. They need the game server, too.
bool SocialScreens::hasNetworks() const { return context_.platform->device.isPhone() && context_.systemContext.useRealServer; }

bool SocialScreens::hasFriends() const { return hasNetworks() || context_.platform->page->has("PAGE.startGifting"); }

void SocialScreens::sendToFriends(SOMARequestType type, const std::string& value, screens::Page& popup) const {
    const bool isGift = type == SOMARequestType::GIFT, isStaffing = type == SOMARequestType::STAFFING;
    if (context_.platform->page->available())  // it has lists of its own
        return popup.slideOutThenClose([&page = context_.room<KLVServices>(), isStaffing, value] {
            if (!isStaffing) return void(page.startGifting("request", value));
            page.startStaffing(base::Value::record({{"templateId", "staff_request"}, {"staffingUId", value}}));
        });
    if (!context_.nativeShell->social->facebookConnected()) return context_.dispatcher->dispatchKeyEvent("login.facebook");
    const auto chosen = [this, type, isGift, isStaffing, value](const SOMAUsers& friends) {
        const auto sent = [this, isGift, isStaffing](SOMAStatus status) {
            using screens::PopupSystemFeedback;
            if (!status.reachedSomebody()) return;
            PopupSystemFeedback::show(context_, isGift ? PopupSystemFeedback::MSG_GIFT_SENT : PopupSystemFeedback::MSG_GIFT_REQUESTED,
                                      isStaffing ? "img_truck_icon" : "img_tq_gift");
        };
        context_.nativeShell->social->sendRequest(type, value, friends, base::guarded(this, sent));
    };
    popup.slideOutThenClose([this, type, chosen] { PopupSocialSelectFriends::show(context_, type, chosen); });
}

void SocialScreens::connectMap() {
    const auto leadToMail = [this](const char* button, std::function<int()> waiting = {}) {
        context_.hudView->lead(button, {.tap = [this] { PopupMessageCenter::show(context_); },
                                        .open = [this] { return hasNetworks(); },
                                        .waiting = std::move(waiting)});
    };
    leadToMail("hud_btn_soma");
    leadToMail("btn_mail", [this] { return messages_; });
    const auto leadToKey = [this](const char* button, const char* key, std::function<bool()> open) {
        context_.hudView->lead(button, {.tap = [this, key] { context_.dispatcher->dispatchKeyEvent(key); }, .open = std::move(open)});
    };
    leadToKey("gamecenter_login", "login.gamecenter",
              [this] { return context_.platform->device.name == "ios" && hasNetworks() && !context_.nativeShell->social->isGCLoggedIn(); });
    // A scene that the content has brought to the map opens it.
    leadToKey("ref_store_btn", "show_referral_store",
              [this] { return context_.mobileVersion && context_.dispatcher->hasKeyListener("show_referral_store"); });
    context_.dispatcher->addKeyListener("high_score_img_loaded", base::on<&SocialScreens::friendsCame>(this));
    context_.dispatcher->addKeyListener("soma_request_count_update", base::on<&SocialScreens::messagesCame>(this));
    context_.dispatcher->addKeyListener("map_shown", base::on<&SocialScreens::mapShown>(this));
    context_.viewMaster->game.lastGiftTime = [this](const std::string& id) { return context_.room<Gifts>().getLastGiftTimestamp(id); };
    context_.viewMaster->game.sendGift = [this](const std::string& id, const std::string& gift) { return sendGift(id, gift); };
}

void SocialScreens::messagesCame(const std::string&, const base::Value& count) {
    messages_ = static_cast<int>(count.isNone() ? context_.nativeShell->social->getMessageCenterCount() : count.toInt64());
    context_.hudView->update();
}

void SocialScreens::friendsCame() {
    if (context_.webVersion) return greetOnPage();
    greeted_ = greeted_ || showMessageCenterOncePerDay();
}

// Whoever was here all night is shown the new day's present.
void SocialScreens::greetOnPage() {
    const std::string today = frame::NumberUtils::dateStamp(base::Date::local(context_.platform->time->sinceEpoch()));
    if (greeted_ || context_.tutorials->isShowing() || context_.scalarUtil->getString("lastFirstLoginDate") == today) return;
    greeted_ = true;
    context_.mapEvents->addMapShownCallback(base::on<&map::MapEventHandler::showSocialGifting>(context_.mapEvents));
}

// Friends may have written meanwhile.
void SocialScreens::mapShown() {
    messagesCame({}, {});
    context_.mapEvents->addMapShownCallback(base::on<&SocialScreens::offerToComeBack>(this));
    const auto asked = [this] {
        messagesCame({}, {});
        if (!context_.room<Friends>().getFriendsDataArray().empty()) friendsCame();
    };
    if (context_.nativeShell->social->isFacebookLoggedIn()) context_.nativeShell->social->getCommunityRequests(base::guarded(this, asked));
}

// Who has played with an account here, and has logged out or withdrawn his permission, is asked once whether to go on with it.
void SocialScreens::offerToComeBack() {
    constexpr const char* asked = "hasShownFacebookSyncOnDesync";
    const frame::SystemContext& system = context_.systemContext;
    const ISocialNetworks& networks = *context_.nativeShell->social;
    const bool isOut = !networks.isFacebookLoggedIn() && (system.playerId == system.deviceId || !networks.isFacebookAuthorized());
    if (!hasNetworks() || !isOut || !context_.worlds->isNormalWorld() || context_.tutorials->isShowing() ||
        context_.scalarUtil->getString("syncedMobileDevices").empty() || context_.scalarUtil->getString(asked) == "true")
        return;
    context_.scalarUtil->setString(asked, "true", true);
    context_.nativeShell->social->showPopupFacebookConnect(base::guarded(this, [this] {
        if (context_.nativeShell->social->isFacebookLoggedIn()) context_.scalarUtil->setString(asked, "false", true);
    }));
}

// Only the day of the month is remembered.
bool SocialScreens::showMessageCenterOncePerDay() {
    constexpr const char* shown = "ps_last_show_message_center_date";
    const bool isEarly = context_.mapLocations->highestLevel() < context_.metaData->getConstantsNumber("c_min_soma_show_level", 7);
    if (!hasNetworks() || context_.tutorials->isShowing() || isEarly || context_.viewMaster->popupShowing()) return false;
    const double today = base::Date::local(context_.platform->time->sinceEpoch()).day;
    if (context_.scalarUtil->getScalar(shown) == today) return true;
    context_.mapEvents->suggest([&context = context_, today] {
        context.scalarUtil->setScalar(shown, today, true);
        const bool empty = context.nativeShell->social->getMessageCenterCount() == 0;
        PopupMessageCenter::show(context, empty ? PopupMessageCenter::GIFTS : PopupMessageCenter::MESSAGES);
    });
    return true;
}

// On the web the page sends it.
bool SocialScreens::sendGift(const std::string& id, const std::string& gift) const {
    if (context_.webVersion) return context_.room<KLVServices>().startGifting("send", gift, std::vector{id}) == KLVServices::STATUS_OK;
    ISocialNetworks& networks = *context_.nativeShell->social;
    SOMAUsers friends = networks.getFacebookFriendsAsSOMAUsers();
    std::erase_if(friends, [&](const auto& user) { return user->getID(SOMASocialNetwork::FACEBOOK) != id; });
    if (friends.empty()) return false;
    networks.sendRequest(SOMARequestType::GIFT, gift, friends);
    return true;
}

}  // namespace social
