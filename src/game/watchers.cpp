#include "game/watchers.h"

#include <algorithm>
#include <utility>

#include "analytics/zest_bi_events.h"
#include "base/encoding.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/patch_manager.h"
#include "content/rows/level_rows.h"
#include "frame/gtimer_manager.h"
#include "frame/hashtable.h"
#include "frame/number_utils.h"
#include "frame/system_const.h"
#include "game/corvane_context.h"
#include "guide/tutorial_controller.h"
#include "kitchen/kitchen_controller.h"
#include "map/energy.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "reel/anim_control.h"
#include "reel/events.h"
#include "screens/popup_refresh_game.h"
#include "store/gacha_machine_controller.h"

namespace game {
namespace {

constexpr int idleCheck = 5;  // seconds

}  // namespace

Watchers::Watchers(CorvaneContext& context) : context_(context) {
    frame::KeyDispatcher& bus = *context.dispatcher;
    bus.addKeyListener(frame::SystemConst::EVENT_REFRESH_NEEDED, base::on<&Watchers::refreshNeeded>(this));
    bus.once("startup_finished", [this] {
        started_ = true;
        offerRefresh();
    });
    bus.addKeyListener("game_refresh_complete", base::on<&Watchers::offerRefresh>(this));
    bus.addKeyListener("refresh.popup.shown", base::on<&Watchers::refreshShown>(this));
    context.systemContext.beforeRefresh = [this] {
        refreshPause_ = nullptr;
        context_.tutorials->breakOff();
    };

    bus.addKeyListener(frame::SystemConst::EVENT_GAME_DATA_CHANGE, base::on<&Watchers::askForNews>(this));
    context.playerLoader->commands.addResultHandler("acceptedInvites", [this](const base::Value& result) {
        context_.log->info(".handleAcceptedInvites: " + (result.isNone() ? "result is null" : base::writeJson(result)), this);
    });
    bus.once("meta.data.ready",
             [this] { context_.gtimerManager->timerCreateStarted(idleCheck * 1000, true, base::on<&Watchers::checkIdle>(this)); });

    bus.addKeyListener("map_shown", base::on<&Watchers::logFirstLogin>(this));
    bus.addKeyListener("load.patches", [&context](const Key&, const base::Value& names) {
        std::vector<std::string> files = base::split(names.text(), ",");
        const bool all = std::ranges::all_of(files, [&](const std::string& file) { return context.patchMgr->canLoad(file); });
        if (!all) return context.log->warning("load.patches: not all of these are there: " + names.text());  // it would wait for them
        context.patchMgr->loadPatchList(std::move(files));
    });
    bus.addKeyListener("start_level", base::on<&Watchers::startLevel>(this));
    bus.addKeyListener("clear", [&bus](const Key&, const base::Value& part) {
        if (part.text() == "kitchen") bus.dispatchKeyEvent("clear.kitchen");
    });
    bus.addKeyListener("restore.intro", base::on<&kitchen::KitchenController::startLevel>(context.kitchenController));
    bus.addKeyListener("random.list", base::on<&Watchers::storeRandomList>(this));
    bus.addKeyListener("random.loc", base::on<&Watchers::pickRandomLocation>(this));

    // Anybody who can raise an event could take the player's things. Who has the console can do that anyway.
    if (context.systemContext.localDev || context.dcon) bus.addKeyListener("account.reset", base::on<&Watchers::resetAccount>(this));
}

// The queue accepts nothing more until the session has begun anew. What the player does meanwhile is kept, but the popup must come
// each time. During a start or a restart it waits until a screen shows.
void Watchers::refreshNeeded() {
    context_.log->error(".watchRefreshNeeded: refresh needed", this);
    refreshNeeded_ = true;
    offerRefresh();
}

void Watchers::offerRefresh() {
    if (!refreshNeeded_ || !started_ || context_.resetting) return;
    refreshNeeded_ = false;
    if (!context_.room<store::GachaMachineController>().getShownErrorPopup()) screens::PopupRefreshGame::show(context_);
}

void Watchers::refreshShown() {
    context_.kitchenController->giveBack();
    context_.room<map::Energy>().stop();
    refreshPause_ = context_.animControl->pause();
}

// Some news come a little later than what caused them, so it may take several questions.
void Watchers::askForNews(const Key& key, const base::Value& times) {
    context_.log->info(".watchGameDataChange: sending PLAYER_NOTIFICATIONS_GET", this);
    commands::PlayerCommandManager& commands = context_.playerLoader->commands;
    const auto call = commands.make<commands::PLAYER_NOTIFICATIONS_GET>("true");
    if (const base::Hold pass = context_.canDisableDelayedBatching()) call->onSuccess([pass] {});
    commands.sendPlayerCommand(call);
    context_.serverCommunicationManager->commandQueue.sendQueuedCommands();
    if (times.toInt() > 1)
        reel::Dispatch::makeEvent(*context_.animControl->attachAnimList(this), context_, key, times.toInt() - 1, {.wait = 3000});
}

// Time stands still afterwards: energy that comes back to a player without any would replace what the server has.
void Watchers::resetAccount() {
    context_.resetting = true;
    context_.gtimerManager->systemPause();
    context_.playerLoader->commands.send<commands::TEST_PLAYER_INIT>(true);
    context_.serverCommunicationManager->commandQueue.sendQueuedCommands();
    context_.playerDataPersistence->clearAll();
    context_.log->info("scalars reset - please restart the application", this);
}

// As if the player had tapped it on the map.
void Watchers::startLevel(const Key&, const base::Value& level) {
    context_.addClue("watchStartLevel: " + level.text());
    context_.mapEvents->iconClicked(level.text());
    context_.addClue("watchStartLevel - after iconClicked");
    if (!context_.firstTime || !context_.metaData->find<content::LevelsVO>(level.text())) return;
    context_.mapLocations->setLevel(level.text());
    context_.viewMaster->showPlayfield();
}

// What the player owns, once a day.
void Watchers::logFirstLogin() {
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    const std::string today = frame::NumberUtils::dateStamp(base::Date::local(context_.platform->time->sinceEpoch()));
    if (values.getPlayerString("lastFirstLoginDate") == today) return;
    values.setPlayerString("lastFirstLoginDate", today, true);
    const auto amount = [&values](const char* key) { return base::toInt32(values.getPlayerScalar(key)); };
    analytics::ZestBIEvents(context_.systemContext)
        .logFirstLoginStats(amount("ps_softCash"), amount("ps_hardCash"), amount("ps_star_tokens"));
}

void Watchers::checkIdle() {
    const stage::Point pointer = context_.stage->pointer();
    const bool moved = !(std::exchange(pointer_, pointer) == pointer);
    secondsIdle_ = moved ? 0 : secondsIdle_ + idleCheck;
    context_.idle = secondsIdle_ >= context_.metaData->getConstantsNumber("idle_threshold", 60);
}

// "spot,10,20,30,40": two places under the name "spot".
void Watchers::storeRandomList(const Key&, const base::Value& list) {
    std::vector<std::string> items = base::split(list.text(), ",");
    if (items.empty()) return;
    const std::string name = items.front();
    items.erase(items.begin());
    randomLists_[name] = std::move(items);
}

void Watchers::pickRandomLocation(const Key&, const base::Value& list) {
    const std::string name = list.text();
    const std::vector<std::string>& items = randomLists_[name];
    if (items.size() < 2) return;
    const auto pair = static_cast<std::size_t>(context_.platform->random->randomValue(0, static_cast<int>(items.size() / 2) - 1));
    context_.animVars->setInt(name + "_x", base::parseInt(items[2 * pair]));
    context_.animVars->setInt(name + "_y", base::parseInt(items[2 * pair + 1]));
}

}  // namespace game
