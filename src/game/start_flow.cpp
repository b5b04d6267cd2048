#include "game/start_flow.h"

#include "analytics/zest_bi_events.h"
#include "assets/asset_groups.h"
#include "assets/asset_manager.h"
#include "assets/cms.h"
#include "assets/font_manager.h"
#include "assets/preload_handler.h"
#include "base/numbers.h"
#include "commands/authentication_manager.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "content/rows/level_rows.h"
#include "frame/hashtable.h"
#include "frame/mobile_context.h"
#include "game/corvane_context.h"
#include "game/launch_rewards.h"
#include "game/login.h"
#include "guide/tutorial_controller.h"
#include "kitchen/kitchen_controller.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/map_view.h"
#include "platform/pictures.h"
#include "platform/window.h"
#include "reel/anim_control.h"
#include "reel/events.h"
#include "reel/loading.h"
#include "screens/mobile_landing_page.h"
#include "shell/inative_shell.h"
#include "start/startup_sequence.h"
#include "store/sales.h"

namespace game {
namespace {

constexpr int usualAge = 25;  // of whoever hasn't told

}  // namespace

template <auto part>
base::Callback<void()> StartFlow::needed() {
    return context_.systemContext.startupSeq->needed(base::on<part>(this));
}

StartFlow::StartFlow(CorvaneContext& context) : context_(context) {
    frame::KeyDispatcher& bus = *context.dispatcher;
    bus.once("assets.preloaded", needed<&StartFlow::beginLoading>());
    bus.once("pre.map.init", needed<&StartFlow::allLoaded>());
    bus.once("map.init", needed<&StartFlow::initMap>());
    if (context.mobileVersion && context.systemContext.playerAge == -1)
        bus.once("game.player.claim.age", base::on<&StartFlow::claimAge>(this));
    bus.once("load.game.logic", needed<&StartFlow::loadGameLogic>());
}

void StartFlow::logIn(const base::Hold& running) {
    context_.debugClass = "CorvaneLogin";
    context_.addClue("login_1");
    commands::PlayerCommandManager& commands = context_.playerLoader->commands;
    context_.playerLoader->processLoginResponse();
    context_.addClue("scalars_ready");
    context_.addClue("start_server_comm");
    commands.send<commands::PLAYER_MULTIPURPOSE_DISPLAY>();
    commands.send<commands::PLAYER_NOTIFICATIONS_GET>("true");
    context_.dispatcher->once("meta.data.ready", needed<&StartFlow::preloadAssets>());
    context_.dispatcher->once("meta.data.ready", [running] {});
    loadContent(context_);
}

void StartFlow::preloadAssets() { context_.assetMgr->preloadAssets(); }

void StartFlow::beginLoading() {
    assets::FontManager::addFonts(assets::FontContainerEn().fontsMap());
    if (!tellComic()) context_.dispatcher->dispatchKeyEvent("init.countdown", "stop-tips");
    preloadSheets();
}

// On the web a newcomer may read a story while the rest loads. Its script counts for the map once he is halfway through.
bool StartFlow::tellComic() {
    const content::MetaData& content = *context_.metaData;
    if (!context_.platform->device.isPage || !content.getConstantsBoolean("c_comic_intro_on") ||
        context_.playerDataPersistence->getPlayerScalar("intro_shown") == 1)
        return false;
    context_.animVars->setInt("button_delay", base::toInt32(content.getConstantsNumber("c_comic_intro_speed", 1000)));
    const auto button = [](const std::string& language) { return "unbundled_images/intro/btn_next_" + language + ".png"; };
    const std::string own = button(context_.systemContext.language);
    context_.animVars->setString("button_img", context_.cms->has(own) ? own : button("en_US"));
    context_.dispatcher->once("next.button.ready", [this] {
        analytics::ZestBIEvents(context_.systemContext).logClientLoadEnded();
        context_.log->info(".watchNextButtonReady: logClientLoadEnded() called", this);
        if (context_.assetHash->has("img_btn_next")) return;
        context_.systemContext.introStoryLayer->removeChildren();  // nobody could turn its pages
        context_.dispatcher->dispatchKeyEvent("init.countdown", "stop-tips");
    });
    constexpr double height = 1536;  // of the pictures; wide screens show their middle
    context_.systemContext.introStoryLayer->y = (context_.stage->stageHeight() - height) / 2;
    if (!context_.animControl->makeProto("panel_seq")) return false;
    context_.systemContext.startupSeq->waitForPlayer();
    return true;
}

// The sheets whose frames show everywhere, and what only the kitchen draws.
void StartFlow::preloadSheets() {
    context_.log->info(".watchAssetsPreloaded: SS 9 - preloading sheets", this);
    std::vector<std::string> pictures;
    for (const auto* sheet : context_.metaData->all<content::SheetsVO>())
        if (sheet->preload) pictures.push_back(sheet->base);
    const base::Hold running = base::whenAllLetGo([&bus = *context_.dispatcher] {
        for (const char* countdown : {"pre.init.countdown", "init.countdown"}) bus.dispatchKeyEvent(countdown, "sheets-preloaded");
    });
    context_.assetGroups->loadAssets(pictures, [running] {});
    context_.systemContext.preloadHandler->handlePreload(
        {.list = "ui_kitchen:ui_kitchen_common.art", .base = "art/kitchen/", .verbose = true}, running);
}

void StartFlow::allLoaded() {
    analytics::ZestBIEvents(context_.systemContext).logClientLoadEnded();
    context_.log->info(".watchPreMapInit: logClientLoadEnded() called", this);
    context_.popupsReady = true;
}

void StartFlow::initMap() {
    for (const char* const art : {"ui_main_quill", "ui_popup", "ui_kitchen"})
        if (!context_.systemContext.gameState->getBoolean(art))
            return context_.systemContext.startupSeq->fail(std::string("the art can't be read: ") + art, "missing_files");
    if (context_.systemContext.playerAge == -1) context_.dispatcher->dispatchKeyEvent("game.player.claim.age", usualAge);
    context_.dispatcher->dispatchKeyEvent("load.game.logic");
}

void StartFlow::claimAge(const std::string&, const base::Value& age) {
    context_.systemContext.playerAge = age.toInt();
    if (const auto players = context_.systemContext.mobileContext->authenticationManager) players->setPlayerAge(age.toInt());
}

void StartFlow::loadGameLogic() {
    context_.addClue("load_game_logic_1");
    context_.log->info(".watchMapInit: SS 11 - total assets in bytes = " + std::to_string(context_.summedAssetsSize()), this);
    context_.playerDataPersistence->setPlayerScalar("intro_shown", 1, true);
    context_.addClue("map_init_2");

    const std::string first = context_.metaData->getConstantsString("c_first_level", "lev_01");
    context_.addClue("map_init_4");
    context_.log->info(".watchMapInit: unlocking " + first, this);
    context_.mapLocations->unlockLevel(first, map::Locations::STATUS_UNLOCKED);
    context_.addClue("map_init_6");
    if (context_.metaData->getConstantsBoolean("c_bot_enabled")) startBot();
    finishFirstTime();
}

// Opens and closes the first levels one after another, for tests that run for a while. An error ends it.
void StartFlow::startBot() {
    constexpr int levels = 9;
    constexpr std::int64_t pause = 2000;
    context_.addClue("map_init_7");
    context_.bot = context_.animControl->attachAnimList(nullptr);
    const auto raise = [this](const char* key, const base::Value& value = {}) {
        reel::Dispatch::makeEvent(*context_.bot, context_, key, value, {.wait = pause, .block = true});
    };
    for (int sequence = 1; sequence <= levels; ++sequence) {
        const content::LevelsVO* const level = context_.mapLocations->findLevelBySeq(sequence);
        if (!level) break;
        raise("start_level", level->uid);
        raise("kitchen_game");
        raise("clear", "kitchen");
        raise("select", "btn_close");
    }
}

void StartFlow::finishFirstTime() {
    context_.addClue("finish_1");
    context_.firstTime = false;
    giveLaunchRewards(context_, needed<&StartFlow::finishLoading>());
}

void StartFlow::finishLoading() {
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    const auto now = static_cast<double>(context_.serverClock->curServerTime());
    context_.installedTime = base::toInt64(values.getPlayerScalar("install_time"));
    if (context_.installedTime == 0) values.setPlayerScalar("install_time", now, true);
    values.setPlayerScalar("last_session_time", now, true);
    context_.nativeShell->postInitialize();
    if (context_.mobileVersion && context_.metaData->getConstantsBoolean("c_landing_page_enabled"))
        screens::MobileLandingPage::show(context_, needed<&StartFlow::play>(), needed<&StartFlow::play>());
    if (screens::MobileLandingPage::getInstance(context_).isOpen())
        context_.systemContext.startupSeq->waitForPlayer();
    else
        play();
    context_.log->info("_onLoadFinish - popupDisplayer", this);
    context_.room<store::Sales>().getMoneySpent();
}

// New players learn to cook first, everybody else sees the map.
void StartFlow::play() {
    context_.systemContext.startupSeq->progress();
    const std::string learned = context_.metaData->getConstantsString("c_firstTimePlayerScalar");
    if (context_.tutorials->isEnabled() && !learned.empty() && context_.playerDataPersistence->getPlayerScalar(learned) < 1) {
        context_.dispatcher->once("kitchen_init_complete", needed<&StartFlow::finish>());
        context_.assetGroups->loadGroup(assets::AssetGroups::TYPE_TUTORIAL,
                                        base::on<&kitchen::KitchenController::init>(context_.kitchenController));
    } else {
        context_.dispatcher->once("map_shown", needed<&StartFlow::mapShown>());
        context_.mapView->showMap();
    }
}

bool StartFlow::comicShows() const { return context_.systemContext.introStoryLayer->childCount() > 0; }

void StartFlow::mapShown() {
    if (!context_.platform->window && !comicShows()) return finish();
    titleShows_ = context_.mapEvents->holdMapShownCallbacks();
    mapShownAt_ = context_.platform->time->sinceStart();
    context_.clock->schedule(needed<&StartFlow::finishOnceWhole>(), 0);  // until then it is drawn for the first time
}

// The title stays before the map until that has all its pictures, and the comic until it has been read. What can't be had keeps nobody out.
void StartFlow::finishOnceWhole() {
    constexpr std::int64_t patience = 30000;
    context_.systemContext.startupSeq->progress();
    const bool mayWait = context_.platform->time->sinceStart() - mapShownAt_ < patience && !platform::picturesAreLate();
    const bool isWhole = !context_.platform->window || context_.platform->window->drewAll();
    if (comicShows() || (mayWait && !isWhole)) return void(context_.clock->schedule(needed<&StartFlow::finishOnceWhole>(), 0));
    titleShows_ = nullptr;
    finish();
}

void StartFlow::finish() {
    context_.systemContext.startupSeq->hideLoaderMc();
    context_.systemContext.startupSeq->hideLogo();
    context_.dispatcher->dispatchKeyEvent("startup_finished");
    if (context_.mapView->isShowing()) context_.mapView->panToLevel(context_.playerDataPersistence->getPlayerString("max_lev"));
    context_.clock->schedule(base::on<&map::MapView::greet>(context_.mapView), 0);
}

}  // namespace game
