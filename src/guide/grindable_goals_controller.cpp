#include "guide/grindable_goals_controller.h"

#include <algorithm>

#include "analytics/zest_bi_events.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/reward_rows.h"
#include "content/rows/tutorial_rows.h"
#include "content/scalar_util.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "guide/grindable_goals_view.h"
#include "map/hud_view.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/worlds.h"

namespace guide {
namespace {

constexpr std::size_t mostActive = 3;

}  // namespace

void GrindableGoalsController::connect() {
    frame::KeyDispatcher& bus = *context_.dispatcher;
    bus.addKeyListener("meta.data.ready", base::on<&GrindableGoalsController::landChanged>(this));
    bus.addKeyListener("map.location.changed", base::on<&GrindableGoalsController::landChanged>(this));
    bus.addKeyListener("scalar_updated", base::on<&GrindableGoalsController::valueChanged>(this));
    context_.hudView->lead("btn_goals", {.tap = base::on<&GrindableGoalsController::showGrindableGoalsPopup>(this),
                                         .waiting = [this] { return rewardsToCollect(); }});
}

void GrindableGoalsController::showGrindableGoalsPopup() { GrindableGoalsView::show(context_); }

// ---- Which goals the player works on

GrindableGoalsController::Goals GrindableGoalsController::getCompletedGoals() const {
    Goals completed = active_;
    std::erase_if(completed, [](const auto& goal) { return goal->state() != GrindableGoalBase::COMPLETE; });
    return completed;
}

void GrindableGoalsController::landChanged() {
    if (context_.worlds->isNormalWorld()) refreshActiveGoals();
}

void GrindableGoalsController::refreshActiveGoals() {
    if (context_.locationRow()) refreshActiveGoals(*context_.locationRow());
}

void GrindableGoalsController::refreshActiveGoals(const content::LandVO& land) {
    active_.clear();
    std::vector<std::string> uids;
    for (const content::GrindableGoalVO* const row : getGoalsByType(land.uid)) {
        const auto goal = makeGoal(*row);
        if (!goal) continue;
        if (goal->state() == GrindableGoalBase::INCOMPLETE && goal->isUnlocked() && goal->isGoalMet()) complete(*goal);
        active_.push_back(goal);
        uids.push_back(row->uid);
        if (active_.size() == mostActive) break;
    }
    context_.playerLoader->goalCommands.setActiveGoalServerCommand(land.uid, uids);
    context_.scalarUtil->setString("active_grindablegoals_" + land.uid, base::join(uids, "|"));
}

int GrindableGoalsController::stateOf(const std::string& goal) const { return base::toInt32(context_.scalarUtil->getScalar(goal)); }

std::vector<const content::GrindableGoalVO*> GrindableGoalsController::getGoalsByType(std::string_view landUID,
                                                                                      std::string_view goalType) const {
    std::vector<const content::GrindableGoalVO*> goals;
    for (const std::string& uid : context_.metaData->get<content::LandVO>(landUID).grindableGoals) {
        const auto* const goal = context_.metaData->find<content::GrindableGoalVO>(uid);
        if (!goal)
            context_.log->error("there is no goal " + uid, this);
        else if (stateOf(uid) != GrindableGoalBase::COLLECTED && (goalType.empty() || goalType == goal->goalType))
            goals.push_back(goal);
    }
    return goals;
}

// Null when the content has a mistake there: the others count all the same.
std::shared_ptr<GrindableGoalBase> GrindableGoalsController::makeGoal(const content::GrindableGoalVO& row) const {
    try {
        return GrindableGoalBase::make(context_, row);
    } catch (const std::exception& mistake) {
        context_.log->error(mistake.what(), this);
    }
    return nullptr;
}

int GrindableGoalsController::rewardsOf(const content::LandVO* land) const {
    const auto isReached = [this](const std::string& goal) { return stateOf(goal) == GrindableGoalBase::COMPLETE; };
    return land ? static_cast<int>(std::ranges::count_if(land->grindableGoals, isReached)) : 0;
}

const content::LandVO* GrindableGoalsController::getLandToShow() const {
    const std::vector<const content::LandVO*> lands = context_.mapLocations->getLocations();
    const auto other = std::ranges::find_if(lands, [this](const auto* land) { return rewardsOf(land) > 0; });
    return other == lands.end() || rewardsOf(context_.locationRow()) > 0 ? context_.locationRow() : *other;
}

// ---- What happens

void GrindableGoalsController::valueChanged(const std::string&, const base::Value& change) {
    const std::string value = change["uid"].text();
    const GoalEvent event{.value = value, .delta = change["delta"].number()};
    track("track_scalar", event);
    track("have_scalar", event);
}

// To count something changes values, which may at once complete other goals.
void GrindableGoalsController::track(std::string_view type, const GoalEvent& event) {
    if (context_.resetting || (type != "serve_bene" && !context_.worlds->isNormalWorld())) return;
    for (std::size_t i = active_.size(); i-- > 0;) {
        const auto goal = i < active_.size() ? active_[i] : nullptr;
        if (!goal || goal->goalVO.goalType != type) continue;
        if (!goal->isUnlocked() || goal->state() != GrindableGoalBase::INCOMPLETE) return;
        if (!goal->trackProgress(event)) continue;
        goal->incrementGoalProgress(event);
        if (goal->isGoalMet()) complete(*goal);
    }
}

void GrindableGoalsController::complete(GrindableGoalBase& goal) {
    if (goal.state() != GrindableGoalBase::INCOMPLETE) return;
    context_.audio->play("snd_goal");
    context_.playerLoader->goalCommands.sendGoalCompleteServerCommand(goal.goalVO.uid);
    context_.scalarUtil->setScalar(goal.goalVO.uid, GrindableGoalBase::COMPLETE);
    context_.dispatcher->dispatchKeyEvent("grindable_goal_completed", goal.goalVO.uid);
    queueRewards();
}

void GrindableGoalsController::queueRewards() {
    context_.mapEvents->addMapShownCallback(base::on<&GrindableGoalsController::showRewards>(this));
}

// Presents count at feasts, too, but the special land has no list of goals: the reward waits until the player is home. Meanwhile it may
// have been collected in the paper.
void GrindableGoalsController::showRewards() {
    if (!context_.worlds->isNormalWorld())
        context_.dispatcher->once("map_shown", base::on<&GrindableGoalsController::queueRewards>(this));
    else if (rewardsToCollect() > 0)
        showGrindableGoalsPopup();
}

void GrindableGoalsController::collectGrindableGoal(GrindableGoalBase& goal) {
    const content::GrindableGoalVO& row = goal.goalVO;
    if (goal.state() != GrindableGoalBase::COMPLETE) return;
    context_.scalarUtil->setScalar(row.uid, GrindableGoalBase::COLLECTED);
    context_.scalarUtil->rewardScalars(row.completeReward);
    context_.playerLoader->goalCommands.sendGoalCollectServerCommand(row.uid);

    analytics::ZestBIEvents events(context_.systemContext);
    events.logGrindableGoalComplete(row.uid);
    for (const std::string& reward : row.completeReward) {
        const content::Scalar item = content::ScalarUtil::splitScalarString(reward);
        if (!context_.metaData->find<content::PlayerScalarVO>(item.uid)) continue;  // a power-up is no money
        events.logGrindableGoalCollected(row.uid, item.uid, base::toInt32(item.amount),
                                         base::toInt32(context_.scalarUtil->getScalar(item.uid)));
    }
}

}  // namespace guide
