/*
 * Brings the player's stored values and the loaded content into the running game. The constructor
 * only registers ready, which then does the work in a fixed order: device facts for the log,
 * switches, the resumed journey, the count of starts, energy, and at last the mark metaDataReady.
 * The clues left between the steps show in an error report how far it came. Since ready can run
 * more than once in a session, whatever is added to it must bear being repeated.
 */
#include "game/content_ready.h"

#include <utility>

#include "analytics/in_game_bi_tracking.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/platform_rows.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "map/energy.h"
#include "map/locations.h"
#include "map/map_view.h"
#include "map/resume_journey.h"
#include "shell/audio_managers.h"
#include "shell/inative_shell.h"
#include "start/startup_sequence.h"

namespace game {

ContentReady::ContentReady(CorvaneContext& context) : context_(context) {
    context.dispatcher->addKeyListener("meta.data.ready", context.systemContext.startupSeq->needed(base::on<&ContentReady::ready>(this)));
}

void ContentReady::ready() {
    context_.debugClass = "CorvaneMetadata";
    context_.addClue("metadata_ready_1");
    context_.log->info(std::string(".watchMetaDataReady: SS 8 - assetCaching = ") + (context_.systemContext.localDev ? "false" : "true"),
                       this);
    // Comes before applySwitches and countStart, which read the player's values and so see them as
    // this call leaves them.
    context_.playerDataPersistence->filterDeviceSpecificValues();
    if (context_.mobileVersion) logPlatform();
    applySwitches();
    map::resumeJourney(context_);
    // Uses currLevel as it stands after resumeJourney, so these two keep their order.
    context_.mapView->lastZoomLoc = context_.mapLocations->getLocationByLevel(context_.currLevel);
    countStart();
    context_.addClue("metadata_ready_4");
    context_.room<map::Energy>().start();
    // Set only after switches, location and energy have been dealt with, so whoever checks the
    // flag finds those steps done.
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
    // Physical size is pixels divided by dots per inch: 1920 pixels at 96 dpi are 20 inches. An
    // array of pairs keeps the log in the order written here.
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

    // Only the first word counts, so "Windows 10" becomes "Windows". Without a space, find returns
    // npos and substr keeps the whole name.
    std::vector<std::string> details{device.operatingSystem.substr(0, device.operatingSystem.find(' '))};
    if (details[0] == "Windows" || details[0] == "Mac") {
        details.push_back(screen + " screen");
    } else {
        // Width and height must both match exactly, in this orientation. Several devices can share
        // a screen size, and then each of their uids is listed.
        for (const auto* known : context_.metaData->all<content::DevicesVO>())
            if (known->w == width && known->h == height) details.push_back(known->uid);
        // A size of 1 means that no known device matched, so the height decides: 768 gives
        // "tablet", while 640 itself still counts as a phone or small tablet.
        if (details.size() == 1) details.emplace_back(height > 640 ? "tablet" : "phone or small tablet");
    }
    context_.log->info(".determinePlatform: details = " + base::join(details, ", "), this);
}

void ContentReady::applySwitches() {
    frame::SystemContext& system = context_.systemContext;
    context_.enableStepTimingForANE = context_.metaData->getConstantsBoolean("c_enable_step_timing_for_ext", true);
    system.showResourceLoading = context_.metaData->getConstantsBoolean("c_show_asset_loading");
    context_.audio->showSounds = context_.metaData->getConstantsBoolean("c_show_sounds");

    // Any value but 0 means muted. The context gets both choices even when there is no audio
    // manager to pass them to.
    system.musicMuted = context_.playerDataPersistence->getPlayerScalar("ps_music_muted") != 0;
    system.soundsMuted = context_.playerDataPersistence->getPlayerScalar("ps_sounds_muted") != 0;
    if (auto* const audio = context_.nativeShell->audioManager) {
        audio->setStoredMusicMutedState(system.musicMuted);
        audio->setStoredSoundMutedState(system.soundsMuted);
        // Called after both states are stored, so that the manager acts on the pair and not on one
        // new and one old choice.
        audio->choicesChanged();
    }
}

void ContentReady::countStart() {
    constexpr const char* beforeDatesWereKept = "20130730";
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    // Read before the count goes up, because the old number decides below whether this player has
    // started the game before. The count itself rises with each run of ready.
    const double starts = values.getPlayerScalar("client_count");
    values.setPlayerScalar("client_count", starts + 1, true);
    // A date that is already stored is never replaced, so the first one stays for good.
    if (!values.getPlayerString("installed").empty()) return;
    const base::Date today = base::Date::local(context_.platform->time->sinceEpoch());
    // The sum builds year, month and day as one number with zeros in place: 2024, 5 and 7 give
    // (2024 * 100 + 5) * 100 + 7 = 20240507. A player with earlier starts but no date gets the
    // fixed day instead, since today would be wrong for him.
    values.setPlayerString("installed",
                           starts != 0 ? beforeDatesWereKept : std::to_string((today.year * 100 + today.month) * 100 + today.day), true);
}

// The page around the game knows from where the player came. Elsewhere the start has told the analytics already.
void ContentReady::logClickedLink() {
    platform::HostPage& page = *context_.platform->page;
    // The page is asked only while no details are known. setIsBrowserDetails leaves "f" or "fg",
    // never an empty text, so a later run skips the question; if the page has no answer, the
    // details stay empty and the next run asks again.
    if (context_.getIsBrowserDetails().empty() && page.available())
        if (const base::Value browser = page.ask("callAndGetBrowserDetails"); !browser.isNone())
            context_.setIsBrowserDetails(browser.text());
    // Any value but 1 counts as a new player.
    const bool isNewUser = context_.playerDataPersistence->getPlayerScalar("intro_shown") != 1;
    analytics::InGameBITracking(context_.systemContext).trackClickedLink(isNewUser, context_.getIsBrowserDetails());
    context_.log->info(std::string(".logClickedLink: isNewUser after sending event ==> ") + (isNewUser ? "1" : "0"), this);
}

}  // namespace game
