#pragma once
#include <memory>

#include "base/hold.h"
#include "reel/anim_base.h"

namespace game {
class CorvaneContext;
}

namespace kitchen {

class Kitchen;
class KitchenModeTimer;

// Leads one level from the goals to the settlement. It is a step of the level itself: a pause stops it with everything else.
class KitchenStateMachine : public reel::AnimBase {
public:
    explicit KitchenStateMachine(Kitchen& kitchen);

    double gameElapsedTime() const;  // milliseconds of play, pauses left out

private:
    enum State { STATE_GAME_INTRO = 1, STATE_GAME_START, STATE_GAME_RUNNING, STATE_GAME_END, STATE_WAITING };

    bool step() override;
    void finish() override;

    void intro();
    void startGame();
    bool tellLessons();
    void run();
    void endGame();
    void lastChanceAnswered(bool taken);
    void endNormally();
    void endRound();  // of a special land
    void playFinish();
    bool hasReasonToCheer() const;
    void settle();  // once
    void programEnds();
    void leftUnseen();
    void tryAgain(base::Callback<void()> what);

    Kitchen& kitchen_;
    game::CorvaneContext& context_;
    State state_ = STATE_GAME_INTRO;
    std::shared_ptr<KitchenModeTimer> mode_;
    std::int64_t startTime_ = 0, endTime_ = 0;
    base::Hold commands_;  // they leave together, when the level has been settled or left
};

}  // namespace kitchen
