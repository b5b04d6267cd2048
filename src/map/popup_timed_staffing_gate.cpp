#include "map/popup_timed_staffing_gate.h"

#include "content/rows/level_rows.h"
#include "frame/gtimer_manager.h"
#include "frame/timer_util.h"
#include "map/locations.h"
#include "map/staffing.h"
#include "screens/popup_fake_notifications_allow_prompt.h"
#include "services/inotifications.h"
#include "social/friends.h"
#include "social/isocial_networks.h"
#include "social/social_screens.h"

namespace map {
namespace {

constexpr int seats = 3;  // that the art has
constexpr const char *one = "s_staff_1", *all = "s_staff_all";

}  // namespace

PopupTimedStaffingGate::PopupTimedStaffingGate(game::CorvaneContext& context)
    : Popup(context, {.id = "PopupTimedStaffingGate", .clip = "popup_gate_staffing", .costs = {one, all}}) {
    const auto left = [this] { return context_.staffing->emptyPlaces(*gate_); };
    buttons_ = {
        {"btn_close", [this] { leave(); }, {}, "staffing_close_click"},
        {one, [this] { hire(1, one); }, {}, "staffing_hire_click"},
        {all, [this, left] { hire(left(), all); }, [left] { return left() > 1; }, "staffing_hire_click"},
        {"s_ask", [this] { ask(); }, {}, "staffing_invite2_click"},
    };
}

void PopupTimedStaffingGate::show(game::CorvaneContext& context, std::string_view uid) {
    PopupTimedStaffingGate& popup = getInstance(context);
    context.staffing->checkGates();
    const auto* const gate = context.metaData->find<content::StaffGatesVO>(uid);
    if (!gate || popup.isOpen() || context.mapLocations->statusOf(uid) != Locations::STATUS_JUST_UNLOCKED) return;
    popup.gate_ = gate;
    context.staffing->startWaiting(*gate);
    context.audio->play("snd_level_over_success");
    popup.open();
    analytics::ZestBIEvents(context.systemContext).logStaffingGatePopupShown(gate->uid);
}

void PopupTimedStaffingGate::initEveryTime() {
    context_.dispatcher->addKeyListener(frame::GTimerManager::timeUpdateSecond, base::on<&PopupTimedStaffingGate::showTime>(this));
    context_.dispatcher->addKeyListener(Staffing::GATE_COMPLETE, base::on<&PopupTimedStaffingGate::gateOpened>(this));
    context_.dispatcher->addKeyListener("high_score_img_loaded", base::on<&PopupTimedStaffingGate::faceCame>(this));
    for (const char* button : {one, all}) {
        auto* const holder = fetchImgCont(clips::FindChild::byName<stage::Container>(button, clip()));
        clips::ViewUtils::replaceImgContainerIcon(holder, context_.scalarUtil->getImageForScalar("ps_hardCash"), *context_.assetHash);
    }
    if (!hasFriends() && !mayFindFriends()) setTextField("s_ask", "s_staffing_wait");
    emptyPlaces_ = -1;
    showTime();
}

void PopupTimedStaffingGate::removeConnections() {
    context_.dispatcher->removeKeyListener(frame::GTimerManager::timeUpdateSecond, base::on<&PopupTimedStaffingGate::showTime>(this));
    context_.dispatcher->removeKeyListener(Staffing::GATE_COMPLETE, base::on<&PopupTimedStaffingGate::gateOpened>(this));
    context_.dispatcher->removeKeyListener("high_score_img_loaded", base::on<&PopupTimedStaffingGate::faceCame>(this));
}

// A friend's own; a cook's until it is there.
std::string PopupTimedStaffingGate::pictureOf(std::string_view helper) const {
    const base::Value person = context_.room<social::Friends>().getFriendData(helper);
    const std::string face = person["imgKey"].text();
    if (context_.assetHash->has(face)) return face;
    if (!face.empty()) context_.room<social::Friends>().loadFriendProfilePic(person);
    return "img_map_staffing_mentor_big";
}

void PopupTimedStaffingGate::faceCame(const std::string&, const base::Value& face) {
    for (const std::string& helper : context_.staffing->getStaffGateStaffers(gate_->uid))
        if (context_.room<social::Friends>().getFriendData(helper)["imgKey"].text() == face.text()) return showHelpers();
}

void PopupTimedStaffingGate::showHelpers() {
    const int left = emptyPlaces_ = context_.staffing->emptyPlaces(*gate_);
    std::vector<std::string> helpers = context_.staffing->getStaffGateStaffers(gate_->uid);
    const int came = static_cast<int>(helpers.size());
    helpers.resize(std::max<std::size_t>(helpers.size(), seats));
    for (int place = 1; place <= seats; ++place) {
        auto* const window = clips::FindChild::byName<stage::Container>("staff_slot" + std::to_string(place), clip());
        const bool taken = place <= came || place > came + left;  // a gate for fewer people has its other places taken
        screens::ScreenArt::removeChild("helper", window);
        screens::ScreenArt::showDob(fetchImgCont(window), !taken);
        if (!taken || !window) continue;
        const auto helper = context_.viewMaster->makeNamedBitmap("helper", pictureOf(helpers[place - 1]), window);
        const stage::Rect room = fetchImgCont(window)->bounds(*window);
        helper->setWidth(room.width), helper->setHeight(room.height);
        helper->x = room.x, helper->y = room.y;
    }
    const auto price = [this](const char* button, int cooks) {
        setTextField("txt_amount", formatted(gate_->timerCost * cooks), clips::FindChild::byName<stage::Container>(button, clip()));
    };
    price(one, 1);
    price(all, left);
    context_.viewMaster->showDob(clips::FindChild::byName("s_staffing_one_left", clip()), left == 1);
    connectButtons();
}

void PopupTimedStaffingGate::showTime() {
    if (context_.staffing->emptyPlaces(*gate_) != emptyPlaces_) showHelpers();  // a friend has come
    const auto end = static_cast<std::int64_t>(context_.staffing->endOfWaiting(*gate_));
    setTextField("txt_staffing_timer", frame::TimerUtil::calculateRemainingTimeHMS(context_.systemContext, end));
}

bool PopupTimedStaffingGate::hasFriends() const {
    return context_.platform->page->has("PAGE.startStaffing") || context_.nativeShell->social->isFacebookLoggedIn();
}

bool PopupTimedStaffingGate::mayFindFriends() const { return context_.dispatcher->hasKeyListener("login.facebook"); }

// Who waits alone may want to hear when the gate opens.
void PopupTimedStaffingGate::leave() {
    if (hasFriends()) return slideOutThenClose();
    slideOutThenClose([this] {
        if (context_.nativeShell->notifications->canShowFakeNotificationPromptFromPopup())
            screens::PopupFakeNotificationsAllowPrompt::show(context_);
    });
}

void PopupTimedStaffingGate::ask() {
    if (!hasFriends() && !mayFindFriends()) return slideOutThenClose();
    context_.room<social::SocialScreens>().sendToFriends(social::SOMARequestType::STAFFING, gate_->uid, *this);
}

void PopupTimedStaffingGate::hire(int cooks, std::string_view button) {
    if (!context_.staffing->hire(*gate_, cooks, clips::FindChild::byName(button, clip()))) return;
    showHelpers();
    context_.staffing->checkGates();
}

void PopupTimedStaffingGate::gateOpened(const std::string&, const base::Value& gate) {
    if (gate.text() == gate_->uid) slideOutThenClose();
}

}  // namespace map
