#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "frame/key_dispatcher.h"
#include "stage/container.h"

namespace frame {
class SystemContext;
}
namespace reel {
class AnimList;
}

namespace clips {

// Keeps the books of all that a view hooks up while it shows: listeners, children, movements. One call releases it, the last
// first. The view on top has its harness in the context.
class ControlHarness : public base::Object {
public:
    explicit ControlHarness(frame::SystemContext& context) : context_(context) {}
    ~ControlHarness() override { destroy(); }

    std::shared_ptr<stage::Container> topLayer;  // the view's own, which leaves the stage with it
    base::Callback<void()> destroyListener;
    bool makeCloseSound = true;  // a view with a sound of its own clears it

    void addEventListener(std::string_view type, stage::EventListener listener, stage::DisplayObject* dispatcher);
    void removeEventListener(std::string_view type, const stage::EventListener& listener, stage::DisplayObject* dispatcher);
    // On the bus of the game, or another one that lives longer than the view.
    void addKeyListener(std::string_view key, frame::KeyDispatcher::Listener listener, frame::KeyDispatcher* bus = nullptr);
    void removeKeyListener(std::string_view key, const frame::KeyDispatcher::Listener& listener, frame::KeyDispatcher* bus = nullptr);
    // A child goes with the view, unless it has another parent by then. Gives the child.
    std::shared_ptr<stage::DisplayObject> addChild(std::shared_ptr<stage::DisplayObject> child, stage::Container* container = nullptr);
    void removeChild(const stage::DisplayObject& child);
    // A new list on the main animation control. It ends with the view, unless it has found another object by then.
    std::shared_ptr<reel::AnimList> attachAnimList(const std::shared_ptr<stage::DisplayObject>& dob, bool keepAlive = true);
    void registerAnimList(const std::shared_ptr<reel::AnimList>& list);

    // The hint that a popup plays on its main button again and again. The popup keeps the number of its timer (-1 at first) and
    // brings it along each time that it shows.
    int activateIdleButtonTimer(int timerId, base::Callback<void()> callback, std::int64_t interval);
    void deactiveIdleButtonTimer();

    void releaseBindings();  // the harness can be used on
    void destroy();

private:
    struct EventBinding {
        std::string type;
        stage::EventListener listener;
        std::weak_ptr<stage::DisplayObject> dispatcher;
        void release() const;
    };
    struct KeyBinding {
        std::string key;
        frame::KeyDispatcher::Listener listener;
        frame::KeyDispatcher* bus;
        void release() const { bus->removeKeyListener(key, listener); }
    };
    struct ChildBinding {
        std::weak_ptr<stage::DisplayObject> child;
        const stage::Container* parent;
        void release() const;
    };
    struct AnimBinding {
        std::weak_ptr<reel::AnimList> list;
        const stage::DisplayObject* dob;
        void release() const;
    };
    using Binding = std::variant<EventBinding, KeyBinding, ChildBinding, AnimBinding>;

    // Drops the first record of this kind that `matches`, after releasing it.
    template <class Kind, class Match>
    void releaseFirst(Match matches);

    frame::SystemContext& context_;
    std::vector<Binding> bindings_;
    int idleButtonTimerId_ = -1;
};

}  // namespace clips
