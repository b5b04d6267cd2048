// Shows one popup over a still picture of the game, without playing up to it:
//
//     build/play/popup settings --shot settings.png --language de --size 1280x720
//
// It takes what the game takes; with --script it taps and takes pictures as told. Without a word it lists the popups. Those around a
// level show in the game itself, which plays up to them at once: --level tells which one it is.
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>

#include "assets/display_object_factory.h"
#include "assets/simple_assets.h"
#include "assets/sprite_sheets.h"
#include "base/encoding.h"
#include "base/text.h"
#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "content/scalar_util.h"
#include "debug/command_line.h"
#include "debug/level_jump.h"
#include "debug/script_driver.h"
#include "frame/device_tuning.h"
#include "frame/log.h"
#include "frame/mobile_context.h"
#include "frame/native_dialog_manager.h"
#include "frame/program.h"
#include "frame/session_locale.h"
#include "frame/sound_control.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/level_model.h"
#include "levels/level_popups.h"
#include "levels/popup_game_quit.h"
#include "levels/popup_last_chance.h"
#include "levels/popup_level_goals.h"
#include "levels/popup_pause.h"
#include "levels/popup_player_frustration.h"
#include "levels/popup_practice_end.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/popup_need_resources.h"
#include "map/popup_passed_toll_gate.h"
#include "screens/mobile_landing_page.h"
#include "screens/popup_fake_notifications_allow_prompt.h"
#include "screens/popup_mobile_credits.h"
#include "screens/popup_mobile_exit_game_confirm.h"
#include "screens/popup_mobile_settings.h"
#include "screens/popup_mobile_update.h"
#include "screens/popup_notice.h"
#include "screens/popup_rate_game.h"
#include "screens/popup_refresh_game.h"
#include "screens/popup_system_feedback.h"
#include "screens/popup_tamberly_tos.h"
#include "screens/popup_vobi_splash_page.h"
#include "screens/shell_link.h"
#include "shell/desktop_shell.h"
#include "store/popup_buy_star_tickets.h"
#include "store/popup_buy_supplies.h"
#include "store/popup_disable_ads.h"
#include "store/popup_minimum_purchase.h"
#include "store/popup_purchase_prompt.h"

