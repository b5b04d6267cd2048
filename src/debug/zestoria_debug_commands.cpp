#include "debug/zestoria_debug_commands.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "assets/asset_loader.h"
#include "assets/simple_assets.h"
#include "base/encoding.h"
#include "base/numbers.h"
#include "base/text.h"
#include "clips/display_objects.h"
#include "clips/find_child.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/patch_manager.h"
#include "content/rows/level_rows.h"
#include "content/rows/platform_rows.h"
#include "content/rows/social_rows.h"
#include "content/rows/tutorial_rows.h"
#include "content/scalar_util.h"
#include "debug/console_word.h"
#include "frame/hashtable.h"
#include "frame/localization_utils.h"
#include "game/corvane_context.h"
#include "guide/stories.h"
#include "guide/tutorial_controller.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/level_model.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/map_level_dots.h"
#include "map/map_panels.h"
#include "map/map_view.h"
#include "platform/window.h"
#include "reel/anim_control.h"
#include "reel/anim_parser.h"
#include "screens/floaters.h"
#include "screens/scalar_display.h"
#include "screens/view_master.h"
#include "services/inotifications.h"
#include "shell/inative_shell.h"

namespace debug {
namespace {

using Commands = ZestoriaDebugCommands;
using Word = ConsoleWord<Commands>;
using Text = const std::string&;

using enum Outcome;
constexpr const char* restart = " - please restart the application";
constexpr const char* currencies[] = {"ps_softCash", "ps_hardCash", "ps_star_tokens"};

// "key value", the value after the first space. Without one it is empty.
struct Pair {
    std::string key, value;
    bool hasValue;
};
Pair pairOf(const std::string& text, char separator = ' ') {
    const std::size_t at = text.find(separator);
    if (at == text.npos) return {text, "", false};
    return {text.substr(0, at), text.substr(at + 1), true};
}

double numberOr0(const std::string& text) {
    const double number = base::wholeNumber(text);
    return std::isnan(number) ? 0 : number;
}

commands::IPlayerDataPersistence& values(const Commands& console) { return *console.context.playerDataPersistence; }
kitchen::Kitchen* kitchenOf(const Commands& console) { return console.context.kitchenController->kitchen(); }

template <auto flag, bool on>
void setFlag(Commands& console, Text) {
    console.context.*flag = on;
}

void nothing(Commands&, Text) {}
void raiseItsName(Commands& console, Text text) { console.raise(text); }
void openItsPopup(Commands& console, Text text) { console.openPopup(text); }

void inKitchen(Commands& console, void (*act)(kitchen::Kitchen& kitchen)) {
    if (kitchen::Kitchen* const kitchen = kitchenOf(console)) return act(*kitchen);
    console.context.log->warning("Command only valid inside the KITCHEN");
}

// The player's values

void scalar(Commands& console, Text text) {
    const Pair pair = pairOf(after(text, 7), '=');
    if (pair.hasValue) return console.setScalar(pair.key, base::parseInt(pair.value));
    console.log("scalar " + pair.key + "  =  " + base::numberToText(values(console).getPlayerScalar(pair.key)));
}

void string(Commands& console, Text text) {
    const Pair pair = pairOf(after(text, 7), '=');
    if (!pair.hasValue) return console.log("string " + pair.key + "  =  " + values(console).getPlayerString(pair.key));
    values(console).setPlayerString(pair.key, pair.value, true);
    console.log("scalar " + pair.key + "  set to " + values(console).getPlayerString(pair.key));
    console.sendAtOnce(true);
}

void listScalars(Commands& console, Text) {
    std::map<std::string, std::string> sorted;
    for (const auto& [key, value] : values(console).getAllPlayerData().entries()) sorted[key] = value.text();
    std::string text = "Player Scalars:\n";
    for (const auto& [key, value] : sorted) text += key + " = " + value + "\n";
    console.log(text);
}

void setCurrencies(Commands& console, double amount, double supplies) {
    const auto set = [&](const std::string& key, double value) {
        console.setScalar(key, value);
        console.context.scalarDisplay->updateTextField(key);
    };
    for (const char* const key : currencies) set(key, amount);
    set("ps_supplies", supplies);
}

void supplies(Commands& console, Text text) {
    const double amount = base::leadingInteger(after(text, 9));
    if (std::isnan(amount)) return;
    values(console).setPlayerScalar("ps_supplies", base::toInt32(amount), true);
    console.context.scalarDisplay->updateTextField("ps_supplies");
}

void setValue(Commands& console, Text text) {
    const Pair pair = pairOf(after(text, 4));
    if (pair.key.empty()) return console.log(".processSetCommand: commend must be in the form 'set key value OR set key (to clear it)'");
    const std::string value = pair.hasValue ? pair.value : "0";
    if (const double number = base::wholeNumber(value); std::isnan(number))
        values(console).setPlayerString(pair.key, value, true);
    else
        values(console).setPlayerScalar(pair.key, number, true);
    console.log(pair.key + " set to " + value);
}

void addToGameState(Commands& console, const std::string& text) {
    const Pair pair = pairOf(text);
    if (!pair.hasValue) return console.log("could not increment ");
    frame::Hashtable& state = *console.context.gameState;
    state.incValue(pair.key, base::parseInt(pair.value));
    console.log(pair.key + " is now " + std::to_string(state.getInt(pair.key)));
}

// Levels and lands

void play(Commands& console, Text text) { console.outcome = console.playLevel(base::parseInt(after(text, 5))) ? closes : stays; }

void autoplay(Commands& console, Text text) {
    game::CorvaneContext& game = console.context;
    const std::string option = after(text, 9);
    game.isAutoPlayEnabled = option != "off";
    if (option == "all") game.isAutoClickEnabled = true;
    console.log(std::string("Auto-play is ") + (game.isAutoPlayEnabled ? "on" : "off"));
}

void autostart(Commands& console, Text text) {
    console.context.isAutoPlayEnabled = true;
    const Pair pair = pairOf(after(text, 10), ':');
    if (!pair.hasValue || pair.value.empty()) return;
    console.levelsToPlay = base::split(pair.value, ",");
    console.log("Playing levels: " + pair.value + " for " + pair.key + " times");
    console.playLevel(base::parseInt(console.levelsToPlay.front()));
}

void endStar(Commands& console, Text text) {
    console.raise("stop.game.timer");
    const auto star = static_cast<std::size_t>(std::max(0.0, numberOr0(after(text, 7))));
    const kitchen::Kitchen* const kitchen = kitchenOf(console);
    if (!kitchen || star < 1 || star > kitchen->level->coinGoals().size())
        return console.log(".processConsoleCommand: endstar: valid parameters - 1,2,3");
    kitchen->level->cheatOrderGoals();
    const std::string coins = base::numberToText(kitchen->level->coinGoals()[star - 1]);
    console.context.dispatcher->dispatchKeyEvent("earn.coin", coins);
    console.log("earned " + coins);
}

void unlock(Commands& console, const std::string& level) {
    console.context.mapLocations->unlockLevel(level, map::Locations::STATUS_UNLOCKED);
}

void unlockAll(Commands& console, Text) {
    for (const auto* level : console.context.metaData->all<content::LevelsVO>()) unlock(console, level->uid);
    console.log(std::string("all levels unlocked") + restart);
}

void reward(Commands& console, const std::vector<std::string>& items) {
    for (const std::string& item : items) {
        const content::Scalar each = content::ScalarUtil::splitScalarString(item);
        console.addScalar(each.uid, each.amount);
    }
}

void unlockUntil(Commands& console, Text text) {
    const map::Locations& locations = *console.context.mapLocations;
    const auto levels = console.context.metaData->all<content::LevelsVO>();
    const double count = std::min(numberOr0(after(text, 13)), static_cast<double>(levels.size()));
    for (int sequence = 1; sequence <= count; ++sequence) {
        const content::LevelsVO* const level = locations.findLevelBySeq(sequence);
        if (!level) continue;
        unlock(console, level->uid);
        if (values(console).getPlayerScalar(level->uid + "_stars") == 0) reward(console, level->firstTimeReward);
        if (const content::LandVO* const land = locations.getLocationByLevel(level->uid);
            land && values(console).getPlayerScalar(land->uid) == 0) {
            console.setScalar(land->uid, 1);
            reward(console, land->locationUnlockReward);
        }
        console.setScalar(level->uid + "_stars", 3);
    }
    console.log(std::string("all levels unlocked") + restart);
}

void completeStaff(Commands& console, Text) {
    const content::StaffGatesVO* const next = console.context.mapLocations->activeStaffGate();
    if (!next) return;
    console.context.mapLocations->openGate(*next);
    console.log("staff completed for " + next->uid);
}

void showScores(Commands& console, Text text) {
    const map::Locations& locations = *console.context.mapLocations;
    std::string name = after(text, 12);
    int sequence = base::parseInt(name);
    if (sequence <= 0) name = std::to_string(sequence = locations.getLevelSeqById(console.context.currLevel));
    const content::LevelsVO* const level = locations.findLevelBySeq(sequence);
    if (level) console.log(level->uid + " scores: \n" + console.context.platform->stores->open(name).get("scoreBase").text());
}

// Machines that the land has

void equip(Commands& console, std::initializer_list<std::string_view> without, const char* grade, bool onlyEmpty) {
    const content::LandVO* const land = console.context.locationRow();
    if (!land) return;
    for (const std::string& type : land->equipTypes) {
        const std::string name = base::replaceFirst(type, "typ_", "");
        if (name == type || std::ranges::any_of(without, [&](auto part) { return base::contains(name, part); })) continue;
        if (onlyEmpty && !values(console).getPlayerString(type).empty()) continue;
        const std::string machine = onlyEmpty && base::contains(name, "hold") ? "app_holding_plate" : "app_" + name + grade;
        console.setString(type, machine);
        console.log("Equiping " + type + " = " + machine);
    }
    console.log("All appliances equipped for location " + land->uid);
}

void unequip(Commands& console, Text) {
    const content::LandVO* const land = console.context.locationRow();
    if (!land) return;
    for (const std::string& type : land->equipTypes) {
        if (base::contains(type, "shelf") || base::contains(type, "fridge") || base::contains(type, "trash")) continue;
        values(console).setPlayerString(type, "", true);
        console.log("Un-Equiping " + type);
    }
    console.log("All appliances un-equipped for location " + land->uid);
}

// Time

std::string dateText(std::int64_t sinceEpoch) {
    const base::Date date = base::Date::utc(sinceEpoch);
    return fmt::format("{}/{:02}/{:02} {:02}:{:02}:{:02} GMT", date.year, date.month, date.day, date.hour, date.minute, date.second);
}

void moveDate(Commands& console, double days) {
    constexpr double day = 86400000;
    frame::Hashtable& state = *console.context.gameState;
    state.setNumber("dateOffset", days == 0 ? 0 : state.getNumber("dateOffset") + days * day);
    const auto now = static_cast<double>(console.context.serverClock->curServerTimeMS()) + state.getNumber("dateOffset");
    console.log("current time is now: " + dateText(base::toInt64(now)));
}

void addDays(Commands& console, Text text) {
    const double days = base::leadingInteger(after(text, 8));
    moveDate(console, days > 1 ? days : 1);
}

void expire(Commands& console, Text) {
    stage::Container* const top = console.context.viewMaster->numHarness() > 0 ? console.context.topLayer.get() : nullptr;
    if (stage::DisplayObject* const hand = clips::FindChild::byName("clockhand", top))
        if (const auto list = console.context.animControl->findAnimList(*hand)) {
            hand->rotation = 0;
            list->clearAnims();
        }
    console.raise("time.expired");
}

// The screen, scripts and content

void drawDigits(Commands& console, Text) {
    stage::Container& layer = *console.context.popupLayer;
    clips::ViewUtils::makeBox(90, 90, 300, 350, 0x808080, 1, &layer);
    int y = 100;
    for (const char* const style : {"dig_blue", "dig_green", "dig_red", "dig_orange", "dig_white", "dig_grey", "dig_yellow"}) {
        clips::ViewUtils::initDob(screens::Floaters::makeBitmapNumbers(console.context, "01234567890-/#,.", style, layer), 100, y, &layer);
        y += 50;
    }
}

void setFrameRate(Commands& console, Text text) {
    const double rate = base::leadingInteger(after(text, 4));
    if (!std::isnan(rate)) console.context.stage->frameRate = std::clamp(rate, 1.0, 240.0);
}

void showFps(Commands& console, Text) {
    const auto field = stage::TextField::make("fps", {.font = "Arial", .size = 20, .colour = 0xffffff});
    field->setAutoSize(stage::AutoSize::left);
    clips::ViewUtils::initDob(field, 5, 515, console.context.debugLayer.get());
    console.context.animControl->initFpsText(field);
}

void runScript(Commands& console, Text text) {
    const Pair pair = pairOf(after(text, 5));
    const std::string path = console.context.systemContext.getReelPath(pair.key);
    if (path.empty()) return;
    stage::Container* const named = clips::FindChild::byName<stage::Container>(pair.value, console.context.topLayer.get());
    const auto target = named ? std::static_pointer_cast<stage::Container>(named->shared()) : console.context.debugLayer;
    const std::string key = "reel.script." + pair.key;
    console.context.assetLoader->loadText(key, path, base::guarded(&console, [&console, key, target](const assets::LoadItem& item) {
                                              if (!item.error.empty()) return;
                                              console.context.animParser->processString(item.data, target);
                                              console.log("REEL script run: " + key);
                                          }));
}

void chooseLanguage(Commands& console, Text text) {
    const std::string locale = after(text, 5);
    if (!console.context.localization->checkSupportedLanguages(locale)) return console.log("unsupported locale entered:" + locale);
    console.context.systemContext.language = locale;
    console.context.sharedObject->set("language", locale);
    console.log("lang set to " + locale + restart);
}

void resetPlayer(Commands& console, Text text) {
    console.raise("account.reset");
    console.context.patchMgr->processPatchListCommand(after(text, 6));
}

void chooseDevice(Commands& console, Text text) {
    const std::string name = after(text, 7);
    platform::Store& store = *console.context.sharedObject;
    if (name.empty()) {
        values(console).setPlayerString("device", "", true);
        console.log(std::string("device mode reset") + restart);
        store.set("mobileVersion", false);
        return;
    }
    const auto* const device = console.context.metaData->find<content::DevicesVO>("dev_" + name);
    if (!device) return;
    const frame::SystemContext& system = console.context.systemContext;
    if (const auto window = console.context.platform->window)
        window->resize(base::toInt32(device->w) + system.marginW, base::toInt32(device->h) + system.marginH);
    values(console).setPlayerString("device", name, true);
    console.log("device set to " + name + restart);
    store.setAll(
        base::Value::record({{"mobileVersion", true}, {"mobileSim", true}, {"fullscreenX", device->w}, {"fullscreenY", device->h}}));
}

void testPopups(Commands& console, Text text) {
    const std::string option = after(text, 2);
    const bool known = option.empty() || (option.size() == 1 && option[0] >= '0' && option[0] <= '4');
    if (!console.context.mobileVersion || !known) return void(console.outcome = console.context.mobileVersion ? stays : closes);
    console.flags["popupTest"] = option != "0";
}

void resetCollections(Commands& console, Text) {
    for (const auto* collection : console.context.metaData->all<content::CollectionsVO>()) {
        console.setString(collection->uid, "");
        console.setScalar(collection->rewardItem, 0);
    }
}

template <bool on>
void place(Commands& console, Text) {
    console.placement.setPlacementOn(on);
    console.log(std::string("Placement mode is now ") + (on ? "true" : "false"));
}

// Made-up news from the server

base::Value message(base::Value content) { return base::Value::list({base::Value::record({{"message", std::move(content)}})}); }

void fakeTransaction(Commands& console, Text) {
    console.context.playerLoader->handleTransactions(
        message(base::Value::record({{"hardCash", 16}, {"softCash", 0}, {"provider", "FB"}, {"serverTime", 1370452612}})));
}

void fakeStaff(Commands& console, Text) {
    const content::StaffGatesVO* const gate = console.context.mapLocations->activeStaffGate();
    if (!gate) return console.log("no staffing gate is reached");
    console.context.playerLoader->handleDeltas(message(base::Value::record(
        {{"data", base::Value::record(
                      {{"levelId", gate->levelBlocked}, {"staffCountDiff", "1"}, {"staffMemberIdToAppend", "friend_of_the_console"}})}})));
}

// "flagAnim open" plays how the gate in the player's way opens, and leaves it shut. Any other name is a clip.
void playGateAnim(Commands& console, Text text) {
    const auto parts = base::split(text, " ");
    const game::CorvaneContext& game = console.context;
    const auto* const gate = game.levelDots->getGateDOB(parts.size() > 2 ? parts[2] : "");
    if (parts.size() < 2 || !gate) return console.log("flagAnim <open or clip> [gate]: no gate shows there");
    const auto* const row = dynamic_cast<const content::GateVO*>(game.metaData->find(gate->name));
    parts[1] == "open" && row ? game.levelDots->openGateBefore(row->levelBlocked) : game.mapView->createGateUnlockAnim(parts[1], *gate);
}

void fakeGift(Commands& console, Text text) {
    const std::string item = after(text, 5);
    if (item.empty()) return;
    const base::Value gift = base::Value::record({{"data", base::Value::record({{"diff", "10"}, {"id", item}})},
                                                  {"key", item},
                                                  {"senderId", "friend_of_the_console"},
                                                  {"serverTime", 7868968976}});
    console.context.dispatcher->dispatchKeyEvent(
        "fake.gift",
        base::Value::List{base::Value::record({{"message", gift}, {"messageId", "gift_of_the_console"}, {"messageTime", 7868968976}})});
}

template <int letters>
void raiseWithRest(Commands& console, Text text, const char* event, const char* said) {
    console.context.dispatcher->dispatchKeyEvent(event, after(text, letters));
    console.log(said + after(text, letters));
}

constexpr std::string_view list =
    "abort tut - abort tutorial\n"
    "add <key> <amount> - add resource\n"
    "done - force clock to expire\n"
    "drop heartgem - makes every customer on level drop a heart doober \n"
    "end - combination of earn + times up + mad\n"
    "event <key> - dispatches a key event\n"
    "reel <script> - runs a REEL script stored in the reel folder\n"
    "getCurrentPanelIndex\n"
    "goal <key> - dispatches a quest goal event\n"
    "hurry - shorten cook and level durations to a few seconds (also see unhurry) \n"
    "testpush - sends a test reminder two minutes after the next ones are set\n"
    "patch <filename> OR <sheet> <row> <col> <value> OR <sheet> <row> <value>\n"
    "refresh - refresh the webpage if applicable\n"
    "reset OR reset scalars\n"
    "resetcollections - resets collection data \n"
    "rich - quickly add currency and energy\n"
    "scalar key       - to get\n"
    "scalar key=value - to set\n"
    "set <key=value>\n"
    "sync - to retrieve users state from server\n"
    "testgift - to test gifting on mobile only\n"
    "testinvite - to test facebook friend invites on mobile only\n"
    "testmaterial - to test sending a materials request on mobile only\n"
    "testtapjoy - [Mobile Only] show TapJoy Offer Wall \n"
    "times up - stops the game timer\n"
    "unhurry - reset cook and level durations to their original values (also see hurry) \n"
    "unlock all - unlock all map levels\n"
    "unlock until - unlocks all the levels up until a certain level number \n"
    "acceptallgifts - to test accepting all gifts\n"
    "acceptallinvites - to test accepting all friend invites\n"
    "acceptallmaterials - to test accepting all material requests\n"
    "declinegift - to test declining a random gift\n"
    "declineinvite - to test declining a random friend invite\n"
    "declinematerial - to test declining a material request\n"
    "refreshrequests - to test refresh requests\n"
    "c products - logs every customers' orders at the counter\n"
    "s products - logs every product in the chef's hands\n"
    "log products - turns on extra logging for customer orders and things the chef picks up\n"
    "testheyzap - brings heyzap testMediationSuite\n";

constexpr Word words[] = {
    {"done", Word::exact, closes, listed, expire},
    {"getPremiumCookieCutter", Word::exact, stays, " - the better cookie board",
     [](Commands& console, Text) {
         values(console).setPlayerString("typ_cookie_board", "app_cookie_board_premium", true);
         console.log("granting typ_cookie_board::app_cookie_board_premium");
     }},
    {"fps ", Word::prefix, stays, "<number> - how many frames a second has", setFrameRate},
    {"digits", Word::exact, closes, " - draws the digits in all colours", drawDigits},
    {"popup ", Word::prefix, stays, "<name> - opens a popup; the names stand below",
     [](Commands& console, Text text) {
         console.outcome = console.openPopup(base::contains(text, "toll") ? "toll" : after(text, 6));
     }},
    {"story ", Word::prefix, closes, "<uid> - tells a story",
     [](Commands& console, Text text) {
         if (const auto* const story = console.context.metaData->find<content::StoryVO>(after(text, 6))) console.context.stories->startLoading(*story);
     }},
    {"lesson ", Word::prefix, closes, "<uid> - is taught again when its time comes: lesson tut_seq_cheese",
     [](Commands& console, Text text) {
         const auto* const lesson = console.context.metaData->find<content::TutorialSequenceVO>(after(text, 7));
         lesson ? console.context.tutorials->teachAgain(*lesson) : void(console.outcome = Outcome::unknown);
     }},
    {"pu ", Word::prefix, stays, "<name> - opens a popup, too",
     [](Commands& console, Text text) { console.outcome = console.openPopup(after(text, 3)); }},
    {"drop heartgem", Word::prefix, stays, listed,
     [](Commands& console, Text) {
         if (kitchen::Kitchen* const kitchen = kitchenOf(console)) kitchen->customers->cheatHeartGem();
     }},
    {"abortSpec", Word::exact, stays, " - leaves the special land",
     [](Commands& console, Text) {
         console.context.mapView->switchWorld("");
         console.log("special location aborted");
     }},
    {"cms ", Word::prefix, stays, "<value> - stores it as use_CMS",
     [](Commands& console, Text text) {
         console.context.sharedObject->set("use_CMS", after(text, 4));
         console.log("CMS is " + after(text, 4) + restart);
     }},
    {"fake trans", Word::prefix, stays, " - 16 gems come as if they had been bought", fakeTransaction},
    {"fake staff", Word::prefix, stays, " - a friend helps at the staffing gate that is reached", fakeStaff},
    {"teststrangergifting", Word::prefix, stays, " - does nothing", nothing},
    {"tsg", Word::prefix, stays, " - does nothing", nothing},
    {"scalar ", Word::prefix, stays, listed, scalar},
    {"string ", Word::prefix, stays, "key       - to get\nstring key=value - to set", string},
    {"scalars", Word::prefix, stays, " - lists all values of the player", listScalars},
    {"rich", Word::prefix, closes, listed,
     [](Commands& console, Text text) {
         const double amount = numberOr0(after(text, 4));
         setCurrencies(console, amount == 0 ? 999999 : amount, 50);
     }},
    {"poor", Word::prefix, closes, " - no money and no energy", [](Commands& console, Text) { setCurrencies(console, 0, 0); }},
    {"resetRateGame", Word::prefix, stays, " - asks for a rating again",
     [](Commands& console, Text) {
         for (const char* const key : {"last_shown_ts", "times_shown"}) values(console).setPlayerScalar(std::string("ps_rate_game_popup_") + key, 0, true);
         values(console).setPlayerScalar("ps_rate_game_rated_game", 0, true);
     }},
    {"supplies", Word::prefix, stays, " <number> - sets the energy", supplies},
    {"testpush", Word::prefix, stays, listed,
     [](Commands& console, Text) { console.context.nativeShell->notifications->enableTestLocalNotification(); }},
    {"skip", Word::exact, closes, " - ends the tutorial that shows",
     [](Commands& console, Text) {
         if (console.context.tutorials->isShowing()) console.context.tutorials->endTutorial();
     }},
    {"printMemoryData", Word::exact, stays, " - writes to standard error how much memory images take",
     [](Commands& console, Text) { std::fputs(console.context.assetHash->printData().c_str(), stderr); }},
    {"printMemoryDataDetail", Word::exact, stays, " - the same for each image",
     [](Commands& console, Text) { std::fputs(console.context.assetHash->printData(true).c_str(), stderr); }},
    {"social", Word::exact, stays, " - does nothing", [](Commands& console, Text) { console.flags["showInvite"] = true; }},
    {"antisocial", Word::exact, stays, " - does nothing", [](Commands& console, Text) { console.flags["showInvite"] = false; }},
    {"tollgate", Word::exact, closes, " - opens the popup of a star gate that was passed",
     [](Commands& console, Text) { console.openPopup("tollpass"); }},
    {"disableAds", Word::exact, stays, " - opens the offer without advertisements", openItsPopup},
    {"frustration", Word::exact, stays, " - opens the offer after defeats", openItsPopup},
    {"impatient", Word::exact, stays, " - does nothing", [](Commands& console, Text) { console.flags["shortenCustomerPatience"] = true; }},
    {"patient", Word::exact, stays, " - does nothing", [](Commands& console, Text) { console.flags["shortenCustomerPatience"] = false; }},
    {"rush", Word::exact, stays, " - levels that start now last 20 seconds at most",
     setFlag<&game::CorvaneContext::shortenLevelDuration, true>},
    {"unrush", Word::exact, stays, " - levels last as long as usual again", setFlag<&game::CorvaneContext::shortenLevelDuration, false>},
    {"c products", Word::exact, stays, listed,
     [](Commands& console, Text) { inKitchen(console, [](auto& kitchen) { kitchen.customers->logCustomersOrders(); }); }},
    {"s products", Word::exact, stays, listed,
     [](Commands& console, Text) { inKitchen(console, [](auto& kitchen) { kitchen.avatar->logAvatarProducts(); }); }},
    {"log products", Word::exact, stays, listed,
     [](Commands& console, Text) {
         console.log("Turning ON product logging");
         console.context.productDebuggingOn = true;
     }},
    {"testheyzap", Word::exact, stays, listed,
     [](Commands& console, Text) {
         console.log("Testing heyzap mediation");
         console.context.nativeShell->launchTestMediationSuite();
     }},
    {"testads", Word::exact, stays, " - opens the test page of the advertisements",
     [](Commands& console, Text) {
         console.log("Testing the mediation of ads");
         console.context.nativeShell->launchIronSourceTestMediationSuite();
     }},
    {"showfps", Word::exact, stays, " - counts the frames of each second", showFps},
    {"simulate", Word::prefix, stays, " - does nothing", nothing},
    {"autoplay", Word::prefix, stays, " [all OR off] - stories are skipped; with \"all\" popups press their main button, too", autoplay},
    {"autostart", Word::prefix, closes, " <times>:<number> - plays this level with autoplay", autostart},
    {"hurry", Word::exact, stays, listed,
     [](Commands& console, Text) { console.flags["shortenCookDuration"] = true; }},
    {"unhurry", Word::exact, stays, listed,
     [](Commands& console, Text) { console.flags["shortenCookDuration"] = false; }},
    {"si", Word::prefix, stays, " <scale> - does nothing",
     [](Commands& console, Text text) {
         if (const double scale = base::wholeNumber(after(text, 3)); !std::isnan(scale)) console.flags["kitchenItemScale"] = scale;
     }},
    {"endstar", Word::contained, closes, " <1, 2 or 3> - ends the level with so many stars", endStar},
    {"end", Word::prefix, closes, listed, nothing},
    {"lose", Word::exact, closes, " - ends the level", [](Commands& console, Text) { console.raise("stop.game.timer"); }},
    {"fail", Word::exact, closes, " - ends the level", [](Commands& console, Text) { console.raise("stop.game.timer"); }},
    {"onfire", Word::exact, stays, " - raises on.fire.mode.debug",
     [](Commands& console, Text) {
         console.raise("on.fire.mode.debug");
         console.log("create on-fire doober");
     }},
    {"mad", Word::exact, closes, " - all guests lose patience",
     [](Commands& console, Text) {
         if (kitchen::Kitchen* const kitchen = kitchenOf(console)) kitchen->customers->abortCustomers();
     }},
    {"stop bot", Word::exact, closes, " - stops the bot that plays levels",
     [](Commands& console, Text) {
         if (const auto bot = std::exchange(console.context.bot, nullptr)) bot->destroy(nullptr);
     }},
    {"loginrefresh", Word::exact, stays, " - this session goes on though another one has begun",
     [](Commands& console, Text) { console.context.playerLoader->commands.loginMismatchRefresh = false; }},
    {"news", Word::exact, closes, " - opens the newspaper", openItsPopup},
    {"newsad", Word::exact, closes, " - opens the advertisement for the newspaper", openItsPopup},
    {"socialgifting", Word::exact, closes, " - opens the calendar of presents",
     [](Commands& console, Text) { console.context.mapEvents->showSocialGifting(); }},
    {"add day", Word::prefix, stays, " <number> - moves the date on by so many days", addDays},
    {"reset days", Word::exact, stays, " - back to the true date", [](Commands& console, Text) { moveDate(console, 0); }},
    {"reset socialgifting", Word::exact, stays, " - begins the calendar of presents anew",
     [](Commands& console, Text) {
         for (const auto* const day : console.context.metaData->all<content::SocialGiftingVO>()) {
             values(console).setPlayerScalar(day->scalar, 0, true);
             console.log("scalar: " + day->scalar + " set to 0");
         }
     }},
    {"reset first login", Word::exact, stays, " - the next login counts as the first one of the day",
     [](Commands& console, Text) {
         values(console).setPlayerString("lastFirstLoginDate", "", true);
         console.log("Logins for today set to 0.");
     }},
    {"sale", Word::exact, closes, " - opens the sale of gems", openItsPopup},
    {"newpayer", Word::exact, stays, " - opens the offer for the first purchase", openItsPopup},
    {"newsinfo", Word::exact, stays, " - opens what the newspaper explains", openItsPopup},
    {"refresh", Word::exact, closes, listed, openItsPopup},
    {"redeem invite", Word::exact, closes, " - opens the popup that shares an invite code", openItsPopup},
    {"redeem claim", Word::exact, closes, " - opens the popup that takes an invite code", openItsPopup},
    {"redeem success", Word::exact, closes, " - opens the popup after an invite code was taken", openItsPopup},
    {"show scores", Word::prefix, stays, " <number> - logs the scores that are stored for this level", showScores},
    {"device", Word::exact, stays, " - simulates no device any more", chooseDevice},
    {"pt", Word::prefix, closes, " <0 to 4> - does nothing", testPopups},
    {"device ", Word::prefix, stays, "<name> - simulates this device", chooseDevice},
    {"set ", Word::prefix, stays, listed, setValue},
    {"constant ", Word::prefix, stays, "<key> <value> - does nothing",
     [](Commands& console, Text text) {
         if (after(text, 9).empty()) console.log(".processConstantCommand: commend must be in the form 'constant key value'");
     }},
    {"patchlist", Word::prefix, stays, " <uid> - chooses what content the player gets",
     [](Commands& console, Text text) {
         console.log(".processPatchListCommand: " + after(text, 10));
         console.context.patchMgr->processPatchListCommand(after(text, 10));
     }},
    {"patch ", Word::prefix, stays, listed,
     [](Commands& console, Text text) { console.context.patchMgr->processPatchCommand(after(text, 6)); }},
    {"hud ", Word::prefix, stays, "<1 or 0> - shows or hides the bars over the map",
     [](Commands& console, Text text) {
         if (console.context.mapView->isShowing()) console.context.viewMaster->showTopHud(base::leadingInteger(after(text, 4)) == 1);
     }},
    {"play ", Word::prefix, stays, "<number> - goes to this level", play},
    {"lang ", Word::prefix, stays, "<locale> - chooses the language", chooseLanguage},
    {"unlock all", Word::exact, stays, listed, unlockAll},
    {"unlock until ", Word::contained, stays, listed, unlockUntil},
    {"reset ", Word::prefix, stays, listed, resetPlayer},
    {"unlock ", Word::prefix, stays, "<uid> - unlocks this level",
     [](Commands& console, Text text) {
         unlock(console, after(text, 7));
         console.log("unlocked " + after(text, 7));
     }},
    {"mad ", Word::prefix, closes, "<guest> - does nothing",
     [](Commands& console, Text text) { console.log("customer " + after(text, 4) + " is mad"); }},
    {"serve ", Word::prefix, closes, "<dish> - raises give.item",
     [](Commands& console, Text text) { raiseWithRest<6>(console, text, "give.item", "served customer "); }},
    {"fortune", Word::prefix, closes, " - raises make.fortune", [](Commands& console, Text) { console.raise("make.fortune"); }},
    {"earn ", Word::prefix, closes, "<coins> - earns them in the kitchen",
     [](Commands& console, Text text) { raiseWithRest<5>(console, text, "earn.coin", "earned "); }},
    {"world ", Word::prefix, closes, "<name> - shows another world of the map: lanterns",
     [](Commands& console, Text text) {
         console.context.mapView->switchWorld(after(text, 6));
         console.log("switched to world " + after(text, 6));
     }},
    {"add ", Word::prefix, stays, listed,
     [](Commands& console, Text text) { addToGameState(console, after(text, 4)); }},
    {"reel ", Word::prefix, closes, listed, runScript},
    {"gold", Word::prefix, stays, " <amount> - adds to hardCurrency of the game's state",
     [](Commands& console, Text text) { addToGameState(console, "hardCurrency" + (text == "gold" ? " 999999" : after(text, 4))); }},
    {"gift ", Word::prefix, stays, "<key> - ten of this value come as a gift", fakeGift},
    {"event ", Word::prefix, stays, listed,
     [](Commands& console, Text text) {
         const Pair pair = pairOf(after(text, 6));
         console.log("key event dispatched: " + after(text, 6));
         console.context.dispatcher->dispatchKeyEvent(pair.key, pair.hasValue ? base::Value(pair.value) : base::Value());
     }},
    {"goal ", Word::prefix, stays, listed, nothing},
    {"abort tut", Word::exact, stays, listed, [](Commands& console, Text) { console.raise("abort.tutorial"); }},
    {"times up", Word::exact, closes, listed, [](Commands& console, Text) { console.raise("stop.game.timer"); }},
    {"complete staff", Word::exact, stays, " - opens the staffing gate that is reached", completeStaff},
    {"tokens", Word::exact, stays, " - 9999 star tokens",
     [](Commands& console, Text) {
         console.setScalar("ps_star_tokens", 9999);
         console.log("tokens added");
     }},
    {"clean tokens", Word::exact, stays, " - no star tokens",
     [](Commands& console, Text) {
         console.setScalar("ps_star_tokens", 0);
         console.log("tokens cleaned");
     }},
    {"avail staff", Word::exact, stays, " - sets land002_lvl0014_staff_status",
     [](Commands& console, Text) { console.setScalar("land002_lvl0014_staff_status", 1); }},
    {"avail starGate", Word::exact, stays, " - sets starGate_gate_002",
     [](Commands& console, Text) { console.setScalar("starGate_gate_002", 1); }},
    {"sync", Word::exact, stays, listed,
     [](Commands& console, Text) { console.context.playerLoader->getPlayerState(); }},
    {"testgift", Word::exact, stays, listed, raiseItsName},
    {"testmaterial", Word::exact, stays, listed, raiseItsName},
    {"testinvite", Word::exact, stays, listed, raiseItsName},
    {"acceptallgifts", Word::exact, stays, listed, raiseItsName},
    {"acceptallinvites", Word::exact, stays, listed, raiseItsName},
    {"acceptallmaterials", Word::exact, stays, listed, raiseItsName},
    {"declinegift", Word::exact, stays, listed, raiseItsName},
    {"declineinvite", Word::exact, stays, listed, raiseItsName},
    {"declinematerial", Word::exact, stays, listed, raiseItsName},
    {"refreshrequests", Word::exact, stays, listed, raiseItsName},
    {"fblogout", Word::exact, stays, " - raises fblogout", raiseItsName},
    {"gclogout", Word::exact, stays, " - raises gclogout", raiseItsName},
    {"commlogout", Word::exact, stays, " - raises commlogout", raiseItsName},
    {"unequip all", Word::exact, stays, " - clears the places of the land's machines", unequip},
    {"equip all", Word::exact, stays, " - fills the empty places of the land's machines",
     [](Commands& console, Text) { equip(console, {"upper", "lower"}, "", true); }},
    {"equip all l2", Word::exact, stays, " - fills them with better machines",
     [](Commands& console, Text) { equip(console, {"upper", "lower", "fridge", "shelf", "trash", "pickup", "hold"}, "2", false); }},
    {"last level", Word::exact, stays, " - opens what comes after the last level",
     [](Commands& console, Text) { console.openPopup("last"); }},
    {"mobilereset", Word::exact, closes, " - begins anew from the login",
     [](Commands& console, Text) { console.context.systemContext.refreshApp(); }},
    {"refreshPopup", Word::exact, stays, " - opens the popup that asks for a new session",
     [](Commands& console, Text) { console.openPopup("refresh"); }},
    {"resume", Word::exact, stays, " - goes on after a pause", [](Commands& console, Text) { console.context.animControl->resume(); }},
    {"restart ", Word::prefix, stays, "<number> - does nothing",
     [](Commands& console, Text text) {
         if (!after(text, 8).empty()) console.log("Number of times to restart: " + after(text, 8));
         console.outcome = console.context.kitchenController->playing() ? stays : closes;
     }},
    {"place on", Word::exact, closes, " - machines can be dragged, and tell what to write into their rows", place<true>},
    {"place off", Word::exact, closes, " - machines stay where they are", place<false>},
    {"place item ", Word::contained, stays, "- does nothing", nothing},
    {"place held item ", Word::contained, stays, "- does nothing", nothing},
    {"burn all", Word::exact, stays, " - does nothing", nothing},
    {"collections", Word::exact, closes, " - opens the collections", openItsPopup},
    {"resetcollections", Word::exact, stays, listed, resetCollections},
    {"getCurrentPanelIndex", Word::exact, stays, listed,
     [](Commands& console, Text) { console.log(std::to_string(console.context.mapPanels->getCurrPanelIndex())); }},
    {"flush", Word::prefix, closes, " <on OR off> - commands are sent during a level, too",
     [](Commands& console, Text text) { console.sendAtOnce(after(text, 6) == "on"); }},
    {"flagAnim", Word::prefix, stays, " <open OR clip> [gate] - plays how a staffing gate opens", playGateAnim},
};
static_assert(explainsAll<Commands>(list, words));

}  // namespace

ZestoriaDebugCommands::ZestoriaDebugCommands(game::CorvaneContext& game) : context(game), placement(game) {
    context.stage->addEventListener(stage::events::keyDown, base::on<&ZestoriaDebugCommands::keyPressed>(this));
    for (const char* const event : {"stop.game.timer", "time.expired"})
        context.dispatcher->addKeyListener(event, base::on<&ZestoriaDebugCommands::endLevel>(this));
    context.dispatcher->addKeyListener("earn.coin", base::on<&ZestoriaDebugCommands::earnCoins>(this));
}

ZestoriaDebugCommands::~ZestoriaDebugCommands() {
    context.stage->removeEventListener(stage::events::keyDown, base::on<&ZestoriaDebugCommands::keyPressed>(this));
}

std::string ZestoriaDebugCommands::helpText() { return std::string(list); }
std::string ZestoriaDebugCommands::otherWords() { return helpOf<Commands>(words) + "Popups: " + popupNames() + "\n"; }

Outcome ZestoriaDebugCommands::processConsoleCommand(const std::string& text) { return runWord<Commands>(words, *this, text); }

void ZestoriaDebugCommands::log(std::string_view line) const { context.log->info(line); }
void ZestoriaDebugCommands::raise(std::string_view event) const { context.dispatcher->dispatchKeyEvent(std::string(event)); }

void ZestoriaDebugCommands::setScalar(const std::string& key, double value) const {
    context.playerLoader->commands.send<commands::PLAYER_SETSTRING>(key, value);
    context.scalarUtil->setScalar(key, value);
}

void ZestoriaDebugCommands::addScalar(const std::string& key, double amount) const {
    setScalar(key, amount + context.scalarUtil->getScalar(key));
}

void ZestoriaDebugCommands::setString(const std::string& key, const std::string& text) const {
    context.playerLoader->commands.send<commands::PLAYER_SETSTRING>(key, text);
    context.scalarUtil->setString(key, text);
}

bool ZestoriaDebugCommands::playLevel(int sequence) const {
    const content::LevelsVO* const level = context.mapLocations->findLevelBySeq(sequence);
    if (!level) {
        context.log->error(".processConsoleCommand: Cannot find highest level for levelSeq " + std::to_string(sequence), this);
        return false;
    }
    if (level->customers.empty()) return log("could not find the level data"), false;
    context.mapEvents->truckStopped(level->uid);
    return true;
}

void ZestoriaDebugCommands::sendAtOnce(bool on) { commandsPass_ = on ? context.serverCommunicationManager->commandQueue.pass() : nullptr; }

void ZestoriaDebugCommands::endLevel() const {
    if (context.kitchenController->playing()) context.kitchenController->kitchen()->end();
}

void ZestoriaDebugCommands::earnCoins(const std::string&, const base::Value& coins) const {
    if (!context.kitchenController->inKitchen()) return;
    kitchen::LootDropController& loot = *context.kitchenController->kitchen()->lootDrops;
    loot.setLootDropAmount("ps_softCash", loot.getAmount("ps_softCash") + base::parseInt(coins.text()));
}

void ZestoriaDebugCommands::keyPressed(stage::Event& event) {
    using namespace stage::keys;
    if (event.keyCode == del) placement.clear();
    for (const auto& [key, x, y] : {std::tuple{left, -1, 0}, {right, 1, 0}, {up, 0, -1}, {down, 0, 1}})
        if (event.keyCode == key) placement.nudge(x, y);
}

void displayObjectTreeDebug(const stage::Container& container) {
    for (const auto& child : container.children()) {
        const auto* const inner = dynamic_cast<const stage::Container*>(child.get());
        std::fprintf(stderr, "DEBUG: %s %s %s\n", container.name.c_str(), inner ? "container" : "child", child->name.c_str());
        if (inner) displayObjectTreeDebug(*inner);
    }
}

}  // namespace debug
