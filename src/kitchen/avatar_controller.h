#pragma once
#include <algorithm>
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
    bool areAvatarHandsFull() const { return products_.size() >= 2; }
    // The live list, the main hand first. Giving and taking changes it.
    const std::vector<std::shared_ptr<Product>>& getAvatarProducts() const { return products_; }
    // False when there is none, or the hands are full.
    bool giveAvatarProduct(std::shared_ptr<Product> product, bool placeInDominantHand = false) {
        if (!product || areAvatarHandsFull()) return false;
        products_.insert(placeInDominantHand ? products_.begin() : products_.end(), std::move(product));
        return true;
    }
    std::shared_ptr<Product> removeAvatarProduct(const Product& product) {  // null when it isn't carried
        const auto found = std::find_if(products_.begin(), products_.end(), [&](const auto& each) { return each.get() == &product; });
        if (found == products_.end()) return nullptr;
        const auto taken = *found;
        products_.erase(found);
        return taken;
    }
    void logAvatarProducts() const {}
    void playLevelFinishAnimation(bool /*levelWon*/) {}  // raises "avatar_anim_finish" at its end

private:
    ActionQueue queue_;
    std::vector<std::shared_ptr<Product>> products_;
};

}  // namespace kitchen