namespace {

using namespace screens;

// One line for each popup.
const std::map<std::string, void (*)(game::CorvaneContext&)> popups{
    {"credits", PopupMobileCredits::show},
    {"exit", PopupMobileExitGameConfirm::show},
    {"landing", [](game::CorvaneContext& game) { MobileLandingPage::show(game, {}, {}); }},
    {"noads", store::PopupDisableAds::show},
    {"notice",
     [](game::CorvaneContext& game) {
         PopupNotice::show(game, {.title = "s_metadata_update_title", .body = "s_metadata_update_desc", .button = "s_ok"});
     }},
    {"notifications", [](game::CorvaneContext& game) { PopupFakeNotificationsAllowPrompt::show(game); }},
    {"passedgate", [](game::CorvaneContext& game) { map::PopupPassedTollGate::show(game); }},
    {"practice", [](game::CorvaneContext& game) { game.viewMaster->showPracticeHud(true); }},
    {"practiceend", [](game::CorvaneContext& game) { levels::PopupPracticeEnd::show(game, nullptr); }},
    {"purchase",
     [](game::CorvaneContext& game) {
         store::PopupPurchasePrompt::show(game, {.cost = "3*ps_hardCash",
                                                 .image = "img_pu_magic_wand",
                                                 .title = "s_pu_magic_wand",
                                                 .description = "s_pu_magic_wand_desc",
                                                 .quantity = "1"});
     }},
    {"rate", PopupRateGame::show},
    {"refresh", PopupRefreshGame::show},
    {"reward", [](game::CorvaneContext& game) { PopupVobiSplashPage::show(game, "img_coin_doober_3", 2500); }},
    {"settings", PopupMobileSettings::show},
    {"terms", [](game::CorvaneContext& game) { PopupTamberlyTOS::tryShow(game); }},
    {"toast", [](game::CorvaneContext& game) { PopupSystemFeedback::show(game, PopupSystemFeedback::MSG_GIFT_SENT, "img_br_gift"); }},
    {"update", [](game::CorvaneContext& game) { PopupMobileUpdate::show(game); }},
};

void endLevel(game::CorvaneContext& game, std::size_t stars) {
    kitchen::Kitchen& kitchen = *game.kitchenController->kitchen();
    const std::vector<double>& goals = kitchen.level->coinGoals();
    constexpr int littleMore = 40;
    kitchen.lootDrops->setLootDropAmount("ps_softCash", stars > 0 ? static_cast<int>(goals.at(stars - 1)) + littleMore : littleMore);
    kitchen.level->doPostLevelEnd();
}

// Those that show in an open kitchen.
const std::map<std::string, void (*)(game::CorvaneContext&)> kitchenPopups{
    {"comingsoon", levels::showComingSoon},
    {"energy", [](game::CorvaneContext& game) { store::PopupBuySupplies::show(game); }},
    {"failure", [](game::CorvaneContext& game) { endLevel(game, 0); }},
    {"goals", nullptr},  // they show by themselves
    {"help", [](game::CorvaneContext& game) { levels::PopupPlayerFrustration::show(game); }},
    {"lastchance", [](game::CorvaneContext& game) { levels::PopupLastChance::show(game, {}); }},
    {"nogems", [](game::CorvaneContext& game) { store::PopupMinimumPurchase::show(game, {"10000*ps_hardCash"}); }},
    {"pause", levels::PopupPause::show},
    {"quit", levels::PopupGameQuit::show},
    {"buytokens",
     [](game::CorvaneContext& game) {
         game.playerDataPersistence->setPlayerScalar("starGate_fuel_2", map::Locations::STATUS_JUST_UNLOCKED);
         map::PopupNeedResources::show(game);
     }},
    {"start",
     [](game::CorvaneContext& game) {
         game.kitchenController->quitToMap();
         game.mapEvents->addMapShownCallback([&game] { levels::showStart(game); });
     }},
    {"success", [](game::CorvaneContext& game) { endLevel(game, 3); }},
    {"tokens", [](game::CorvaneContext& game) { store::PopupBuyStarTickets::show(game); }},
};

// As much of the game as popups need.
class Scene {
public:
    explicit Scene(const debug::Options& options) : platform(debug::openHeadless(options)) {
        system = std::make_unique<frame::SystemContext>(*platform);
        dynamic_cast<frame::Log&>(*system->log).complain = debug::complain;
        frame::tuneForDevice(*system);
        readPackage();
        system->metaData = metaData.get();
        system->audio = system->own(std::make_unique<frame::SoundControl>(*system, *system->assetHash));
        system->soundsMuted = true;
        system->nativeShell = system->own(std::make_unique<shell::DesktopShell>(*system));
        system->nativeShell->initialize();
        system->playerId = "1000234";
        game = std::make_unique<game::CorvaneContext>(*system);
        game->metaData = metaData.get();
        values = std::make_unique<commands::PlayerValues>(*system->dispatcher);
        game->playerDataPersistence = values.get();
        game->scalarUtil = system->own(std::make_unique<content::ScalarUtil>(*metaData, *values));
        system->serverClock->reset(platform->time->sinceEpoch() / 1000);
        views = std::make_unique<ViewMaster>(*game);
        game->viewMaster = views.get();
        connectShell(*game);
        platform->stage->addEventListener(stage::events::keyDown, [this](stage::Event& event) {
            if (event.keyCode == stage::keys::back) system->nativeShell->backKey.handleBackButton();
        });
        views->switchView("mapView", [this] {
            const auto picture = stage::Bitmap::make(system->assetHash->getBitmapData("img_load_screen"));
            picture->setWidth(stage::Stage::standardWidth);
            picture->setHeight(picture->height() * picture->scaleX);
            system->playfieldLayer->addChild(picture);
        });
    }

