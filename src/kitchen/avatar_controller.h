#pragma once
#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "base/callback.h"
#include "kitchen/kitchen_part.h"
#include "stage/geometry.h"

namespace content {
struct PowerUpsVO;
}

namespace kitchen {

class AvatarController;
class AvatarView;
class Product;

// What the player has tapped for the chef, in this order. What each tap means turns out when he is there.
class ActionQueue {
public:
    ActionQueue(Kitchen& kitchen, AvatarController& avatar, int limit) : kitchen_(kitchen), avatar_(avatar), limit_(limit) {}

    void addGoToAction(TouchData touchData, stage::Point loc, stage::Point checkGlobalPos, std::optional<stage::Point> finger = {});
    bool isTold(stage::Point finger) const;  // with the last tap, right there, and nobody can have seen yet what came of it
    void tryNextAction();                    // as soon as he is free, or has only what no guest needs yet
    void clearAllActions();
    void forget(const TouchData& guest);         // he has got all that he wanted, or has gone
    void setAllAside(const Errand& inProgress);  // and this one, too
    void takeUpAgain();                          // what was set aside, but for what he has been told anew meanwhile
    const std::deque<Errand>& getQueue() const { return actions_; }
    int actionQueueLimit() const { return limit_; }  // so many of them have a check mark

private:
    bool mayRepeat() const;
    bool mayPass(const Errand& next, const Errand& dish) const;
    Errand marked(std::size_t idx) const;
    void refreshCheckMarks();

    Kitchen& kitchen_;
    AvatarController& avatar_;
    const int limit_;
    std::deque<Errand> actions_, aside_;
    Errand last_;  // that he was told, done or not
};

// The chef: walks to what the player taps, acts there, and carries at most two dishes. When nobody needs him he goes back to his place.
class AvatarController : public IKitchenObjectController {
public:
    explicit AvatarController(Kitchen& kitchen);
    ~AvatarController() override;
    std::vector<std::string> buildAssetList() override;
    void init(reel::AnimList& animList) override;
    void render(stage::Container* layer) override;
    void connectElement(IKitchenUserControl& userControl) override;
    void destroy() override;

    ActionQueue& actionQueue() { return queue_; }
    bool isAvatarBusy() const { return action_ || finishing_; }
    const Errand& action() const { return action_; }  // that he is on his way to
    void performAvatarAction(Errand action);
    bool waits() const { return action_ && timeTo(action_->loc) == 0; }  // for a dish
    Errand stop();                                                       // he stays where he is, and this is left
    std::int64_t timeTo(stage::Point target) const;                      // milliseconds; 0: he is there

    bool areAvatarHandsFull() const { return products_.size() >= carryLimit_; }
    // The live list, the main hand first. Giving and taking changes it.
    const std::vector<std::shared_ptr<Product>>& getAvatarProducts() const { return products_; }
    // He has taken it or put it down, and nobody can have seen that yet. So nobody wants it undone.
    bool hasJustMoved(const Product& product) const;
    // False when there is none, when the hands are full, or when he has just put it down.
    bool giveAvatarProduct(std::shared_ptr<Product> product, bool placeInDominantHand = false);
    std::shared_ptr<Product> removeAvatarProduct(const Product& product);  // null when it isn't carried
    void putBack(const Product& product, stage::Point source);             // the same, and the player sees where it goes
    void logAvatarProducts() const;

    void playLevelFinishAnimation(bool levelWon);  // he does nothing else any more. Raises "avatar_anim_finish" at its end

private:
    bool walkTo(stage::Point target, base::Callback<void()> arrived);
    void arrived();
    void act();
    void waitForWork();
    void goHome();
    void countIdleSecond();
    bool isStuck() const;
    void stopForLesson();
    void hurry(std::string_view modifier, const content::PowerUpsVO& powerUp);
    void slowDown(std::string_view modifier, const content::PowerUpsVO& powerUp);

    const std::size_t carryLimit_;
    const std::unique_ptr<AvatarView> view_;
    ActionQueue queue_;
    std::vector<std::shared_ptr<Product>> products_;
    std::pair<std::shared_ptr<Product>, std::int64_t> moved_;  // what he has taken or put down last, and when
    Errand action_;
    bool finishing_ = false;
    std::shared_ptr<reel::AnimList> walk_, idle_;  // his way, and what he does when he has nothing to do
    int idleSeconds_ = 0, stuckSeconds_ = 0;
};

}  // namespace kitchen
