#include "map/special_land_door.h"

#include "analytics/zest_bi_events.h"
#include "base/numbers.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "frame/gtimer_manager.h"
#include "frame/hashtable.h"
#include "frame/timer_util.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen_controller.h"
#include "levels/popup_special_land_inventroy.h"
#include "levels/popup_special_land_reward.h"
#include "levels/special_land_model.h"
#include "map/high_scores.h"
#include "map/hud_view.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/map_view.h"
#include "map/worlds.h"

namespace map {

SpecialLandDoor::SpecialLandDoor(game::CorvaneContext& context) : context_(context) {
    HUDView& hud = *context.hudView;
    const SpecialLocation& land = context.mapLocations->specialLocation;
    const auto timeLeft = [&context, &land] {
        return frame::TimerUtil::calculateRemainingTimeDHMS(context.systemContext, land.currentSpecialLocationExpires());
    };
    hud.lead("ui_btn_special_location", {.tap = base::on<&SpecialLandDoor::enter>(this),
                                         .open = [&land] { return land.isEnabled(); },
                                         .text = [&land] { return land.countdown(); }});
    hud.lead("hud_btn_spl_timer", {.open = [&land] { return land.isSpecialLandActive(); }, .text = timeLeft});
    hud.lead("hud_btn_spl_score", {.text = [this] { return score(); }});
    hud.lead("ui_btn_home", {.tap = [&context] { context.mapView->switchWorld({}); }});
    context.dispatcher->addKeyListener("map_shown", base::on<&SpecialLandDoor::mapShown>(this));
    context.dispatcher->addKeyListener(frame::GTimerManager::timeUpdateSecond, base::on<&SpecialLandDoor::watch>(this));
}

// The best results of all feasts.
std::string SpecialLandDoor::score() const {
    double sum = 0;
    for (const content::LevelsVO* level : context_.metaData->all<content::LevelsVO>())
        if (context_.worlds->isInCurrentWorldLevel(level) && level->roundSeq == 1)
            sum += context_.highScores->getUserSpecialLandHighScore(context_.mapLocations->specialLocation.feastOf(*level));
    return context_.viewMaster->getNumberFormatter().number(sum);
}

// Once the land has closed, its button shows what is left of it.
void SpecialLandDoor::enter() {
    const SpecialLocation& land = context_.mapLocations->specialLocation;
    if (!land.isSpecialLandActive()) return levels::PopupSpecialLandInventroy::show(context_);
    analytics::ZestBIEvents(context_.systemContext).logSpecialLevel("hud_icon_click", context_.currLevel);
    context_.mapView->switchWorld(land.getSpecialLandName());
}

void SpecialLandDoor::mapShown() {
    const levels::SpecialLandModel& feasts = *context_.kitchenController->feasts;
    if (!feasts.landCompleteReward().empty()) context_.mapEvents->addMapShownCallback(base::on<&SpecialLandDoor::thank>(this));
    if (const stage::Clip* const button = context_.hudView->findChildHudBottom("ui_btn_special_location")) {  // where scenes may start
        context_.animVars->setInt("special_btn_start_x", base::toInt32(button->x));
        context_.animVars->setInt("special_btn_start_y", base::toInt32(button->y));
    }
    watch();
}

void SpecialLandDoor::thank() { levels::PopupSpecialLandReward::show(context_); }

// The land may close under a popup or during a feast, too: the bag waits for the map. Whoever was away for long finds it open again, but
// his time there is over.
void SpecialLandDoor::watch() {
    const SpecialLocation& land = context_.mapLocations->specialLocation;
    const bool isHere = context_.worlds->isSpecialWorld();
    if (!isHere) sawBag_ = false;
    if (isHere && !sawBag_ && !(land.isSpecialLandActive() && land.hasBegun()))
        context_.mapEvents->addMapShownCallback(base::on<&SpecialLandDoor::showBag>(this));
}

void SpecialLandDoor::showBag() {
    if (context_.worlds->isNormalWorld()) return;  // he went home by himself
    sawBag_ = true;
    levels::PopupSpecialLandInventroy::show(context_);
}

}  // namespace map
