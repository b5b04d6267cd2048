#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kitchen/kitchen_part.h"

namespace stage {
class DisplayObject;
}

namespace kitchen {

// A clip that follows something in the kitchen. It goes when it is removed, or when the level is left.
class IObjectEffect : public base::Object {};

class ObjectEffectController : public IKitchenObjectController {
public:
    using IKitchenObjectController::IKitchenObjectController;

    // `effectID` is a clip of the art libraries. It loops until it is removed, or plays once. Without an object it shows in the middle of
    // the room. Null when there is no such clip.
    std::shared_ptr<IObjectEffect> applyEffect(const std::string& effectID, std::shared_ptr<stage::DisplayObject> dispObj, bool loop = true,
                                               std::int64_t wait = 0);
    // At the end of the run that shows, or at once. Harmless when it has gone.
    void removeEffect(const std::shared_ptr<IObjectEffect>& effect, bool allowAnimFinish = true);

    void init(reel::AnimList& animList) override;
    void render(stage::Container* layer) override { layer_ = layer; }

private:
    class AnimatedClipEffect;
    void repositionEffects();
    void release(const std::shared_ptr<AnimatedClipEffect>& effect, std::int64_t wait);

    stage::Container* layer_ = nullptr;
    std::vector<std::shared_ptr<AnimatedClipEffect>> effects_;
};

}  // namespace kitchen
