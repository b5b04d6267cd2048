#include "kitchen/kitchen_controller.h"

#include <algorithm>
#include <utility>

#include "analytics/zest_bi_events.h"
#include "assets/asset_groups.h"
#include "assets/asset_loader.h"
#include "assets/asset_manager.h"
#include "assets/asset_tracker.h"
#include "base/has.h"
#include "base/log.h"
#include "clips/recyclable.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "content/zest_const.h"
#include "frame/hashtable.h"
#include "frame/key_dispatcher.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "guide/stories.h"
#include "guide/tutorial_controller.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/hud/kitchen_hud.h"
#include "kitchen/kitchen_state_machine.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/rules/level_model.h"
#include "kitchen/rules/power_up_controller.h"
#include "levels/level_popups.h"
#include "levels/special_land_model.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/map_view.h"
#include "map/worlds.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "screens/scalar_display.h"
#include "screens/sound_switches.h"
#include "screens/view_master.h"
#include "services/iad_manager.h"
#include "shell/inative_shell.h"
#include "stage/painter.h"
#include "stage/stage.h"

namespace kitchen {
namespace {

// Each sounds as long as it works, so the switch has to reach what has begun already.
void hearMachines(const KitchenController& controller, const game::CorvaneContext& context) {
    if (controller.inKitchen())
        controller.kitchen()->machines->pauseMachineSounds(controller.gamePaused() || context.systemContext.soundsMuted);
}

}  // namespace

KitchenController::KitchenController(game::CorvaneContext& context)
    : feasts(std::make_shared<levels::SpecialLandModel>(context)),
      context_(context),
      pauses_([this](bool held) { paused(held); }),
      dims_([this](bool held) {
          if (!kitchen_ || !kitchen_->view->fxLayer) return;
          kitchen_->view->showAlphaLayer(held);
          // Coins on their way and what the chef has yet to do would lie on what has opened.
          kitchen_->view->fxLayer->visible = kitchen_->view->checkLayer->visible = !held;
      }),
      hides_([this](bool held) {
          if (kitchen_ && kitchen_->view->hudLayer) kitchen_->view->hudLayer->visible = !held;
      }) {}

void KitchenController::connect() {
    shell::INativeShell& shell = *context_.nativeShell;
    shell.backKey[shell::BackKey::kitchen] = [this] { return handleBackKey(); };
    shell.game.isLevelPlaying = [this] { return playing(); };
    shell.game.pauseLevel = [this] { pauseGame(); };
    context_.dispatcher->addKeyListener(screens::soundSwitched, base::guarded(this, [this] { hearMachines(*this, context_); }));
}

bool KitchenController::handleBackKey() {
    if (!kitchen_ || context_.tutorials->isShowing() || !context_.viewMaster->popupInstances().empty()) return false;
    if (kitchen_->hud->closePowerupMenu()) return true;
    if (kitchen_->powerUps->powerupClicked) {
        kitchen_->powerUps->stopAskingForCustomer();
        return true;
    }
    if (gamePaused()) return false;
    if (std::exchange(context_.isBoostInstantDishActive, false))
        context_.dispatcher->dispatchKeyEvent("boost.instant.dish.unselected");
    else
        pauseGame();
    return true;
}

void KitchenController::startLevel() {
    context_.mapView->lastZoomLoc = context_.mapLocations->getLocationByLevel(context_.currLevel);
    if (context_.gameState->getBoolean(content::ZestConst::KEY_SKIP_LEV_START_POPUP))  // for once
        return context_.gameState->setBoolean(content::ZestConst::KEY_SKIP_LEV_START_POPUP, false);
    // Feasts are numbered far beyond the journey, and nobody loads the art of levels that the player hasn't reached.
    const int reached = context_.metaData->get<content::LevelsVO>(context_.maxLevel).levelSeq;
    const int level = std::min(context_.mapLocations->getLevelSeq(context_.levelRow()), reached);
    if (!context_.assetMgr->bundlesAreReady(level))
        return context_.log->error(".showLevelIntro: bundles not ready for level " + std::to_string(level), this);
    if (context_.firstTime || context_.introShowing) return;
    levels::showStart(context_);
    context_.playerDataPersistence->setPlayerScalar(context_.currLevel + "_level_start", 1, false);
}

void KitchenController::init() { begin(false); }
void KitchenController::reInit() { begin(true); }

void KitchenController::begin(bool again) {
    if (context_.resetting) return;  // whoever plays next begins on the map
    const content::LevelsVO* const level = context_.levelRow();
    if (!level || !context_.mapLocations->getLocationByLevel(level->uid))
        return context_.log->error(".init: there is no level " + context_.currLevel + ", or it lies in no land", this);
    clear();
    context_.setLocationRow(context_.mapLocations->getLocationByLevel(level->uid));  // a gate may have opened another one meanwhile
    attemptCount = again ? attemptCount + 1 : 1;
    if (!build([&] { kitchen_ = std::make_shared<Kitchen>(context_, *level); })) return;
    mapQueue_ = context_.mapEvents->holdMapShownCallbacks();
    constexpr bool replay = false;  // another try isn't one
    if (context_.worlds->isSpecialWorld())
        feasts->beginRound(*level);
    else
        analytics::ZestBIEvents(context_.systemContext).logLevelStart(level->uid, level->levelSeq, replay, !activeBoosts.empty());
    build([this] { loadPictures(); });
}

// A kitchen that can't be built leads back to the map, and the bar there shows again what the player has: nothing was paid.
bool KitchenController::build(const std::function<void()>& step) {
    if (base::guard("the kitchen can't be built", step)) return true;
    destroy();
    hideStill();
    context_.scalarDisplay->updateTextField(context_.mapLocations->getLevelStartSupplyType());
    if (!context_.mapView->isShowing()) context_.mapView->showMap();
    return false;
}

void KitchenController::expect(const content::LevelsVO& level) {
    if (kitchen_ || context_.mapLocations->getLocationByLevel(level.uid) != context_.locationRow()) return;
    unpackArt();
    const auto standard = [this](const std::vector<std::string>& loaded) {
        noteBrought(loaded);
        context_.assetGroups->loadGroup(assets::AssetGroups::TYPE_KITCHEN);
    };
    base::guard("the next kitchen", [&] {
        context_.assetGroups->loadAssets(std::make_shared<Kitchen>(context_, level)->buildAssetList(), base::guarded(this, standard));
    });
}

void KitchenController::unpackArt() const {
    context_.systemContext.assetLoader->unpack(
        {"hud_kitchen", "component_order_bubble_complete", "component_meter_machine", "powerup_btn", "popup_lvl_goal"});
}

void KitchenController::noteBrought(const std::vector<std::string>& pictures) {
    broughtPictures_.insert(broughtPictures_.end(), pictures.begin(), pictures.end());
}

void KitchenController::loadPictures() {
    analytics::ZestBIEvents(context_.systemContext).logGameLoadStart("play_" + kitchen_->levelRow.uid);
    context_.systemContext.assetLoader->beginScreen();
    unpackArt();
    // Whoever leaves meanwhile isn't brought back: the answer belongs to this level.
    const auto opened = base::guarded(kitchen_.get(), [this] { open(); });
    const auto standard = [this, opened](const std::vector<std::string>& loaded) {
        noteBrought(loaded);
        context_.assetGroups->loadGroup(assets::AssetGroups::TYPE_KITCHEN, opened, assets::Spinner::scrim);
    };
    context_.assetGroups->loadAssets(kitchen_->buildAssetList(), base::guarded(kitchen_.get(), standard), assets::Spinner::scrim);
}

void KitchenController::open() {
    if (!build([this] { kitchen_->open(); })) return;
    pay();
    if (const auto still = std::exchange(still_, nullptr)) {
        context_.introLayer->addChild(still);  // the new room comes out of the old one
        reel::Fade::make(*context_.pauseAnimControl->attachAnimList(still.get(), still), 1, 0, {.dur = 300, .killDob = true});
    }
    context_.systemContext.assetLoader->unpack({"popup_lvl_pause", "test_anim_lvl_success"});
    playKitchenMusic();
    analytics::ZestBIEvents(context_.systemContext).logGameLoadEnd("play_" + kitchen_->levelRow.uid);
    context_.dispatcher->dispatchKeyEvent("kitchen_init_complete");
}

// Only now: whoever leaves while the kitchen is being loaded, or loses the page, has lost nothing.
void KitchenController::pay() {
    const content::LevelsVO& level = kitchen_->levelRow;
    attemptCount > 1 ? context_.playerLoader->restartLevel(level.uid) : context_.playerLoader->startLevel(level.uid);
    const map::Locations& locations = *context_.mapLocations;
    if (context_.worlds->isSpecialWorld() && level.roundSeq <= 1)  // the whole feast
        context_.scalarDisplay->changeScalar(locations.getLevelStartSupplyType(), -locations.getLevelStartSupplyCost(), nullptr, 0, false);
}

void KitchenController::giveBack() {
    const map::Locations& locations = *context_.mapLocations;
    if (isAtStake()) context_.scalarUtil->addScalar(locations.getLevelStartSupplyType(), locations.getLevelStartSupplyCost());
}

void KitchenController::restartLevel() {
    playKitchenMusic(false);
    clear();
}

void KitchenController::quitToMap() {
    if (!kitchen_) return;
    if (kitchen_->level->getLevelEnded() && context_.worlds->isNormalWorld()) levels::offerStore(context_);
    if (kitchen_->level->levelWon && context_.worlds->isNormalWorld()) {
        const content::LevelsVO& level = kitchen_->levelRow;
        context_.mapEvents->addMapShownCallback(
            [this, &level, isNew = kitchen_->level->isNewLevel] { context_.stories->tellEnd(level.uid, isNew); });
        if (context_.mapLocations->endsJourney(level))
            context_.mapEvents->suggest([&context = context_] { levels::showComingSoon(context); });
    }
    kitchen_->clearUserControl();
    context_.tutorials->breakOff();  // what it waits for stays behind
    playKitchenMusic(false);
    context_.dispatcher->once("map_shown", base::on<&KitchenController::mapShown>(this));
    context_.mapView->showMap();
    if (auto* const ads = context_.nativeShell->adManager(); ads && context_.worlds->isNormalWorld()) ads->levelEnd();
}

void KitchenController::mapShown() { destroy(); }

// Ends the level. Its room stays to be seen while the next one is on its way.
void KitchenController::clear() {
    if (!kitchen_) return;
    const bool isShowing = kitchen_->userControl != nullptr;
    const double size = std::min(1.0, context_.stage->stageWidth() / context_.gamePlayableWidth);
    const auto pixels = std::make_shared<stage::Pixels>(static_cast<int>(context_.gamePlayableWidth * size),
                                                        static_cast<int>(context_.gamePlayableHeight * size));
    if (isShowing) stage::drawInto(*pixels, *context_.playfieldLayer, stage::Matrix::scaling(size, size));
    destroy();
    if (!isShowing) return;
    still_ = clips::RecyclableSprite::make(context_.playfieldLayer.get());
    still_->mouseEnabled = still_->mouseChildren = false;
    still_->scaleX = still_->scaleY = 1 / size;
    still_->addChild(stage::Bitmap::make(stage::Picture::whole(pixels)));
}

void KitchenController::hideStill() {
    if (const auto still = std::exchange(still_, nullptr)) still->removeFromParent();
}

void KitchenController::destroy() {
    if (!kitchen_) return;
    hideStill();
    const auto ending = std::exchange(kitchen_, nullptr);
    if (!ending->userControl) analytics::ZestBIEvents(context_.systemContext).forgetGameLoad("play_" + ending->levelRow.uid);
    leavePictures(ending->levelRow);
    ending->destroy();
    mapQueue_ = nullptr;
    context_.dispatcher->dispatchKeyEvent("kitchen_cleared");
}

// They go when the player moves to another land: those that a level has brought, and no others. What was there before it belongs to
// whoever loaded it, and what a group names to all screens. The last level of a land has already moved on when it was won.
void KitchenController::leavePictures(const content::LevelsVO& level) {
    std::vector<std::string> pictures = std::exchange(broughtPictures_, {});
    const content::LandVO* const land = context_.mapLocations->getLocationByLevel(level.uid);
    if (!land) return;
    std::erase_if(pictures, [this](const std::string& id) { return !context_.metaData->get<content::AssetsVO>(id).load.empty(); });
    context_.assetTracker->trackAssetIDS(land->uid, pictures);
    if (land != context_.locationRow()) context_.assetTracker->flushAssets(land->uid);
}

void KitchenController::addPurchasedBoost(const content::PowerUpsVO& boost) {
    purchasedBoosts.push_back(&boost);
    if (!base::has(activeBoosts, &boost)) activeBoosts.push_back(&boost);  // the next try may begin without asking
}

bool KitchenController::isAtStake() const {
    if (!kitchen_ || playing() || context_.worlds->isNormalWorld()) return playing();
    const double roundsCooked = kitchen_->levelRow.roundSeq - (kitchen_->level->getLevelEnded() ? 0 : 1);
    return roundsCooked > 0 && roundsCooked < levels::SpecialLandModel::rounds;
}

double KitchenController::gameElapsedTime() const {
    return kitchen_ && kitchen_->stateMachine ? kitchen_->stateMachine->gameElapsedTime() : 0;
}

base::Hold KitchenController::pause(Shows shows) {
    struct Together {
        base::Hold pause, look;
    };
    return std::make_shared<Together>(Together{pauses_.hold(), shows == Shows::dimmed      ? dims_.hold()
                                                               : shows == Shows::noDisplay ? hides_.hold()
                                                                                           : nullptr});
}

void KitchenController::paused(bool now) {
    animations_ = now ? context_.animControl->pause() : nullptr;
    hearMachines(*this, context_);
    context_.dispatcher->dispatchKeyEvent("pause.game", now);
}

void KitchenController::pauseGame() {
    if (playing()) levels::showPause(context_);
}

void KitchenController::playKitchenMusic(bool play) {
    context_.audio->stopStreamingMusic();
    if (play) context_.audio->streamMusic("music_kitchenloop");
}

}  // namespace kitchen
