#include "guide/grindable_goal_base.h"

#include <algorithm>
#include <limits>
#include <map>
#include <stdexcept>

#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "content/rows/customer_rows.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "content/rows/tutorial_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/machines/product.h"
#include "kitchen/rules/level_model.h"

namespace guide {

using content::GrindableGoalVO;
using content::ScalarUtil;

bool GrindableGoalBase::isUnlocked() const {
    return goalVO.unlockRequirement.empty() || context_.scalarUtil->hasScalar(goalVO.unlockRequirement);
}

GrindableGoalBase::State GrindableGoalBase::state() const {
    return static_cast<State>(base::toInt32(context_.scalarUtil->getScalar(goalVO.uid)));
}

std::string GrindableGoalBase::progressKey() const { return goalVO.uid + "_" + goalVO.goalType; }

double GrindableGoalBase::getGoalCurrAmount() const { return context_.scalarUtil->getScalar(progressKey()); }

void GrindableGoalBase::setProgress(double amount) const {
    context_.playerLoader->goalCommands.trackGoalServerCommand(goalVO.uid, base::toInt32(amount));
    context_.scalarUtil->setScalar(progressKey(), amount);
}

void GrindableGoalBase::incrementGoalProgress(const GoalEvent&) { setProgress(getGoalCurrAmount() + 1); }

namespace {

constexpr const char* anything = "*";

// "amount=20", "product=p_burger"
class Parameters {
public:
    explicit Parameters(const GrindableGoalVO& row) {
        for (const std::string& entry : row.goalParam) {
            const std::vector<std::string> pair = base::split(entry, "=");
            if (pair.size() < 2)
                throw std::runtime_error("BaseGrindableGoal._setupGoalData() " + entry + " is not a valid param for goalUID: " + row.uid);
            values_[pair[0]] = pair[1];
        }
    }
    std::string text(const std::string& key, const char* otherwise = anything) const {
        const auto found = values_.find(key);
        return found == values_.end() ? otherwise : found->second;
    }
    double number(const std::string& key, double otherwise = 0) const {
        return values_.contains(key) ? base::leadingReal(values_.at(key)) : otherwise;
    }
    int amount() const { return base::parseInt(text("amount", "")); }
    bool flag(const std::string& key) const { return base::lowerCase(text(key, "")) == "true"; }

private:
    std::map<std::string, std::string> values_;
};

bool isOneOf(const std::string& wanted, std::string_view uid) {
    const std::vector<std::string> uids = base::split(wanted, "|");
    return wanted == anything || base::has(uids, uid);
}

// "p_burger", or "p_burger|i_cheese" for those with cheese somewhere in them.
bool isWanted(const std::string& wanted, const kitchen::Product& product) {
    const std::vector<std::string> parts = base::split(wanted, "|");
    return (parts[0] == anything || parts[0] == product.productUID()) &&
           std::all_of(parts.begin() + 1, parts.end(),
                       [&](const std::string& ingredient) { return product.containsIngredientOrComponent(ingredient); });
}

// What the types that count one by one ask for.
using Counts = bool (*)(const Parameters& wanted, const GoalEvent& event);

bool countsProduct(const Parameters& wanted, const GoalEvent& event) { return isWanted(wanted.text("product"), *event.product); }

bool countsOrder(const Parameters& wanted, const GoalEvent& event) {
    const kitchen::CustomerOrder& order = event.customer->currOrder();
    const std::string dish = wanted.text("product");
    const double hearts = wanted.number("hearts");
    const auto matches = [&](const kitchen::Product* product) { return product && isWanted(dish, *product); };
    return (matches(order.mainOrder()) || matches(order.addOnOrder())) && (hearts == 0 || event.customer->numberHearts() >= hearts) &&
           isOneOf(wanted.text("customer"), event.customer->customerVO.uid);
}

bool countsPresent(const Parameters& wanted, const GoalEvent& event) {
    return countsProduct(wanted, event) && isOneOf(wanted.text("customer"), event.customer->customerVO.uid);
}

bool countsMachine(const Parameters& wanted, const GoalEvent& event) { return isOneOf(wanted.text("machine"), event.machine->type); }

bool countsLevel(const Parameters& wanted, const GoalEvent& event) {
    constexpr double anyNumber = std::numeric_limits<double>::max();
    const kitchen::Kitchen& kitchen = *event.kitchen;
    const std::string type = wanted.text("type");
    return (type == anything || base::contains(type, kitchen.levelRow.limitType)) && kitchen.level->levelWon != wanted.flag("fail") &&
           kitchen.customers->customersFailed() <= wanted.number("customers_lost", anyNumber) &&
           kitchen.level->numProductsBurned() <= wanted.number("products_burned", anyNumber);
}

class CountingGoal : public GrindableGoalBase {
public:
    CountingGoal(game::CorvaneContext& context, const GrindableGoalVO& row, Counts counts)
        : GrindableGoalBase(context, row), wanted_(row), counts_(counts) {}

