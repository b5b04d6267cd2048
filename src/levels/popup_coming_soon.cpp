#include "levels/popup_coming_soon.h"

#include "content/rows/level_rows.h"
#include "content/rows/tutorial_rows.h"
#include "guide/collections.h"
#include "guide/grindable_goals_controller.h"
#include "map/locations.h"
#include "social/leaderboard_model.h"

namespace levels {

PopupComingSoon::PopupComingSoon(game::CorvaneContext& context) : Popup(context, {.id = "popup_map_lastLevel"}) {
    buttons_ = {{"s_back_to_map", {}, {}, "PBS.close"}, {"btn_close", {}, {}, "PBS.close"}};
}

void PopupComingSoon::initEveryTime() {
    addCenteredImage("img_sneak_peek", fetchAndClearImgCont(), 0.46);
    const content::LevelsVO* const last = context_.mapLocations->findFinalLevel();
    setTextField("txt_won", base::replaceFirst(context_.systemContext.text("s_all_levels_won"), "{*levels*}", formatted(last->levelSeq)));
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
        stars += static_cast<std::size_t>(journey.countEarnedStarsInLocation(land->uid));
        allStars += static_cast<std::size_t>(journey.countMaxStarsInLocation(land->uid));
        goals += land->grindableGoals.size() - context_.grindableGoals->getGoalsByType(land->uid).size();
        allGoals += land->grindableGoals.size();
    }
    for (const auto* const collection : context_.metaData->all<content::CollectionsVO>()) {
        finds += context_.room<guide::Collections>().countFound(collection->uid);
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
