#pragma once
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "kitchen/machines/machine.h"
#include "reel/anim_base.h"
#include "stage/bitmap.h"
#include "stage/clip.h"

namespace content {
struct PowerUpsVO;
}

namespace kitchen {

class IKitchenUserControl;

// An ingredient on a machine, or a place for a dish.
class MachineButtonView {
public:
    MachineButtonView(const game::CorvaneContext& context, const content::MachineVO& machine, const MachineButton& button, int index);

    const std::shared_ptr<stage::Bitmap>& displayObj() const { return bitmap_; }
    const TouchData& touchData() const { return touchData_; }
    bool isIngredient() const;  // shows what it adds, and not a picture of its own
    stage::Point globalCheckmarkPos() const;

private:
    const MachineButton& button_;
    const std::shared_ptr<stage::Bitmap> bitmap_;
    const TouchData touchData_;
    stage::Point checkmark_;  // in its machine; where it rests, also while the button pops
};

// Shows a machine: its picture or how it works, its buttons, what has been put in, how far it is, and the finished dishes with the time
// until they burn. Registers all that can be tapped on it.
class MachineView : public reel::AnimBase {
public:
    MachineView(Kitchen& kitchen, AbstractMachine& machine);
    ~MachineView() override;

    const std::shared_ptr<stage::Container>& displayObj() const { return holder_; }
    const std::shared_ptr<stage::Container>& badgePlace() const { return badge_; }  // of the sign of a twist
    const std::shared_ptr<stage::Bitmap>& buttonObj(std::size_t index) const { return buttons_[index].displayObj(); }
    const TouchData& buttonTouchData(std::size_t index) const { return buttons_[index].touchData(); }
    const TouchData& wholeTouchData() const { return whole_; }

    bool hasCookTime;         // something that it makes takes time
    TouchData lastTouchData;  // what the chef has come for last: it moves while the machine works

    void connectElement(IKitchenUserControl& userControl);
    bool hasPlaceForDishAt(stage::Point point) const;   // whether one lies there or not
    bool hasTrays() const { return looks_.takesTaps; }  // else its button stands for all of it
    bool isEntireMachineTouchable() const;              // a tap beside all buttons means no button
    void selectFinalProduct(int place, int hops = 1);   // they answer a tap
    void selectMachineButton(int index);
    void doAction();          // the chef has been there
    void showThatItIsBusy();  // and has to wait

    // Where the check marks show, on the stage
    stage::Point getCheckmarkGlobalPos() const;
    stage::Point getCheckmarkFinalProductPos(int place) const;
    stage::Point getButtonCheckmarkGlobalPos(int index) const { return buttons_[index].globalCheckmarkPos(); }

    void activatePowerUp(const content::PowerUpsVO& powerUp);
    void deactivatePowerUp(const content::PowerUpsVO& powerUp);

private:
    // What is different for some kinds of machine.
    struct Looks {
        const char* machineClass = "";
        bool takesTaps = true;                                  // as a whole
        enum { nothing, hanging, standing } pending = nothing;  // what has been put in: below its points, or on them
    };
    static const Looks& looksOf(const content::MachineVO& machine);

    // A finished dish that will burn
    struct DoneBubble {
        stage::DisplayObject* burnBar;
        stage::Clip* ruinAlert;
        std::shared_ptr<reel::AnimList> alertAnim{};
    };

    bool step() override;
    void finish() override;
    void refresh();  // the machine says that something has changed
    void enterState();

    std::vector<stage::Picture> frames(const std::string& anim) const;
    void play(const std::string& anim, bool loop);
    void playButton();
    void animateMachine();
    void resetAnimation();
    void showCookMeter();
    void showFinalProducts();
    void showPendingProducts();
    void showBurning();
    void alert(DoneBubble& bubble);
    void pop(const std::shared_ptr<stage::DisplayObject>& item, int hops = 1);
    using Rings = std::vector<std::shared_ptr<reel::AnimList>>;
    void endRings(Rings& rings);
    const std::shared_ptr<stage::Container>& placeOf(std::size_t dish) const;

    Kitchen& kitchen_;
    AbstractMachine& machine_;
    const content::MachineVO& row_;
    const Looks& looks_;
    const TouchData whole_;
    std::vector<MachineButtonView> buttons_;

    std::shared_ptr<stage::Container> holder_, effects_, anim_, pending_, badge_;
    std::shared_ptr<stage::Bitmap> still_, buttonPart_;
    std::vector<std::shared_ptr<stage::Container>> finalProducts_;  // places
    std::vector<TouchData> finalProductTouchData_;                  // of these; none on a machine without buttons
    std::vector<DoneBubble> doneBubbles_;
    bool warned_ = false;  // that they will burn soon
    std::shared_ptr<stage::Container> cookMeter_;
    stage::DisplayObject* cookBar_ = nullptr;

    AbstractMachine::State shown_ = AbstractMachine::STATE_WAITING;
    enum { idle, in, working, out } animState_ = idle;
    std::int64_t nextAnim_ = 0;  // when the next part may begin
    std::shared_ptr<reel::AnimList> machineAnim_, buttonAnim_;
    std::vector<std::shared_ptr<reel::AnimList>> pops_;  // what answers a tap just now
    std::map<std::string, Rings> rings_;                 // by the type of the power-up that shows them
};

}  // namespace kitchen
