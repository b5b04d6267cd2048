#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "guide/grindable_goals_controller.h"
#include "stage/clip.h"

namespace reel {
class AnimList;
}
namespace screens {
class ClipEventHandler;
}

namespace guide {

// The goals of a land, as cards, in whatever shows them. To look at them is to collect: the rewards of complete goals fly out one after
// the other, their cards make room, and the next goals of the land slide in. A land where rewards wait comes before the player's own; each
// look stays with one land.
class GoalCards : public base::Object {
public:
    explicit GoalCards(screens::ClipEventHandler& popup);

    // The clip has two frames, "available" and "completed", each with a list of its own.
    void show(std::shared_ptr<stage::Clip> page);
    void leave();  // what hasn't been collected before the popup leaves waits for the next look

private:
    struct Card {
        const content::GrindableGoalVO* goal;
        std::shared_ptr<stage::Clip> clip;
    };

    // The steps of what happens by itself
    void setupActiveGoals();
    void fillInActiveGoals();
    void collectCompletedGoals();
    void next(std::int64_t wait, void (GoalCards::*step)());

    void showLand() const;
    void addCard(const GrindableGoalBase& goal);
    std::shared_ptr<stage::Container> windowFor(const stage::Clip& card);
    void fill(stage::Clip& card, const GrindableGoalBase& goal) const;
    void stamp(stage::Clip& card) const;
    void removeCard(std::vector<Card>::iterator card);
    void clearCards();

    game::CorvaneContext& context_;
    const screens::ClipEventHandler& popup_;
    std::shared_ptr<stage::Clip> page_;
    const content::LandVO* land_ = nullptr;  // whose goals show
    stage::Container* list_ = nullptr;
    const std::shared_ptr<stage::Container> layer_ = stage::Container::make();  // in the list, with all cards, also those that fade
    std::vector<stage::Point> places_;
    double width_ = 0;                          // of a card, there
    std::vector<Card> cards_;                   // from the top, without those that fade
    std::shared_ptr<stage::Container> window_;  // cuts those that slide in
    std::shared_ptr<reel::AnimList> sequence_;  // null while nobody looks
    bool isFirstLook_ = true;                   // the cards are there at once
};

}  // namespace guide
