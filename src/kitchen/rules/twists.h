#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kitchen/kitchen_part.h"

namespace content {
struct TwistEffectVO;
struct TwistTriggerVO;
}  // namespace content
namespace reel {
class TaskAnim;
}

namespace kitchen {

// A rule of its own that a level, a machine or a guest brings along: whenever the third guest has been served, all hearts grow. What can
// happen, and which conditions it knows, stands in the table of events in `twists.cpp`.
class TwistTrigger : public base::Object {
public:
    struct Event;
    // Throws when nobody knows the event.
    TwistTrigger(Kitchen& kitchen, const content::TwistTriggerVO& triggerVO, const content::TwistEffectVO& effectVO,
                 const std::shared_ptr<const base::Object>& owner);

    const content::TwistTriggerVO& twistTriggerVO;
    const content::TwistEffectVO& twistEffectVO;

    void triggerTwist(const std::shared_ptr<base::Object>& target);  // it has happened to this object: counts it, and fires when it is time
    void begin();                                                    // the waits of those that come by themselves
    void end();
    bool ended() const { return ended_; }

private:
    bool isValid(const base::Object* target) const;
    bool holds(const std::string& word, const base::Object* target) const;
    void fire() const;
    void waitForNext();
    void waited();

    Kitchen& kitchen_;
    const Event& event_;
    const std::weak_ptr<const base::Object> owner_;
    int steps_ = 0, fired_ = 0;
    bool ended_ = false;
    std::vector<std::string> intervals_;  // seconds; the last one repeats
    std::size_t interval_ = 0;
    std::shared_ptr<reel::TaskAnim> timer_;
};
using Twists = std::vector<std::shared_ptr<TwistTrigger>>;

class TwistController : public IKitchenObjectController {
public:
    using IKitchenObjectController::IKitchenObjectController;

    // Pairs the triggers with the effects, and throws where that can't be. Whoever owns them keeps the answer, and gives it back at its
    // end.
    Twists registerTwists(const std::vector<std::string>& triggers, const std::vector<std::string>& effects,
                          const std::shared_ptr<base::Object>& owner);
    void unregisterTwists(Twists& twists);
    // Something has happened ("customer_serve", "machine_finish", …) to this object: a guest, a machine, the clock. All twists hear of it
    // that are there now; an effect may end any of them, and bring new ones.
    void triggerTwist(std::string_view trigger, const std::shared_ptr<base::Object>& target = nullptr);
    void destroy() override;

private:
    Twists twists_;
};

}  // namespace kitchen
