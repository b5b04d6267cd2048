#pragma once
#include <array>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "reel/anim_list.h"
#include "stage/bitmap.h"
#include "stage/container.h"

namespace content {
struct PowerUpsVO;
}
namespace game {
class CorvaneContext;
}

namespace kitchen {

class IKitchenUserControl;
class Product;

// How the chef looks: at rest, on his way, glad or sad, and what he carries. His sprite stands where he is, with its middle.
class AvatarView {
public:
    explicit AvatarView(game::CorvaneContext& context);

    std::vector<std::string> getAssetList() const;
    void render(stage::Container& layer, reel::AnimList& levelSteps);
    void connectElement(IKitchenUserControl& userControl);

    const std::shared_ptr<stage::Container>& displayObj() const { return avatar_; }
    stage::Point avatarPos() const { return {avatar_->x, avatar_->y}; }
    stage::Point avatarStartPos() const { return home_; }

    // Each ends the movement before.
    void stand();                     // and now and then he does something to pass the time
    void walk(stage::Point towards);  // on the spot: somebody else moves him
    void finish(bool levelWon);       // puts everything down. Raises "avatar_anim_finish" at its end

    using Products = std::vector<std::shared_ptr<Product>>;
    void carryItems(Products items);  // the main hand first
    // One that he carries flies off to there, on the stage. Call it while he still holds it.
    void showPutBack(const Product& item, stage::Container& layer, stage::Point target) const;

    void activatePowerUp(const content::PowerUpsVO& powerUp);  // he hurries, and it shows
    void deactivatePowerUp(const content::PowerUpsVO& powerUp);

private:
    using Frames = std::vector<stage::Picture>;
    // Where a dish stands in the picture of the chef, for each of his directions: left and right to the front, left and right to the
    // back. It is the middle of its lower edge.
    using CarryPositions = std::vector<stage::Point>;

    void face(bool front, bool left);
    void layOut();
    void hold(std::size_t hand, const CarryPositions& positions, bool inFront);
    std::size_t hands() const { return std::min<std::size_t>(items_.size(), 2); }  // that carry something
    std::string walkAnim() const;
    Frames framesOf(const std::string& anim) const;
    void passTime();
    void rest(Frames frames);
    void play(Frames frames, const reel::StepOptions& options = {});
    void hurry();

    game::CorvaneContext& context_;
    const stage::Point home_;
    const CarryPositions one_, left_, right_;  // a single dish, and each of two
    std::shared_ptr<stage::Container> avatar_, back_, front_, fx_;
    std::shared_ptr<stage::Bitmap> picture_;
    std::shared_ptr<reel::AnimList> movement_;
    reel::AnimList* levelSteps_ = nullptr;
    std::map<std::string, std::shared_ptr<reel::AnimList>> hurrying_;  // by the type of the power-up
    Products items_;
    std::array<std::shared_ptr<stage::Bitmap>, 2> dishes_;  // how they look in his hands
    bool facesFront_ = true, facesLeft_ = true;
};

}  // namespace kitchen