    bool trackProgress(const GoalEvent& event) const override {
        const double seconds = wanted_.number("time");
        return (seconds == 0 || context_.kitchenController->gameElapsedTime() <= seconds * 1000) && counts_(wanted_, event);
    }
    double getGoalTotalAmount() const override { return wanted_.amount(); }

private:
    const Parameters wanted_;
    const Counts counts_;
};

// Adds up what one of the player's values gains, or with an amount below 0 what it loses: coins that are spent.
class SumGoal : public GrindableGoalBase {
public:
    SumGoal(game::CorvaneContext& context, const GrindableGoalVO& row) : SumGoal(context, row, Parameters(row)) {}

    bool trackProgress(const GoalEvent& event) const override {
        return event.value == value_ && event.delta != 0 && event.delta * amount_ >= 0;
    }
    void incrementGoalProgress(const GoalEvent& event) override { setProgress(getGoalCurrAmount() + event.delta); }
    bool isGoalMet() const override { return amount_ < 0 ? getGoalCurrAmount() <= amount_ : getGoalCurrAmount() >= amount_; }
    double getGoalTotalAmount() const override { return amount_; }

private:
    SumGoal(game::CorvaneContext& context, const GrindableGoalVO& row, const Parameters& wanted)
        : GrindableGoalBase(context, row), value_(wanted.text("scalar", "")), amount_(wanted.amount()) {}

    const std::string value_;
    const int amount_;
};

// Its parameters are requirements. Whatever of the player's values has changed may have met them.
class RequirementsGoal : public GrindableGoalBase {
public:
    RequirementsGoal(game::CorvaneContext& context, const GrindableGoalVO& row) : GrindableGoalBase(context, row) {}

    bool trackProgress(const GoalEvent&) const override { return true; }
    void incrementGoalProgress(const GoalEvent&) override {}
    double getGoalCurrAmount() const override {
        return static_cast<double>(std::count_if(goalVO.goalParam.begin(), goalVO.goalParam.end(), [this](const std::string& requirement) {
            return context_.scalarUtil->hasScalar(requirement);
        }));
    }
    double getGoalTotalAmount() const override { return static_cast<double>(goalVO.goalParam.size()); }
    double getViewGoalCurrAmount() const override {
        return isSingle() ? context_.scalarUtil->getScalar(requirement().uid) : getGoalCurrAmount();
    }
    double getViewGoalTotalAmount() const override { return isSingle() ? requirement().amount : getGoalTotalAmount(); }

private:
    bool isSingle() const { return goalVO.goalParam.size() == 1; }
    content::Scalar requirement() const { return ScalarUtil::splitScalarString(goalVO.goalParam[0]); }
};

const std::map<std::string, Counts> countingGoals{
    {"make", countsProduct},       {"trash", countsProduct}, {"serve", countsOrder},          {"customer_angry", countsOrder},
    {"serve_bene", countsPresent}, {"use", countsMachine},   {"complete_level", countsLevel},
};

}  // namespace

std::shared_ptr<GrindableGoalBase> GrindableGoalBase::make(game::CorvaneContext& context, const GrindableGoalVO& row) {
    if (row.goalType == "track_scalar") return std::make_shared<SumGoal>(context, row);
    if (row.goalType == "have_scalar") return std::make_shared<RequirementsGoal>(context, row);
    const auto counting = countingGoals.find(row.goalType);
    if (counting == countingGoals.end())
        throw std::runtime_error("GrindableGoalsModel._createNewGoal() unsupported goal_type " + row.goalType);
    return std::make_shared<CountingGoal>(context, row, counting->second);
}

}  // namespace guide
