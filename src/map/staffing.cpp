#include "map/staffing.h"

#include <algorithm>
#include <utility>

#include "analytics/zest_bi_events.h"
#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "frame/gtimer_manager.h"
#include "game/corvane_context.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/worlds.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"
#include "social/isocial_networks.h"
#include "store/pay.h"

namespace map {
namespace {

constexpr const char *hired = "paid", *filled = "fill";  // helpers who are no friends: the player's cooks, and those of the server

std::string listKey(std::string_view gate) { return "staff_" + std::string(gate) + "_members"; }
std::string startKey(const content::StaffGatesVO& gate) { return "start_" + gate.uid; }

}  // namespace

Staffing::Staffing(game::CorvaneContext& context) : context_(context) {
    context.dispatcher->addKeyListener(frame::GTimerManager::timeUpdateSecond, base::on<&Staffing::watch>(this));
    context.playerLoader->game.handleAcceptedStaffingRequests = [this](const base::Value& messages) {
        for (const base::Value& each : messages.items()) friendAccepted(each["message"]["data"]);
    };
    context.playerLoader->game.processAcceptedStaffRequests = [this](const base::Value& request) { friendAccepted(request); };
}

const content::StaffGatesVO* Staffing::getStaffingGateForBlockedLevelId(std::string_view level) const {
    for (const auto* gate : context_.metaData->all<content::StaffGatesVO>())
        if (gate->levelBlocked == level) return gate;
    return nullptr;
}

std::vector<std::string> Staffing::getStaffGateStaffers(std::string_view gate) const {
    return base::split(context_.playerDataPersistence->getPlayerString(listKey(gate)), ",");
}

int Staffing::emptyPlaces(const content::StaffGatesVO& gate) const {
    return std::max(0, std::max(1, gate.staffCount) - static_cast<int>(getStaffGateStaffers(gate.uid).size()));
}

bool Staffing::isComplete(const content::StaffGatesVO& gate) const {
    const double end = endOfWaiting(gate);
    return isStaffingGateFull(gate) || (end > 0 && end <= static_cast<double>(context_.serverClock->curServerTimeMS())) ||
           context_.playerDataPersistence->getPlayerScalar(gate.uid + "_timeGateComplete") == 1;  // the server may open it, too
}

// A start that lies ahead comes from a clock that was wrong. As it only ever moves back to now, the end never moves away.
void Staffing::startWaiting(const content::StaffGatesVO& gate) {
    const auto now = static_cast<double>(context_.serverClock->curServerTimeMS());
    const double start = context_.playerDataPersistence->getPlayerScalar(startKey(gate));
    if (start <= 0 || start > now) context_.playerDataPersistence->setPlayerScalar(startKey(gate), now, true);
}

// The server may count his time as well, once the content or his friends make it so.
void Staffing::standsAt(const content::StaffGatesVO& gate) {
    const std::string startOnServer = gate.uid + "_startTimeGate";
    if (context_.playerDataPersistence->getPlayerScalar(startOnServer) > 0) return;
    const content::MetaData& content = *context_.metaData;
    const bool hasFriends = context_.nativeShell->social->isFacebookLoggedIn();
    const bool counts = content.getConstantsBoolean("c_use_timed_staffing", true)
                            ? hasFriends || context_.webVersion || !getStaffGateStaffers(gate.uid).empty() ||
                                  content.getConstantsBoolean("c_not_fb_connect_with_staffing")
                            : !hasFriends;
    if (!counts) return;
    const auto now = static_cast<double>(context_.serverClock->curServerTimeMS());
    context_.playerDataPersistence->setPlayerScalar(startOnServer, now, true);
    context_.playerLoader->startTimeGate(gate.uid);
}

bool Staffing::asksForFriends() const {
    return context_.metaData->getConstantsBoolean("c_use_timed_staffing", true)
               ? !context_.metaData->getConstantsBoolean("c_not_fb_connect_with_staffing")
               : context_.nativeShell->social->isFacebookLoggedIn();
}

double Staffing::endOfWaiting(const content::StaffGatesVO& gate) const {
    constexpr double hour = 3600000;
    const double start = context_.playerDataPersistence->getPlayerScalar(startKey(gate));
    return start > 0 ? start + gate.timer * hour : 0;
}

// The request tells for which level. The gate that shows at the moment may be another one.
void Staffing::friendAccepted(const base::Value& request) {
    if (!context_.metaDataReady) return accepted_.push_back(request);
    const std::string level = request["levelId"].text(), id = request["staffMemberIdToAppend"].text();
    const auto* const gate = getStaffingGateForBlockedLevelId(level);
    if (!gate) return context_.log->error("Couldn't find staffing gate for level " + level + "; aborting adding staff.", this);
    if (id != filled) addFriend(*gate, id);
}

// Ids come from elsewhere: none may pass for several people, or for a hired cook.
void Staffing::addFriend(const content::StaffGatesVO& gate, std::string_view id) {
    const std::vector<std::string> there = getStaffGateStaffers(gate.uid);
    if (id.empty() || id == hired || base::contains(id, ",") || base::has(there, id)) return;
    add(gate, id);
}

bool Staffing::hire(const content::StaffGatesVO& gate, int cooks, const stage::DisplayObject* source) {
    constexpr const char* money = "ps_hardCash";
    return store::pay(context_, {content::ScalarUtil::buildScalarString(gate.timerCost * cooks, money)}, source, [&] {
        const int left = base::toInt32(context_.playerDataPersistence->getPlayerScalar(money));
        for (int others = cooks - 1; others >= 0; --others) {
            context_.playerLoader->staffingBuyPlayerStaffing(gate.timerCost, gate.uid, "staff_request");
            add(gate, hired);
            analytics::ZestBIEvents(context_.systemContext)
                .logBuyStaffingSlotForCash(gate.uid, gate.timerCost, left + others * gate.timerCost);
        }
    });
}

void Staffing::add(const content::StaffGatesVO& gate, std::string_view helper) {
    std::vector<std::string> all = getStaffGateStaffers(gate.uid);
    all.emplace_back(helper);
    context_.playerDataPersistence->setPlayerString(listKey(gate.uid), base::join(all, ","), true);
}

// Not in the kitchen: a level behind the gate may belong to another land.
void Staffing::watch() {
    if (!context_.metaDataReady) return;
    for (const base::Value& request : std::exchange(accepted_, {})) friendAccepted(request);
    if (!context_.viewMaster->isViewShowing("mapView")) return;
    checkGates();
    askServer();
}

// Friends may have come through another of the player's devices.
void Staffing::askServer() {
    constexpr int seconds = 30;
    if (!context_.mapLocations->activeStaffGate() || !asksForFriends() || --secondsToNextAsking_ > 0) return;
    secondsToNextAsking_ = seconds;
    context_.playerLoader->staffingGetPlayerData(base::on<&Staffing::friendsCame>(this), "full", "pending");
}

// A list, or a record whose keys tell nothing.
void Staffing::friendsCame(const base::Value& gates) {
    base::Value::List all = gates.items();
    for (const auto& [key, known] : gates.entries()) all.push_back(known);
    for (const base::Value& known : all)
        if (const auto* const gate = context_.metaData->find<content::StaffGatesVO>(known["_id"].text()))
            for (const base::Value& helper : known["staff"].items())
                if (emptyPlaces(*gate) > 0) addFriend(*gate, helper.text());
}

void Staffing::checkGates() {
    if (context_.worlds->isSpecialWorld()) return;  // nobody would see it: it waits until the player is home
    Locations& locations = *context_.mapLocations;
    for (const auto* gate : context_.metaData->all<content::StaffGatesVO>()) {
        if (locations.statusOf(gate->uid) != Locations::STATUS_JUST_UNLOCKED) continue;
        if (endOfWaiting(*gate) > 0) startWaiting(*gate);
        if (!isComplete(*gate)) continue;
        locations.openGate(*gate);
        if (isStaffingGateFull(*gate))
            analytics::ZestBIEvents(context_.systemContext).logStaffingComplete(context_.locationRow()->uid);
        else {
            context_.playerLoader->endTimeGate(gate->uid, false);
            analytics::ZestBIEvents(context_.systemContext).logTimeGateWaitComplete(context_.locationRow()->uid);
        }
        context_.dispatcher->dispatchKeyEvent(GATE_COMPLETE, gate->uid);
    }
}

}  // namespace map
