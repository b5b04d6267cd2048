#include "game/zestoria_tag_handlers.h"

#include "analytics/open_graph.h"
#include "analytics/zest_bi_events.h"
#include "assets/asset_groups.h"
#include "assets/cms.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_data_gorvex.h"
#include "commands/player_data_shared_object.h"
#include "commands/player_loader.h"
#include "content/corvane_metadata.h"
#include "content/energy_regeneration_model.h"
#include "content/meta_data.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "content/timed_resources.h"
#include "debug/debug_console.h"
#include "frame/hashtable.h"
#include "frame/number_utils.h"
#include "frame/system_const.h"
#include "game/login.h"
#include "game/popup_displayer.h"
#include "guide/collections.h"
#include "guide/grindable_goals_controller.h"
#include "guide/stories.h"
#include "guide/tutorial_controller.h"
#include "kitchen/kitchen_controller.h"
#include "map/energy.h"
#include "map/high_scores.h"
#include "map/hud_view.h"
#include "map/locations.h"
#include "map/map_control.h"
#include "map/map_event_handler.h"
#include "map/map_level_dots.h"
#include "map/map_panels.h"
#include "map/map_view.h"
#include "map/staffing.h"
#include "map/star_gate_rewards.h"
#include "map/worlds.h"
#include "newspaper/newspaper_model.h"
#include "reel/anim_control.h"
#include "reel/anim_parser.h"
#include "reel/loading.h"
#include "screens/multi_purpose_popup_model.h"
#include "screens/popup_controller.h"
#include "screens/popup_priority.h"
#include "screens/scalar_display.h"
#include "screens/shell_link.h"
#include "screens/view_master.h"
#include "services/adjust_controller.h"
#include "services/in_app_purchase_model.h"
#include "shell/inative_shell.h"
#include "social/achievements_controller.h"
#include "social/friends.h"
#include "social/gifts.h"
#include "social/klv_services.h"
#include "social/leaderboard_model.h"
#include "social/portrait.h"
#include "social/redeem_manager.h"
#include "social/social_screens.h"
#include "social/stranger_gift_manager.h"
#include "store/gacha_machine_controller.h"
#include "store/sales.h"

