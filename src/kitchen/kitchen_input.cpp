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
#include "kitchen/avatar_controller.h"
#include "kitchen/gesture.h"
#include "kitchen/kitchen.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/rules/power_up_controller.h"
#include "reel/anim_control.h"
#include "screens/view_master.h"
#include "stage/stage.h"
#include "stage/tap.h"

namespace kitchen {
namespace {

// The mouse taps, and collects what it passes over.
class KitchenMouseControlOptimized : public IKitchenUserControl {
public:
    explicit KitchenMouseControlOptimized(Kitchen& kitchen) : kitchen_(kitchen), context_(kitchen.context) {}

    int ConnectElement(const std::shared_ptr<stage::DisplayObject>& dob, std::string elementType, TouchData relatedObject,
                       bool listenForMouseOver) override {
        elements_.push_back({++lastId_, dob, std::move(elementType), std::move(relatedObject), listenForMouseOver});
        return lastId_;
    }
    void DisconnectElement(int id) override { remove(find(id)); }
    void DisconnectElementByDob(const stage::DisplayObject& dob) override {
        remove(std::find_if(elements_.begin(), elements_.end(), [&](const Element& each) { return each.dob.get() == &dob; }));
    }
    void Reset() override;
    void ClearUserControl() override;
    TouchData machineAt(stage::Point finger) const override;
    const stage::DisplayObject* objectAt(stage::Point tap) const override {
        const Element* const meant = meantAt(tap, anything);
        return meant ? meant->dob.get() : nullptr;
    }

protected:
    struct Element {
        int id;
        std::shared_ptr<stage::DisplayObject> dob;
        std::string type;
        TouchData relatedObject;
        bool hovers;
    };
    using Elements = std::vector<Element>;

    const Elements& elements() const { return elements_; }
    const std::shared_ptr<stage::Container>& layer() const { return layer_; }
    bool paused() const { return context_.animControl->isPaused() && !kitchen_.powerUps->letsTapsThrough(); }
    bool maySweep(const Element& element) const;
    void sweepUp(int id);
    virtual bool hears(const stage::Event& event) const;

    Kitchen& kitchen_;
    game::CorvaneContext& context_;

private:
    using Wanted = bool (*)(const Element&);
    static bool anything(const Element& element) { return element.type != ctAvatar; }
    static bool isMachine(const Element& element) { return element.type == ctMachine || element.type == ctMachineButton; }
    static bool isForChef(const Element& element) { return isMachine(element) || element.type == ctCustomerBubble; }

    void handleMouseUp(const stage::Event& event);
    void handleLessonTap(const stage::Event& event);
    void handleMouseMove(const stage::Event& event);
    const Element* metAt(stage::Point point, Wanted wanted) const;
    const Element* meantAt(stage::Point finger, Wanted wanted) const;
    bool counts(const Element& element) const;
    bool wasPressed(const Element& element) const;
    void reachFor(const std::string& type, const TouchData& thing);

    Elements::iterator find(int id) {
        return std::find_if(elements_.begin(), elements_.end(), [id](const Element& each) { return each.id == id; });
    }
    void remove(Elements::iterator element) {
        if (element != elements_.end()) elements_.erase(element);
    }

