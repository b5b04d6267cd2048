#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <utility>

#include "base/callback.h"
#include "base/hold.h"
#include "platform/timers.h"

namespace map {

// Whatever must not open over the kitchen or over a popup waits here for the map. Everybody reaches it through `MapEventHandler`:
//
//   context.mapEvents->addMapShownCallback([&context] { PopupTollGate::show(context); });
//
// Callbacks come one after another, in the order in which they were added, also when one of them throws. Each is called once, as soon
// as the map is on top and rests; when that is so already and nobody waits, before `add` returns. So the next one waits until the
// popup has closed that the last one opened, until the truck has arrived that it sent off, and over kitchen levels and restarts. Where
// one popup leads to another, nobody comes between them.
//
// What only the moment suggests, such as an offer, or the card of the level that was just lost, never comes too late: it goes when the
// player wants something else on the map, or leaves it.
//
//   context.mapEvents->suggest([&context] { PopupStore::show(context); });
//
// Who needs longer than that, because the popup must be loaded first or somebody else decides whether there is one, keeps a hold:
//
//   rest_ = context.mapEvents->holdMapShownCallbacks();   // in the callback
//   rest_ = nullptr;                                      // when the popup is open, or none will come
class MapShownQueue {
public:
    MapShownQueue(platform::Timers& timers, std::function<bool()> rests);  // whether somebody may come now

    // One that waits already goes to the end: `base::on<&Rewards::show>(this)` is equal to itself, closures never are.
    void add(base::Callback<void()> callback) { add({std::move(callback), false}); }
    void suggest(base::Callback<void()> callback) { add({std::move(callback), true}); }
    void dropSuggestions() {
        std::erase_if(waiting_, [](const Waiting& each) { return each.isSuggestion; });
    }
    void popupCloses() { lookLater(); }
    [[nodiscard]] base::Hold hold() { return holds_.hold(); }
    bool calls() const { return calling_; }                    // somebody, right now
    bool rests() const { return !holds_.held() && rests_(); }  // somebody may come now

private:
    struct Waiting {
        base::Callback<void()> callback;
        bool isSuggestion;
    };
    void add(Waiting one);
    void look();
    void lookLater();

    platform::Timers& timers_;
    const std::function<bool()> rests_;
    std::deque<Waiting> waiting_;
    base::Holds holds_;
    bool calling_ = false;
    platform::Timers::Timer next_;  // runs after each call, too: what that one opens may show only in the next frame
};

}  // namespace map
