#include "kitchen/avatar_view.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "assets/simple_assets.h"
#include "base/numbers.h"
#include "base/text.h"
#include "clips/recyclable.h"
#include "content/anim_util.h"
#include "content/meta_data.h"
#include "content/rows/rule_rows.h"
#include "frame/hashtable.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen_input.h"
#include "kitchen/machines/product.h"
#include "reel/anim_control.h"
#include "reel/animate.h"
#include "reel/events.h"
#include "reel/path.h"
#include "reel/task_anim.h"

namespace kitchen {
namespace {

constexpr double framesPerSecond = 15;
constexpr const char* idleAnims[] = {"an_avatar_idle", "an_ridad_idle2", "an_ridad_idle3"};  // by the number of dishes
constexpr const char* successAnim = "an_avatar_success";
constexpr const char* defeatAnim = "an_avatar_defeat";
constexpr const char* fxLayer = "avatar_fx_layer";

std::string walkAnimOf(bool front, bool left, std::size_t hands) {
    static constexpr const char* carrying[] = {"", "_1_hand", "_2_hand"};
    return std::string("an_avatar_walk_") + (front ? "front" : "back") + (left ? "_left" : "_right") + carrying[hands];
}

// "88|248 422|248". Missing ones are 0, 0.
std::vector<stage::Point> constantPoints(const game::CorvaneContext& context, const char* constant, std::size_t count) {
    std::vector<stage::Point> points;
    for (const std::string& pair : base::split(context.metaData->getConstantsString(constant), " "))
        if (const auto numbers = base::split(pair, "|"); numbers.size() == 2)
            points.push_back({double(base::parseInt(numbers[0])), double(base::parseInt(numbers[1]))});
    points.resize(count);
    return points;
}

}  // namespace

AvatarView::AvatarView(game::CorvaneContext& context)
    : context_(context),
      home_(constantPoints(context, "c_avatar_kitchen_pos", 1).front()),
      one_(constantPoints(context, "c_avatar_carry_1h_leftH_positions", 4)),
      left_(constantPoints(context, "c_avatar_carry_2h_leftH_positions", 4)),
      right_(constantPoints(context, "c_avatar_carry_2h_rightH_positions", 4)) {}

std::vector<std::string> AvatarView::getAssetList() const {
    std::vector<std::string> anims{std::begin(idleAnims), std::end(idleAnims)};
    anims.insert(anims.end(), {defeatAnim, successAnim});
    for (const bool front : {true, false})
        for (const bool left : {true, false})
            for (const std::size_t hands : {0, 1, 2}) anims.push_back(walkAnimOf(front, left, hands));
    for (std::string& anim : anims) anim = content::AnimUtil::getAnimAsset(*context_.metaData, anim);
    return anims;
}

void AvatarView::render(stage::Container& layer, reel::AnimList& levelSteps) {
    levelSteps_ = &levelSteps;
    fx_ = clips::RecyclableSprite::makeScaled(context_, &layer, fxLayer);
    avatar_ = clips::RecyclableSprite::make(&layer, "avatar");
    fx_->mouseEnabled = avatar_->mouseEnabled = false;
    avatar_->scaleX = avatar_->scaleY = context_.metaData->getConstantsNumber("c_avatar_scale", 1);
    avatar_->x = home_.x, avatar_->y = home_.y;
    back_ = clips::RecyclableSprite::make(avatar_.get());
    picture_ = clips::RecyclableBitmap::makeScaled(context_, "", avatar_.get());
    front_ = clips::RecyclableSprite::make(avatar_.get());
    movement_ = levelSteps.addNested(avatar_);
    stand();
}

void AvatarView::connectElement(IKitchenUserControl& userControl) {
    userControl.ConnectElement(avatar_, ctAvatar, std::make_shared<AvatarTouchData>());
}

// Movements

void AvatarView::stand() {
    movement_->clearAnims();
    if (hands() > 0) face(true, false);
    Frames frames = framesOf(hands() > 0 ? walkAnim() : idleAnims[0]);
    frames.resize(1);
    rest(std::move(frames));
}

void AvatarView::passTime() {
    movement_->clearAnims();
    if (hands() > 0) face(true, true);
    rest(framesOf(idleAnims[hands()]));
}

void AvatarView::rest(Frames frames) {
    const double wait = context_.metaData->getConstantsNumber("c_avatar_idle_animation_wait", 6000);
    const double shown = static_cast<double>(frames.size()) * 1000 / framesPerSecond;
    play(std::move(frames));
    reel::TaskAnim::make(*movement_, {.wait = base::toInt64(shown + wait)})->addTask(base::on<&AvatarView::passTime>(this));
}

void AvatarView::walk(stage::Point towards) {
    movement_->clearAnims();
    // In whole degrees, from the right over the bottom
    const double angle = std::atan2(towards.y - avatar_->y, towards.x - avatar_->x) * 180 / std::numbers::pi;
    const double heading = std::floor(angle < 0 ? angle + 360 : angle);
    face(heading <= 180, heading >= 90 && heading <= 270);
    play(framesOf(walkAnim()), {.loop = true});
}

void AvatarView::finish(bool levelWon) {
    movement_->clearAnims();
    carryItems({});
    play(framesOf(levelWon ? successAnim : defeatAnim), {.block = true});
    reel::Dispatch::makeEvent(*movement_, context_, "avatar_anim_finish");
}

void AvatarView::play(Frames frames, const reel::StepOptions& options) {
    const double scale = picture_->scaleX;
    const stage::Point corner{-frames.front().width() * scale / 2, -frames.front().height() * scale / 2};
    for (stage::DisplayObject* const part :
         {static_cast<stage::DisplayObject*>(back_.get()), static_cast<stage::DisplayObject*>(picture_.get()),
          static_cast<stage::DisplayObject*>(front_.get())})
        part->x = corner.x, part->y = corner.y;
    reel::Animate::make(*movement_, std::move(frames), options,
                        {.fps = framesPerSecond, .bitmapIndex = static_cast<int>(avatar_->childIndex(*picture_))});
}

std::string AvatarView::walkAnim() const { return walkAnimOf(facesFront_, facesLeft_, hands()); }

// One frame at least, though it may be empty: a level must end without its art, too.
AvatarView::Frames AvatarView::framesOf(const std::string& anim) const {
    Frames frames = content::AnimUtil::createAnimSequence(*context_.metaData, *context_.assetHash, anim);
    frames.resize(std::max<std::size_t>(1, frames.size()));
    return frames;
}

// Hands

void AvatarView::face(bool front, bool left) {
    facesFront_ = front;
    facesLeft_ = left;
    layOut();
}

void AvatarView::carryItems(Products items) {
    items_ = std::move(items);
    layOut();
}

void AvatarView::layOut() {
    back_->removeChildren();
    front_->removeChildren();
    if (hands() == 1) hold(0, one_, facesFront_);
    if (hands() < 2) return;
    hold(0, left_, facesFront_ || facesLeft_);
    hold(1, right_, facesFront_ || !facesLeft_);
}

void AvatarView::hold(std::size_t hand, const CarryPositions& positions, bool inFront) {
    const auto scales = base::split(context_.metaData->getConstantsString("c_avatar_item_scales", "1|1"), "|");
    const auto dish = stage::Bitmap::make(items_[hand]->displayObj()->picture);
    dish->scaleX = dish->scaleY = hand < scales.size() ? base::leadingReal(scales[hand]) : 1;
    const stage::Point place = positions[(facesFront_ ? 0 : 2) + (facesLeft_ ? 0 : 1)];
    dish->x = place.x - dish->width() / 2;
    dish->y = place.y - dish->height();
    (inFront ? front_ : back_)->addChild(dish);
    dishes_[hand] = dish;
}

void AvatarView::showPutBack(const Product& item, stage::Container& layer, stage::Point target) const {
    const auto found = std::ranges::find(items_, &item, &std::shared_ptr<Product>::get);
    const auto hand = static_cast<std::size_t>(found - items_.begin());
    if (hand >= hands()) return;
    const stage::Rect place = dishes_[hand]->bounds(layer);
    if (place.empty()) return;
    const auto dish = stage::Bitmap::make(dishes_[hand]->picture);
    dish->scaleX = dish->scaleY = place.width / dish->width();
    dish->x = place.x, dish->y = place.y;
    layer.addChild(dish);
    const stage::Point end = layer.toLocal(target);
    reel::Path::make(*context_.animControl->attachAnimList(dish.get(), dish), {end.x - place.width / 2, end.y - place.height / 2},
                     {.dur = 350, .easing = reel::EASE_IN, .killDob = true});
}

// Hurry

void AvatarView::activatePowerUp(const content::PowerUpsVO& powerUp) {
    auto& effect = hurrying_[powerUp.type];
    if (effect) return;
    effect = levelSteps_->addNested();
    reel::TaskAnim::make(*effect, {.wait = 500, .loop = true})->addTask(base::on<&AvatarView::hurry>(this));
}

void AvatarView::deactivatePowerUp(const content::PowerUpsVO& powerUp) {
    const auto effect = hurrying_.extract(powerUp.type);
    if (!effect.empty()) effect.mapped()->destroy();
}

void AvatarView::hurry() {
    const stage::Point place = fx_->toLocal(avatar_->parent()->toGlobal({avatar_->x, avatar_->y - avatar_->height() / 4}));
    context_.animVars->setInt("ridad_rush.x", base::toInt32(place.x));
    context_.animVars->setInt("ridad_rush.y", base::toInt32(place.y));
    context_.animVars->setInt("ridad_rush.duration", 1000);
    context_.animVars->setString("ridad_rush.layer", fxLayer);
    context_.animControl->makeProto("ridad_rush");
}

}  // namespace kitchen
