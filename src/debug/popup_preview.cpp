#include "debug/popup_preview.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>

#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "debug/level_jump.h"
#include "game/corvane_context.h"
#include "guide/popup_collections_tips.h"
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
#include "levels/popup_special_land_reward.h"
#include "map/high_scores.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/popup_need_resources.h"
#include "map/popup_timed_staffing_gate.h"
#include "map/popup_toll_gate.h"
#include "map/staffing.h"
#include "screens/popup_notice.h"
#include "screens/popup_system_feedback.h"
#include "screens/popup_vobi_splash_page.h"
#include "store/popup_minimum_purchase.h"
#include "store/popup_purchase_prompt.h"

namespace debug {
namespace {

using World = game::CorvaneContext;

void endLevel(World& game, std::size_t stars) {
    kitchen::Kitchen& kitchen = *game.kitchenController->kitchen();
    const std::vector<double>& goals = kitchen.level->coinGoals();
    constexpr int littleMore = 40;
    kitchen.lootDrops->setLootDropAmount(
        "ps_softCash", stars > 0 ? static_cast<int>(goals.at(std::min(stars, goals.size()) - 1)) + littleMore : littleMore);
    kitchen.level->doPostLevelEnd();
}

void reachGate(World& game, const char* gate) { game.playerDataPersistence->setPlayerScalar(gate, map::Locations::STATUS_JUST_UNLOCKED); }

// Those that must be told more than that they are wanted, with an example. The rest stands in `game/popup_table.cpp`.
struct Example {
    const char* name;
    bool inKitchen;
    void (*show)(World&);
};
constexpr Example examples[] = {
    {"PopupCollectionsTips", false, [](World& game) { guide::PopupCollectionsTips::showFound(game, "pz_teapot"); }},
    {"PopupGameQuit", true, levels::PopupGameQuit::show},
    {"PopupLastChance", true, [](World& game) { levels::PopupLastChance::show(game, {}); }},
    {"PopupLevelFail", true, [](World& game) { endLevel(game, 0); }},
    {"PopupLevelGoals", true, levels::showGoals},
    {"PopupLevelStart", false, levels::showStart},
    {"PopupLevelSuccess", true, [](World& game) { endLevel(game, 3); }},
    {"PopupMinimumPurchase", false, [](World& game) { store::PopupMinimumPurchase::show(game, {"10000*ps_hardCash"}); }},
    {"PopupNeedResources", false,
     [](World& game) {
         reachGate(game, "starGate_fuel_2");
         map::PopupNeedResources::show(game);
     }},
    {"PopupNotice", false,
     [](World& game) {
         screens::PopupNotice::show(game, {.title = "s_metadata_update_title", .body = "s_metadata_update_desc", .button = "s_ok"});
     }},
    {"PopupPause", true, levels::PopupPause::show},
    {"PopupPlayerFrustration", true, [](World& game) { levels::PopupPlayerFrustration::show(game); }},
    {"PopupPracticeEnd", true, [](World& game) { levels::PopupPracticeEnd::show(game, nullptr); }},
    {"PopupPurchasePrompt", false,
     [](World& game) {
         store::PopupPurchasePrompt::show(game, {.cost = "3*ps_hardCash",
                                                 .image = "img_pu_magic_wand",
                                                 .title = "s_pu_magic_wand",
                                                 .description = "s_pu_magic_wand_desc",
                                                 .quantity = "1"});
     }},
    {"PopupSpecialLandReward", false,
     [](World& game) {
         const int last = game.mapLocations->specialLocation.feastOf(*game.mapLocations->findSpecialWorldFinalLevel());
         game.highScores->setUserSpecialLandHighScore(1, last);
         levels::PopupSpecialLandReward::show(game);
     }},
    {"PopupSystemFeedback", false,
     [](World& game) { screens::PopupSystemFeedback::show(game, screens::PopupSystemFeedback::MSG_GIFT_SENT, "img_br_gift"); }},
    {"PopupTimedStaffingGate", false,
     [](World& game) {
         constexpr const char* gate = "staffGate_1";
         reachGate(game, gate);
         game.staffing->arrivedAtStaffGate(game.metaData->get<content::StaffGatesVO>(gate));
         map::PopupTimedStaffingGate::show(game, gate);
     }},
    {"PopupTollGate", false,
     [](World& game) {
         reachGate(game, "starGate_fuel_2");
         map::PopupTollGate::show(game);
     }},
    {"PopupVobiSplashPage", false, [](World& game) { screens::PopupVobiSplashPage::show(game, "img_coin_doober_3", 2500); }},
};

// "buy_supplies" is "PopupBuySupplies", too.
std::string lettersOf(std::string_view text) {
    std::string letters;
    for (const unsigned char one : text)
        if (std::isalnum(one)) letters += static_cast<char>(std::tolower(one));
    return letters;
}

struct Found {
    bool inKitchen;
    std::function<void()> show;
};

std::map<std::string, Found> findAll(World& game) {
    std::map<std::string, Found> all;
    for (const auto& [name, popup] : game.room<screens::PopupController>().popups)
        all[name] = {false, [&popup = popup] { popup.showPopup({}); }};
    for (const Example& one : examples) all[one.name] = {one.inKitchen, [&game, &one] { one.show(game); }};
    return all;
}

Found find(World& game, const std::string& wanted) {
    const std::map<std::string, Found> all = findAll(game);
    std::string names;
    for (const auto& [name, popup] : all)
        if (lettersOf(name) == lettersOf(wanted) || lettersOf(name) == "popup" + lettersOf(wanted)) return popup;
    for (const auto& [name, popup] : all) {
        if (lettersOf(name).find(lettersOf(wanted)) != std::string::npos) return popup;
        names += "\n  " + name;
    }
    throw std::runtime_error("There is no popup \"" + wanted + "\", but" + names);
}

}  // namespace

std::shared_ptr<PopupPreview> PopupPreview::open(World& context, const std::string& name, const std::string& level) {
    const Found popup = find(context, name);
    std::shared_ptr<PopupPreview> preview(new PopupPreview(context, popup.show));
    openLevelsBefore(context, level.empty() ? "land001_lvl0008" : level);
    if (popup.inKitchen) {
        context.dispatcher->addKeyListener(levels::PopupLevelGoals::EVT_POPUP_DONE, base::on<&PopupPreview::show>(preview.get()));
        context.kitchenController->init();
    } else {
        context.mapEvents->addMapShownCallback(base::on<&PopupPreview::show>(preview.get()));
    }
    return preview;
}

std::vector<std::string> PopupPreview::names(World& context) {
    std::vector<std::string> names;
    for (const auto& [name, popup] : findAll(context)) names.push_back(name);
    return names;
}

bool PopupPreview::showNow(World& context, const std::string& name) {
    const auto all = findAll(context);
    const auto found = all.find(name);
    if (found == all.end() || (found->second.inKitchen && !context.kitchenController->inKitchen())) return false;
    found->second.show();
    return true;
}

void PopupPreview::show() {
    if (!show_) return;
    std::exchange(show_, nullptr)();
    context_.dispatcher->dispatchKeyEvent("popup_preview");
}

}  // namespace debug
