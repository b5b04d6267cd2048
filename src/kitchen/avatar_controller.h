#pragma once
#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <string_view>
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
class KitchenView;
class Product;

// What the chef has been told to do and hasn't begun yet, in the order of the taps.
class ActionQueue {
public:
    ActionQueue(AvatarController& avatar, KitchenView& view, int limit) : avatar_(avatar), view_(view), limit_(limit) {}

    void addGoToAction(TouchData touchData, stage::Point loc, stage::Point checkGlobalPos);
    void tryNextAction();  // as soon as he is free
    void clearAllActions();
    void dropAllActions();                           // the same, and the player sees which
    void setAllAside(const ActionData* inProgress);  // and this one, too
    void takeUpAgain();                              // what was set aside, but for what he has been told anew meanwhile
    bool forgetOne(const stage::Rect& area);         // that was set aside, with its check mark there. False: there is none
    const std::deque<ActionData>& getQueue() const { return actions_; }
    ActionData* newest() { return actions_.empty() ? nullptr : &actions_.back(); }
    int actionQueueLimit() const { return limit_; }  // so many of them have a check mark

private:
    const ActionData* marked(int idx) const;
    void refreshCheckMarks() const;

    AvatarController& avatar_;
    KitchenView& view_;
    const int limit_;
    std::deque<ActionData> actions_, aside_;
    TouchData forgotten_;  // whoever tells him the same next means that one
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
    const ActionData* action() const { return action_ ? &*action_ : nullptr; }  // that he is on his way to
    std::vector<ActionData> errands() const;                                    // this, and all that waits
    void performAvatarAction(ActionData action);
    ActionData* newestErrand(const TouchData& touchData);  // null when he has done it, or heard something else since
    std::int64_t timeTo(stage::Point target) const;        // milliseconds, with all his errands before; 0: he is there

    bool areAvatarHandsFull() const { return products_.size() >= carryLimit_; }
    // The live list, the main hand first. Giving and taking changes it.
    const std::vector<std::shared_ptr<Product>>& getAvatarProducts() const { return products_; }
    // False when there is none, or the hands are full.
    bool giveAvatarProduct(std::shared_ptr<Product> product, bool placeInDominantHand = false);
    std::shared_ptr<Product> removeAvatarProduct(const Product& product);  // null when it isn't carried
    void putBack(const Product& product, stage::Point source);             // the same, and the player sees where it goes
    void logAvatarProducts() const;

    void playLevelFinishAnimation(bool levelWon);  // he does nothing else any more. Raises "avatar_anim_finish" at its end

private:
    std::int64_t timeBetween(stage::Point from, stage::Point to) const;
    bool walkTo(stage::Point target, base::Callback<void()> arrived);
    void arrived();
    void act();
    void waitForWork();
    void goHome();
    void countIdleSecond();
    bool isStuck() const;
    void stopForLesson();
    bool waitForEndOfLesson();
    void hurry(std::string_view modifier, const content::PowerUpsVO& powerUp);
    void slowDown(std::string_view modifier, const content::PowerUpsVO& powerUp);

    const std::size_t carryLimit_;
    const std::unique_ptr<AvatarView> view_;
    ActionQueue queue_;
    std::vector<std::shared_ptr<Product>> products_;
    std::optional<ActionData> action_;
    bool finishing_ = false, acts_ = false;
    std::shared_ptr<reel::AnimList> walk_, idle_;  // his way, and what he does when he has nothing to do
    int idleSeconds_ = 0, stuckSeconds_ = 0;
};

}  // namespace kitchen
