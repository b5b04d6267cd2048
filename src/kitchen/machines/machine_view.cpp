#include "kitchen/machines/machine_view.h"

#include <algorithm>
#include <stdexcept>

#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "base/has.h"
#include "base/numbers.h"
#include "clips/find_child.h"
#include "clips/fly_text_util.h"
#include "clips/view_utils.h"
#include "content/anim_util.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/rule_rows.h"
#include "content/scalar_util.h"
#include "content/scaling.h"
#include "frame/hashtable.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_input.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/machines/machine_kinds.h"
#include "kitchen/machines/product_view.h"
#include "reel/anim_control.h"
#include "reel/animate.h"
#include "reel/movie_clip_anim.h"
#include "reel/tweens.h"

namespace kitchen {
namespace {

using clips::FindChild::byName;

constexpr double framesPerSecond = 15;
constexpr stage::Rect dishArea{0, 0, 200, 200};  // of a finished dish, on its plate

std::string imageOf(const MachineButton& button) {
    const auto& component = button.productComponent;
    const std::string& own = button.buttonData.imagePath;
    return component ? parseProductImageKey(own.empty() ? component->ingredientVO->imagePath : own, *component) : own;
}

// A picture of the kitchen, where its row puts it.
std::shared_ptr<stage::Bitmap> makePicture(const game::CorvaneContext& context, const std::string& key, std::string_view name) {
    const auto picture = clips::RecyclableBitmap::makeScaled(context, key, nullptr, name);
    if (const auto* const row = context.metaData->find<content::AssetsVO>(key)) picture->x = row->anchor.x, picture->y = row->anchor.y;
    return picture;
}

std::shared_ptr<stage::Container> makePlace(stage::Container& parent, stage::Point place = {}) {
    const auto holder = clips::RecyclableSprite::make(&parent);
    holder->x = place.x, holder->y = place.y;
    return holder;
}

// All of a meter's fill shows at x 0.
void showFill(stage::DisplayObject& bar, double fill) { bar.x = bar.width() * (fill - 1); }

}  // namespace

MachineButtonView::MachineButtonView(const game::CorvaneContext& context, const content::MachineVO& machine, const MachineButton& button,
                                     int index)
    : button_(button),
      bitmap_(makePicture(context, imageOf(button), button.buttonData.uid)),
      touchData_(std::make_shared<MachineButtonTouchData>(machine, button.buttonData, button.productComponent, index)) {
    bitmap_->x += button.buttonData.buttonOffset.x;
    bitmap_->y += button.buttonData.buttonOffset.y;
    const stage::Point mark = button.buttonData.checkmarkPos.value_or(stage::Point{bitmap_->width() / 2, bitmap_->height() / 2});
    checkmark_ = {bitmap_->x + mark.x, bitmap_->y + mark.y};
}

bool MachineButtonView::isIngredient() const { return button_.buttonData.imagePath.empty(); }

stage::Point MachineButtonView::globalCheckmarkPos() const { return bitmap_->parent()->toGlobal(checkmark_); }

const MachineView::Looks& MachineView::looksOf(const content::MachineVO& machine) {
    static constexpr Looks all[] = {{"class_layer", true, Looks::standing},
                                    {"class_combine", false, Looks::hanging},
                                    {"class_combine_deposit", false, Looks::hanging},
                                    {}};
    return *std::find_if(std::begin(all), std::end(all) - 1,
                         [&](const Looks& looks) { return looks.machineClass == machine.machineClass; });
}

MachineView::MachineView(Kitchen& kitchen, AbstractMachine& machine)
    : hasCookTime(machine.machineVO.machineClass == "class_layer"),
      kitchen_(kitchen),
      machine_(machine),
      row_(machine.machineVO),
      looks_(looksOf(row_)),
      whole_(std::make_shared<MachineTouchData>(row_)),
      holder_(clips::RecyclableSprite::make(nullptr, row_.uid)) {
    const game::CorvaneContext& context = kitchen.context;
    holder_->x = row_.location.x, holder_->y = row_.location.y;
    holder_->mouseEnabled = false;
    still_ = makePicture(context, row_.imagePath, row_.type);
    holder_->addChild(still_);
    buttonPart_ = clips::RecyclableBitmap::makeScaled(context, "", holder_.get());
    effects_ = clips::RecyclableSprite::makeScaled(context, holder_.get(), row_.uid + "_fxSprite");
    const auto buttons = makePlace(*holder_);
    for (const MachineButton& button : machine.machineButtons) {
        buttons_.emplace_back(context, row_, button, static_cast<int>(buttons_.size()));
        buttons->addChild(buttons_.back().displayObj());
    }
    anim_ = clips::RecyclableSprite::makeScaled(context, holder_.get());
    anim_->x = row_.animPosition.x, anim_->y = row_.animPosition.y;
    pending_ = makePlace(*holder_);
    // In the middle of the lower edge: above it walks the chef.
    constexpr stage::Point sign{54, 105};
    badge_ = makePlace(*holder_, {still_->width() / 2 - sign.x, still_->height() - sign.y});
    for (const stage::Point& place : row_.finishProductLocation) finalProducts_.push_back(makePlace(*holder_, place));
    if (finalProducts_.empty()) finalProducts_.push_back(makePlace(*holder_));
    for (std::size_t i = 0; i < finalProducts_.size() && !buttons_.empty(); ++i) {
        const auto& last = static_cast<const MachineButtonTouchData&>(*buttons_.back().touchData());
        finalProductTouchData_.push_back(std::make_shared<FinalProductMachineButtonTouchData>(last, static_cast<int>(i)));
    }
    machine.changed = [this] { refresh(); };
}

MachineView::~MachineView() { holder_->removeFromParent(); }

void MachineView::connectElement(IKitchenUserControl& userControl) {
    userControl.ConnectElement(still_, ctMachine, whole_);
    userControl.ConnectElement(anim_, ctMachine, whole_);
    userControl.ConnectElement(pending_, ctMachine, whole_);
    for (const MachineButtonView& button : buttons_) userControl.ConnectElement(button.displayObj(), ctMachineButton, button.touchData());
    if (buttons_.empty()) {
        userControl.ConnectElement(finalProducts_.front(), ctMachine, std::make_shared<FinalProductMachineTouchData>(row_));
        return;
    }
    for (std::size_t i = 0; i < finalProducts_.size(); ++i)
        userControl.ConnectElement(finalProducts_[i], ctMachineButton, finalProductTouchData_[i]);
}

bool MachineView::hasPlaceForDishAt(stage::Point point) const {
    return !row_.finishProductLocation.empty() &&
           std::ranges::any_of(finalProducts_, [&](const auto& place) { return dishArea.contains(place->toLocal(point)); });
}

bool MachineView::isEntireMachineTouchable() const {
    return looks_.takesTaps && (machine_.state() != AbstractMachine::STATE_WAITING || row_.buttons.empty());
}

stage::Point MachineView::getCheckmarkGlobalPos() const { return holder_->toGlobal(row_.checkmarkPos); }

stage::Point MachineView::getCheckmarkFinalProductPos(int place) const {
    const stage::Container& product = *finalProducts_[place];
    const stage::Rect area = product.childCount() > 0 ? product.localBounds() : dishArea;
    return product.toGlobal({area.x + area.width / 2, area.y + area.height / 2});
}

void MachineView::selectFinalProduct(int place, int hops) { pop(placeOf(static_cast<std::size_t>(place)), hops); }

// Those that have none of their own lie on the last one.
const std::shared_ptr<stage::Container>& MachineView::placeOf(std::size_t dish) const {
    return finalProducts_[std::min(dish, finalProducts_.size() - 1)];
}

void MachineView::selectMachineButton(int index) {
    if (buttons_[index].isIngredient()) pop(buttons_[index].displayObj());
}

void MachineView::pop(const std::shared_ptr<stage::DisplayObject>& item, int hops) {
    const double growth = kitchen_.context.metaData->getConstantsNumber("c_kitchen_item_click_scale_percentage", 0.15);
    std::erase_if(pops_, [](const auto& pop) { return pop->ended(); });
    if (growth <= 0 || std::ranges::any_of(pops_, [&](const auto& pop) { return pop->dob == item; })) return;
    pops_.push_back(kitchen_.context.animControl->attachAnimList(this, item));
    reel::Scale::make(*pops_.back(), item->scaleX, item->scaleX * (1 + growth), {.dur = 100, .osc = true, .repeat = 2 * hops - 1},
                      {.center = true});
}

void MachineView::showThatItIsBusy() {
    if (cookMeter_) pop(cookMeter_);
}

void MachineView::doAction() {
    auto* const bin = dynamic_cast<MachineRemove*>(&machine_);
    if (!bin || !bin->showView()) return;
    const game::CorvaneContext& context = kitchen_.context;
    stage::Container& layer = *kitchen_.view->fxLayer;
    const stage::Rect area = holder_->bounds(layer);
    constexpr double halfText = 200;  // the bin stands at the edge of the screen
    clips::FlyTextUtil::show(context.systemContext, layer, bin->penaltyTotal(),
                             {.x = std::max(halfText, area.x + area.width / 2),
                              .y = area.y - 70,
                              .pathY = area.y,
                              .startScale = 1.1,
                              .endScale = 0.25,
                              .animDelay = 200,
                              .animLength = 300},
                             context.scalarUtil->getImageForScalar("ps_softCash"));
}

// What shows in each state

void MachineView::refresh() {
    if (ended()) return;
    if (machine_.state() != shown_) {
        shown_ = machine_.state();
        enterState();
    }
    showFinalProducts();
    showPendingProducts();
}

void MachineView::enterState() {
    if (cookMeter_) cookMeter_->removeFromParent();
    cookMeter_ = nullptr;
    nextAnim_ = time();
    if (shown_ == AbstractMachine::STATE_WAITING || shown_ == AbstractMachine::STATE_BURN || row_.anim.empty()) resetAnimation();
    if (shown_ != AbstractMachine::STATE_WORKING) return;
    animState_ = idle;
    if (!row_.anim.empty()) {
        still_->visible = !row_.animHideImage;
        if (row_.showProgressBars) showCookMeter();
    }
    playButton();
}

void MachineView::resetAnimation() {
    for (auto* const list : {&machineAnim_, &buttonAnim_}) {
        if (*list) (*list)->destroy(this);
        *list = nullptr;
    }
    anim_->removeChildren();
    buttonPart_->picture = {};
    still_->visible = true;
    animState_ = idle;
}

// One at least, though it may be empty: a machine works without its art, too.
std::vector<stage::Picture> MachineView::frames(const std::string& anim) const {
    auto pictures = content::AnimUtil::createAnimSequence(*kitchen_.context.metaData, *kitchen_.context.assetHash, anim);
    pictures.resize(std::max<std::size_t>(1, pictures.size()));
    return pictures;
}

void MachineView::play(const std::string& anim, bool loop) {
    if (machineAnim_) machineAnim_->destroy(this);
    anim_->removeChildren();
    const auto bitmap = stage::Bitmap::make();
    anim_->addChild(bitmap);
    machineAnim_ = kitchen_.context.animControl->attachAnimList(this, bitmap);
    const auto played = reel::Animate::make(*machineAnim_, frames(anim), {.loop = loop}, {.fps = framesPerSecond});
    nextAnim_ = time() + played->dur;
}

// A button may have a movement of its own. Otherwise what was put in lies there, and changes for as long as it takes.
void MachineView::playButton() {
    const auto* const button = dynamic_cast<const MachineButtonTouchData*>(lastTouchData.get());
    if (!button) return;
    const std::string& own = button->appButtonVO.anim;
    const std::string food = button->productComponent ? row_.anim + "_" + button->productComponent->ingredientVO->imagePostFix : "";
    if (own.empty() && !kitchen_.context.metaData->find<content::AnimsVO>(food)) return;
    const stage::Point place = own.empty() ? row_.animPosition : stage::Point{};
    buttonPart_->x = place.x, buttonPart_->y = place.y;
    buttonAnim_ = kitchen_.context.animControl->attachAnimList(this, buttonPart_);
    if (own.empty())
        reel::Animate::make(*buttonAnim_, frames(food), {.dur = kitchen_.machines->getMachineCookTime(row_)});
    else
        reel::Animate::make(*buttonAnim_, frames(own), {.loop = true}, {.fps = framesPerSecond});
}

// It begins, works for as long as it takes, and ends; some then show that they are done.
void MachineView::animateMachine() {
    if (row_.anim.empty() || time() < nextAnim_) return;
    if (shown_ == AbstractMachine::STATE_WORKING) {
        if (animState_ == idle) {
            play(row_.anim + "_in", false);
            animState_ = in;
        } else if (animState_ == in) {
            play(row_.anim, true);
            animState_ = working;
        }
    } else if (animState_ == working) {
        play(row_.anim + "_out", false);
        animState_ = out;
    } else if (animState_ == out) {
        if (kitchen_.context.metaData->find<content::AnimsVO>(row_.anim + "_done")) {
            play(row_.anim + "_done", true);
            animState_ = idle;
        } else {
            resetAnimation();
        }
    }
}

bool MachineView::step() {
    if (shown_ == AbstractMachine::STATE_WORKING || shown_ == AbstractMachine::STATE_READY) animateMachine();
    if (cookBar_ && cookMeter_) showFill(*cookBar_, machine_.cooking().fill());
    if (shown_ == AbstractMachine::STATE_READY && machine_.burning().isThere()) showBurning();
    return false;
}

void MachineView::finish() {
    machine_.changed = nullptr;
    resetAnimation();
    for (DoneBubble& bubble : doneBubbles_)
        if (bubble.alertAnim) bubble.alertAnim->destroy(this);
    for (const auto& pop : pops_) pop->destroy(this);
    for (auto& [type, rings] : rings_) endRings(rings);
}

void MachineView::showCookMeter() {
    const game::CorvaneContext& context = kitchen_.context;
    const auto clip = context.uiFactory->getNewMovieClip("component_meter_machine");
    if (!clip) return;
    cookMeter_ = makePlace(*holder_);
    cookMeter_->addChild(clip);
    cookMeter_->scaleX = cookMeter_->scaleY = content::Scaling::getUIScale(context.systemContext);
    cookBar_ = byName("bar", clip.get());
    const stage::Picture first = frames(row_.anim).front();
    cookMeter_->x = anim_->x + (first.width() * anim_->scaleX - cookMeter_->width()) / 2;
    cookMeter_->y = anim_->y + first.height() * anim_->scaleY * 0.8;
}

void MachineView::showFinalProducts() {
    for (const DoneBubble& bubble : doneBubbles_)
        if (bubble.alertAnim) bubble.alertAnim->destroy(this);
    doneBubbles_.clear();
    for (const auto& place : finalProducts_) place->removeChildren();
    if (shown_ != AbstractMachine::STATE_READY) warned_ = false;
    const bool isDone = shown_ == AbstractMachine::STATE_READY || shown_ == AbstractMachine::STATE_BURN;
    if (!isDone || row_.finishProductLocation.empty()) return;

    const auto& products = machine_.finalProducts();
    const int portions = shown_ == AbstractMachine::STATE_READY ? machine_.servingsLeft() : 1;
    for (std::size_t i = 0; i < products.size(); ++i) {
        const auto clip = products[i] ? kitchen_.context.uiFactory->getNewMovieClip("component_bubble_done") : nullptr;
        if (!clip) continue;
        clip->scaleX = clip->scaleY = content::Scaling::getUIScale(kitchen_.context.systemContext);
        placeOf(i)->addChild(clip);
        auto* const badge = static_cast<stage::Container*>(clips::ViewUtils::showChild(clip.get(), "portions", portions > 1));
        clips::ViewUtils::setText(kitchen_.context.systemContext, badge, "txt_portions", std::to_string(portions));
        const auto picture = clips::RecyclableBitmap::make("", nullptr, nullptr);
        picture->picture = products[i]->displayObj()->picture;
        clips::ViewUtils::replaceImgContainerIconWithBMP(byName<stage::Container>("img_container", clip.get()), picture);
        // All of its area takes taps. Tutorials point at it.
        if (const auto* const plate = byName("bubble_background", clip.get())) {
            const auto area = clips::RecyclableSprite::make(clip.get(), products[i]->productUID() + "_final_product_bubble");
            area->drawing.rectangle(plate->bounds(*clip), 0xffffff, 0.01);
        }

        // How soon it burns, or that it never does.
        const bool burns = shown_ == AbstractMachine::STATE_READY && machine_.burning().isThere();
        auto* const meter = static_cast<stage::Container*>(clips::ViewUtils::showChild(clip.get(), "component_meter_burn", burns));
        const bool isGood = shown_ == AbstractMachine::STATE_READY && !products[i]->isBurned();
        clips::ViewUtils::showChild(clip.get(), "meter_ridad_shield", !burns && isGood);
        clips::ViewUtils::showChild(meter, "ruin_alert", false);
        if (burns) doneBubbles_.push_back({byName("bar", meter), byName<stage::Clip>("ruin_alert", meter)});
    }
    step();
}

void MachineView::showBurning() {
    const double warning = kitchen_.context.metaData->getConstantsNumber("c_ruin_alert_remaining_time", 3000);
    const bool isSoon = machine_.burning().running() && machine_.burning().timeLeft() <= warning;
    if (isSoon && !std::exchange(warned_, true)) kitchen_.context.audio->play("snd_dish_burns_soon");
    for (DoneBubble& bubble : doneBubbles_) {
        if (bubble.burnBar) showFill(*bubble.burnBar, machine_.burning().fill());
        if (isSoon && !bubble.alertAnim && bubble.ruinAlert) alert(bubble);
    }
}

void MachineView::alert(DoneBubble& bubble) {
    bubble.ruinAlert->visible = true;
    const auto sign = std::static_pointer_cast<stage::Clip>(bubble.ruinAlert->shared());
    bubble.alertAnim = kitchen_.context.animControl->attachAnimList(this, sign);
    reel::MovieClipAnim::make(*bubble.alertAnim, sign, {}, {.loop = true});
}

void MachineView::showPendingProducts() {
    pending_->removeChildren();
    if (looks_.pending == Looks::nothing || shown_ != AbstractMachine::STATE_WAITING) return;
    const std::vector<stage::Point>& places = row_.pendingProductLocation;
    const double scale = kitchen_.context.metaData->get<content::ScaleVO>("scale_machinePendingProduct").factor;
    constexpr double gap = 20;
    stage::Point next;  // in a row, where the machine has no places
    const auto& products = machine_.pendingProducts();
    for (std::size_t i = 0; i < products.size(); ++i) {
        if (!products[i]) continue;
        if (looks_.pending == Looks::standing && places.size() != row_.buttons.size())
            throw std::logic_error("pending_product_location must have the same points as the number of button for this machine");
        const auto picture = stage::Bitmap::make(products[i]->displayObj()->picture);
        picture->scaleX = picture->scaleY = scale;
        const stage::Point place = places.empty() ? next : places[std::min(i, places.size() - 1)];
        picture->x = place.x;
        picture->y = place.y - (looks_.pending == Looks::standing ? picture->height() : 0);
        pending_->addChild(picture);
        next.x += picture->width() + gap;
    }
}

// Rings rise from the buttons while something makes the machine faster.

void MachineView::activatePowerUp(const content::PowerUpsVO& powerUp) {
    Rings& rings = rings_[powerUp.type];
    if (!hasCookTime || !rings.empty() || !base::has(powerUp.modifier, "cook_time")) return;
    const game::CorvaneContext& context = kitchen_.context;
    const double art = context.artAssetScaleFactor;
    for (std::size_t i = 0; i < buttons_.size(); ++i) {
        const stage::Rect area = buttons_[i].displayObj()->bounds(*holder_);
        const auto place = [&](const std::string& axis, double otherwise) {
            const std::string constant = "c_fx_machine_ring_" + axis + "_", index = "_" + std::to_string(i);
            return base::toInt32(context.metaData->getConstantsNumber(
                constant + row_.uid + index, context.metaData->getConstantsNumber(constant + row_.type + index, otherwise)));
        };
        context.animVars->setString("machine_ring.layer", effects_->name);
        context.animVars->setInt("machine_ring.x", place("x", (area.x + area.width / 2) * art - 32));
        context.animVars->setInt("machine_ring.y", place("y", (area.y + area.height) * art - 30));
        if (const auto ring = context.animControl->makeProto("machine_ring")) rings.push_back(ring);
    }
}

void MachineView::deactivatePowerUp(const content::PowerUpsVO& powerUp) {
    if (base::has(powerUp.modifier, "cook_time")) endRings(rings_[powerUp.type]);
}

void MachineView::endRings(Rings& rings) {
    for (const auto& ring : std::exchange(rings, {})) {
        ring->destroyDob();
        ring->destroy(kitchen_.context.animControl);
    }
}

}  // namespace kitchen
