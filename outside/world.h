#pragma once
#include <list>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "base/callback.h"
#include "platform/platform.h"

// What lies around the game on a phone or in a page: the native half of each service, played by ourselves. The game reaches it only
// through `platform`; no file in `src/` but its main program includes one of these.
namespace outside {

// What a call gives back at once.
struct AtOnce {
    base::Value value;
};
// What comes later, between frames, by the road that the call has for it.
struct Later {
    base::Value value;
    int times = 1;
    std::optional<std::int64_t> after{};  // milliseconds; else as long as this call usually takes
};
inline AtOnce atOnce(base::Value value) { return {std::move(value)}; }
inline Later later(base::Value value) { return {std::move(value)}; }
inline Later never() { return {{}, 0}; }
inline Later twice(base::Value value) { return {std::move(value), 2}; }
inline Later after(std::int64_t milliseconds, base::Value value) { return {std::move(value), 1, milliseconds}; }

// Who there is, and what everybody answers. Each answer can be chosen:
//
//     world.answer("openFacebookSession", atOnce(0), later(14));
//
// Scripts choose with the same words: `answer openFacebookSession 0 later 14`, `… never`, `… twice 0`, `… after 10000 0`.
class World {
public:
    explicit World(platform::Platform& platform);

    platform::Platform& platform;
    base::Value people;                                                       // "world.json": the player's accounts, friends, strangers
    platform::Store& kept() const { return platform.stores->open("phone"); }  // what belongs to the phone, from run to run

    // In the language of the phone. One text is looked up in "world.json"; a record has one for each language.
    std::string say(const base::Value& text) const;
    std::string price(const base::Value& amount) const;  // what a shop takes where the player lives: 4,99 €

    void answer(std::string_view call, std::optional<AtOnce> atOnce, std::optional<Later> later = {});
    void answer(std::string_view call, Later later) { answer(call, std::nullopt, std::move(later)); }
    void answerAsUsual(std::string_view call) { chosen_.erase(std::string(call)); }

    // For those who play the other side: what was chosen, or else the usual.
    base::Value now(std::string_view call, base::Value usual = {}) const;
    using Tell = base::Callback<void(const base::Value& answer)>;
    void tell(std::string_view call, const base::Value& usual, const Tell& tell, std::int64_t usuallyAfter = 0) {
        this->tell(*platform.timers, call, usual, tell, usuallyAfter);
    }
    // With `platform.deviceTimers` also while the game rests in the background.
    void tell(platform::Timers& timers, std::string_view call, const base::Value& usual, const Tell& tell, std::int64_t usuallyAfter = 0);

    static constexpr const char* serverInside = "http://game.invalid/";
    std::string server = serverInside;  // the game server, which also plays what many phones share

private:
    struct Chosen {
        std::optional<AtOnce> atOnce;
        std::optional<Later> later;
    };
    const Chosen* chosen(std::string_view call) const;
    void answerFromWords(const std::vector<std::string>& words);

    base::Value locales_;
    std::map<std::string, Chosen, std::less<>> chosen_;
    std::list<platform::Timers::Timer> underWay_;
};

// The native half of one service. Give `World::tell` a `base::guarded(this, …)`: the game may have let go of it by then.
class Half : public platform::Extension, public std::enable_shared_from_this<Half> {};

}  // namespace outside
