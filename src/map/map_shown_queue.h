#pragma once
#include <cstdint>
#include <deque>
#include <functional>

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
// Who needs longer than that, because the popup must be loaded first or somebody else decides whether there is one, keeps a hold:
//
//   rest_ = context.mapEvents->holdMapShownCallbacks();   // in the callback
//   rest_ = nullptr;                                      // when the popup is open, or none will come
//
// That is for what belongs to the way: levels that open, gates, stories, and whatever the player has asked for. What only wants to greet
// him, like rewards to collect, offers and news, comes once between two levels, so that nobody taps his way through a row of popups:
//
//   context.mapEvents->greet(base::on<&Rewards::show>(this));   // answers whether it has come
//
// The first one that has something to say comes before all others here, and those behind it wait for the next return from the kitchen.
// Their buttons tell meanwhile that something waits there (`HUDView::Way::waiting`).
class MapShownQueue {
public:
    MapShownQueue(platform::Timers& timers, std::function<bool()> rests);  // whether somebody may come now

    // One that waits already isn't added again: `base::on<&Rewards::show>(this)` is equal to itself, closures never are.
    void add(base::Callback<void()> callback);

    using Greeting = base::Callback<bool()>;
    void greet(Greeting greeting);     // one that waits already isn't added again either
    void greetNow(Greeting greeting);  // before the others, and only until the next level
    void levelBegins();                // who returns from it may be greeted again
    void popupCloses() { lookLater(); }
    [[nodiscard]] base::Hold hold() { return holds_.hold(); }
    bool calls() const { return calling_; }                    // somebody, right now
    bool rests() const { return !holds_.held() && rests_(); }  // somebody may come now

private:
    struct WaitingGreeting {
        Greeting greeting;
        bool onlyNow;
    };
    void look();
    void lookLater();
    void lookSoon();
    bool anybodyWaits() const { return !waiting_.empty() || (mayGreet_ && !greetings_.empty()); }
    bool greetPlayer();
    void callNext();

    platform::Timers& timers_;
    const std::function<bool()> rests_;
    std::deque<base::Callback<void()>> waiting_;
    std::deque<WaitingGreeting> greetings_;
    bool mayGreet_ = true;  // nobody has since the last level
    base::Holds holds_;
    bool calling_ = false;
    platform::Timers::Timer next_;  // runs after each call, too: what that one opens may show only in the next frame
};

}  // namespace map
