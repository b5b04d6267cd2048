#include "levels/popup_coming_soon.h"

#include "content/rows/level_rows.h"
#include "content/rows/tutorial_rows.h"
#include "guide/collections.h"
#include "guide/grindable_goals_controller.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/map_panels.h"
#include "map/map_view.h"
#include "social/leaderboard_model.h"

namespace levels {
namespace {

void leadToStars(game::CorvaneContext& game) {
    if (const auto* const level = game.mapLocations->findLevelForStars()) game.mapEvents->leadTo(level->uid);
}

// Of a land that still has some. The list tells of the one where the player looks.
void leadToGoals(game::CorvaneContext& game) {
    std::vector<const content::LandVO*> lands = game.mapLocations->getLocations();
    lands.insert(lands.begin(), game.locationRow());
    const auto land = std::ranges::find_if(lands, [&](const auto* one) { return !game.grindableGoals->getGoalsByType(one->uid).empty(); });
    const auto show = [&game] {
        if (game.mapView->isMapInView()) game.grindableGoals->showGrindableGoalsPopup();  // else the player has opened something else
    };
    if (land == lands.begin() || land == lands.end()) return show();
    game.mapPanels->panToLocation((*land)->uid, show);
}

void leadToFeasts(game::CorvaneContext& game) { game.mapView->switchWorld(game.mapLocations->specialLocation.getSpecialLandName()); }

}  // namespace

PopupComingSoon::PopupComingSoon(game::CorvaneContext& context) : Popup(context, {.id = "lastLevelPopup", .clip = "popup_map_lastLevel"}) {
    const auto leaveFor = [this](void (*show)(game::CorvaneContext&)) {
        return [this, show] { slideOutThenClose([&context = context_, show] { show(context); }); };
    };
    buttons_ = {{"s_back_to_map", {}, {}, "PBS.close"},
                {"btn_close", {}, {}, "PBS.close"},
                {"waits_stars", leaveFor(leadToStars)},
                {"waits_finds", leaveFor([](game::CorvaneContext& game) { game.room<guide::Collections>().open(); })},
                {"waits_goals", leaveFor(leadToGoals)},
                {"waits_feasts", leaveFor(leadToFeasts)},
                {"waits_cup", leaveFor([](game::CorvaneContext& game) { game.room<social::LeaderboardModel>().showLeaderboardPopup(); })}};
}

void PopupComingSoon::initEveryTime() {
    addCenteredImage("img_sneak_peek", fetchAndClearImgCont(), 0.46);
    const int levels = context_.mapLocations->getLevelSeq(context_.mapLocations->findFinalLevel(), 0);
    setTextField("txt_won", base::replaceFirst(context_.systemContext.text("s_all_levels_won"), "{*levels*}", formatted(levels)));
    showWhatWaits();
    setNextButton("s_back_to_map");
}

void PopupComingSoon::showWhatWaits() {
    std::vector<stage::DisplayObject*> waiting;
    for (const auto& [name, words] : whatWaits()) {
        auto* const card = clips::FindChild::byName<stage::Clip>(name, clip());
        if (!card) continue;
        card->visible = !words.empty();
        setTextField("txt_amount", words, card);
        if (card->visible) waiting.push_back(card);
    }
    constexpr double gap = 8;
    clips::ViewUtils::alignObjects(clips::ViewUtils::Row::centre, clips::FindChild::byName("waits_room", clip()), waiting, gap);
    setTextField("s_more_levels_title", waiting.empty() ? "s_more_levels_title" : "s_more_levels_waits");
}

// By its card: how much of it the player has, "12/20", or how long it is open. Empty when nothing is left to do there.
std::vector<std::pair<const char*, std::string>> PopupComingSoon::whatWaits() const {
    const map::Locations& journey = *context_.mapLocations;
    std::size_t stars = 0, allStars = 0, goals = 0, allGoals = 0, finds = 0, allFinds = 0;
    for (const content::LandVO* const land : journey.getLocations()) {
        if (!journey.findHighestUnlockedLevel(*land)) continue;  // the journey ends before it
        for (const std::string& level : land->levels) {
            if (journey.isLockedLevel(level)) continue;
            stars += static_cast<std::size_t>(journey.starsOf(level));
            allStars += 3;
        }
        goals += land->grindableGoals.size() - context_.grindableGoals->getGoalsByType(land->uid).size();
        allGoals += land->grindableGoals.size();
    }
    const guide::Collections& collections = context_.room<guide::Collections>();
    for (const auto* const collection : context_.metaData->all<content::CollectionsVO>()) {
        if (!collections.areOn()) break;
        finds += collections.countFound(collection->uid);
        allFinds += guide::Collections::itemCount;
    }
    const auto share = [this](std::size_t part, std::size_t all) {
        return part == all ? "" : formatted(static_cast<double>(part)) + "/" + formatted(static_cast<double>(all));
    };
    const map::SpecialLocation& lake = journey.specialLocation;
    const social::LeaderboardModel& cup = context_.room<social::LeaderboardModel>();
    return {{"waits_stars", share(stars, allStars)},
            {"waits_finds", share(finds, allFinds)},
            {"waits_goals", share(goals, allGoals)},
            {"waits_feasts", lake.isSpecialLandActive() ? lake.countdown() : ""},
            {"waits_cup", cup.isOnMap() ? cup.timeLeft() : ""}};
}

}  // namespace levels
