#include "guide/goal_cards.h"

#include <cmath>

#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "base/numbers.h"
#include "clips/find_child.h"
#include "clips/recyclable.h"
#include "clips/view_utils.h"
#include "content/rows/level_rows.h"
#include "content/rows/tutorial_rows.h"
#include "content/scalar_util.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "map/hud_view.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "screens/clip_event_handler.h"
#include "shell/inative_shell.h"
#include "social/achievements_controller.h"

namespace guide {

GoalCards::GoalCards(screens::ClipEventHandler& popup) : context_(popup.context()), popup_(popup) {}

void GoalCards::show(std::shared_ptr<stage::Clip> page) {
    leave();
    page_ = std::move(page);
    sequence_ = context_.pauseAnimControl->attachAnimList(this, nullptr, true);
    isFirstLook_ = true;
    setupActiveGoals();
}

void GoalCards::leave() {
    if (const auto sequence = std::exchange(sequence_, nullptr)) sequence->destroy(this);
    clearCards();
    page_ = nullptr;
    if (std::exchange(land_, nullptr)) context_.grindableGoals->refreshActiveGoals();  // what was collected has made room for the next
}

// ---- What happens by itself

void GoalCards::next(std::int64_t wait, void (GoalCards::*step)()) {
    reel::TaskAnim::make(*sequence_, {.wait = wait})->addTask([this, step] {
        if (popup_.isVisible()) (this->*step)();  // nobody would see it any more
    });
}

void GoalCards::setupActiveGoals() {
    GrindableGoalsController& goals = *context_.grindableGoals;
    if (!land_) land_ = goals.getLandToShow();
    if (!land_) return;
    goals.refreshActiveGoals(*land_);
    const bool available = !goals.getActiveGoals().empty();
    page_->gotoAndStop(available ? "available" : "completed");
    list_ = page_->child<stage::Container>(available ? "component_goal_list" : "component_goal_list_complete");
    if (!list_) return;
    if (!available) context_.nativeShell->achievementsController->landAllGoalsComplete(*land_);
    context_.viewMaster->convertTextFields(page_.get());
    showLand();
    list_->addChild(layer_);
    places_.clear();
    while (auto* const place = list_->childByName("goal_" + std::to_string(places_.size() + 1))) {
        place->visible = false;
        places_.push_back({place->x, place->y});
        width_ = place->width();
    }
    fillInActiveGoals();
}

void GoalCards::showLand() const {
    clips::ViewUtils::replaceImgContainerIcon(list_->child<stage::Container>("land_icon"), land_->grindableGoalIcon, *context_.assetHash);
    context_.viewMaster->setTextField("land_txt", land_->descr, list_, true);
    clips::ViewUtils::alignObjects(clips::ViewUtils::Row::centre, list_->childByName("align_container"),
                                   {list_->childByName("land_icon"), list_->childByName("land_txt")}, 10);
}

void GoalCards::fillInActiveGoals() {
    constexpr std::int64_t betweenCards = 1000, untilFirstReward = 2000;
    for (const auto& goal : context_.grindableGoals->getActiveGoals()) {
        if (std::ranges::find(cards_, &goal->goalVO, &Card::goal) != cards_.end() || cards_.size() == places_.size()) continue;
        addCard(*goal);
        if (!isFirstLook_) return next(betweenCards, &GoalCards::fillInActiveGoals);
    }
    if (!context_.grindableGoals->getCompletedGoals().empty()) next(isFirstLook_ ? untilFirstReward : 0, &GoalCards::collectCompletedGoals);
    isFirstLook_ = false;
}

void GoalCards::collectCompletedGoals() {
    constexpr std::int64_t untilNext = 2500;
    for (const auto& goal : context_.grindableGoals->getCompletedGoals()) {
        const auto card = std::ranges::find(cards_, &goal->goalVO, &Card::goal);
        if (card == cards_.end()) continue;
        const std::string reward = content::ScalarUtil::splitScalarString(goal->goalVO.completeReward.at(0)).uid;
        if (const auto* const icon = card->clip->childByName("img_container")) context_.hudView->flyToCounter(reward, *icon, [] {});
        context_.grindableGoals->collectGrindableGoal(*goal);
        stamp(*card->clip);
        removeCard(card);
        return next(untilNext, &GoalCards::collectCompletedGoals);
    }
    setupActiveGoals();
}

// ---- Cards

void GoalCards::addCard(const GrindableGoalBase& goal) {
    const auto card = context_.uiFactory->getNewMovieClip("component_goal");
    if (!card) return;
    const stage::Point place = places_[cards_.size()];
    layer_->addChild(card);
    if (const auto* const plate = card->childByName("plate")) card->scaleX = card->scaleY = width_ / plate->width();
    fill(*card, goal);
    card->x = place.x;
    card->y = place.y;
    if (!isFirstLook_) {
        card->setMask(windowFor(*card));
        card->x = list_->toLocal({}).x - card->localBounds().right();  // beside the screen
        reel::Path::make(*sequence_->addNested(card), place, {.dur = 1000, .easing = reel::EASE_BOTH});
    }
    cards_.push_back({&goal.goalVO, card});
}

// What comes from outside shows only once it is on the page.
std::shared_ptr<stage::Container> GoalCards::windowFor(const stage::Clip& card) {
    if (window_) return window_;
    const stage::Rect place = card.bounds(*layer_);
    constexpr double wholePage = 4000;
    window_ = clips::RecyclableSprite::make(layer_.get());
    window_->drawing.rectangle({place.x, -wholePage, place.width, 2 * wholePage}, 0);
    return window_;
}

void GoalCards::fill(stage::Clip& card, const GrindableGoalBase& goal) const {
    card.gotoAndStop(goal.isUnlocked() ? "unlocked" : "locked");
    if (!goal.isUnlocked()) return;
    const content::Scalar reward = content::ScalarUtil::splitScalarString(goal.goalVO.completeReward.at(0));
    const int total = base::toInt32(std::abs(goal.getViewGoalTotalAmount()));
    const int current = std::min(base::toInt32(std::abs(goal.getViewGoalCurrAmount())), total);
    const auto setText = [&](const char* field, const std::string& text) { context_.viewMaster->setTextField(field, text, &card, true); };
    const base::NumberFormatter& numbers = context_.viewMaster->getNumberFormatter();
    setText("title_txt", goal.goalVO.title);
    setText("desc_txt", goal.goalVO.desc);
    setText("reward_amount_txt", numbers.number(reward.amount));
    setText("goal_progress_txt", numbers.number(current) + "/" + numbers.number(total));
    clips::ViewUtils::replaceImgContainerIcon(card.child<stage::Container>("img_container"),
                                              context_.scalarUtil->getImageForScalar(reward.uid), *context_.assetHash);
    if (!goal.goalVO.image.empty())
        clips::ViewUtils::replaceImgContainerIcon(card.child<stage::Container>("guest"), goal.goalVO.image, *context_.assetHash);
    if (auto* const meter = clips::FindChild::byName("goal_meter_full", &card))
        clips::ViewUtils::updateMeterBar(context_.systemContext, meter->shared(), current, total, 700);
}

// Where its reward was.
void GoalCards::stamp(stage::Clip& card) const {
    const auto* const reward = card.childByName("img_container");
    if (!reward) return;
    clips::ViewUtils::showChild(&card, "reward_amount_txt", false);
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
void GoalCards::removeCard(std::vector<Card>::iterator card) {
    constexpr std::int64_t wait = 1000;
    reel::Fade::make(*sequence_->addNested(card->clip), 1, 0, {.wait = wait, .dur = 1000, .killDob = true});
    for (auto below = cards_.erase(card); below != cards_.end(); ++below) {
        const stage::Point place{below->clip->x, places_[static_cast<std::size_t>(below - cards_.begin())].y};
        reel::Path::make(*sequence_->addNested(below->clip), place, {.wait = wait, .dur = 500, .easing = reel::EASE_BOTH});
    }
}

void GoalCards::clearCards() {
    layer_->removeChildren();
    layer_->removeFromParent();
    cards_.clear();
    window_ = nullptr;
}

}  // namespace guide
