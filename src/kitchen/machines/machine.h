#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/callback.h"
#include "kitchen/machines/machine_touch.h"
#include "kitchen/machines/product_factory.h"
#include "kitchen/rules/twists.h"

namespace content {
struct MachineButtonVO;
struct MachineVO;
}  // namespace content
namespace platform {
class SoundChannel;
}
namespace reel {
class TaskAnim;
}

namespace kitchen {

class AvatarController;
class Kitchen;

// A button of a machine, and what it adds in this level.
struct MachineButton {
    const content::MachineButtonVO& buttonData;
    const std::optional<ProductComponent> productComponent;  // none: a place for a carried dish
    const std::shared_ptr<ModifierList> modifierList;
};

// A wait on the clock of the level, and how far it is. Its end may come nearer or move away meanwhile; the meter that shows it goes on
// from where it is.
class MachineTimer {
public:
    using Ended = base::Callback<void()>;

    void start(reel::AnimList& list, std::int64_t length, Ended ended);  // below 1 it never ends
    void retime(reel::AnimList& list, std::int64_t timeLeft, Ended ended);
    void postpone(std::int64_t milliseconds);  // as if it had begun later
    void stop();

    bool running() const;
    bool isThere() const { return isThere_; }   // also when nothing more comes of it
    std::int64_t elapsed() const;               // since its start
    std::int64_t elapsedSinceRetiming() const;  // or since its start, if there was none
    std::int64_t timeLeft() const;
    double fill() const;  // 0 to 1

private:
    std::int64_t now() const;
    void wait(reel::AnimList& list, std::int64_t length, Ended ended);

    std::shared_ptr<reel::TaskAnim> task_;
    std::int64_t begun_ = 0, retimed_ = 0, length_ = 0;
    double filled_ = 0;  // when it was retimed
    bool isThere_ = false;
};

// A machine of the kitchen: what is in it, how long it takes, and when that burns. What a tap does is different for each kind, see
// `machine_kinds.h`.
class AbstractMachine : public base::Object {
public:
    enum State { STATE_WAITING, STATE_WORKING, STATE_READY, STATE_BURN };
    using Products = std::vector<std::shared_ptr<Product>>;  // by place; null: nothing there
    using Rows = ProductFactory::Rows;
    using Tap = const MachineTouchData*;  // null: it acts by itself

    AbstractMachine(Kitchen& kitchen, const content::MachineVO& machineVO);
    ~AbstractMachine() override;

    const content::MachineVO& machineVO;
    const std::shared_ptr<ModifierList> modifierList;
    const std::vector<MachineButton> machineButtons;

    State state() const { return state_; }
    const Products& pendingProducts() const { return pending_; }  // put in, and not yet part of a dish
    const Products& finalProducts() const { return final_; }
    const Rows& matchedProducts() const { return matched_; }  // what it makes
    int servingsLeft() const { return servingsLeft_; }        // of the dish that is ready
    const MachineTimer& cooking() const { return cooking_; }
    const MachineTimer& burning() const { return burning_; }
    bool isMachineBusy() const;

    virtual void begin();              // once, when it stands in the kitchen
    bool doAction(Tap tap = nullptr);  // the chef is there. False when nothing comes of it
    // The same was tapped once more before anybody could see what came of it. That undoes nothing, but goes on: what else the chef has
    // brought for it follows, unless guests may order that as it is, and otherwise he takes what has been made.
    virtual void doAgain(Tap tap);
    enum class Use { none, stock, order };                                 // nobody needs a second one of what is only for stock
    Use useOfNext() const;                                                 // of what it makes, for the chef; `order` where that isn't known
    virtual bool hasHandFor(Tap tap) const;                                // the chef could take what comes out
    void reset();                                                          // empties it
    void pauseSound(bool pause);
    void onCookTimeUpdated();  // a power-up has begun or ended
    void onBurnTimeUpdated();
    void destroy();

    static const MachineButtonTouchData* buttonOf(Tap tap);       // also of a tap on a finished dish
    static const MachineButtonTouchData* plainButtonOf(Tap tap);  // not of that
    static bool isDish(Tap tap) { return buttonOf(tap) && !plainButtonOf(tap); }

    std::function<void()> changed;  // hears whenever there is something else to be seen

protected:
    // What the kinds do differently
    virtual void doActionWaiting(Tap tap) = 0;
    virtual void doActionReady(Tap tap) { tryGiveAvatarProduct(tap); }
    virtual void tryGiveAvatarProduct(Tap tap);
    virtual void makeFinalProducts() {}  // the time is up. Some kinds have made them before
    virtual void ready();
    virtual Products nextDishes() const;  // none: not known yet
    virtual void emptied() {}             // at each reset

    int finalProductOf(Tap tap) const;  // the place that was tapped, or the last one with a dish; -1 when there is none
    int countFinalProducts() const;
    int lastFinalProduct() const;

    void operate(const Rows& products);  // makes these, as soon as it is free
    bool canGive(int place) const;       // a dish is there, and the chef has a free hand
    bool giveFinalProduct(int place);    // false when that isn't so
    void collectedProduct();             // the chef has taken one
    void setState(State state);
    void tellChanged() const;

    // A dish in the chef's hands, the main hand first. Null when he has none of these.
    using Wanted = std::function<bool(const Product& carried)>;
    std::shared_ptr<Product> findCarried(const Wanted& wanted) const;
    // What no guest needs: for good rather a patty than a burger. Of equals it is what the main hand holds.
    std::shared_ptr<Product> findSpare(bool forGood) const;
    std::shared_ptr<Product> takeCarried(const Wanted& wanted);
    bool carriesOne(const Wanted& wanted) const { return findCarried(wanted) != nullptr; }

    Kitchen& kitchen;
    AvatarController& avatar;
    const ProductFactory& factory;
    const std::shared_ptr<reel::AnimList> animList_;  // its own steps
    Products pending_, final_;
    int servingsLeft_ = 1;

private:
    bool isMachineUseable(Tap tap) const;
    void doOperate();
    void operateComplete();
    void burn();
    void modifierActivated(const std::string& modifierKey);
    void keepFromBurning();
    void stopTimers();
    void playSound(double position = 0);  // as long as it works
    void playSoundOnce();                 // of one that needs no time for it
    void stopSound();
    void tellMade(const Product& product) const;

    State state_ = STATE_WAITING;
    Rows matched_;
    MachineTimer operating_, cooking_, burning_;
    std::int64_t lastFrame_ = 0;
    Twists twists_;
    std::shared_ptr<platform::SoundChannel> sound_, brief_;
    double soundPosition_ = 0;  // where a pause has stopped it
};

}  // namespace kitchen
