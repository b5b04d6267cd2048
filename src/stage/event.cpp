// How events find their listeners.
#include "stage/event.h"

#include <list>

#include "base/log.h"
#include "stage/container.h"

namespace stage {

struct DisplayObject::Listeners {
    struct Entry {
        Entry(std::string type, bool capture) : type(std::move(type)), capture(capture) {}
        std::string type;
        bool capture;
        base::ListenerList<void(Event&)> list{};
    };
    std::list<Entry> entries;  // listeners add entries while others are being called

    Entry* find(std::string_view type, bool capture) {
        for (Entry& entry : entries)
            if (entry.capture == capture && entry.type == type) return &entry;
        return nullptr;
    }
};

// Here, where the compiler knows what listeners are.
DisplayObject::DisplayObject() = default;
DisplayObject::~DisplayObject() { setMask(nullptr); }

bool DisplayObject::addEventListener(std::string_view type, EventListener listener, bool capture) {
    if (!listeners_) listeners_ = std::make_unique<Listeners>();
    Listeners::Entry* entry = listeners_->find(type, capture);
    if (!entry) entry = &listeners_->entries.emplace_back(std::string(type), capture);
    return entry->list.add(std::move(listener));
}

void DisplayObject::removeEventListener(std::string_view type, const EventListener& listener, bool capture) {
    if (Listeners::Entry* entry = listeners_ ? listeners_->find(type, capture) : nullptr) entry->list.remove(listener);
}

bool DisplayObject::hasEventListener(std::string_view type) const {
    if (!listeners_) return false;
    for (const bool capture : {false, true})
        if (const auto* entry = listeners_->find(type, capture); entry && !entry->list.empty()) return true;
    return false;
}

bool DisplayObject::dispatchEvent(Event event) { return deliver(event, false); }
bool DisplayObject::send(Event event) { return deliver(event, true); }

void DisplayObject::tell(std::string_view type) {
    if (!listeners_) return;
    Event event{.type = std::string(type), .target = this};
    const std::shared_ptr<DisplayObject> hold = shared();
    hear(event, Phase::target, true);
}

bool DisplayObject::deliver(Event& event, bool guarded) {
    // Listeners may take the tree apart: whoever is on the way stays alive and in place until the event is through.
    const std::shared_ptr<DisplayObject> hold = shared();
    std::vector<std::shared_ptr<DisplayObject>> above;
    for (Container* container = parent_; container; container = container->parent_)
        if (auto held = container->shared()) above.push_back(std::move(held));
    event.target = this;
    for (std::size_t i = above.size(); i-- > 0 && !event.stopped;) above[i]->hear(event, Phase::capture, guarded);
    if (!event.stopped) hear(event, Phase::target, guarded);
    for (std::size_t i = 0; i < above.size() && event.bubbles && !event.stopped; ++i) above[i]->hear(event, Phase::bubble, guarded);
    return !event.defaultPrevented;
}

void DisplayObject::hear(Event& event, Phase phase, bool guarded) {
    Listeners::Entry* entry = listeners_ ? listeners_->find(event.type, phase == Phase::capture) : nullptr;
    if (!entry) return;
    event.currentTarget = this;
    event.phase = phase;
    entry->list.visit([&](const EventListener& listener) {
        if (guarded)
            base::guard(event.type, [&] { listener(event); });
        else
            listener(event);
    });
}

void DisplayObject::gather(std::string_view type, std::vector<std::shared_ptr<DisplayObject>>& found) {
    if (!hears(type)) return;
    if (auto held = shared()) found.push_back(std::move(held));
}

void DisplayObject::tellTree(std::string_view type) {
    std::vector<std::shared_ptr<DisplayObject>> listening;
    gather(type, listening);
    for (const auto& object : listening) object->tell(type);
}

}  // namespace stage
