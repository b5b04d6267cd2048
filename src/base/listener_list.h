#pragma once
#include <cstddef>
#include <memory>
#include <vector>

#include "base/callback.h"
#include "base/log.h"
#include "base/take_out.h"

namespace base {

// When a listener that is added while the list is being called gets its first call.
enum class FirstCall {
    now,       // in the same pass: the key-event bus, the frame dispatcher
    nextPass,  // in the next one: the events of the stage
};
// What happens to a listener that is removed and added again within one pass.
enum class AddedAgain {
    staysRemoved,  // the key-event bus
    goesLast,      // everywhere else
};

// Listeners in the order in which they came, each only once. While they are being called they may add and remove others and
// themselves, and destroy their owners and the list: nobody is skipped, called twice or called after removal.
template <class Signature, FirstCall firstCall = FirstCall::nextPass, AddedAgain addedAgain = AddedAgain::goesLast>
class ListenerList {
public:
    using Listener = Callback<Signature>;

    explicit ListenerList(const char* place = "listener") : place_(place) {}  // for error reports
    ListenerList(const ListenerList&) = delete;
    ListenerList& operator=(const ListenerList&) = delete;
    ~ListenerList() { clear(); }

    // False when the listener is there already.
    bool add(Listener listener) {
        if (!state_) state_ = std::make_shared<State>();
        for (const auto& entry : state_->entries)
            if (entry->listener == listener && (entry->present || addedAgain == AddedAgain::staysRemoved)) return false;
        state_->entries.push_back(std::make_shared<Entry>(Entry{std::move(listener), true}));
        return true;
    }

    bool remove(const Listener& listener) {
        const auto entry = find(listener);
        if (!entry) return false;
        entry->present = false;
        state_->sweep();
        return true;
    }

    void clear() {
        if (!state_) return;
        for (const auto& entry : state_->entries) entry->present = false;
        state_->sweep();
    }

    bool has(const Listener& listener) const { return find(listener) != nullptr; }

    std::size_t size() const {
        std::size_t count = 0;
        if (state_)
            for (const auto& entry : state_->entries) count += entry->present && entry->listener.alive();
        return count;
    }
    bool empty() const { return size() == 0; }

    // Hands everybody to `visit`, which calls them. An exception goes to the caller and leaves the list usable.
    template <class Visit>
    void visit(Visit visit) {
        if (!state_) return;
        const Pass pass(state_);
        const auto& entries = pass.state->entries;
        const std::size_t count = entries.size();
        for (std::size_t i = 0; i < (firstCall == FirstCall::now ? entries.size() : count); ++i) {
            const std::shared_ptr<Entry> entry = entries[i];
            if (!entry->present) continue;
            if (!entry->listener.alive())
                entry->present = false;
            else
                visit(entry->listener);
        }
    }

    // What one of them throws is reported, and the others are heard.
    template <class... A>
    void call(A&&... arguments) {
        visit([&, place = place_](const Listener& listener) { guard(place, [&] { listener(arguments...); }); });
    }

private:
    struct Entry {
        Listener listener;
        bool present;
    };
    // Held by each pass, so that a listener may destroy the list.
    struct State {
        std::vector<std::shared_ptr<Entry>> entries;
        int depth = 0;

        void sweep() {
            if (depth == 0) const auto gone = takeOut(entries, [](const auto& entry) { return !entry->present; });
        }
    };
    struct Pass {
        explicit Pass(std::shared_ptr<State> state) : state(std::move(state)) { ++this->state->depth; }
        ~Pass() {
            --state->depth;
            state->sweep();
        }
        std::shared_ptr<State> state;
    };

    std::shared_ptr<Entry> find(const Listener& listener) const {
        if (state_)
            for (const auto& entry : state_->entries)
                if (entry->present && entry->listener == listener) return entry;
        return nullptr;
    }

    const char* place_;
    std::shared_ptr<State> state_;
};

}  // namespace base
