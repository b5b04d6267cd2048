#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kitchen/kitchen_part.h"

namespace kitchen {

// A rule of its own that a level, a machine or a guest brings along.
class ITwistTrigger : public base::Object {};
using Twists = std::vector<std::shared_ptr<ITwistTrigger>>;

class TwistController : public IKitchenObjectController {
public:
    using IKitchenObjectController::IKitchenObjectController;

    // Pairs the triggers with the effects. Whoever owns them keeps the answer, and gives it back at its end.
    Twists registerTwists(const std::vector<std::string>& /*triggers*/, const std::vector<std::string>& /*effects*/,
                          const std::shared_ptr<base::Object>& /*owner*/) {
        return {};
    }
    void unregisterTwists(Twists& twists) { twists.clear(); }
    // Something has happened ("customer_serve", "machine_finish", …) to this object: a guest, a machine, the state machine.
    void triggerTwist(std::string_view /*trigger*/, const std::shared_ptr<base::Object>& /*target*/ = nullptr) {}
};

}  // namespace kitchen
