#include "kitchen/kitchen_input.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>
#include <vector>

#include "clips/control_harness.h"
#include "clips/geom_utils.h"
#include "clips/view_utils.h"
#include "game/corvane_context.h"
#include "guide/tutorial_controller.h"
#include "kitchen/gesture.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/machines/machine.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/machines/machine_touch.h"
#include "kitchen/rules/power_up_controller.h"
#include "reel/anim_control.h"
#include "screens/view_master.h"
#include "stage/stage.h"

namespace kitchen {
namespace {

// What belongs to a machine does when it is tapped, but for places that wait for a dish.
bool pops(const TouchData& relatedObject) {
    const auto* const touch = dynamic_cast<const MachineTouchData*>(relatedObject.get());
    const auto* const button = AbstractMachine::plainButtonOf(touch);
    return touch && (!button || button->productComponent);
}

// The mouse taps, and collects what it passes over.
class KitchenMouseControlOptimized : public IKitchenUserControl {
public:
    explicit KitchenMouseControlOptimized(Kitchen& kitchen) : kitchen_(kitchen), context_(kitchen.context) {}

    int ConnectElement(const std::shared_ptr<stage::DisplayObject>& dob, std::string elementType, TouchData relatedObject,
                       bool listenForMouseOver) override {
        const double scale = pops(relatedObject) ? dob->scaleX : 0;
        elements_.push_back(
            {++lastId_, dob, std::move(elementType), std::move(relatedObject), listenForMouseOver, scale, context_.animControl->time});
        return lastId_;
    }
    void DisconnectElement(int id) override { remove(find(id)); }
    void DisconnectElementByDob(const stage::DisplayObject& dob) override {
        remove(std::find_if(elements_.begin(), elements_.end(), [&](const Element& each) { return each.dob.get() == &dob; }));
    }
    void Reset() override;
    void ClearUserControl() override;
    void forgetLastTap() override { last_ = {}; }
    void rememberTap(stage::Point place) override { last_ = {{context_.platform->time->sinceStart(), place}, 0, ctHUD, {}}; }
    const stage::DisplayObject* objectAt(stage::Point tap) const override {
        const Element* const meant = meantAround(tap, meantAt(tap));
        return meant ? meant->dob.get() : nullptr;
    }

protected:
    struct Element {
        int id;
        std::shared_ptr<stage::DisplayObject> dob;
        std::string type;
        TouchData relatedObject;
        bool hovers;
        double scale;        // of what pops when it is tapped. 0: it has none of its own
        std::int64_t since;  // on the clock of the level
    };
    using Elements = std::vector<Element>;

    const Elements& elements() const { return elements_; }
    const std::shared_ptr<stage::Container>& layer() const { return layer_; }
    bool paused() const { return context_.animControl->isPaused() && !kitchen_.powerUps->letsTapsThrough(); }
    bool maySweep(const Element& element) const;
    void sweepUp(int id);
    virtual bool hears(const stage::Event& event) const;
    void reachFor(int id);  // the player himself does

    Kitchen& kitchen_;
    game::CorvaneContext& context_;

private:
    void handleMouseUp(const stage::Event& event);
    void handleMouseMove(const stage::Event& event);
    template <class Wanted>
    const Element* findElementAtPoint(stage::Point point, Wanted wanted) const;
    static stage::Point atRest(const Element& element, stage::Point point);
    bool isStillHidden(const Element& element) const;
    const Element* meantAt(stage::Point point) const;
    const Element* meantAround(stage::Point finger, const Element* met) const;
    bool counts(const Element& element) const;
    bool wasPressed(const Element& element) const;
    bool endsDoubleTap(const Element& element, const stage::Tap& tap) const;

    Elements::iterator find(int id) {
        return std::find_if(elements_.begin(), elements_.end(), [id](const Element& each) { return each.id == id; });
    }
    void remove(Elements::iterator element) {
        if (element != elements_.end()) elements_.erase(element);
    }

