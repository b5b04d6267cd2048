#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "base/object.h"

namespace content {
struct GrindableGoalVO;
struct MachineVO;
}  // namespace content
namespace game {
class CorvaneContext;
}
namespace kitchen {
class CustomerModel;
class Kitchen;
class Product;
}  // namespace kitchen

namespace guide {

// Something that goals may count. Each type of goal hears of one kind of event, and finds here what that is about.
struct GoalEvent {
    const kitchen::Product* product = nullptr;         // made, thrown away, or given to a guest as a present
    const kitchen::CustomerModel* customer = nullptr;  // served, calmed by a present, or gone in anger
    const content::MachineVO* machine = nullptr;       // has worked
    const kitchen::Kitchen* kitchen = nullptr;         // its level is over
    std::string_view value = {};                       // of the player: has changed,
    double delta = 0;                                  // by so much; 0 for a text
};

// A side goal of a land: "Make 20 burgers." What it asks for stands in the content. How far the player is, and what has become of it,
// are values of the player, so that nothing is lost with this object.
class GrindableGoalBase : public base::Object {
public:
    // The player's value under the uid of the goal. Complete: the reward waits to be collected.
    enum State { INCOMPLETE, COLLECTED, COMPLETE };

    // Throws std::runtime_error when the content can't be understood.
    static std::shared_ptr<GrindableGoalBase> make(game::CorvaneContext& context, const content::GrindableGoalVO& row);

    const content::GrindableGoalVO& goalVO;
    bool isUnlocked() const;
    State state() const;

    virtual bool trackProgress(const GoalEvent& event) const = 0;  // whether this counts
    virtual void incrementGoalProgress(const GoalEvent& event);    // counts it
    virtual bool isGoalMet() const { return getGoalCurrAmount() >= getGoalTotalAmount(); }
    virtual double getGoalCurrAmount() const;
    virtual double getGoalTotalAmount() const { return 0; }

    // What the cards show: "12/20"
    virtual double getViewGoalCurrAmount() const { return getGoalCurrAmount(); }
    virtual double getViewGoalTotalAmount() const { return getGoalTotalAmount(); }

protected:
    GrindableGoalBase(game::CorvaneContext& context, const content::GrindableGoalVO& row) : goalVO(row), context_(context) {}
    void setProgress(double amount) const;

    game::CorvaneContext& context_;

private:
    std::string progressKey() const;
};

}  // namespace guide