namespace game {
namespace {

// Makes an object that lives as long as the run, for its field in the context.
template <class Made, class Found, class... Arguments>
void make(CorvaneContext& context, Found*& field, Arguments&... arguments) {
    field = context.systemContext.own(std::make_unique<Made>(arguments...));
}

// An object of a room, which needs only the context. Once all of them are there, its `connect()`, if it has one, may reach the others.
struct Room {
    void (*make)(CorvaneContext&);
    void (*connect)(CorvaneContext&);
};
template <auto field>
constexpr Room room{[](CorvaneContext& context) {
                        make<std::remove_pointer_t<std::remove_reference_t<decltype(context.*field)>>>(context, context.*field, context);
                    },
                    [](auto& context) {
                        if constexpr (requires { (context.*field)->connect(); }) (context.*field)->connect();
                    }};

// One that has no field of its own there.
template <class Made>
constexpr Room object{[](CorvaneContext& context) { context.addRoom(*context.systemContext.own(std::make_unique<Made>(context))); },
                      [](auto& context) {
                          if constexpr (requires(Made made) { made.connect(); }) context.template room<Made>().connect();
                      }};

constexpr int allAssets = 21253400;  // bytes, until the bundles are known

using World = CorvaneContext;

// What the game is made of, in the order in which it hears of things.
constexpr Room rooms[] = {
    room<&World::viewMaster>,
    room<&World::scalarDisplay>,
    object<screens::PopupController>,
    object<screens::PopupPriority>,
    object<screens::MultiPurposePopupModel>,
    room<&World::kitchenController>,
    room<&World::worlds>,
    room<&World::mapLocations>,
    room<&World::hudView>,
    room<&World::levelDots>,
    room<&World::mapPanels>,
    room<&World::mapView>,
    room<&World::mapEvents>,
    room<&World::mapControl>,
    room<&World::highScores>,
    room<&World::staffing>,
    object<map::StarGateRewards>,
    object<map::Energy>,
    room<&World::tutorials>,
    room<&World::grindableGoals>,
    object<guide::Collections>,
    room<&World::stories>,
    object<store::Sales>,
    object<store::GachaMachineController>,
    object<social::Friends>,
    object<social::LeaderboardModel>,
    object<social::RedeemManager>,
    object<social::PortraitQueue>,
    object<social::SocialScreens>,
    object<social::Gifts>,
    object<social::KLVServices>,
    object<social::StrangerGiftManager>,
    object<newspaper::NewspaperModel>,
    object<services::AdjustController>,
    object<PopupDisplayer>,
    room<&World::openGraph>,
};

CorvaneContext& makeContext(frame::SystemContext& system) { return *system.own(std::make_unique<CorvaneContext>(system)); }

}  // namespace

ZestoriaTagHandlers::ZestoriaTagHandlers(frame::SystemContext& system)
    : context(makeContext(system)), restart(context), contentReady_(context) {
    context.addClue("tags_init_1");
    context.setTotalAssetsSize(allAssets);
    makeCommandRoad();
    context.addClue("tags_init_2");
    for (const Room& one : rooms) one.make(context);
    for (const Room& one : rooms) one.connect(context);
    context.addClue("tags_init_4");
    connect();
    addTags();
    placeConsoleButton();
    context.addClue("tags_init_5");
    startFlow_ = std::make_unique<StartFlow>(context);
    watchers_ = std::make_unique<Watchers>(context);
    context.serverCommunicationManager->start();
    system.gameState->setBoolean(frame::SystemConst::KEY_GAME_ACTIVE, true);
}

ZestoriaTagHandlers::~ZestoriaTagHandlers() { context.kitchenController->destroy(); }

// The player's values, and whoever exchanges them with the server.
void ZestoriaTagHandlers::makeCommandRoad() {
    using commands::IPlayerDataPersistence;
    frame::SystemContext& system = context.systemContext;
    storeLoginResponse(context);
    make<commands::ServerCommunicationManager>(context, context.serverCommunicationManager, system,
                                               static_cast<commands::Session&>(context));
    commands::ServerCommunicationManager& server = *context.serverCommunicationManager;
    server.commandQueue.desyncHandler = base::on<&CorvaneContext::handleGameDesync>(&context);
    server.commandQueue.logError = [this](const std::string& message) { context.showErrorLog(message, this); };

    make<content::MetaData>(context, context.metaData, *system.log);
    system.metaData = context.metaData;
    IPlayerDataPersistence*& values = context.playerDataPersistence;
    if (server.serverConfig.serverUrl == commands::ServerConfig::FAKE_SERVER_URL)
        make<commands::PlayerDataSharedObject>(context, values, system, server.playerCommandManager);
    else if (context.mobileVersion && !context.mobileSim)
        make<commands::PlayerDataGorvexMobile>(context, values, system, context, server, *context.metaData);
    else
        make<commands::PlayerDataGorvex>(context, values, system, context, server, *context.metaData);
    make<content::ScalarUtil>(context, context.scalarUtil, *context.metaData, *values);
    make<content::PatchManager>(context, context.patchMgr, system, *context.metaData, *values);
    make<content::EnergyRegenerationModel>(context, context.energyRegenerationModel, *context.metaData, *values, *context.serverClock);
    make<commands::PlayerLoader>(context, context.playerLoader, system, context, server, *values, *context.metaData);
}

// What the older rooms ask of these.
void ZestoriaTagHandlers::connect() {
    screens::connectShell(context);
    make<social::AchievementsController>(context, context.nativeShell->achievementsController, context);
    make<services::InAppPurchaseModel>(context, context.nativeShell->iapModel, context);
    context.playerLoader->game.loadPatches = [this](const base::Value& patches) {
        content::PatchManager::Files files = context.patchMgr->getFullPatchList(patches);
        if (context.webVersion)  // the server can't tell who asks
            std::erase_if(files, [](const std::string& file) { return base::startsWith(file, "patches/base_mobile."); });
        context.patchMgr->loadPatchList(files);
    };
    context.playerLoader->game.changeSupplies = [this](int change, bool onScreen) {
        onScreen ? context.timedResources->incSupplies(change) : context.timedResources->incDecSupplies(change);
    };
    context.energyRegenerationModel->tellServer = [this](const std::string& powerUp, bool runs) {
        commands::PlayerCommandManager& commands = context.playerLoader->commands;
        runs ? commands.send<commands::PLAYER_ACTIVATE_BOOST>(powerUp) : commands.send<commands::PLAYER_DEACTIVATE_BOOST>(powerUp);
    };
    context.energyRegenerationModel->used = [this](const content::PowerUpsVO& powerUp) {
        analytics::ZestBIEvents(context.systemContext).logUsePowerUp(context.currLevel, "boost", powerUp.uid);
    };
    context.assetGroups->game.titleCoversMap = [this] {
        return context.systemContext.logo && (context.mapView->isBeingBuilt() || context.mapView->isShowing());
    };
    context.scalarUtil->showChange = [this](const std::string& uid, std::int32_t change, const stage::DisplayObject* source) {
        context.scalarDisplay->changeScalar(uid, change, source, 0);
    };
    context.scalarUtil->tellPurchase = [this](const content::Scalar& item, const content::Scalar& cost, bool doLogging) {
        context.playerLoader->purchaseItem(item.uid, base::toInt32(item.amount), cost.uid, base::toInt32(cost.amount),
                                           commands::PURCH_TYPE_PLAYER_SCALAR, doLogging);
    };
    if (!context.room<social::KLVServices>().init("gamecontent")) context.log->info(".init: KLV not available", this);
    context.animControl->addClue = [this](std::string_view clue) { context.addClue(clue); };
    context.animControl->clueSource = [this] { return context.getClueString(); };
    if (context.systemContext.parameters["cmsUseAPI"].text() == "true") {
        context.patchMgr->getFileUri = [this](const std::string& file) { return context.cms->getFileUri(file); };
        context.openGraph->contentAddress = context.patchMgr->getFileUri;
    }
}

void ZestoriaTagHandlers::addTags() {
    reel::AnimParser& parser = *context.animParser;
    parser.textTranslator = [this](const std::string& text) { return translateText(text); };
    parser.scaler = [this](stage::DisplayObject& image) { context.viewMaster->normalizeDobScale(image); };
    parser.addStepTag("corvaneLogin", [this](auto&, const reel::ParserHelper& at, const reel::StepOptions& options) {
        return reel::Load::make(
            *at.alist, [this](const base::Hold& running) { startFlow_->logIn(running); }, options);
    });
    parser.addStepTag("corvaneMetadata", [this](auto& node, const reel::ParserHelper& at, const reel::StepOptions& options) {
        return content::CorvaneMetadata::make(*at.alist, *context.patchMgr, base::split(node.getString("patch"), ","), options);
    });
    context.animVars->setString("zestRestockItems", "item_batwing item_newteye");
    context.animVars->setString("zestUpgradeItems", "upg_cauldron1 upg_tree");
}

std::string ZestoriaTagHandlers::translateText(const std::string& text) const {
    return text.starts_with("s_") ? context.metaData->getStringValue(text, text) : text;
}

// Into the lower right corner of the screen.
void ZestoriaTagHandlers::placeConsoleButton() {
    if (!context.dcon) return;
    constexpr double margin = 10;
    const stage::Point corner = context.hudLayer->toLocal({context.screenResolutionX, context.screenResolutionY});
    const stage::Point size = context.dcon->getDebugButtonSize();
    context.dcon->repositionDebugButton(corner.x - size.x - margin, corner.y - size.y - margin);
}

void ZestoriaTagHandlers::translateLoc(stage::DisplayObject* object, std::string_view loc, double factor) {
    if (!object) return;
    const stage::Point way = frame::NumberUtils::locToPoint(loc, factor);
    object->x += way.x;
    object->y += way.y;
}

void ZestoriaTagHandlers::moveToLoc(stage::DisplayObject* object, std::string_view loc, double factor) {
    if (!object || !base::contains(loc, "|")) return;
    const stage::Point place = frame::NumberUtils::locToPoint(loc, factor);
    object->x = place.x;
    object->y = place.y;
}

}  // namespace game
