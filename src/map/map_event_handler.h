#pragma once
#include <string>
#include <string_view>
#include <utility>

#include "base/callback.h"
#include "base/object.h"
#include "map/map_shown_queue.h"

namespace game {
class CorvaneContext;
}

namespace map {

// What happens on the map: taps, and what others want to show there.
class MapEventHandler : public base::Object {
public:
    explicit MapEventHandler(game::CorvaneContext& context);

    bool canClickMap() const;
    void iconClicked(std::string_view level);   // somebody taps the dot of a level: the truck goes there,
    void truckStopped(std::string_view level);  // has arrived, and the level can begin
    void leadTo(const std::string& level);      // as if he had tapped its dot, on whatever panel it is
    void showGate(std::string_view gate);       // its popup, while it is shut and the player stands before it

    // In the next frame: whoever asks may still have a popup to close
    void showBulletinBoard();  // with notes about this and that
    void showSocialGifting();  // the calendar of presents
    bool knowsBoard() const;   // both are for who has come far enough
    void showGiftPopup();      // energy for the friends who play
    void showInvitePopup();    // the others may come, too

    // For whatever must wait for the map, see `MapShownQueue`
    void addMapShownCallback(base::Callback<void()> callback) { queue_.add(std::move(callback)); }
    void suggest(base::Callback<void()> callback) { queue_.suggest(std::move(callback)); }
    void dropSuggestions() { queue_.dropSuggestions(); }
    [[nodiscard]] base::Hold holdMapShownCallbacks() { return queue_.hold(); }

private:
    bool mayOfferFriends(std::string_view level) const;
    void startLevel();
    bool rests() const;

    game::CorvaneContext& context_;
    MapShownQueue queue_;
};

}  // namespace map
