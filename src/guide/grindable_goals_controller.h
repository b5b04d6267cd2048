#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "base/value.h"
#include "guide/grindable_goal_base.h"

namespace content {
struct LandVO;
}

namespace guide {

// The side goals of each land. The player works on three of them at a time; kitchen and map tell what happens. Goals that are reached
// show as soon as the map does, see `GrindableGoalsView`.
class GrindableGoalsController : public base::Object {
public:
    explicit GrindableGoalsController(game::CorvaneContext& context) : context_(context) {}
    void connect();

    using Goals = std::vector<std::shared_ptr<GrindableGoalBase>>;
    const Goals& getActiveGoals() const { return active_; }  // in the order of the land, locked and complete ones too
    Goals getCompletedGoals() const;                         // those whose reward waits
    void refreshActiveGoals();                               // of the land where the player is
    void refreshActiveGoals(const content::LandVO& land);
    // What a land still has in store, of one type or of all; those that were collected are left out.
    std::vector<const content::GrindableGoalVO*> getGoalsByType(std::string_view landUID, std::string_view goalType = "") const;
    void collectGrindableGoal(GrindableGoalBase& goal);  // pays its reward. It stays active until they are refreshed

    // The land whose goals are to be shown next: one that has rewards to collect, else the one where the player is.
    const content::LandVO* getLandToShow() const;
    void showGrindableGoalsPopup();

    // What happens at the machines
    void trackMakeProduct(const kitchen::Product& product) { track("make", {.product = &product}); }
    void trackTrashProduct(const kitchen::Product& product) { track("trash", {.product = &product}); }
    void trackUseMachine(const content::MachineVO& machine) { track("use", {.machine = &machine}); }

    // What happens to the guests of the kitchen
    void trackServeCustomer(const kitchen::CustomerModel& customer) { track("serve", {.customer = &customer}); }
    void trackCustomerAngry(const kitchen::CustomerModel& customer) { track("customer_angry", {.customer = &customer}); }  // and gone
    void trackServeBene(const kitchen::Product& gift, const kitchen::CustomerModel& customer) {
        track("serve_bene", {.product = &gift, .customer = &customer});
    }

    void trackCompleteLevel(const kitchen::Kitchen& kitchen) { track("complete_level", {.kitchen = &kitchen}); }  // won or lost

private:
    void landChanged();
    void valueChanged(const std::string& key, const base::Value& change);
    void track(std::string_view type, const GoalEvent& event);
    void complete(GrindableGoalBase& goal);
    void queueRewards();
    void showRewards();
    int stateOf(const std::string& goal) const;
    int rewardsOf(const content::LandVO* land) const;  // that wait to be collected
    int rewardsToCollect() const { return rewardsOf(getLandToShow()); }
    std::shared_ptr<GrindableGoalBase> makeGoal(const content::GrindableGoalVO& row) const;

    game::CorvaneContext& context_;
    Goals active_;
};

}  // namespace guide