    std::shared_ptr<stage::Container> layer_;  // of the room, below all popups; null while nothing can be tapped
    Elements elements_;
    int lastId_ = 1000;
    struct {
        stage::Tap tap;
        int id = 0;
        std::string type;
        TouchData relatedObject;
        stage::Rect area;  // where it was: it may have gone since
    } last_;               // what the player has tapped
};

void KitchenMouseControlOptimized::Reset() {
    layer_ = context_.systemContext.viewHarness->topLayer;
    layer_->knowsPlaces = true;
    layer_->addEventListener(stage::events::mouseUp, base::on<&KitchenMouseControlOptimized::handleMouseUp>(this));
    layer_->addEventListener(stage::events::mouseMove, base::on<&KitchenMouseControlOptimized::handleMouseMove>(this));
}

void KitchenMouseControlOptimized::ClearUserControl() {
    elements_.clear();
    const auto layer = std::exchange(layer_, nullptr);
    if (!layer) return;
    layer->removeEventListener(stage::events::mouseUp, base::on<&KitchenMouseControlOptimized::handleMouseUp>(this));
    layer->removeEventListener(stage::events::mouseMove, base::on<&KitchenMouseControlOptimized::handleMouseMove>(this));
}

bool KitchenMouseControlOptimized::hears(const stage::Event& event) const {
    const auto& covering = context_.systemContext.animationLayer;
    return kitchen_.playing() && (!covering || event.target != covering.get());
}

void KitchenMouseControlOptimized::handleMouseUp(const stage::Event& event) {
    if (!hears(event)) return;
    const Element* element = meantAt(event.position);
    const stage::Tap tap{context_.platform->time->sinceStart(), event.position};
    const bool isStroke = !stage::Tap::areNear(context_.stage->pressedAt(), event.position);
    const bool slips = stage::Tap::areNear(context_.stage->pressedAt(), event.position, stage::Tap::slip);
    if (const TouchData dish = element || !slips || paused() ? nullptr : kitchen_.machines->dishToComeAt(event.position)) {
        last_ = {tap, 0, ctMachineButton, dish, {}};
        return kitchen_.selectElement(ctMachineButton, dish);
    }
    if (!isStroke) element = meantAround(event.position, element);
    if (!element || !counts(*element)) {
        if (isStroke || last_.tap.isRepeatedBy(tap)) return;
        if (paused()) return kitchen_.powerUps->askAgain();
        return element ? void() : kitchen_.machines->explainPlace(event.position);
    }
    if (endsDoubleTap(*element, tap)) return kitchen_.machines->tapAgain(last_.relatedObject);
    last_ = {tap, element->id, element->type, element->relatedObject, element->dob->bounds(*context_.stage)};
    reachFor(element->id);
}

// To the eye the places of a bowl are one.
bool areInOneBowl(const TouchData& one, const TouchData& other) {
    const auto* const first = dynamic_cast<const MachineButtonTouchData*>(one.get());
    const auto* const second = dynamic_cast<const MachineButtonTouchData*>(other.get());
    return first && second && &first->appVO == &second->appVO && !first->productComponent && !second->productComponent;
}

// The second tap undoes nothing, nor does it mean what happens to lie there now. But what stands side by side in the kitchen is for
// quick fingers, and a lesson counts each tap.
bool KitchenMouseControlOptimized::endsDoubleTap(const Element& element, const stage::Tap& tap) const {
    const bool isSame = context_.stage->fingers && element.relatedObject == last_.relatedObject;  // they needn't have met it
    const bool isNeighbour =
        !isSame && last_.type != ctHUD && !last_.area.contains(tap.place) && !areInOneBowl(last_.relatedObject, element.relatedObject);
    return last_.tap.isRepeatedBy(tap) && !isNeighbour && !context_.tutorials->isShowing();
}

// In a pause only the display can be tapped, or the guest whom a power-up waits for. Who sweeps up coins and ends on the display means
// the coins. A late tap on the button for a pause had its pause already, and of late taps on power-ups the first one counts.
bool KitchenMouseControlOptimized::counts(const Element& element) const {
    if (const auto* const hud = dynamic_cast<const HudTouchData*>(element.relatedObject.get())) {
        const bool isBusy = kitchen_.powerUps->powerupClicked || kitchen_.powerUps->somethingShows();
        return wasPressed(element) && !(context_.stage->isLatePress() && (isBusy || hud->button == pauseButton));
    }
    return !paused() || (kitchen_.powerUps->powerupClicked && element.type == ctCustomerBubble);
}

// Or nearly: fingers slip.
bool KitchenMouseControlOptimized::wasPressed(const Element& element) const {
    const stage::Point press = context_.stage->pressedAt();
    const stage::Point edge = clips::ViewUtils::getClosestPoint(*element.dob, *context_.stage, press.x, press.y);
    return stage::Tap::areNear(press, edge, context_.stage->fingers ? stage::fingerReach : stage::Tap::near);
}

void KitchenMouseControlOptimized::handleMouseMove(const stage::Event& event) {
    if (!hears(event)) return;
    const auto hovered = std::find_if(elements_.begin(), elements_.end(), [&](const Element& each) {
        return each.hovers && maySweep(each) && clips::ViewUtils::pixelHitTest(event.position, each.dob.get());
    });
    if (hovered == elements_.end()) return;
    const auto drop = std::dynamic_pointer_cast<DooberTouchData>(hovered->relatedObject);
    if (drop && drop->type == "pu_fortune_cookie") return;  // whoever wants to open one taps it
    const Element element = *hovered;
    context_.tutorials->handleItemClicked(*element.dob);
    kitchen_.selectElement(element.type, element.relatedObject);
}

// While a lesson shows, only what it is about.
bool KitchenMouseControlOptimized::maySweep(const Element& element) const {
    return !paused() && (!context_.tutorials->isShowing() || context_.tutorials->wants(*element.dob));
}

void KitchenMouseControlOptimized::sweepUp(int id) {
    const auto found = find(id);
    if (found == elements_.end()) return;  // taken along with another one
    const auto swept = found->dob;
    context_.tutorials->handleItemClicked(*swept);
    reachFor(id);
}

void KitchenMouseControlOptimized::reachFor(int id) {
    const auto found = find(id);
    if (found == elements_.end()) return;  // collected meanwhile
    const Element element = *found;
    if (element.type == ctDoober) kitchen_.isTouchedClicked = true;
    kitchen_.selectElement(element.type, element.relatedObject);
}

// Guests stand behind the counter, and come up there.
int rankOf(const std::string& elementType) {
    if (elementType == ctHUD) return 3;
    if (elementType == ctDoober) return 2;
    if (elementType == ctMachineButton) return 1;
    return elementType == ctCustomerBubble ? -1 : 0;
}

// What grows for a moment takes no taps from its neighbours.
stage::Point KitchenMouseControlOptimized::atRest(const Element& element, stage::Point point) {
    const double grown = element.scale > 0 ? element.dob->scaleX / element.scale : 1;
    if (grown == 1) return point;
    const stage::Rect box = element.dob->bounds(*element.dob->stage());
    const stage::Point middle{box.x + box.width / 2, box.y + box.height / 2};
    return {middle.x + (point.x - middle.x) * grown, middle.y + (point.y - middle.y) * grown};
}

// A guest who comes up has the counter before him, and the coins that lie on it.
bool KitchenMouseControlOptimized::isStillHidden(const Element& element) const {
    constexpr std::int64_t comesUp = 300;
    return element.type == ctCustomerBubble && context_.animControl->time - element.since < comesUp;
}

template <class Wanted>
const KitchenMouseControlOptimized::Element* KitchenMouseControlOptimized::findElementAtPoint(stage::Point point, Wanted wanted) const {
    const Element* winner = nullptr;
    const auto beats = [&](const Element& element) {
        const stage::Container* const parent = element.dob->parent();
        if (parent == winner->dob->parent()) return parent->childIndex(*element.dob) >= parent->childIndex(*winner->dob);
        return rankOf(element.type) >= rankOf(winner->type);
    };
    for (const Element& element : elements_)
        if (element.dob->stage() && wanted(element) && !isStillHidden(element) &&
            clips::ViewUtils::pixelHitTest(atRest(element, point), element.dob.get()) && (!winner || beats(element)))
            winner = &element;
    return winner;
}

// The edge of a dish lets the eye through.
bool covers(const stage::DisplayObject& item, stage::Point point) {
    constexpr int half = 128;
    const auto* const parts = dynamic_cast<const stage::Container*>(&item);
    if (!item.visible || !parts) return item.visible && item.hitTestPixel(point, half);
    return std::ranges::any_of(parts->children(), [&](const auto& part) { return covers(*part, point); });
}

const KitchenMouseControlOptimized::Element* KitchenMouseControlOptimized::meantAt(stage::Point point) const {
    const Element* const top = findElementAtPoint(point, [](const Element& element) { return element.type != ctAvatar; });
    const auto* const dish = top ? dynamic_cast<const MachineTouchData*>(top->relatedObject.get()) : nullptr;
    if (!AbstractMachine::isDish(dish)) return top;
    const bool willHaveGone = kitchen_.machines->willHaveGone(top->relatedObject);
    if (!willHaveGone && (context_.tutorials->isShowing() || covers(*top->dob, atRest(*top, point)))) return top;
    const bool hasOneIngredient = kitchen_.machines->getMachineModelByVO(dish->appVO)->machineButtons.size() == 1;
    const Element* const below = findElementAtPoint(point, [&](const Element& element) {
        const auto* const touch = dynamic_cast<const MachineTouchData*>(element.relatedObject.get());
        if (&element == top || !touch || &touch->appVO != &dish->appVO) return false;
        const auto* const button = AbstractMachine::plainButtonOf(touch);
        return willHaveGone ? hasOneIngredient || element.type == ctMachineButton : button && button->productComponent;
    });
    return below ? below : top;
}

// A finger that has met nothing means what is near it, and on a machine without a dish the nearest ingredient. Whoever taps the chef, or
// what he carries, wants no power-up, nor does who can't see any.
const KitchenMouseControlOptimized::Element* KitchenMouseControlOptimized::meantAround(stage::Point finger, const Element* met) const {
    if (!context_.stage->fingers || (met && !kitchen_.machines->ignores(met->relatedObject))) return met;
    const auto machineOf = [](const Element* element) {
        const auto* const touch = element ? dynamic_cast<const MachineTouchData*>(element->relatedObject.get()) : nullptr;
        return touch ? &touch->appVO : nullptr;
    };
    const bool onChef = std::ranges::any_of(
        elements_, [&](const Element& element) { return element.type == ctAvatar && element.dob->hitTestPixel(finger); });
    const Element* const near = stage::findAround(finger, [&](stage::Point place) {
        const Element* const element = meantAt(place);
        if ((onChef || !kitchen_.view->hudLayer->visible) && element && element->type == ctHUD) return static_cast<const Element*>(nullptr);
        const bool counts =
            element && !kitchen_.machines->ignores(element->relatedObject) && (!met || machineOf(element) == machineOf(met));
        return counts ? element : nullptr;
    });
    return near ? near : met;
}

// A finger also sweeps up what it strokes over. On a desktop the mouse is this finger.
class KitchenTouchControlStrokes : public KitchenMouseControlOptimized {
public:
    using KitchenMouseControlOptimized::KitchenMouseControlOptimized;

