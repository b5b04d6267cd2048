#pragma once
#include <memory>
#include <vector>

#include "kitchen/kitchen_part.h"
#include "stage/geometry.h"

namespace kitchen {

class Product;

// What the chef has been told to do and hasn't done yet, in the order of the taps.
class ActionQueue {
public:
    void addGoToAction(TouchData /*touchData*/, stage::Point /*loc*/, stage::Point /*checkGlobalPos*/) {}
    void clearAllActions() {}
    int actionQueueLimit() const { return 10; }  // so many of them have a check mark
};

// The chef: walks to what the player taps, acts there, and carries at most two dishes.
class AvatarController : public IKitchenObjectController {
public:
    using IKitchenObjectController::IKitchenObjectController;

    ActionQueue& actionQueue() { return queue_; }
    bool isAvatarBusy() const { return false; }
    bool areAvatarHandsFull() const { return false; }
    // The live list, the main hand first. Giving and taking changes it.
    const std::vector<std::shared_ptr<Product>>& getAvatarProducts() const { return products_; }
    // False when there is none, or the hands are full.
    bool giveAvatarProduct(std::shared_ptr<Product> /*product*/, bool /*placeInDominantHand*/ = false) { return false; }
    std::shared_ptr<Product> removeAvatarProduct(const Product& /*product*/) { return nullptr; }  // null when it isn't carried
    void logAvatarProducts() const {}
    void playLevelFinishAnimation(bool /*levelWon*/) {}  // raises "avatar_anim_finish" at its end

private:
    ActionQueue queue_;
    std::vector<std::shared_ptr<Product>> products_;
};

}  // namespace kitchen
