// How events find their listeners.
#include "stage/event.h"

#include <list>

#include "base/log.h"
#include "stage/container.h"

namespace stage {

struct DisplayObject::Listeners {
    struct Entry {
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

bool DisplayObject::deliver(Event& event, bool guarded) {
    // Listeners may take the tree apart: whoever is on the way stays alive and in place until the event is through.
    std::vector<std::shared_ptr<DisplayObject>> path;
    for (DisplayObject* object = this; object; object = object->parent_)
        path.push_back(std::static_pointer_cast<DisplayObject>(object->shared_from_this()));
    event.target = this;
    for (std::size_t i = path.size(); i-- > 1 && !event.stopped;) path[i]->hear(event, Phase::capture, guarded);
    if (!event.stopped) hear(event, Phase::target, guarded);
    for (std::size_t i = 1; i < path.size() && event.bubbles && !event.stopped; ++i) path[i]->hear(event, Phase::bubble, guarded);
    return !event.defaultPrevented;
}

void DisplayObject::hear(Event& event, Phase phase, bool guarded) {
    Listeners::Entry* entry = listeners_ ? listeners_->find(event.type, phase == Phase::capture) : nullptr;
    if (!entry) return;
    event.currentTarget = this;
    event.phase = phase;
    entry->list.visitWhile([&](const EventListener& listener) {
        if (guarded)
            base::guard(event.type, [&] { listener(event); });
        else
            listener(event);
        return !event.stoppedAtOnce;
    });
}

void DisplayObject::gather(std::string_view type, std::vector<std::shared_ptr<DisplayObject>>& found) {
    if (hears(type)) found.push_back(std::static_pointer_cast<DisplayObject>(shared_from_this()));
}

void DisplayObject::sendToTree(const char* type) {
    std::vector<std::shared_ptr<DisplayObject>> listening;
    gather(type, listening);
    for (const auto& object : listening) object->send({type});
}

}  // namespace stage
