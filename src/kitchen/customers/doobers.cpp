/*
 * Shows one reward lying at a seat, from its fall to its flight into a counter. Construction picks
 * a picture by the amount, places it, lets it bounce and makes it tappable. Collecting ends the
 * taps, sends pieces along a curve to the counter and shows the number earned. The amount lives in
 * touch data shared with whoever created the drop, so a bonus added there before collecting shows
 * up here. A prize must be set before collecting, since it changes where the pieces go and how
 * they look.
 */
#include "kitchen/customers/doobers.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "assets/ui_factory.h"
#include "base/numbers.h"
#include "base/text.h"
#include "clips/find_child.h"
#include "clips/fly_text_util.h"
#include "clips/recyclable.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "content/rows/customer_rows.h"
#include "content/rows/reward_rows.h"
#include "content/scalar_util.h"
#include "content/scaling.h"
#include "frame/number_utils.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "kitchen/hud/kitchen_hud.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_input.h"
#include "kitchen/kitchen_view.h"
#include "map/worlds.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/task_anim.h"
#include "screens/scalar_display.h"

namespace kitchen {
namespace {

constexpr const char *coins = "ps_softCash", *coinCounter = "coin_icon", *heartCounter = "heart_hud";

// Of all entries that reach up to the amount the lowest, or else the last one. Null when there is none.
template <class Entry>
const Entry* bestByAmount(const std::vector<Entry>& entries, double Entry::*number, double amount) {
    // For entries of 1, 5 and 20, an amount of 3 takes the 5 and an amount of 50 takes the 20,
    // being the last. The list need not be sorted for the first case, but the second goes by
    // position. The result points into the list and lives no longer than it does.
    const Entry* best = nullptr;
    for (const Entry& entry : entries)
        if (entry.*number >= amount && (!best || entry.*number < best->*number)) best = &entry;
    return best || entries.empty() ? best : &entries.back();
}

void centre(stage::DisplayObject& object) {
    // Puts the middle of the object on its parent's origin: a width of 80 gives x = -40. The size
    // must be known by then, so this comes after the picture is set.
    object.x = -object.width() / 2;
    object.y = -object.height() / 2;
}

}  // namespace

// The collect image is chosen by the amount in the touch data, so that member has to be declared
// before it. The drop's row is kept by reference.
KitchenDoober::KitchenDoober(Kitchen& kitchen, const content::DooberVO& dooberVO, std::shared_ptr<DooberTouchData> touchData,
                             stage::Point location)
    : kitchen_(kitchen),
      dooberVO_(dooberVO),
      touchData_(std::move(touchData)),
      sprite_(clips::RecyclableSprite::make(kitchen.view->layerCustomers.get(), dooberVO.uid)),
      collectImage_(bestImage(dooberVO.collectImage)),
      collectLocation_(dooberVO.collectLocation) {
    kitchen_.context.audio->play(dooberVO_.soundDropped);
    show(location);
    if (kitchen_.userControl) kitchen_.userControl->ConnectElement(sprite_, ctDoober, touchData_, true);
}

KitchenDoober::~KitchenDoober() {
    // Once collected, the sprite belongs to the animation that removes it a moment later. Taking
    // it away here would cut that short, as the owner may let go of the drop right after
    // collecting.
    if (collected_) return;
    if (kitchen_.userControl) kitchen_.userControl->DisconnectElementByDob(*sprite_);
    sprite_->removeFromParent();
}

// In a special land coins are always a treasure.
std::string KitchenDoober::bestImage(const std::vector<content::NumberStringValue>& images) const {
    const bool treasure = kitchen_.context.worlds->isSpecialWorld() && dooberVO_.uid == "d_coin_doober";
    // The last picture is used whatever the amount. An empty list falls through and gives an empty
    // name.
    if (treasure && !images.empty()) return images.back().string;
    const auto* const best = bestByAmount(images, &content::NumberStringValue::number, touchData_->amount);
    return best ? best->string : "";
}

void KitchenDoober::show(stage::Point location) {
    const game::CorvaneContext& context = kitchen_.context;
    const stage::Point place = kitchen_.view->layerCustomers->toLocal(location);
    sprite_->x = std::trunc(place.x + dooberVO_.spawnOffset.x);
    sprite_->y = std::trunc(place.y + dooberVO_.spawnOffset.y);

    const std::string image = bestImage(dooberVO_.dooberImages);
    std::shared_ptr<stage::Container> holder = sprite_;
    // The holder is captured by reference, so clips added after it is replaced below go into the
    // new one.
    const auto addClip = [&](const std::string& id) {
        const auto clip = context.uiFactory->getNewMovieClip(id);
        if (!clip) return clip;
        clip->scaleX = clip->scaleY = content::Scaling::getUIScale(context.systemContext);
        holder->addChild(clip);
        return clip;
    };
    if (dooberVO_.showCloud) {
        const std::string name = "doober_cloud_" + std::to_string(touchData_->slot);
        constexpr double beside = 200;
        // The sprite is already a child of this layer, so the search has to come before it gets
        // the name itself, or it would find itself and step aside for nothing.
        if (kitchen_.view->layerCustomers->childByName(name)) sprite_->x += beside;  // there is another one
        sprite_->name = name;
        holder = clips::RecyclableSprite::make(sprite_.get(), image);  // lessons point at it
        // Added before the picture, so that the cloud lies behind it.
        if (const auto cloud = addClip("doober_cloud")) centre(*cloud);
    }
    // An image without an asset row is a movie clip. It is added as it is, without the limit at
    // the edge, the bounce or the beckoning.
    if (!context.metaData->find<content::AssetsVO>(image)) return void(addClip(image));
    const auto picture = clips::RecyclableBitmap::makeScaled(context, image, holder.get());
    centre(*picture);
    constexpr double margin = 16;  // what the last guest leaves lies near the edge of the screen
    // The picture is centred on the sprite, so half of it reaches to the right: with a playable
    // width of 1000 and a picture 80 wide, x is at most 944. This has to precede the bounce, which
    // takes its targets from this place.
    sprite_->x = std::min(sprite_->x, std::trunc(context.systemContext.gamePlayableWidth - picture->width() / 2 - margin));
    bounce();
    if (dooberVO_.showCloud) beckon(picture);
}

// It asks to be tapped as long as it lies there. Its place stands still: lessons point at it.
void KitchenDoober::beckon(const std::shared_ptr<stage::Bitmap>& picture) const {
    constexpr int swing = 22, time = 400;
    // Enough swings to fill the time until it is picked up: 6 seconds give 6000 / 400 = 15. A
    // negative time, which stands for the level's own setting, gives 0.
    const int swings = std::max(0, base::toInt32(dooberVO_.autoCollectTime * 1000 / time));
    reel::Path::make(*kitchen_.context.animControl->attachAnimList(this, picture), {picture->x, picture->y - swing},
                     {.dur = time, .easing = reel::EASE_OUT, .osc = true, .repeat = swings});
}

void KitchenDoober::bounce() const {
    struct Jump {
        double height;
        int time;
    };
    const auto list = kitchen_.context.animControl->attachAnimList(this, sprite_);
    // The jumps get lower and shorter. Their heights are measured from where the sprite rests now,
    // not from where the jump before has taken it.
    for (const Jump jump : {Jump{20, 150}, Jump{15, 100}, Jump{10, 70}})
        reel::Path::make(*list, {sprite_->x, sprite_->y - jump.height},
                         {.dur = jump.time, .easing = reel::EASE_OUT, .block = true, .osc = true, .repeat = 1});
}

void KitchenDoober::updateDooberVO(const content::PrizesVO& prize) {
    // The row is kept by address until the drop has been collected.
    prize_ = &prize;
    // A prize that is neither coins nor hearts gets an empty location, and then no pieces fly. The
    // image below depends on the location, so this comes first.
    collectLocation_ = prize.scalar == coins ? coinCounter : prize.scalar == "pu_heart_gem" ? heartCounter : "";
    collectImage_ = collectLocation_ == heartCounter ? "img_heart_dropped" : "img_coin_doober_1";
}

void KitchenDoober::collect(bool flies) {
    // Tells the destructor to leave the sprite alone from here on.
    collected_ = true;
    if (kitchen_.userControl) kitchen_.userControl->DisconnectElementByDob(*sprite_);
    kitchen_.context.audio->play(dooberVO_.soundPickup);
    // The flight starts from the sprite's place, so it has to be launched while the sprite is
    // still on the stage.
    flies ? flyOut() : void(sprite_->visible = false);
    constexpr int moment = 250;
    // The list is attached to the sprite and not to this object, which may be gone before the 250
    // ms are over. The task is empty: it is the wait and the removal afterwards that count.
    const auto list = kitchen_.context.animControl->attachAnimList(sprite_.get(), sprite_);
    reel::TaskAnim::make(*list, {.wait = moment, .killDob = true})->addTask([] {});
}

stage::Point KitchenDoober::collectTarget() const {
    // A location with a bar is a fixed point. Otherwise it names a child of the HUD, whose origin
    // is converted to the effects layer. A counter that is not found gives the zero point.
    if (base::contains(collectLocation_, "|")) return frame::NumberUtils::locToPoint(collectLocation_);
    const auto* const counter = clips::FindChild::byName(collectLocation_, kitchen_.view->hudLayer.get());
    return counter ? kitchen_.view->fxLayer->toLocal(counter->toGlobal({0, 0})) : stage::Point{};
}

void KitchenDoober::flyOut() const {
    constexpr int gap = 100, flight = 800, untilHit = 600;
    stage::Container& layer = *kitchen_.view->fxLayer;
    const stage::Point from = layer.toLocal(sprite_->toGlobal({0, 0})), to = collectTarget();
    // The curve bends a quarter of the way towards x = 350: from 650, (1950 + 350) / 4 = 575.
    const double bend = std::trunc((3 * from.x + 350) / 4);
    const double amount = touchData_->amount + (prize_ ? prize_->quantity : 0);
    const auto* const pieces = bestByAmount(dooberVO_.collectAmount, &stage::Point::x, amount);
    // In these points x is the amount an entry reaches up to, and y the number of pieces. No entry
    // or no location means none.
    const int count = pieces && !collectLocation_.empty() ? base::toInt32(pieces->y) : 0;
    for (int i = 0; i < count; ++i) {
        const auto piece = clips::RecyclableSprite::make(&layer);
        // The pieces cross the whole kitchen and must not catch taps meant for what lies below.
        piece->mouseEnabled = piece->mouseChildren = false;
        centre(*clips::RecyclableBitmap::makeScaled(kitchen_.context, collectImage_, piece.get()));
        if (collectLocation_ == heartCounter) piece->scaleX = piece->scaleY = 0.7;  // its way leads over the orders
        piece->x = from.x;
        piece->y = from.y;
        reel::BezierPath::make(*kitchen_.context.animControl->attachAnimList(piece.get(), piece), {bend, std::trunc(from.y - 120)},
                               {bend, std::trunc(from.y - 220)}, to, {.wait = i * gap, .dur = flight, .killDob = true});
        // The counter is hit 600 ms into a flight of 800. The third piece starts after 200 ms, so
        // its hit comes at 800. The row's own scalar decides, so coins out of a cookie make no
        // hit.
        if (dooberVO_.scalar == coins)
            reel::TaskAnim::make(*kitchen_.animList, {.wait = i * gap + untilHit})
                ->addTask(base::on<&KitchenHudController::playCoinHit>(kitchen_.hud));
    }
    if (count > 0 && !dooberVO_.soundFly.empty()) kitchen_.context.audio->play(dooberVO_.soundFly);
    if (prize_ && collectLocation_ != heartCounter) showPrize();
    if (dooberVO_.scalar == coins) showEarned();
}

// All that the counter rises by: the dishes, the tip, and more for whoever collects quickly.
void KitchenDoober::showEarned() const {
    constexpr stage::Point beside{130, 0}, below{60, 80};
    constexpr double room = 260, rise = 90;
    stage::Container& layer = *kitchen_.view->fxLayer;
    // At x = 700 and a playable width of 1000, 960 still fits and the number goes beside. From 740
    // on it goes below.
    const bool hasRoom = sprite_->x + room < kitchen_.context.systemContext.gamePlayableWidth;  // not at the last seat
    const stage::Point place = layer.toLocal(sprite_->toGlobal(hasRoom ? beside : below));
    clips::FlyTextUtil::show(kitchen_.context.systemContext, layer, touchData_->amount,
                             {.x = place.x, .y = place.y, .pathY = place.y - rise, .animLength = 900});
}

void KitchenDoober::showPrize() const {
    using screens::ScalarDisplay;
    const game::CorvaneContext& context = kitchen_.context;
    // Needs a prize, which the caller has checked. A prize that costs something has a negative
    // quantity and is shown in red.
    context.scalarDisplay->updateTextField(prize_->scalar, {},
                                           {.change = base::toInt32(prize_->quantity),
                                            .icon = context.scalarUtil->getImageForScalar(prize_->scalar),
                                            .source = sprite_.get(),
                                            .textColor = prize_->quantity < 0 ? ScalarDisplay::COLOR_RED : ScalarDisplay::COLOR_DEFAULT});
}

}  // namespace kitchen