    std::unique_ptr<platform::Platform> platform;
    std::unique_ptr<frame::SystemContext> system;
    std::unique_ptr<content::MetaData> metaData;
    std::unique_ptr<commands::PlayerValues> values;
    std::unique_ptr<game::CorvaneContext> game;
    std::unique_ptr<ViewMaster> views;

private:
    std::string read(const std::string& file) const { return platform->files->read(platform::Folder::package, file).value(); }

    void readPackage() {
        system->mobileContext->config = base::parseJson(read("config-app.json"));
        system->language = frame::SessionLocale::choose(read("locale.json"), platform->device, true, "", *system->log).language;
        system->mobileContext->nativeDialogManager->setup(base::parseJson(read("native_dialog.json")), system->language);
        metaData = std::make_unique<content::MetaData>(*system->log);
        std::vector<content::Patch> patches;
        for (const std::string& name : {"strings_" + system->language, std::string("base"), std::string("base_mobile")})
            patches.push_back(content::Patch::read(name, read("patches/" + name + ".json")));
        metaData->read(patches);
        const std::filesystem::path art = *platform->files->path(platform::Folder::package, system->mobileDeployPath);
        for (const auto& entry : std::filesystem::recursive_directory_iterator(art)) {
            const std::string file = std::filesystem::relative(entry.path(), art).string(), key = entry.path().stem();
            if (entry.path().extension() == ".art")
                system->dobFactory->addLibrary(stage::Library::read(read(system->mobileDeployPath + file), file));
            if (entry.path().extension() == ".png")
                system->assetHash->putBitmapData(
                    key, stage::Picture::whole(stage::readImage(read(system->mobileDeployPath + file), file), imageDensity));
        }
        system->spriteSheets->addSheetData(metaData->all<content::SheetsVO>());
        system->spriteSheets->processImage("anim_btn_sparkle");  // of the button that should be next
    }
    static constexpr double imageDensity = 2;
};

int play(platform::Platform& platform, const debug::Options& options) {
    std::string script = "wait 2500\nshot " + options.shot + "\nquit";
    if (!options.script.empty()) {
        std::ifstream file(options.script);
        script.assign(std::istreambuf_iterator(file), {});
    }
    debug::ScriptDriver driver(platform, script, options.script);
    while (!platform.application->ended()) {
        platform.step(1000 / 60);
        driver.frame();
    }
    return platform.application->exitCode();
}

int playInKitchen(const debug::Options& options, void (*show)(game::CorvaneContext&)) {
    const auto platform = debug::openHeadless(options);
    bool started = false, opened = false, begun = false;
    const auto hear = [&](std::string_view key) {
        started = started || key == "startup_finished";
        opened = opened || key == "kitchen_init_complete";
        begun = begun || key == levels::PopupLevelGoals::EVT_POPUP_DONE;
    };
    const frame::Program program(*platform, {.witness = hear, .complain = debug::complain});
    const auto stepUntil = [&](const bool& done) {
        while (!done) platform->step(1000 / 60);
    };
    stepUntil(started);
    game::CorvaneContext& game = *program.context().gameContext;
    debug::jumpToLevel(game, options.level.empty() ? "land001_lvl0008" : options.level);
    stepUntil(show ? begun : opened);
    if (show) show(game);
    return play(*platform, options);
}

int run(std::vector<std::string> words) {
    const std::string name = words.empty() ? "" : words[0];
    const auto popup = popups.find(name), inKitchen = kitchenPopups.find(name);
    if (popup == popups.end() && inKitchen == kitchenPopups.end()) {
        std::cout << "popup NAME --shot FILE.png [--language de] [--size 1280x720] [--script FILE]\n";
        for (const auto& table : {popups, kitchenPopups})
            for (const auto& [known, show] : table) std::cout << "  " << known << "\n";
        return name.empty() ? 0 : 2;
    }
    words.erase(words.begin());
    const debug::Options options = debug::readCommandLine(words);
    if (inKitchen != kitchenPopups.end()) return playInKitchen(options, inKitchen->second);
    const Scene scene(options);
    popup->second(*scene.game);
    return play(*scene.platform, options);
}

}  // namespace

int main(int count, char** words) try { return run({words + 1, words + count}); } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
}
