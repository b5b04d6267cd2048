#include "debug/popup_preview.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>

#include "assets/asset_groups.h"
#include "assets/simple_assets.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/platform_rows.h"
#include "content/zest_const.h"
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
#include "social/popup_facebook_connect_feedback.h"
#include "social/popup_incentivized_invites_success.h"
#include "social/popup_leaderboard.h"
#include "social/popup_leaderboard_looser.h"
#include "social/popup_leaderboard_winner.h"
#include "social/popup_passed_friend.h"
#include "social/popup_social_select_friends.h"
#include "store/popup_minimum_purchase.h"
#include "store/popup_new_payer_deal.h"
#include "store/popup_purchase_prompt.h"

namespace debug {
namespace {

using World = game::CorvaneContext;

void endLevel(World& game, std::size_t stars) {
    kitchen::Kitchen& kitchen = *game.kitchenController->kitchen();
    const std::vector<double>& goals = kitchen.level->coinGoals();
    constexpr int littleMore = 40;
    if (stars > 0) kitchen.level->cheatOrderGoals();
    kitchen.lootDrops->setLootDropAmount(
        "ps_softCash", stars > 0 ? static_cast<int>(goals.at(std::min(stars, goals.size()) - 1)) + littleMore : littleMore);
    kitchen.level->doPostLevelEnd();
}

void reachGate(World& game, const char* gate) { game.playerDataPersistence->setPlayerScalar(gate, map::Locations::STATUS_JUST_UNLOCKED); }
void reachStarGate(World& game) { reachGate(game, "starGate_fuel_2"); }

// Whether the player stands before one. The console leaves him where he is.
bool isReached(const World& game, const void* gate) {
    if (!gate) game.log->info("No such gate is reached.");
    return gate;
}

// Some friends, whom the game would know from a network. Their faces have to be loaded first.
struct ExampleFriend {
    const char *id, *name, *portrait;
};
constexpr ExampleFriend exampleFriends[] = {
    {"10006945610009911", "Aiko Tanabe", "img_friend_01"},    {"10000848904299600", "Mateo Quispe", "img_friend_02"},
    {"10001655864004651", "Wanjiru Kamau", "img_friend_03"},  {"10001511989530840", "Priya Raman", "img_friend_05"},
    {"10007354846504794", "Callum Fraser", "img_friend_06"},  {"10004230842813327", "Leila Haddad", "img_friend_07"},
    {"10001041205381670", "Elżbieta Nowak", "img_friend_09"}, {"10009950695560367", "João Ferreira", "img_friend_10"},
    {"10001090697104809", "Mei-Ling Chow", "img_friend_11"},  {"10009792725505968", "Dmitri Sokolov", "img_friend_14"}};

void withFriends(World& game, std::function<void()> show) {
    std::vector<std::string> portraits;
    for (const ExampleFriend& one : exampleFriends) portraits.emplace_back(one.portrait);
    game.assetGroups->loadAssets(portraits, [&game, show = std::move(show)] {
        for (const ExampleFriend& one : exampleFriends)
            game.assetHash->putBitmapData(content::ZestConst::FB_PROFILE_IMG_KEY_PREFIX + std::string(one.id),
                                          game.assetHash->getBitmapData(one.portrait));
        show();
    });
}

// With the player at this rank, who may be below the best ten.
social::LeaderboardModel::Board exampleBoard(const World& game, int ownRank) {
    social::LeaderboardModel::Board board{
        .row = std::make_shared<content::LeaderboardVO>(*game.metaData->all<content::LeaderboardVO>().front()), .playerId = "me"};
    const auto scoreAt = [](int rank) { return std::to_string(2500 - 150 * rank); };
    for (int rank = 1; const ExampleFriend& one : exampleFriends) {
        if (rank != ownRank) board.players.push_back({one.id, one.name, rank, scoreAt(rank)});
        ++rank;
    }
    const bool isWinner = ownRank <= static_cast<int>(std::size(exampleFriends));
    board.ownScore = scoreAt(ownRank);
    board.ownRank = isWinner ? ownRank : 0;
    board.players.insert(isWinner ? board.players.begin() + ownRank - 1 : board.players.end(),
                         {"me", game.systemContext.text("s_you"), ownRank, board.ownScore});
    return board;
}

// Those that must be told more than that they are wanted, with an example. The rest stands in `game/popup_table.cpp`.
struct Example {
    const char* name;
    bool inKitchen;
    void (*show)(World&);
    void (*prepare)(World&) = nullptr;  // moves the player on; only for a look at the popup, with a player of its own
};
constexpr Example examples[] = {
    {"PopupCollectionsTips", false, [](World& game) { guide::PopupCollectionsTips::show(game, "pz_teapot"); }},
    {"PopupGameQuit", true, levels::PopupGameQuit::show},
    {"PopupLastChance", true, [](World& game) { levels::PopupLastChance::show(game, {}); }},
    {"PopupFacebookConnectFeedback", false,
     [](World& game) { social::PopupFacebookConnectFeedback::show(game, social::PopupFacebookConnectFeedback::LOGIN_SUCCESS); }},
    {"PopupIncentivizedInvitesSuccess", false,
     [](World& game) {
         withFriends(game, [&game] {
             social::PopupIncentivizedInvitesSuccess::show(game, {{.senderId = exampleFriends[0].id,
                                                                   .receiverId = game.systemContext.playerId,
                                                                   .scalar = "40*ps_hardCash",
                                                                   .type = "rdm_incentive_invite"}});
         });
     }},
    {"PopupLeaderboard", false,
     [](World& game) { withFriends(game, [&game] { social::PopupLeaderboard::show(game, exampleBoard(game, 7)); }); }},
    {"PopupLeaderboardLooser", false, [](World& game) { social::PopupLeaderboardLooser::show(game, exampleBoard(game, 14)); }},
    {"PopupLeaderboardWinner", false, [](World& game) { social::PopupLeaderboardWinner::show(game, exampleBoard(game, 2)); }},
    {"PopupLevelFail", true, [](World& game) { endLevel(game, 0); }},
    {"PopupLevelGoals", true, levels::showGoals},
    {"PopupLevelStart", false, levels::showStart},
    {"PopupLevelSuccess", true, [](World& game) { endLevel(game, 3); }},
    {"PopupMinimumPurchase", false, [](World& game) { store::PopupMinimumPurchase::show(game, {"10000*ps_hardCash"}); }},
    {"PopupNeedResources", false,
     [](World& game) {
         if (isReached(game, game.mapLocations->activeStarGate())) map::PopupNeedResources::show(game);
     },
     reachStarGate},
    {"PopupNewPayerDeal", false, [](World& game) { store::PopupNewPayerDeal::show(game, {}, true); }},
    {"PopupNotice", false,
     [](World& game) {
         screens::PopupNotice::show(game, {.title = "s_metadata_update_title", .body = "s_metadata_update_desc", .button = "s_ok"});
     }},
    {"PopupPassedFriend", false,
     [](World& game) {
         game.highScores->passedFriendFBId = exampleFriends[0].id;
         withFriends(game, [&game] { social::PopupPassedFriend::show(game); });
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
    {"PopupSocialSelectFriends", false,
     [](World& game) { social::PopupSocialSelectFriends::show(game, social::SOMARequestType::GIFT, {}); }},
    {"PopupSpecialLandReward", false, levels::PopupSpecialLandReward::show,
     [](World& game) {
         const int last = game.mapLocations->specialLocation.feastOf(*game.mapLocations->findSpecialWorldFinalLevel());
         game.highScores->setUserSpecialLandHighScore(1, last);
     }},
    {"PopupSystemFeedback", false,
     [](World& game) { screens::PopupSystemFeedback::show(game, screens::PopupSystemFeedback::MSG_GIFT_SENT, "img_br_gift"); }},
    {"PopupTimedStaffingGate", false,
     [](World& game) {
         const content::StaffGatesVO* const gate = game.mapLocations->activeStaffGate();
         if (isReached(game, gate)) map::PopupTimedStaffingGate::show(game, gate->uid);
     },
     [](World& game) { reachGate(game, "staffGate_1"); }},
    {"PopupTollGate", false,
     [](World& game) {
         if (isReached(game, game.mapLocations->activeStarGate())) map::PopupTollGate::show(game);
     },
     reachStarGate},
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
    std::function<void()> prepare = [] {};
};

std::map<std::string, Found> findAll(World& game) {
    std::map<std::string, Found> all;
    for (const auto& [name, popup] : game.room<screens::PopupController>().popups)
        all[name] = {false, [&popup = popup] { popup.showPopup({}); }};
    for (const Example& one : examples) {
        all[one.name] = {one.inKitchen, [&game, &one] { one.show(game); }};
        if (one.prepare) all[one.name].prepare = [&game, &one] { one.prepare(game); };
    }
    return all;
}

// The shortest name that has it all: "success" is "PopupLevelSuccess".
Found find(World& game, const std::string& wanted) {
    const std::map<std::string, Found> all = findAll(game);
    std::string names, best;
    for (const auto& [name, popup] : all) {
        names += "\n  " + name;
        const bool fits = lettersOf(name).find(lettersOf(wanted)) != std::string::npos;
        if (fits && (best.empty() || name.size() < best.size())) best = name;
    }
    if (best.empty()) throw std::runtime_error("There is no popup \"" + wanted + "\", but" + names);
    return all.at(best);
}

}  // namespace

std::shared_ptr<PopupPreview> PopupPreview::open(World& context, const std::string& name, const std::string& level) {
    const Found popup = find(context, name);
    std::shared_ptr<PopupPreview> preview(new PopupPreview(context, [popup] { popup.prepare(), popup.show(); }));
    openLevelsBefore(context, level.empty() ? "land001_lvl0008" : level);
    if (popup.inKitchen) {
        context.dispatcher->addKeyListener(levels::PopupLevelGoals::EVT_POPUP_DONE, base::on<&PopupPreview::show>(preview.get()));
        context.kitchenController->init();
    } else {
        context.mapEvents->addMapShownCallback(base::on<&PopupPreview::show>(preview));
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
