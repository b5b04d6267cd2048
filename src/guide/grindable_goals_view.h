#pragma once
#include "guide/grindable_goals_controller.h"
#include "screens/popup.h"

namespace guide {

// The goals of a land, as cards. To open it is to collect: the rewards of complete goals fly out one after the other, their cards make
// room, and the next goals of the land slide in. Rewards of an earlier land come first; at the end stand the goals of this one.
class GrindableGoalsView : public screens::Popup<GrindableGoalsView> {
public:
    explicit GrindableGoalsView(game::CorvaneContext& context);

private:
    struct Card {
        const content::GrindableGoalVO* goal;
        std::shared_ptr<stage::Clip> clip;
    };

    void initEveryTime() override;
    void removeConnections() override;

    // The steps of what happens by itself
    void setupActiveGoals();
    void fillInActiveGoals();
    void collectCompletedGoals();
    void next(std::int64_t wait, void (GrindableGoalsView::*step)());

    void showLand() const;
    void addCard(const GrindableGoalBase& goal);
    void fill(stage::Clip& card, const GrindableGoalBase& goal) const;
    void stamp(stage::Clip& card) const;
    void removeCard(std::vector<Card>::iterator card);
    void clearCards();

    const content::LandVO* land_ = nullptr;  // whose goals show
    stage::Container* list_ = nullptr;       // where the cards stand
    std::vector<stage::Point> places_;
    std::vector<Card> cards_;                   // from the top
    std::shared_ptr<reel::AnimList> sequence_;  // null while the popup is closed
    bool isFirstLook_ = true;                   // the cards are there at once
};

}  // namespace guide