    std::shared_ptr<stage::Container> layer_;  // of the room, below all popups; null while nothing can be tapped
    Elements elements_;
    int lastId_ = 1000;
};

void KitchenMouseControlOptimized::Reset() {
    layer_ = context_.systemContext.viewHarness->topLayer;
    layer_->knowsPlaces = true;
    layer_->addEventListener(stage::events::mouseUp, base::on<&KitchenMouseControlOptimized::handleMouseUp>(this));
    layer_->addEventListener(stage::events::mouseMove, base::on<&KitchenMouseControlOptimized::handleMouseMove>(this));
    context_.tutLayer->addEventListener(stage::events::mouseUp, base::on<&KitchenMouseControlOptimized::handleLessonTap>(this));
}

void KitchenMouseControlOptimized::ClearUserControl() {
    elements_.clear();
    const auto layer = std::exchange(layer_, nullptr);
    if (!layer) return;
    layer->removeEventListener(stage::events::mouseUp, base::on<&KitchenMouseControlOptimized::handleMouseUp>(this));
    layer->removeEventListener(stage::events::mouseMove, base::on<&KitchenMouseControlOptimized::handleMouseMove>(this));
    context_.tutLayer->removeEventListener(stage::events::mouseUp, base::on<&KitchenMouseControlOptimized::handleLessonTap>(this));
}

bool KitchenMouseControlOptimized::hears(const stage::Event& event) const {
    const auto& covering = context_.systemContext.animationLayer;
    return kitchen_.playing() && (!covering || event.target != covering.get());
}

// A stroke sweeps up, or means what it ends on, but nothing near that.
void KitchenMouseControlOptimized::handleMouseUp(const stage::Event& event) {
    if (!hears(event)) return;
    const bool isStroke = !stage::Tap::areNear(context_.stage->pressedAt(), event.position, stage::Tap::slip);
    const Element* const met = isStroke ? metAt(event.position, anything) : meantAt(event.position, anything);
    if (met ? !counts(*met) : paused()) return kitchen_.powerUps->askAgain();
    if (isStroke && !(met && kitchen_.machines->partOf(met->relatedObject))) return;
    const TouchData thing = met && !isMachine(*met) ? met->relatedObject : machineAt(event.position);
    if (!thing || (!isStroke && context_.stage->repeatsTap() && !kitchen_.avatar->actionQueue().isTold(event.position))) return;
    reachFor(met ? met->type : ctMachine, thing);
}

// Whoever reads a lesson can tell the chef what to do after it, and no more. One without a next button waits for a certain tap.
void KitchenMouseControlOptimized::handleLessonTap(const stage::Event& event) {
    if (!context_.tutorials->nextButton() || !context_.tutorials->isScrim(*event.target)) return;
    const Element* const met = meantAt(event.position, anything);
    if (!met || isForChef(*met)) handleMouseUp(event);
}

// In a pause only the display can be tapped, unless a power-up waits for a guest. Who sweeps up coins and ends on the display means
// the coins.
bool KitchenMouseControlOptimized::counts(const Element& element) const {
    if (element.type == ctHUD) return wasPressed(element);
    return !paused() || kitchen_.powerUps->powerupClicked;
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
    const Element swept = *found;
    context_.tutorials->handleItemClicked(*swept.dob);
    if (find(id) != elements_.end()) reachFor(swept.type, swept.relatedObject);
}

void KitchenMouseControlOptimized::reachFor(const std::string& type, const TouchData& thing) {
    if (type == ctDoober) kitchen_.isTouchedClicked = true;
    kitchen_.selectElement(type, thing);
}

// Guests sit behind all machines, also while they come up from there.
int rankOf(const std::string& elementType) {
    if (elementType == ctHUD) return 4;
    if (elementType == ctDoober) return 3;
    if (elementType == ctMachineButton) return 2;
    if (elementType == ctMachine) return 1;
    return 0;
}

const KitchenMouseControlOptimized::Element* KitchenMouseControlOptimized::metAt(stage::Point point, Wanted wanted) const {
    const Element* winner = nullptr;
    const auto isMet = [&](const Element& element) {
        return element.dob->isShown() && clips::ViewUtils::pixelHitTest(point, element.dob.get());
    };
    const auto beats = [&](const Element& element) {
        const stage::Container* const parent = element.dob->parent();
        if (parent == winner->dob->parent()) return parent->childIndex(*element.dob) >= parent->childIndex(*winner->dob);
        return rankOf(element.type) >= rankOf(winner->type);
    };
    for (const Element& element : elements_)
        if (wanted(element) && isMet(element) && (!winner || beats(element))) winner = &element;
    return winner;
}

// A finger that has met nothing, or a machine beside its ingredients, means the nearest thing. Whoever taps the chef, or what he carries,
// wants no power-up.
const KitchenMouseControlOptimized::Element* KitchenMouseControlOptimized::meantAt(stage::Point finger, Wanted wanted) const {
    const Element* const met = metAt(finger, wanted);
    if (!context_.stage->fingers || (met && kitchen_.machines->partOf(met->relatedObject))) return met;
    const bool onChef = std::ranges::any_of(
        elements_, [&](const Element& element) { return element.type == ctAvatar && element.dob->hitTestPixel(finger); });
    const Element* const near = stage::findAround(finger, [&](stage::Point place) {
        const Element* const element = metAt(place, wanted);
        return element && !(onChef && element->type == ctHUD) && kitchen_.machines->partOf(element->relatedObject) ? element : nullptr;
    });
    return near ? near : met;
}

TouchData KitchenMouseControlOptimized::machineAt(stage::Point finger) const {
    const Element* const part = meantAt(finger, isMachine);
    if (part && kitchen_.machines->partOf(part->relatedObject)) return part->relatedObject;
    const TouchData place = kitchen_.machines->placeOfDishAt(finger);
    return place || !part ? place : part->relatedObject;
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
