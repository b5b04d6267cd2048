#include "game/restart.h"

#include "assets/asset_groups.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "commands/server_communication_manager.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "frame/gtimer_manager.h"
#include "frame/task_sequence.h"
#include "game/corvane_context.h"
#include "game/login.h"
#include "kitchen/kitchen_controller.h"
#include "map/locations.h"
#include "map/map_view.h"
#include "map/worlds.h"
#include "screens/mobile_landing_page.h"
#include "screens/popup_tamberly_tos.h"
#include "shell/audio_managers.h"
#include "shell/inative_shell.h"

namespace game {

void Restart::handleGameRestartBegin() {
    context_.addClue("restart");
    context_.resetting = true;
    context_.mapLocations->gateSeen.clear();  // somebody else may play on
    context_.serverCommunicationManager->commandQueue.endSession();
    context_.viewMaster->clearStackUntil(screens::MobileLandingPage::getInstance(context_).isOpen() ? "popup_landing_page" : "mapView");
    context_.kitchenController->destroy();
    context_.gtimerManager->systemPause();
    spinner_ = context_.assetGroups->showSpinner();
    context_.systemContext.startupTasks->taskCompleted();
}

void Restart::handleGameRelogin() {
    storeLoginResponse(context_);
    context_.playerDataPersistence->resetLocalScalars();
    context_.playerLoader->processLoginResponse();
    context_.worlds->setCurrentWorld({});  // where every session begins
    context_.systemContext.startupTasks->taskCompleted();
}

void Restart::reloadContent() {
    context_.dispatcher->once("meta.data.ready", context_.systemContext.startupTasks->completion());
    if (context_.systemContext.isSomaGameRelogin)  // somebody else plays the same game
        return context_.dispatcher->dispatchKeyEvent("meta.data.ready");
    context_.metaData->clearData();
    loadContent(context_);
}

void Restart::handleGameRestartComplete() {
    map::Locations& locations = *context_.mapLocations;
    locations.updateHighestLevel();
    if (const auto* const highest = locations.findLevelBySeq(locations.highestLevel())) locations.setLevel(highest->uid);
    const auto done = context_.systemContext.startupTasks->completion();
    const auto finish = [this, done] { goOn(), done(); };
    if (screens::MobileLandingPage::getInstance(context_).isOpen()) return finish();
    context_.dispatcher->once("map_shown", finish);
    context_.mapView->showMap();
}

void Restart::goOn() {
    context_.nativeShell->handleGameRestartComplete();
    context_.gtimerManager->systemResume();
    spinner_ = nullptr;
    context_.resetting = false;
    context_.nativeShell->audioManager->restoreAudioSettings();  // as this player wants them
    context_.systemContext.refreshFinish();
    screens::PopupTamberlyTOS::makeServerCall(context_);
    context_.dispatcher->dispatchKeyEvent("game_refresh_complete");
}

}  // namespace game
