#include "game/start_flow.h"

#include "analytics/zest_bi_events.h"
#include "assets/asset_groups.h"
#include "assets/asset_loader.h"
#include "assets/asset_manager.h"
#include "commands/authentication_manager.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "frame/mobile_context.h"
#include "frame/startup_sequence.h"
#include "game/corvane_context.h"
#include "game/launch_rewards.h"
#include "game/login.h"
#include "guide/tutorial_controller.h"
#include "kitchen/kitchen_controller.h"
#include "map/locations.h"
#include "map/map_view.h"
#include "screens/mobile_landing_page.h"
#include "shell/inative_shell.h"

namespace game {
namespace {

constexpr int usualAge = 25;  // of whoever hasn't told

}  // namespace

StartFlow::StartFlow(CorvaneContext& context) : context_(context) {
    frame::KeyDispatcher& bus = *context.dispatcher;
    bus.once("assets.preloaded", base::on<&StartFlow::preloadSheets>(this));
    bus.once("pre.map.init", base::on<&StartFlow::allLoaded>(this));
    bus.once("map.init", base::on<&StartFlow::initMap>(this));
}

void StartFlow::logIn(const base::Hold& running) {
    context_.debugClass = "CorvaneLogin";
    context_.addClue("login_1");
    commands::PlayerCommandManager& commands = context_.playerLoader->commands;
    context_.playerLoader->processLoginResponse();
    commands.send<commands::PLAYER_MULTIPURPOSE_DISPLAY>();
    commands.send<commands::PLAYER_NOTIFICATIONS_GET>("true");
    context_.dispatcher->once("assetArts.processed", [running] {});
    context_.dispatcher->once("meta.data.ready", [this] { context_.assetMgr->preloadAssets(); });
    loadContent(context_);
}

// The sheets whose frames show everywhere.
void StartFlow::preloadSheets() {
    context_.log->info(".watchAssetsPreloaded: SS 9 - preloading sheets", this);
    std::vector<std::string> pictures;
    for (const auto* sheet : context_.metaData->all<content::SheetsVO>())
        if (sheet->preload) pictures.push_back(sheet->base);
    context_.assetGroups->loadAssets(pictures, [&bus = *context_.dispatcher] {
        for (const char* countdown : {"pre.init.countdown", "init.countdown"}) bus.dispatchKeyEvent(countdown, "sheets-preloaded");
    });
}

void StartFlow::allLoaded() {
    analytics::ZestBIEvents(context_.systemContext).logClientLoadEnded();
    context_.popupsReady = true;
}

void StartFlow::initMap() {
    context_.addClue("map_init");
    context_.log->info(".watchMapInit: SS 11 - total assets in bytes = " + std::to_string(context_.assetLoader->loadedBytes), this);
    frame::SystemContext& system = context_.systemContext;
    if (system.playerAge == -1) {
        system.playerAge = usualAge;
        if (const auto players = system.mobileContext->authenticationManager) players->setPlayerAge(usualAge);
    }
    system.startupSeq->hideLoaderMc();
    context_.playerDataPersistence->setPlayerScalar("intro_shown", 1, true);
    context_.mapLocations->unlockLevel(context_.metaData->getConstantsString("c_first_level", "lev_01"), map::Locations::STATUS_UNLOCKED);
    context_.firstTime = false;
    giveLaunchRewards(context_, base::on<&StartFlow::rewardsGiven>(this));
}

void StartFlow::rewardsGiven() {
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    const auto now = static_cast<double>(context_.serverClock->curServerTime());
    if (values.getPlayerScalar("install_time") == 0) values.setPlayerScalar("install_time", now, true);
    values.setPlayerScalar("last_session_time", now, true);
    context_.nativeShell->postInitialize();
    if (context_.mobileVersion && context_.metaData->getConstantsBoolean("c_landing_page_enabled"))
        screens::MobileLandingPage::show(context_, base::on<&StartFlow::play>(this), base::on<&StartFlow::play>(this));
    if (!screens::MobileLandingPage::getInstance(context_).isOpen()) play();
}

// New players learn to cook first, everybody else sees the map.
void StartFlow::play() {
    const std::string learned = context_.metaData->getConstantsString("c_firstTimePlayerScalar");
    if (context_.tutorials->isEnabled() && !learned.empty() && context_.playerDataPersistence->getPlayerScalar(learned) < 1) {
        context_.dispatcher->once("kitchen_init_complete", base::on<&StartFlow::finish>(this));
        context_.assetGroups->loadGroup("tutorial", base::on<&kitchen::KitchenController::init>(context_.kitchenController));
    } else {
        context_.dispatcher->once("map_shown", base::on<&StartFlow::finish>(this));
        context_.mapView->showMap();
    }
}

void StartFlow::finish() {
    context_.systemContext.startupSeq->hideLogo();
    context_.dispatcher->dispatchKeyEvent("startup_finished");
}

}  // namespace game
