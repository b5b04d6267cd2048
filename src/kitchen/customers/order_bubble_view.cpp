#include "kitchen/customers/order_bubble_view.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "assets/ui_factory.h"
#include "base/has.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "content/meta_data.h"
#include "content/rows/rule_rows.h"
#include "content/scaling.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "kitchen/customers/customer_order.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/power_up_controller.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "stage/painter.h"

namespace kitchen {
namespace {

constexpr const char* shape = "component_order_bubble";
constexpr const char *heartMeter = "component_heart_meter", *orderCount = "component_bubble_order_count", *refused = "order_refused";
constexpr double clipSpeed = 26;  // frames a second

bool changes(const content::PowerUpsVO& powerUp, const char* type) {
    const auto& keys = powerUp.modifier;
    return powerUp.type == type && base::has(keys, "patience");
}

}  // namespace

OrderBubbleView::OrderBubbleView(game::CorvaneContext& context, int slot)
    : context_(context),
      displayObj_(clips::RecyclableSprite::make(nullptr, "order_bubble_seat" + std::to_string(slot))),
      clip_(context.uiFactory->getNewMovieClip("component_order_bubble_complete")) {
    displayObj_->scaleX = displayObj_->scaleY = content::Scaling::getUIScale(context.systemContext);
    displayObj_->visible = false;
    if (!clip_) return;
    displayObj_->addChild(clip_);
    clip_->gotoAndStop("order");
    if (const auto* const widest = part(shape)) maxWidth_ = widest->width() * displayObj_->scaleX;
    clip_->gotoAndStop("pre_order");
}

// They come and go with the frames of the clip.
stage::Container* OrderBubbleView::part(std::string_view name) const {
    return clips::FindChild::byNameAsDisplayObjectContainer(name, clip_.get());
}

stage::Point OrderBubbleView::middle() const {
    if (const auto* const dish = part("main_order_img")) return dish->toGlobal({});
    const stage::Rect box = displayObj_->localBounds();
    return displayObj_->toGlobal({box.x + box.width / 2, box.y + box.height / 2});
}

void OrderBubbleView::reset(int orders) {
    state_ = STATE_IDLE;
    order_ = nullptr;
    totalOrders_ = orders;
    currentOrder_ = 1;
    rest();
    hideOrderBubbleAnim();
}

// What shrinks away is a picture of it, since its seat may need it again.
void OrderBubbleView::showBubble(bool show) {
    rest();
    const auto still = show || !displayObj_->visible ? nullptr : leaveStill(true);
    displayObj_->visible = show;
    if (!show) hideOrderBubbleAnim();
    if (!still) return;
    const reel::StepOptions options{.dur = 160, .easing = reel::EASE_IN, .killDob = true};
    reel::Scale::make(*context_.animControl->attachAnimList(still.get(), still), still->scaleX, 0, options, {.center = true});
}

void OrderBubbleView::setState(CustomerState state, const std::string& heartStatus) {
    const bool isNew = std::exchange(state_, state) == STATE_PREORDER;
    if (!clip_) return;
    if (state == STATE_PREORDER) clip_->gotoAndStop("pre_order");
    if (state == STATE_ANGRY) clips::ViewUtils::showChild(clip_.get(), "order_bubble_angry", true);
    if (state != STATE_POSTORDER) return;
    clip_->gotoAndStop("order");
    drawOrder();
    for (const char* const hidden : {"order_bubble_angry", "order_bubble_2", "order_bubble_3", refused})
        clips::ViewUtils::showChild(clip_.get(), hidden, false);
    changeOrderBubbleBorder(false);
    showPowerUps();
    setHeartsShown(context_.metaData->getConstantsNumber("c_customer_max_heart", 3), heartStatus);
    if (isNew) grow();
}

// The whole card at once, from the guest's mouth.
void OrderBubbleView::grow() {
    rest();
    place_ = {displayObj_->x, displayObj_->y};
    const double size = displayObj_->scaleX, small = size / 2;
    const stage::Rect area = displayObj_->localBounds();
    const stage::Point mouth{area.x + area.width / 2, area.y + area.height * 0.6};
    displayObj_->scaleX = displayObj_->scaleY = small;
    displayObj_->x += mouth.x * (size - small), displayObj_->y += mouth.y * (size - small);
    movement_ = context_.animControl->attachAnimList(this, displayObj_);
    const reel::StepOptions options{.dur = 180, .easing = reel::EASE_OUT};
    reel::Scale::make(*movement_, small, size, options);
    reel::Path::make(*movement_, place_, options);
}

// What moves it ends, and it is where it was.
void OrderBubbleView::rest() {
    const auto movement = std::exchange(movement_, nullptr);
    clips::ViewUtils::showChild(clip_.get(), refused, false);
    if (!movement || movement->countAnims() == 0) return;
    movement->destroy(this);
    displayObj_->scaleX = displayObj_->scaleY = content::Scaling::getUIScale(context_.systemContext);
    displayObj_->x = place_.x, displayObj_->y = place_.y;
}

// Before he has ordered it has no cross of its own.
void OrderBubbleView::refuse() {
    if (!displayObj_->visible) return;
    rest();
    place_ = {displayObj_->x, displayObj_->y};
    clips::ViewUtils::showChild(clip_.get(), refused, true);
    constexpr double shake = 14;
    movement_ = context_.animControl->attachAnimList(this, displayObj_);
    reel::Path::make(*movement_, {place_.x + shake, place_.y}, {.dur = 45, .osc = true, .repeat = 7});
    reel::TaskAnim::make(*movement_, {.wait = 900})->addTask(base::on<&OrderBubbleView::rest>(this));
}

void OrderBubbleView::updateCustomerOrder(CustomerOrder& order) {
    order_ = &order;
    if (state_ > STATE_PREORDER) drawOrder();
}

void OrderBubbleView::nextOrder(CustomerOrder& order) {
    transitionOldOrder();
    ++currentOrder_;
    updateCustomerOrder(order);
    constexpr double largest = 1.3;
    for (const char* const picture : {"main_order_img", "addon_order_img"}) pulse(picture, largest, 250);
}

void OrderBubbleView::drawOrder() {
    if (!order_) return;
    if (auto* const count = part(orderCount)) {
        count->visible = totalOrders_ > 1;
        clips::ViewUtils::setText(context_.systemContext, count, "txt_order_count",
                                  std::to_string(currentOrder_) + "/" + std::to_string(totalOrders_));
    }
    drawProduct("main_order_img", order_->mainOrder(), order_->mainOrderDone());
    drawProduct("addon_order_img", order_->addOnOrder(), order_->addOnOrderDone());
}

void OrderBubbleView::drawProduct(const char* holder, Product* product, bool served) const {
    auto* const place = part(holder);
    if (!place) return;
    place->visible = product != nullptr;
    if (!product) return;
    const auto picture = std::make_shared<clips::RecyclableBitmap>();
    picture->picture = product->displayObj()->picture;
    clips::ViewUtils::replaceImgContainerIconWithBMP(place, picture, {.square = true});
    constexpr double pale = 0.25;
    place->alpha = served ? pale : 1;
}

void OrderBubbleView::setHeartsShown(double hearts, const std::string& colour) {
    const std::string look = colour == "freeze" || colour == "green" ? "_" + colour : goldHearts_ ? "_gold" : "";
    const auto* const meter = part(heartMeter);
    for (int i = 0;; ++i) {
        auto* const heart = clips::FindChild::byNameAsMovieClip("heart" + std::to_string(i + 1), meter);
        if (!heart) return;
        const double left = hearts - i;
        const std::string frame = left <= 0 ? "heart_empty" : left <= 0.5 ? "heart_half" : "heart_full";
        if (!heart->gotoAndStop(frame + look)) heart->gotoAndStop(frame);  // an empty heart has hardly any colour
    }
}

// Factors of its size. A part that moves already goes on undisturbed.
void OrderBubbleView::scale(const char* name, double from, double to, const reel::StepOptions& options) const {
    auto* const object = part(name);
    if (object && !context_.animControl->findAnimList(*object))
        reel::Scale::make(*context_.animControl->attachAnimList(this, object), object->scaleX * from, object->scaleX * to, options);
}

void OrderBubbleView::pulse(const char* name, double factor, int milliseconds) const {
    scale(name, 1, factor, {.dur = milliseconds, .osc = true, .repeat = 1});
}

void OrderBubbleView::selectElement() {
    pulse(shape, 1 + context_.metaData->getConstantsNumber("c_order_bubble_click_scale_percentage", 0.15), 100);
}

// A picture of the bubble in its place. Null when there is nothing to see.
std::shared_ptr<stage::Bitmap> OrderBubbleView::leaveStill(bool withHearts) const {
    stage::Container* const layer = displayObj_->parent();
    const stage::Rect area = displayObj_->localBounds();
    if (!layer || area.empty()) return nullptr;
    const auto pixels = std::make_shared<stage::Pixels>(static_cast<int>(std::ceil(area.width)), static_cast<int>(std::ceil(area.height)));
    clips::ViewUtils::showChild(clip_.get(), heartMeter, withHearts);
    stage::drawInto(*pixels, *displayObj_, stage::Matrix::translation(-area.x, -area.y));
    clips::ViewUtils::showChild(clip_.get(), heartMeter, true);

    const auto picture = stage::Bitmap::make(stage::Picture::whole(pixels));
    picture->scaleX = picture->scaleY = displayObj_->scaleX;
    picture->x = displayObj_->x + area.x * displayObj_->scaleX;
    picture->y = displayObj_->y + area.y * displayObj_->scaleY;
    layer->addChild(picture);
    return picture;
}

// The served order rises and fades, without its hearts.
void OrderBubbleView::transitionOldOrder() {
    const auto picture = leaveStill(false);
    if (!picture) return;
    const auto list = context_.animControl->attachAnimList(picture.get(), picture);
    constexpr int rising = 750;
    constexpr double rise = 500;
    reel::Path::make(*list, {picture->x, picture->y - rise}, {.dur = rising, .easing = reel::EASE_OUT});
    reel::Fade::make(*list, 1, 0, {.dur = rising, .killDob = true});
}

void OrderBubbleView::activatePowerUp(const content::PowerUpsVO& powerUp) {
    if (!base::has(powerUps_, &powerUp)) powerUps_.push_back(&powerUp);
    showPowerUps();
}

void OrderBubbleView::deactivatePowerUp(const content::PowerUpsVO& powerUp) {
    std::erase(powerUps_, &powerUp);
    showPowerUps();
}

void OrderBubbleView::showPowerUps() {
    const auto anyOf = [this](const char* type) {
        return std::ranges::any_of(powerUps_, [type](const auto* powerUp) { return changes(*powerUp, type); });
    };
    goldHearts_ = anyOf("boost");
    const Kitchen* const kitchen = context_.kitchenController->kitchen();
    const bool blast =
        kitchen && (kitchen->powerUps->isPowerUpActive("pu_heart_blast") || kitchen->powerUps->isPowerUpActive("pu_sp_heart_blast"));
    burn(anyOf("powerup") && blast && (state_ == STATE_POSTORDER || state_ == STATE_ANGRY));
}

void OrderBubbleView::burn(bool on) {
    auto* const flames = clips::FindChild::byNameAsMovieClip("on_fire", clip_.get());
    if (!flames) return;
    const bool burning = players_.itemHasActiveAnimation(*flames);
    flames->visible = on;
    if (!on) players_.endMovieClipAnim(*flames);
    if (on && !burning)
        players_.make(*players_.makeAList(context_), std::static_pointer_cast<stage::Clip>(flames->shared()), {}, {.loop = true},
                      clipSpeed);
}

void OrderBubbleView::changeOrderBubbleBorder(bool enable) { clips::ViewUtils::showChild(clip_.get(), "order_bubble_border", enable); }

bool OrderBubbleView::getOrderBubbleBorderVisibility() const {
    const auto* const border = part("order_bubble_border");
    return border && border->visible;
}

// Beside the bubble and not in it: it reaches over the neighbours, and takes no taps from them.
void OrderBubbleView::showOrderBubbleAnim(const std::string& clip) {
    hideOrderBubbleAnim();
    stage::Container* const layer = displayObj_->parent();
    effect_ = layer ? context_.uiFactory->getNewMovieClip(clip) : nullptr;
    if (!effect_) return;
    const stage::Point place = layer->toLocal(middle());
    effect_->x = place.x;
    effect_->y = place.y;
    effect_->scaleX = effect_->scaleY = content::Scaling::getUIScale(context_.systemContext);
    layer->addChild(effect_);
    players_.make(*players_.makeAList(context_), effect_, {}, {}, clipSpeed);
    context_.audio->play("snd_hearts_flying");
}

void OrderBubbleView::hideOrderBubbleAnim() {
    if (!effect_) return;
    players_.endMovieClipAnim(*effect_);
    effect_->removeFromParent();
    effect_ = nullptr;
}

}  // namespace kitchen
