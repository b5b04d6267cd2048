#pragma once
#include <cstdint>
#include <limits>
#include <memory>
#include <string>

#include "kitchen/kitchen_part.h"

namespace stage {
class DisplayObject;
}

namespace kitchen {

// A clip that follows something in the kitchen.
class IObjectEffect : public base::Object {};

class ObjectEffectController : public IKitchenObjectController {
public:
    using IKitchenObjectController::IKitchenObjectController;

    // `effectID` is a clip of the art libraries. It loops until it is removed, or plays once. Null when there is no such clip.
    std::shared_ptr<IObjectEffect> applyEffect(const std::string& /*effectID*/, std::shared_ptr<stage::DisplayObject> /*dispObj*/,
                                               bool /*loop*/ = true, std::int64_t /*wait*/ = 0) {
        return nullptr;
    }
    void removeEffect(const std::shared_ptr<IObjectEffect>& /*effect*/, bool /*allowAnimFinish*/ = true) {}
};

}  // namespace kitchen
