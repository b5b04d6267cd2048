#include "map/popup_toll_gate.h"

#include "commands/player_values.h"
#include "content/rows/level_rows.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/map_level_dots.h"
#include "map/worlds.h"
#include "reel/anim_control.h"
#include "reel/tweens.h"
#include "store/purchase.h"

namespace map {

PopupTollGate::PopupTollGate(game::CorvaneContext& context)
    : Popup(context,
            {.id = "tollGatePopup", .clip = "popup_map_tollgateLocked_sd", .costs = {"s_tollgate_button_buy", "s_tollgate_button_open"}}) {
    const auto enough = [this] { return context_.mapLocations->hasFuel(); };
    const auto tooFew = [enough] { return !enough(); };
    const auto canWinStars = [this, tooFew] { return tooFew() && context_.mapLocations->findLevelForStars(); };
    buttons_ = {
        {"btn_close", {}, {}, "PTG.close"},
        {"s_tollgate_button_play", [this] { winStars(); }, canWinStars, "PTG.close"},
        {"s_tollgate_button_buy", [this] { buyTokens(); }, tooFew, "PTG.get"},
        {"s_tollgate_button_open", [this] { openGate(); }, enough, "PTG.through"},
    };
}

void PopupTollGate::show(game::CorvaneContext& context) {
    if (!context.mapLocations->hasActiveStarGate() || getInstance(context).isOpen()) return;
    context.audio->play("snd_level_over_success");
    getInstance(context).open();
}

void PopupTollGate::initEveryTime() {
    setTextField("s_tollgate_title", context_.worlds->textHere("s_tollgate_title"));
    if (const content::LandVO* const land = context_.mapLocations->getLocationByLevel(gate().levelBlocked)) {
        setTextField("location_name", land->descr);
        setIcon("land_beyond", land->icon);
    }
    showTokens();
}

void PopupTollGate::showTokens() {
    const bool enough = context_.mapLocations->hasFuel();
    const double needed = gate().tokensReq;
    const store::Pack missing = context_.mapLocations->missingFuel();
    for (const auto& [part, shown] : {std::pair{"component_fuelgate_locked", !enough}, {"component_fuelgate_unlocked", enough}})
        context_.viewMaster->showDob(clips::FindChild::byName(part, clip()), shown);
    setTextField("ui_you_need_tokens", base::numberToText(missing.item.amount));
    setTextField("txt_total_locked", base::numberToText(needed));
    setTextField("txt_total_unlocked", base::numberToText(needed));
    setTextField("txt_currency_needed", formatted(missing.cost.amount));
    setIcon("img_container", context_.scalarUtil->getImageForScalar(missing.cost.uid));
    setDefaultButton(enough ? "s_tollgate_button_open" : "s_tollgate_button_buy");
    connectButtons();
    turnDial(needed > 0 ? 1 - missing.item.amount / needed : 1);
}

void PopupTollGate::turnDial(double progress) {
    auto* const dial = clips::FindChild::byName("btn_dial", clip());
    if (!dial) return;
    constexpr double full = 180, fullTurn = 600;
    reel::Rotate::make(*context_.animControl->attachAnimList(this, dial->shared()), 0, full * progress,
                       {.wait = 400, .dur = static_cast<std::int64_t>(fullTurn * progress)});
}

// They bring tokens.
void PopupTollGate::winStars() {
    slideOutThenClose([this, level = context_.mapLocations->findLevelForStars()->uid] { context_.mapEvents->leadTo(level); });
}

void PopupTollGate::buyTokens() {
    const store::Pack pack = context_.mapLocations->missingFuel();
    if (!store::buy(context_, pack)) return;
    const auto value = [this](std::string_view key) { return base::toInt32(context_.playerDataPersistence->getPlayerScalar(key)); };
    analytics::ZestBIEvents(context_.systemContext)
        .logBuyTokensForCash(base::toInt32(pack.cost.amount), value(pack.cost.uid), base::toInt32(pack.item.amount), value(pack.item.uid));
    showTokens();
    countAsNew();  // where he has bought them, the gate is opened now
}

void PopupTollGate::openGate() {
    slideOutThenClose([this, undisturbed = context_.mapEvents->holdMapShownCallbacks()] {
        context_.mapLocations->openTollGate(context_.levelDots->getGateDOB(gate().uid));
    });
}

const content::StarGatesVO& PopupTollGate::gate() const {
    static const content::StarGatesVO none;  // it has just been opened
    const content::StarGatesVO* const active = context_.mapLocations->activeStarGate();
    return active ? *active : none;
}

}  // namespace map
