#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "base/callback.h"
#include "base/hold.h"
#include "base/object.h"
#include "kitchen/kitchen.h"

namespace content {
struct LevelsVO;
struct PowerUpsVO;
struct PrizesVO;
}  // namespace content

namespace levels {
class SpecialLandModel;
}
namespace stage {
class Container;
}

namespace kitchen {

// The door to the kitchen for all other rooms: opens a level, pauses it and leaves it. What belongs to one level is in `kitchen()`; what
// outlives it stands here.
class KitchenController : public base::Object {
public:
    explicit KitchenController(game::CorvaneContext& context);
    void connect();

    // From the map into the level where the player stands, and back.
    void startLevel();                            // asks the player how to begin
    void expect(const content::LevelsVO& level);  // brings the pictures of its kitchen: it probably comes next
    void init();          // begins it: loads its pictures, opens the kitchen and pays for it. Raises "kitchen_init_complete"
    void reInit();        // once more, after a defeat
    void restartLevel();  // clears the kitchen for that
    void quitToMap();
    void giveBack();  // what the level has cost, or the whole feast: it isn't the player who ends it
    void destroy();   // ends the level that is open, if any. Raises "kitchen_cleared"

    // The level that is open; null on the map. It stays until the map shows again.
    Kitchen* kitchen() const { return kitchen_.get(); }
    bool inKitchen() const { return kitchen_ != nullptr; }
    bool playing() const { return kitchen_ && kitchen_->playing(); }  // and it isn't over
    bool isAtStake() const;                                           // who ends the game now loses the level, or the whole feast
    double gameElapsedTime() const;                                   // milliseconds of play

    // The level stands still for as long as anybody keeps this. Raises "pause.game", true or false.
    enum class Shows { everything, dimmed, noDisplay };  // dimmed: all but the player's display; noDisplay: the display hides
    [[nodiscard]] base::Hold pause(Shows shows = Shows::everything);
    void pauseGame();  // with the pause popup
    bool gamePaused() const { return pauses_.held(); }

    void playKitchenMusic(bool play = true);

    // What lies in the fortune cookies that the guests of a seat have left, until somebody opens them
    struct FortuneCookie {
        const content::PrizesVO* prize;
        int slot;
    };
    std::vector<FortuneCookie> fortuneCookies;
    void addToFortuneCookie(const content::PrizesVO& prize, int slot) { fortuneCookies.push_back({&prize, slot}); }

    int attemptCount = 0;              // at this level, one after the other
    int levelsFailed = 0;              // in this run, each time that the player went back to the map from there
    const char* wantsStore = nullptr;  // he goes there from the level that is over, to this tab
    std::int64_t endTimeExtra = 0;     // milliseconds that were left; the next round of a special land begins with them
    const std::shared_ptr<levels::SpecialLandModel> feasts;  // of the special land, and the one that the player is at

    // What the player takes along, see `rules/power_up_shop.h`
    std::vector<const content::PowerUpsVO*> activeBoosts;     // in the order in which they were chosen
    std::vector<const content::PowerUpsVO*> purchasedBoosts;  // after a defeat, until he is asked again
    int boostsChosenFor = -1;                                 // the number of a level
    void addPurchasedBoost(const content::PowerUpsVO& boost);

private:
    void begin(bool again);
    void clear();
    bool build(const std::function<void()>& step);
    void unpackArt() const;
    void loadPictures();
    void noteBrought(const std::vector<std::string>& pictures);
    void open();
    void pay();
    void leavePictures(const content::LevelsVO& level);
    void hideStill();
    void paused(bool now);
    void mapShown();
    bool handleBackKey();

    game::CorvaneContext& context_;
    std::shared_ptr<Kitchen> kitchen_;
    std::vector<std::string> broughtPictures_;  // by the level that is open, or comes next
    std::shared_ptr<stage::Container> still_;   // of the last room, until the next one is there
    base::Holds pauses_, dims_, hides_;
    base::Hold animations_;
    base::Hold mapQueue_;  // nothing opens over the map while a level is on its way
};

}  // namespace kitchen
