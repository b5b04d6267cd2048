#include "levels/popup_level_start.h"

#include "guide/stories.h"
#include "levels/level_popups.h"
#include "levels/skip_level.h"
#include "map/high_scores.h"
#include "map/map_event_handler.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"
#include "screens/scalar_display.h"
#include "store/popup_store.h"

namespace levels {

PopupLevelStart::PopupLevelStart(game::CorvaneContext& context) : Popup(context, {.id = "popupLevelStart", .clip = "popup_lvl_start"}) {
    buttons_ = {
        {"btn_close"},
        {"s_levelstart_play", [this] { play(); }},
        {"s_market", [this] { store::PopupStore::show(context_); }},
    };
}

std::vector<std::string> PopupLevelStart::getAssetList() {
    std::vector<std::string> pictures;
    for (const kitchen::OrderGoal& goal : kitchen::orderGoalsOf(level(), *context_.metaData)) pictures.push_back(goal.imageKey);
    return pictures;
}

void PopupLevelStart::initEveryTime() {
    setupEntry(clip(), "s_levelstart_play");
    setTextField("header_txt", levelTitle());
    setTextField("txt_land", context_.locationRow() ? context_.locationRow()->descr : "");
    showStars();
    context_.scalarUtil->setTutScalar("tut_level_start_popup_" + level().uid, 1);
}

// What comes next is brought while the player reads.
std::shared_ptr<reel::AnimList> PopupLevelStart::slideIn(std::int64_t fadeDuration) {
    const auto list = Popup::slideIn(fadeDuration);
    reel::TaskAnim::make(*list)->addTask([this] {
        context_.stories->expect("level_start");
        context_.kitchenController->expect(level());
    });
    return list;
}

void PopupLevelStart::showStars() {
    const int held = context_.mapLocations->starsOf(level().uid);
    const auto stars = setupStars([&](int star) { return star < held ? StarLook{"high", "pass"} : StarLook{"none", "none"}; });
    for (int i = 0; i < static_cast<int>(stars.size()); ++i) {
        setTextField("txt_goal", formatted(level().goal[i]), stars[i]);
        clips::ViewUtils::showChild(stars[i], "next_goal", i == held);
    }
    const bool hasAll = held >= static_cast<int>(stars.size());
    clips::ViewUtils::showChild(clip(), "component_star_goal", !hasAll);
    clips::ViewUtils::showChild(clip(), "component_star_max", hasAll);
    if (hasAll)
        setupCoinLine("component_star_max", "s_star_goal_max", "txt_coin_max", context_.highScores->getUserHighScore(level().levelSeq - 1));
    else
        setupCoinLine("component_star_goal", "s_star_goal_new", "txt_coin_goal", nextCoinGoal(), showOrderGoals());
}

// Coins alone don't win there: "+ 3" and what has to be in these dishes.
std::vector<stage::Clip*> PopupLevelStart::showOrderGoals() const {
    const std::vector<kitchen::OrderGoal> goals = kitchen::orderGoalsOf(level(), *context_.metaData);
    std::vector<stage::Clip*> places = clips::FindChild::numbered("star_order", clip());
    for (std::size_t i = 0; i < places.size(); ++i) {
        places[i]->visible = i < goals.size();
        if (!places[i]->visible) continue;
        setTextField("txt_goal", "+ " + formatted(goals[i].wanted), places[i]);
        setIcon("img_container", goals[i].imageKey, places[i]);
    }
    places.resize(std::min(places.size(), goals.size()));
    return places;
}

void PopupLevelStart::play() {
    if (!hasSupplies()) return;
    context_.introShowing = false;
    const map::Locations& locations = *context_.mapLocations;
    context_.scalarDisplay->updateScalarText(locations.getLevelStartSupplyType(), -locations.getLevelStartSupplyCost(),
                                             clips::FindChild::byName("s_levelstart_play", clip()));
    // First comes the story that leads there, if there is one.
    closeThenCook([this] { return context_.stories->checkForStory("level_start"); });
}

void PopupLevelStart::skip() {
    const bool isLast = context_.mapLocations->endsJourney(level());
    if (!skipLevel(context_, clips::FindChild::byName("btn_skip", clip()))) return;
    slideOutThenClose(base::on<&map::Locations::lookForUnlocks>(context_.mapLocations));
    if (isLast) context_.mapEvents->suggest([&context = context_] { showComingSoon(context); });
}

}  // namespace levels
