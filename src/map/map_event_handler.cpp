#include "map/map_event_handler.h"

#include <utility>

#include "analytics/zest_bi_events.h"
#include "base/time_source.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "frame/clock.h"
#include "frame/number_utils.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "guide/tutorial_controller.h"
#include "kitchen/kitchen_controller.h"
#include "map/locations.h"
#include "map/map_panels.h"
#include "map/map_view.h"
#include "map/popup_timed_staffing_gate.h"
#include "map/popup_toll_gate.h"
#include "newspaper/newspaper_event_handler.h"
#include "screens/popup_fake_notifications_allow_prompt.h"
#include "services/inotifications.h"
#include "shell/inative_shell.h"
#include "social/friends.h"
#include "social/isocial_networks.h"
#include "social/popup_invite_friends.h"
#include "social/popup_social_gifting.h"
#include "social/send_gifts_event_handler.h"
#include "social/social_screens.h"

namespace map {
namespace {

constexpr const char* friendsOffered = "soma_fbconnect_popup_shown";

}  // namespace

MapEventHandler::MapEventHandler(game::CorvaneContext& context)
    : context_(context), queue_(*context.platform->timers, [this] { return rests(); }) {
    context.viewMaster->game.canClickMap = [this] { return canClickMap(); };
    context.viewMaster->game.addMapShownCallback = [this](base::Callback<void()> callback) { addMapShownCallback(std::move(callback)); };
    context.viewMaster->game.suggestOnMap = [this](base::Callback<void()> callback) { suggest(std::move(callback)); };
    context.viewMaster->game.opensByItself = [this] { return queue_.calls(); };
    context.dispatcher->addKeyListener("popup_closed", [this] { queue_.popupCloses(); });
    context.dispatcher->addKeyListener("clear_kitchen", [&context] {
        if (context.viewMaster->isViewShowing("mapView")) context.dispatcher->dispatchKeyEvent("clear.kitchen");
    });
}

bool MapEventHandler::canClickMap() const { return !context_.mapView->isTruckMoving(); }

void MapEventHandler::iconClicked(std::string_view level) {
    if (!context_.mapView->makeWay()) return;
    context_.audio->play("snd_click_generic");
    context_.mapView->moveTruck(level);
}

void MapEventHandler::leadTo(const std::string& level) {
    const auto arrived = [this, level, undisturbed = holdMapShownCallbacks()] {
        if (context_.mapView->isMapInView()) iconClicked(level);  // else the player has opened something else meanwhile
    };
    context_.mapPanels->panToLevel(level, arrived);
}

void MapEventHandler::truckStopped(std::string_view level) {
    if (context_.resetting) return;
    context_.mapLocations->setLevel(level);
    if (mayOfferFriends(level)) {
        context_.scalarUtil->setScalar(friendsOffered, 1, true);
        return context_.nativeShell->social->showPopupFacebookConnect(base::on<&MapEventHandler::startLevel>(this));
    }
    if (context_.nativeShell->notifications->canShowFakeNotificationPromptFromMap())  // once in a player's life
        return screens::PopupFakeNotificationsAllowPrompt::show(context_, base::on<&MapEventHandler::startLevel>(this));
    startLevel();
}

// Once in a player's life, and never over a lesson, which would take all taps.
bool MapEventHandler::mayOfferFriends(std::string_view level) const {
    return level == context_.metaData->getConstantsString("c_fb_connect_level", "land001_lvl0003") &&
           context_.dispatcher->hasKeyListener("login.facebook") && context_.scalarUtil->getScalar(friendsOffered) != 1 &&
           !context_.nativeShell->social->facebookConnected() && context_.systemContext.isPlayerAgeQualified() &&
           !context_.tutorials->isShowing();
}

void MapEventHandler::startLevel() {
    // Where a frame takes long, the truck is there before the lesson has ended that sent it off, and the next one would be lost.
    if (context_.tutorials->isEnding()) {
        context_.clock->schedule(base::on<&MapEventHandler::startLevel>(this), 0);
        return;
    }
    context_.kitchenController->startLevel();
    context_.dispatcher->dispatchKeyEvent("truck_stopped");
}

void MapEventHandler::showGate(std::string_view gate) {
    context_.mapLocations->gateSeen = gate;
    if (context_.metaData->find<content::StaffGatesVO>(gate))
        PopupTimedStaffingGate::show(context_, gate);
    else
        PopupTollGate::show(context_);
}

bool MapEventHandler::knowsBoard() const {
    return context_.mapLocations->highestLevel() >= context_.metaData->getConstantsNumber("c_bulletin_board_min_level", 12);
}

void MapEventHandler::showBulletinBoard() {
    constexpr const char* lastRead = "last_play";
    const std::string today = frame::NumberUtils::dateStamp(base::Date::local(context_.platform->time->sinceEpoch()));
    const bool onceADay = context_.metaData->getConstantsBoolean("c_show_bulletin_board_only_once_a_day");
    if (!knowsBoard() || (onceADay && context_.scalarUtil->getString(lastRead) == today)) return;
    context_.scalarUtil->setString(lastRead, today, true);
    analytics::ZestBIEvents(context_.systemContext).logNewspaperOpen();
    context_.clock->schedule([&context = context_] { newspaper::NewspaperEventHandler::show(context); }, 0);
}

void MapEventHandler::showSocialGifting() {
    if (knowsBoard()) context_.clock->schedule([&context = context_] { social::PopupSocialGifting::show(context); }, 0);
}

void MapEventHandler::showGiftPopup() {
    const bool hasFriends = context_.room<social::SocialScreens>().hasFriends();
    if (!context_.tutorials->isShowing() && hasFriends && !context_.room<social::Friends>().getFriendsDataArray().empty())
        context_.clock->schedule([&context = context_] { social::SendGiftsEventHandler::show(context); }, 0);
}

void MapEventHandler::showInvitePopup() {
    if (!context_.tutorials->isShowing() && (context_.webVersion || !context_.nativeShell->social->getNonAppUsers().empty()))
        context_.clock->schedule([&context = context_] { social::PopupInviteFriends::show(context); }, 0);
}

// A dialog of the page covers it, too.
bool MapEventHandler::rests() const {
    const bool isCovered =
        context_.webVersion && context_.platform->above.keyListener(context_.platform->stage) != context_.platform->stage;
    return !context_.resetting && context_.viewMaster->isViewShowing("mapView", true) && !context_.mapView->isBeingBuilt() &&
           canClickMap() && !isCovered && context_.viewMaster->pictureThatLeaves.expired();
}

}  // namespace map
