#include "game/content_ready.h"

#include <algorithm>
#include <map>
#include <utility>

#include "analytics/in_game_bi_tracking.h"
#include "analytics/zest_bi_events.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "content/energy_regeneration_model.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/platform_rows.h"
#include "content/timed_resources.h"
#include "frame/gtimer_manager.h"
#include "frame/sound_control.h"
#include "frame/web_connection_tester.h"
#include "game/corvane_context.h"
#include "map/locations.h"
#include "map/map_view.h"
#include "screens/view_master.h"
#include "shell/audio_managers.h"
#include "shell/inative_shell.h"
#include "start/startup_sequence.h"

namespace game {

using content::LevelsVO;
using map::Locations;

ContentReady::ContentReady(CorvaneContext& context) : context_(context) {
    context.dispatcher->addKeyListener("meta.data.ready", context.systemContext.startupSeq->needed(base::on<&ContentReady::ready>(this)));
}

void ContentReady::ready() {
    context_.debugClass = "CorvaneMetadata";
    context_.addClue("metadata_ready_1");
    context_.log->info(std::string(".watchMetaDataReady: SS 8 - assetCaching = ") + (context_.systemContext.localDev ? "false" : "true"),
                       this);
    context_.playerDataPersistence->filterDeviceSpecificValues();
    if (context_.mobileVersion) logPlatform();
    applySwitches();
    placePlayer();
    context_.mapView->lastZoomLoc = context_.mapLocations->getLocationByLevel(context_.currLevel);
    countStart();
    context_.addClue("metadata_ready_4");
    startEnergy();
    context_.metaDataReady = true;
    context_.nativeShell->checkMobileUpdate();
    // Those that came with the login; all others come with an answer of the server.
    const base::Value& redeemed = context_.loginResponse["result"]["messages"]["codeRedeemChannel"];
    if (!redeemed.isNone()) context_.playerLoader->handleCodeRedeemChannel(redeemed);
    if (context_.webVersion) logClickedLink();
    context_.addClue("metadata_ready_5");
}

// For whoever reads the log of a machine that isn't at hand.
void ContentReady::logPlatform() {
    context_.addClue("det_plat");
    const platform::DeviceProfile& device = context_.platform->device;
    const double width = device.screenWidth, height = device.screenHeight;
    const auto sized = [](double across, double down) { return base::numberToText(across) + "x" + base::numberToText(down); };
    const std::string screen = sized(width, height);
    const std::pair<const char*, std::string> facts[] = {
        {"screen size", screen},
        {"dpi", base::numberToText(device.dotsPerInch)},
        {"physical size", sized(width / device.dotsPerInch, height / device.dotsPerInch)},
        {"colour mode", device.colourMode},
        {"pixel aspect ratio", base::numberToText(device.pixelAspectRatio)},
        {"screen aspect ratio", base::numberToText(width / height)},
        {"os", device.operatingSystem},
        {"cpu", device.processor},
        {"debugger", device.debugger ? "true" : "false"},
        {"touch screen", device.touchType},
        {"manufacturer", device.manufacturer},
    };
    for (const auto& [name, fact] : facts) context_.log->info(".determinePlatform: " + std::string(name) + " = " + fact, this);

    std::vector<std::string> details{device.operatingSystem.substr(0, device.operatingSystem.find(' '))};
    if (details[0] == "Windows" || details[0] == "Mac") {
        details.push_back(screen + " screen");
    } else {
        for (const auto* known : context_.metaData->all<content::DevicesVO>())
            if (known->w == width && known->h == height) details.push_back(known->uid);
        if (details.size() == 1) details.emplace_back(height > 640 ? "tablet" : "phone or small tablet");
    }
    context_.log->info(".determinePlatform: details = " + base::join(details, ", "), this);
}

void ContentReady::applySwitches() {
    frame::SystemContext& system = context_.systemContext;
    context_.enableStepTimingForANE = context_.metaData->getConstantsBoolean("c_enable_step_timing_for_ext", true);
    system.showResourceLoading = context_.metaData->getConstantsBoolean("c_show_asset_loading");
    context_.audio->showSounds = context_.metaData->getConstantsBoolean("c_show_sounds");

    system.musicMuted = context_.playerDataPersistence->getPlayerScalar("ps_music_muted") != 0;
    system.soundsMuted = context_.playerDataPersistence->getPlayerScalar("ps_sounds_muted") != 0;
    if (auto* const audio = context_.nativeShell->audioManager) {
        audio->setStoredMusicMutedState(system.musicMuted);
        audio->setStoredSoundMutedState(system.soundsMuted);
    }
}

// The player stands at the highest level that is open, and all levels before it are open, too.
void ContentReady::placePlayer() {
    Locations& locations = *context_.mapLocations;
    locations.updateHighestLevel();
    if (context_.metaData->getConstantsBoolean("c_cleanUpOldUsers")) cleanUpLevels();
    if (context_.metaData->getConstantsBoolean("c_auto_fix_highest_level", true)) repairHighestLevel();

    const int reached = std::max(1, locations.highestLevel());
    const LevelsVO* const level = locations.findLevelBySeq(reached);
    if (!level) {
        context_.log->error(".watchMetaDataReady: Cannot find highest level for levelSeq " + std::to_string(reached), this);
        context_.log->warning(".watchMetaDataReady: highest level data could not be found; resetting to first level", this);
    }
    context_.maxLevel = level ? level->uid : context_.metaData->getConstantsString("c_first_level", "lev_01");
    if (commands::IPlayerDataPersistence& values = *context_.playerDataPersistence; values.getPlayerString("max_lev") != context_.maxLevel)
        values.setPlayerString("max_lev", context_.maxLevel);
    unlockLevelsBelow(context_.maxLevel);
    locations.equipLands();
    locations.setLevel(context_.maxLevel);
}

// Players of old versions have levels that were never opened, or whose opening the map has never shown.
void ContentReady::cleanUpLevels() {
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    const int highest = context_.mapLocations->findHighestLevelInWorldNumber();
    for (const LevelsVO* level : context_.metaData->all<LevelsVO>()) {
        const Locations::Status status = context_.mapLocations->statusOf(level->uid);
        const bool forgotten = status == Locations::STATUS_LOCKED && context_.mapLocations->getLevelSeq(level, 999) < highest;
        if (forgotten || status == Locations::STATUS_JUST_UNLOCKED) values.setPlayerScalar(level->uid, Locations::STATUS_UNLOCKED, true);
    }
}

void ContentReady::repairHighestLevel() {
    Locations& locations = *context_.mapLocations;
    int open = 0;
    for (const LevelsVO* level : context_.metaData->all<LevelsVO>())
        if (locations.statusOf(level->uid) == Locations::STATUS_UNLOCKED) open = std::max(open, locations.getLevelSeq(level, 0));
    if (open <= locations.highestLevel()) return;
    context_.log->info(".watchMetaDataReady: correcting stuck user highest level from " + std::to_string(locations.highestLevel()) +
                           " to " + std::to_string(open),
                       this);
    locations.setHighestLevel(open);
}

// One after another, since each may open a land. Lands and gates have rows in the same sheet.
void ContentReady::unlockLevelsBelow(const std::string& uid) {
    const int last = context_.mapLocations->getLevelSeq(context_.metaData->find<LevelsVO>(uid));
    std::map<int, const LevelsVO*> levels;
    for (const LevelsVO* level : context_.metaData->all<LevelsVO>())
        if (!base::contains(level->uid, "loc_") && !base::contains(level->uid, "starGate"))
            levels[context_.mapLocations->getLevelSeq(level)] = level;
    for (const auto& [sequence, level] : levels)
        if (sequence > 0 && sequence <= last) context_.mapLocations->unlockLevel(level->uid, Locations::STATUS_UNLOCKED);
}

void ContentReady::countStart() {
    constexpr const char* beforeDatesWereKept = "20130730";
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    const double starts = values.getPlayerScalar("client_count");
    values.setPlayerScalar("client_count", starts + 1, true);
    if (!values.getPlayerString("installed").empty()) return;
    const base::Date today = base::Date::local(context_.platform->time->sinceEpoch());
    values.setPlayerString("installed",
                           starts != 0 ? beforeDatesWereKept : std::to_string((today.year * 100 + today.month) * 100 + today.day), true);
}

void ContentReady::startEnergy() {
    stopEnergy();
    energy_ = std::make_shared<content::TimedResources>(*context_.metaData, *context_.playerDataPersistence, *context_.serverClock,
                                                        *context_.energyRegenerationModel);
    energy_->tellServer = [this](std::int32_t supplies) { context_.playerLoader->updateSupplies(supplies); };
    energy_->regained = [this](std::int32_t gained, std::int32_t supplies) {
        analytics::ZestBIEvents(context_.systemContext)
            .logSuppliesEarned(std::exchange(context_.loggedOfflineTimedResourceRefresh, true) ? "offline" : "online", -gained, supplies);
    };
    energy_->whenConnected = [this](base::Callback<void()> then) { context_.connectionTester->testConnection(std::move(then)); };
    energy_->show = [this] {
        if (const auto field = context_.suppliesText.lock()) context_.viewMaster->setText(field.get(), energy_->countdown());
    };
    context_.energyRegenerationModel->updateEnergyRegenTimer();
    energyTimer_ = energy_->init(*context_.gtimerManager, *context_.dispatcher);
    context_.timedResources = energy_.get();
}

// The page around the game knows from where the player came. Elsewhere the start has told the analytics already.
void ContentReady::logClickedLink() {
    platform::HostPage& page = *context_.platform->page;
    if (context_.getIsBrowserDetails().empty() && page.available())
        context_.setIsBrowserDetails(page.call("callAndGetBrowserDetails", {}).text());
    const bool isNewUser = context_.playerDataPersistence->getPlayerScalar("intro_shown") != 1;
    analytics::InGameBITracking(context_.systemContext).trackClickedLink(isNewUser, context_.getIsBrowserDetails());
    context_.log->info(std::string(".logClickedLink: isNewUser after sending event ==> ") + (isNewUser ? "1" : "0"), this);
}

void ContentReady::stopEnergy() { context_.gtimerManager->timerDestroy(energyTimer_); }

}  // namespace game
