#include "guide/grindable_goals_view.h"

#include <cmath>

#include "assets/ui_factory.h"
#include "clips/recyclable.h"
#include "content/rows/level_rows.h"
#include "content/rows/tutorial_rows.h"
#include "map/hud_view.h"
#include "map/worlds.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "social/achievements_controller.h"

namespace guide {

GrindableGoalsView::GrindableGoalsView(game::CorvaneContext& context) : Popup(context, {.id = "popup_land_grindable_goals"}) {
    buttons_ = {{"btn_close"}};
}

void GrindableGoalsView::initEveryTime() {
    newButtonEffects();
    sequence_ = context_.pauseAnimControl->attachAnimList(this, nullptr, true);
    isFirstLook_ = true;
    if (context_.worlds->isNormalWorld()) setupActiveGoals();
}

void GrindableGoalsView::removeConnections() {
    if (const auto sequence = std::exchange(sequence_, nullptr)) sequence->destroy(this);
    clearCards();
    if (std::exchange(land_, nullptr)) context_.grindableGoals->refreshActiveGoals();  // what was collected has made room for the next
}

// ---- What happens by itself

void GrindableGoalsView::next(std::int64_t wait, void (GrindableGoalsView::*step)()) {
    reel::TaskAnim::make(*sequence_, {.wait = wait})->addTask([this, step] { (this->*step)(); });
}

void GrindableGoalsView::setupActiveGoals() {
    GrindableGoalsController& goals = *context_.grindableGoals;
    const content::LandVO* const land = goals.getLandToShow();
    if (!land) return;
    if (std::exchange(land_, land) != land) clearCards();
    goals.refreshActiveGoals(*land);
    const bool available = !goals.getActiveGoals().empty();
    clip()->gotoAndStop(available ? "available" : "completed");
    list_ = clip()->child<stage::Container>(available ? "component_goal_list" : "component_goal_list_complete");
    if (!list_) return;
    if (!available) context_.nativeShell->achievementsController->landAllGoalsComplete(*land);
    context_.viewMaster->convertTextFields(clip());
    showLand();
    places_.clear();
    while (auto* const place = list_->childByName("goal_" + std::to_string(places_.size() + 1))) {
        place->visible = false;
        places_.push_back({place->x, place->y});
    }
    fillInActiveGoals();
}

void GrindableGoalsView::showLand() const {
    setIcon("land_icon", land_->grindableGoalIcon);
    setTextField("land_txt", land_->descr, list_);
    clips::ViewUtils::alignObjects(clips::ViewUtils::Row::centre, list_->childByName("align_container"),
                                   {list_->childByName("land_icon"), list_->childByName("land_txt")}, 10);
}

void GrindableGoalsView::fillInActiveGoals() {
    constexpr std::int64_t betweenCards = 1000, untilFirstReward = 2000;
    for (const auto& goal : context_.grindableGoals->getActiveGoals()) {
        if (std::ranges::find(cards_, &goal->goalVO, &Card::goal) != cards_.end() || cards_.size() == places_.size()) continue;
        addCard(*goal);
        if (!isFirstLook_) return next(betweenCards, &GrindableGoalsView::fillInActiveGoals);
    }
    if (!context_.grindableGoals->getCompletedGoals().empty())
        next(isFirstLook_ ? untilFirstReward : 0, &GrindableGoalsView::collectCompletedGoals);
    isFirstLook_ = false;
}

void GrindableGoalsView::collectCompletedGoals() {
    constexpr std::int64_t untilNext = 2500;
    for (const auto& goal : context_.grindableGoals->getCompletedGoals()) {
        const auto card = std::ranges::find(cards_, &goal->goalVO, &Card::goal);
        if (card == cards_.end()) continue;
        const std::string reward = content::ScalarUtil::splitScalarString(goal->goalVO.completeReward.at(0)).uid;
        if (const auto* const icon = card->clip->childByName("img_container")) context_.hudView->flyToCounter(reward, *icon, [] {});
        context_.grindableGoals->collectGrindableGoal(*goal);
        stamp(*card->clip);
        removeCard(card);
        return next(untilNext, &GrindableGoalsView::collectCompletedGoals);
    }
    setupActiveGoals();
}

// ---- Cards

void GrindableGoalsView::addCard(const GrindableGoalBase& goal) {
    const auto card = context_.uiFactory->getNewMovieClip("component_goal");
    if (!card) return;
    const stage::Point place = places_[cards_.size()];
    list_->addChild(card);
    fill(*card, goal);
    card->x = place.x;
    card->y = place.y;
    if (!isFirstLook_) {
        card->x = list_->toLocal({}).x - card->localBounds().right();  // beside the screen
        reel::Path::make(*sequence_->addNested(card), place, {.dur = 1000, .easing = reel::EASE_BOTH});
    }
    cards_.push_back({&goal.goalVO, card});
}

void GrindableGoalsView::fill(stage::Clip& card, const GrindableGoalBase& goal) const {
    card.gotoAndStop(goal.isUnlocked() ? "unlocked" : "locked");
    if (!goal.isUnlocked()) return;
    const content::Scalar reward = content::ScalarUtil::splitScalarString(goal.goalVO.completeReward.at(0));
    const int total = base::toInt32(std::abs(goal.getViewGoalTotalAmount()));
    const int current = std::min(base::toInt32(std::abs(goal.getViewGoalCurrAmount())), total);
    setTextField("title_txt", goal.goalVO.title, &card);
    setTextField("desc_txt", goal.goalVO.desc, &card);
    setTextField("reward_amount_txt", base::numberToText(reward.amount), &card);
    setTextField("goal_progress_txt", std::to_string(current) + "/" + std::to_string(total), &card);
    clips::ViewUtils::replaceImgContainerIcon(card.child<stage::Container>("img_container"),
                                              context_.scalarUtil->getImageForScalar(reward.uid), *context_.assetHash);
    if (auto* const meter = clips::FindChild::byName("goal_meter_full", &card))
        clips::ViewUtils::updateMeterBar(context_.systemContext, meter->shared(), current, total, 700);
}

// Where its reward was.
void GrindableGoalsView::stamp(stage::Clip& card) const {
    const auto* const reward = card.childByName("img_container");
    if (!reward) return;
    constexpr double fromAbove = 5, atRest = 1.6;
    constexpr std::int64_t fall = 250;
    const auto mark = clips::RecyclableSprite::make(&card, "stamp");
    const auto picture = clips::RecyclableBitmap::make("img_rewards_check_icon", mark.get(), context_.assetHash);
    picture->x = -picture->width() / 2;
    picture->y = -picture->height() / 2;
    const stage::Rect area = reward->bounds(card);
    mark->x = area.x + area.width / 2;
    mark->y = area.y + area.height / 2;
    const auto fallen = sequence_->addNested(mark);
    reel::Scale::make(*fallen, fromAbove, atRest, {.dur = fall, .easing = reel::EASE_IN});
    reel::Fade::make(*fallen, 0, 1, {.dur = fall});
    reel::TaskAnim::make(*fallen, {.wait = fall})->addTask([audio = context_.audio] { audio->play("snd_star_achieved"); });
}

// It fades, and those below it move up.
void GrindableGoalsView::removeCard(std::vector<Card>::iterator card) {
    constexpr std::int64_t wait = 1000;
    reel::Fade::make(*sequence_->addNested(card->clip), 1, 0, {.wait = wait, .dur = 1000, .killDob = true});
    for (auto below = cards_.erase(card); below != cards_.end(); ++below) {
        const stage::Point place{below->clip->x, places_[static_cast<std::size_t>(below - cards_.begin())].y};
        reel::Path::make(*sequence_->addNested(below->clip), place, {.wait = wait, .dur = 500, .easing = reel::EASE_BOTH});
    }
}

void GrindableGoalsView::clearCards() {
    for (const Card& card : cards_) card.clip->removeFromParent();
    cards_.clear();
}

}  // namespace guide
