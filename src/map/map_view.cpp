#include "map/map_view.h"

#include <algorithm>
#include <utility>

#include "assets/asset_groups.h"
#include "assets/asset_loader.h"
#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "clips/control_harness.h"
#include "clips/recyclable.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "content/scaling.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "guide/tutorial_controller.h"
#include "levels/popup_level_start.h"
#include "map/hud_view.h"
#include "map/locations.h"
#include "map/map_control.h"
#include "map/map_event_handler.h"
#include "map/map_layout.h"
#include "map/map_level_dots.h"
#include "map/map_panels.h"
#include "map/popup_map_navigation.h"
#include "map/web_controls.h"
#include "map/worlds.h"
#include "reel/anim_control.h"
#include "reel/movie_clip_anim.h"
#include "reel/task_anim.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"

namespace map {

MapView::MapView(game::CorvaneContext& context)
    : context_(context), truck_(context), unlockShow_(context), scenes_(context), specialLandDoor_(context) {
    context.artAssetScaleFactor = panelWidth / context.gamePlayableWidth;
    context.dispatcher->addKeyListener(MapPanels::MAP_PANEL_CHANGE_EVT, base::on<&MapView::panelChanged>(this));
    context.hudView->lead("btn_landnav_off", {.tap = base::on<&MapView::showLands>(this)});
    leadWebControls(context);
    context.assetGroups->game.mapImagesShown = [this] {
        std::vector<std::string> pictures = context_.mapPanels->getMapImagesShown();
        const std::vector<MapPanel> panels = layOutMap(context_);  // the next map may have others
        if (!panels.empty()) pictures.push_back(panels[std::max(0, panelOf(panels, firstLevel()))].picture);
        return pictures;
    };
}

bool MapView::isMapInView() const { return context_.viewMaster->isViewShowing("mapView", true); }

void MapView::showMap() {
    if (std::exchange(loading_, true)) return;
    context_.systemContext.assetLoader->beginScreen();
    unpackMap();
    const auto load = [this] { context_.assetGroups->loadGroup("map", base::on<&MapView::loaded>(this), assets::Spinner::scrim); };
    if (!context_.tutorials->isEnabled()) return load();
    context_.assetGroups->loadGroup(assets::AssetGroups::TYPE_TUTORIAL, load, assets::Spinner::scrim);
}

// While its pictures come.
void MapView::unpackMap() const {
    assets::AssetLoader& loader = *context_.systemContext.assetLoader;
    loader.unpack({"hud_map_bottomRight", "map_dot_templates"});
    if (const content::LandVO* const land = context_.locationRow()) loader.unpack(land->panelAnims);
}

void MapView::loaded() {
    loading_ = false;
    context_.viewMaster->switchView("mapView", base::on<&MapView::build>(this), base::on<&MapView::hide>(this));
    context_.audio->streamMusic("music_maploop");
    context_.resetting = false;
    if (context_.worlds->isNormalWorld() || context_.mapLocations->specialLocation.isSpecialLandActive())
        context_.mapEvents->suggest(base::on<&Locations::lookForUnlocks>(context_.mapLocations));
    context_.dispatcher->dispatchKeyEvent("map_shown");
    if (context_.worlds->isNormalWorld()) context_.scalarUtil->setTutScalar("tut_map_shown", 1);
    greet();
}

// Once the title has gone: the map waits for none of this.
void MapView::greet() {
    if (!isShowing() || context_.systemContext.logo) return;
    context_.systemContext.assetLoader->unpack({"popup_lvl_start", "popup_settings", "popup_landnav"});  // one tap away
    if (!std::exchange(greeted_, true)) context_.dispatcher->dispatchKeyEvent("show_initial_popups");
}

// The first thing to see to.
const content::StarGatesVO* MapView::firstGate() const { return greeted_ ? nullptr : context_.mapLocations->activeStarGate(); }

std::string MapView::firstLevel() const {
    const content::StarGatesVO* const gate = firstGate();
    return gate ? gate->levelBlocked : context_.currLevel;
}

void MapView::build() {
    context_.nativeShell->checkMobileUpdate();
    Locations& locations = *context_.mapLocations;
    clips::ControlHarness& harness = *context_.systemContext.viewHarness;
    mapPanLayer_ = stage::Container::make("mapPanLayer");
    mapPanLayer_->y = -content::Scaling::getKitchenOffsetY(context_.systemContext);
    harness.addChild(mapPanLayer_, harness.topLayer.get());
    const auto background = clips::RecyclableSprite::make(mapPanLayer_.get(), "mapBg");
    context_.setLocationRow(locations.getLocationByLevel(context_.currLevel));

    const content::StarGatesVO* const gate = firstGate();
    if (truck_.at.empty() || context_.resetting) {  // after a restart in place somebody else may play
        const content::LevelsVO* const highest = locations.findLevelBySeq(locations.highestLevel());
        truck_.at = gate ? gate->uid : highest ? highest->uid : context_.currLevel;
    }
    context_.mapPanels->open(*background);
    panToLevel(firstLevel());
    if (!context_.mapPanels->page() && !context_.mapPanels->isPanning()) context_.mapPanels->panDirection(0);
    context_.mapControl->addMapListeners(harness, *mapPanLayer_);
    context_.hudView->connectHUD();
}

void MapView::hide() {
    if (!isShowing()) return;
    context_.dispatcher->dispatchKeyEvent("kill.map.fx");
    context_.mapEvents->dropSuggestions();
    rest();
    truck_.remove();
    context_.mapPanels->close();
    context_.viewMaster->showTopHud(false);
    std::exchange(mapPanLayer_, nullptr)->removeFromParent();
}

void MapView::panToLevel(std::string_view level) const { context_.mapPanels->panToLevel(level); }

bool MapView::stopsAt(std::string_view level) const {
    if (!context_.mapPanels->isPanning()) panToLevel(level);
    return !context_.mapPanels->isPanning();
}

void MapView::showLands() {
    const auto show = [this] { PopupMapNavigation::show(context_); };
    context_.assetGroups->loadGroup(assets::AssetGroups::TYPE_MAP_NAVIGATION, show, assets::Spinner::scrim);
}

void MapView::panelChanged() {
    truck_.park();
    if (!context_.mapPanels->isPanning()) context_.setLocationRow(context_.mapPanels->panel()->land);
    context_.hudView->update();
}

// ---- The truck

void MapView::moveTruck(std::string_view level, bool byItself) {
    if (isTruckMoving()) return;
    truck_.drive(level, [this, level = std::string(level), byItself] {
        context_.mapEvents->truckStopped(level);
        if (byItself) levels::PopupLevelStart::getInstance(context_).offer();
    });
}

void MapView::moveTruckToTollGate(const content::GateVO& gate, bool byItself) {
    if (isTruckMoving()) return;
    const auto show = [this, &gate] {
        if (context_.worlds->isNormalWorld()) context_.mapEvents->showGate(gate.uid);
    };
    if (truck_.at == gate.uid || context_.mapPanels->getPanelIndexForLevel(gate.levelBlocked) < 0) return show();
    const auto drive = [this, &gate, show] {
        if (!stopsAt(gate.levelBlocked)) return true;
        rest();
        if (!truck_.drive(gate.uid, show)) show();  // it isn't drawn
        return false;
    };
    keepBusy(0, drive, byItself);
}

bool MapView::makeWay() {
    if (busy_ && !byItself_) return false;
    context_.mapLocations->openUnseen();
    context_.mapEvents->dropSuggestions();
    rest();
    truck_.callOff();
    levels::PopupLevelStart::getInstance(context_).close();  // it would begin another level than it names
    return true;
}

// ---- What opens

void MapView::keepBusy(std::int64_t wait, base::Callback<bool()> task, bool byItself) {
    rest();
    byItself_ = byItself;
    busy_ = context_.animControl->attachAnimList(this, mapPanLayer_);
    reel::TaskAnim::make(*busy_, {.wait = wait})->addTask(std::move(task));
}

void MapView::rest() {
    if (const auto busy = std::exchange(busy_, nullptr)) busy->destroy(this);
}

bool MapView::showUnlocked(std::string_view level) {
    if (!isShowing() || context_.mapPanels->getPanelIndexForLevel(level) < 0) return false;
    unlockShow_.begin(level);
    return true;
}

std::int64_t MapView::createGateUnlockAnim(std::string_view name, const stage::Clip& gate) {
    const auto clip = context_.uiFactory->getNewMovieClip(name);
    if (!clip) return 0;
    clip->x = gate.x;
    clip->y = gate.y;
    clip->mouseEnabled = clip->mouseChildren = false;
    gate.parent()->addChild(clip);
    return reel::MovieClipAnim::make(*context_.animControl->attachAnimList(clip.get(), clip), clip, {}, {.killDob = true})->duration();
}

// ---- Worlds

void MapView::switchWorld(const std::string& world) {
    Locations& locations = *context_.mapLocations;
    const std::string before = context_.worlds->getCurrentWorld();
    locations.specialLocation.begin();
    context_.worlds->setCurrentWorld(world);
    locations.updateHighestLevel();
    const content::LevelsVO* const top = locations.findLevelBySeq(locations.highestLevel());
    if (!context_.worlds->isInCurrentWorldLevel(top)) {
        context_.worlds->setCurrentWorld(before);
        locations.updateHighestLevel();
        return context_.log->error(".switchWorld: could not locate first level for " + world, this);
    }
    locations.unlockLevel(top->uid, Locations::STATUS_UNLOCKED);
    locations.setLevel(top->uid);
    truck_.callOff();
    truck_.at.clear();
    if (!isShowing()) return showMap();
    // The scene that hides the change doesn't wait: what comes after it has to be there.
    const auto leave = [this, &locations] {
        if (!isShowing()) return;
        constexpr std::int64_t untilDark = 900, untilItIsSeen = 400;
        context_.animControl->makeProto(locations.specialLocation.getSpecialLandName() + "_trans", nullptr, context_.introLayer);
        const auto wait = [this] {
            if (isShowing()) keepBusy(untilItIsSeen, [this] { return rest(), false; });
        };
        context_.dispatcher->once("map_shown", base::guarded(this, wait));
        keepBusy(untilDark, [this] { return showMap(), false; });
    };
    keepBusy(0, [] { return true; });
    context_.assetGroups->loadGroup("map", leave, assets::Spinner::scrim);
}

}  // namespace map