    void Reset() override {
        KitchenMouseControlOptimized::Reset();
        context_.stage->addEventListener(stage::events::mouseUp, base::on<&KitchenTouchControlStrokes::released>(this));
        activate();
    }
    void ClearUserControl() override {
        context_.stage->removeEventListener(stage::events::mouseUp, base::on<&KitchenTouchControlStrokes::released>(this));
        deactivate();
        KitchenMouseControlOptimized::ClearUserControl();
    }

private:
    void activate();
    void deactivate() {
        if (const auto strokes = std::exchange(strokes_, nullptr)) strokes->destroy();
    }
    bool hears(const stage::Event& event) const override {
        return !context_.viewMaster->popupShowing() && KitchenMouseControlOptimized::hears(event);
    }
    void released(stage::Event& event);
    void collectBelowFinger();
    void sweep(stage::Point from, stage::Point to);

    std::shared_ptr<Gesture> strokes_;
};

void KitchenTouchControlStrokes::activate() {
    deactivate();
    strokes_ = std::make_shared<Gesture>(context_);
    strokes_->init(layer());
    strokes_->addFreeMovement(base::on<&KitchenTouchControlStrokes::collectBelowFinger>(this));
    strokes_->addSegment(base::on<&KitchenTouchControlStrokes::sweep>(this));
}

// A finger that was let go where nothing is strokes no further, and the next one begins elsewhere.
void KitchenTouchControlStrokes::released(stage::Event& event) {
    if (event.target == context_.stage.get()) activate();
}

void KitchenTouchControlStrokes::collectBelowFinger() {
    const stage::Point finger = context_.stage->pointer();
    for (const Element& element : elements())
        if (element.type == ctDoober && maySweep(element) && element.dob->hitTestBox(finger)) return sweepUp(element.id);
}

// Drops are small and fingers fast: what lies near the way counts, too.
void KitchenTouchControlStrokes::sweep(stage::Point from, stage::Point to) {
    std::vector<int> swept;
    for (const Element& element : elements()) {
        if (element.type != ctDoober || !maySweep(element)) continue;
        const stage::Rect box = element.dob->bounds(*layer());
        const double across = std::floor(box.width / 2), down = std::floor(box.height / 2);
        const auto crossing =
            clips::GeomUtils::rayBoxIntersect(from, to, {box.x - across, box.y - down}, {box.right() + across, box.bottom() + down});
        if (crossing[0]) swept.push_back(element.id);
    }
    for (const int id : swept) sweepUp(id);
}

}  // namespace

std::shared_ptr<IKitchenUserControl> makeUserControl(Kitchen& kitchen) {
    const game::CorvaneContext& context = kitchen.context;
    if (context.mobileVersion && !context.mobileSim) return std::make_shared<KitchenTouchControlStrokes>(kitchen);
    return std::make_shared<KitchenMouseControlOptimized>(kitchen);
}

}  // namespace kitchen
