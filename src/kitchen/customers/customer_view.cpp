/*
 * Draws one seated guest: his face, his order bubble, and his rise from and descent behind the
 * counter. Outside calls set a state or a number of hearts; both are turned into a mood, and a
 * change of mood loads a new set of movements. The per-frame step then plays one of these at
 * random, pauses on its last picture and draws again. State and hearts must be stored before the
 * mood is worked out from them. Fades move the whole layer, the movements just the character in
 * it, so the two can run at the same time.
 */
#include "kitchen/customers/customer_view.h"

#include <algorithm>
#include <utility>

#include "assets/simple_assets.h"
#include "assets/sprite_sheets.h"
#include "base/has.h"
#include "clips/fly_text_util.h"
#include "clips/recyclable.h"
#include "content/anim_util.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "content/rows/customer_rows.h"
#include "content/scalar_util.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_input.h"
#include "kitchen/kitchen_view.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/tweens.h"

namespace kitchen {
namespace {

constexpr const char *idle = "idle", *hopeful = "hopeful", *impatient = "impatient", *angry = "angry", *happy = "happy";

// Until he has ordered there is nothing to hope for.
const char* moodOf(CustomerState state, double hearts) {
    // The state decides first, and hearts count just while he waits for his food. The thresholds
    // are tried from the top down: 2.5 hearts give hopeful, 2 idle, 1 impatient, and 0.5 angry.
    if (state == STATE_ANGRY || state == STATE_LEAVING_FAILURE) return angry;
    if (state == STATE_CELEBRATE || state == STATE_LEAVING_SUCCESS) return happy;
    if (state != STATE_POSTORDER) return idle;
    return hearts >= 2.5 ? hopeful : hearts >= 2 ? idle : hearts >= 1 ? impatient : angry;
}

// The row of "Anims": that of the season, if there is one. Whoever has no such mood just sits there.
std::string animOf(const content::MetaData& metaData, const content::CustomerVO& customer, const std::string& mood) {
    const std::string theme = metaData.getConstantsString("c_seasonal_animation_name");
    // A mood without its own postfix constant uses its name, so "angry" becomes "_angry".
    const std::string postfix = metaData.getConstantsString("c_cust_anim_postfix_" + mood, "_" + mood);
    for (const std::string& anim : {customer.anim + "_" + theme + postfix, customer.anim + postfix})
        if (content::AnimUtil::hasAnimSequence(metaData, anim)) return anim;
    // Falls back to idle once. If idle has no row either, the empty string ends the recursion.
    return mood == idle ? "" : animOf(metaData, customer, idle);
}

}  // namespace

std::vector<std::string> CustomerView::pictures(const game::CorvaneContext& context, const content::CustomerVO& customerVO) {
    std::vector<std::string> sheets;
    // Several moods may fall back to the same idle row, so a sheet that is already listed is
    // skipped.
    for (const char* const mood : {idle, hopeful, impatient, angry, happy}) {
        const std::string sheet = content::AnimUtil::getAnimAsset(*context.metaData, animOf(*context.metaData, customerVO, mood));
        if (!sheet.empty() && !base::has(sheets, sheet)) sheets.push_back(sheet);
    }
    return sheets;
}

// The character is created inside the top layer, so the layer has to be declared before it in the
// class. The customer row is kept by reference and must outlive the view.
CustomerView::CustomerView(Kitchen& kitchen, const content::CustomerVO& customerVO, stage::Container& customerLayer,
                           std::shared_ptr<OrderBubbleView> bubble, int slot)
    : orderBubble(std::move(bubble)),
      kitchen_(kitchen),
      context_(kitchen.context),
      customerVO_(customerVO),
      topLayer_(clips::RecyclableSprite::make(&customerLayer, customerVO.uid)),
      character_(clips::RecyclableBitmap::makeScaled(context_, "", topLayer_.get(), "character")),
      touch_(std::make_shared<CustomerTouchData>(slot)) {
    const content::MetaData& metaData = *context_.metaData;
    for (const std::string& sheet : pictures(context_, customerVO)) context_.spriteSheets->processImage(sheet);
    // The first mood has to be loaded here, because the character's width, used below for his x,
    // comes from his picture. The stored mood is still empty, so this call is not cut short.
    showMood();
    if (!movements_.empty()) character_->picture = movements_.front().front();

    // He sits in the empty side of the bubble.
    const double width = metaData.getConstantsNumber("c_customer_width", 400);
    // Seats stand side by side: with the fallback values, slot 2 begins at 430 + 400 * 2 = 1230.
    topLayer_->x = metaData.getConstantsNumber("c_customer_x_offset", 430) + width * slot;
    topLayer_->addChild(orderBubble->displayObj());
    orderBubble->displayObj()->x = width - orderBubble->maxWidth();
    orderBubble->displayObj()->y = metaData.getConstantsNumber("c_customer_bubble_y", 270);
    character_->x = width - orderBubble->maxWidth() / 3 - character_->width();
    alignBottom();
}

CustomerView::~CustomerView() { topLayer_->removeFromParent(); }

// Where he sat: he may have gone down behind the counter.
stage::Point CustomerView::globalDooberPos() const {
    const double below = context_.metaData->getConstantsNumber("c_customer_doober_cloud_y", 100);
    // Subtracting the layer's own y cancels his descent. If he has sunk by 340, the local point
    // lies 340 higher, and the result is the same as when he sat upright.
    return topLayer_->toGlobal({character_->x + character_->width(), character_->y + below - topLayer_->y});
}

// Movement

bool CustomerView::step() {
    if (movements_.empty()) return false;
    // A next time of 0, as a new mood sets it, makes a movement start at once.
    if (time() >= next_) startMovement();
    constexpr std::int64_t framesPerSecond = 15;
    const std::vector<stage::Picture>& frames = movements_[movement_];
    // Whole frames since the start: after 300 ms, 300 * 15 / 1000 gives frame 4. Past the end the
    // index is held at the last frame, which stays up during the pause. No movement is empty, so
    // size minus one cannot wrap around.
    const auto frame = static_cast<std::size_t>((time() - begun_) * framesPerSecond / 1000);
    character_->picture = frames[std::min(frame, frames.size() - 1)];
    alignBottom();
    return false;
}

// The pictures of each mood may have another height.
void CustomerView::alignBottom() { character_->y = context_.metaData->getConstantsNumber("c_customer_y", 430) - character_->height(); }

void CustomerView::showMood() {
    const std::string mood = moodOf(state_, hearts_);
    // An unchanged mood returns early, so that an update of the hearts does not restart the
    // running movement. While he is leaving he keeps the face he had, where the state alone would
    // give idle.
    if (mood == mood_ || state_ == STATE_LEAVING) return;
    mood_ = mood;
    movements_.clear();
    // The new list may be shorter than the old one, so the index goes back to the start along with
    // it.
    movement_ = 0;
    next_ = 0;
    const std::string anim = animOf(*context_.metaData, customerVO_, mood);
    for (std::size_t i = 0; i < context_.metaData->get<content::AnimsVO>(anim).anims.size(); ++i) {
        auto frames = content::AnimUtil::createAnimSequence(*context_.metaData, *context_.assetHash, anim, i);
        // Empty sequences are dropped here, since the constructor and the step both rely on at
        // least one frame per movement.
        if (!frames.empty()) movements_.push_back(std::move(frames));
    }
}

void CustomerView::startMovement() {
    // Integer division makes this 66 ms, so a movement of 10 frames counts as 660 ms before the
    // pause is added.
    constexpr std::int64_t frameTime = 1000 / 15;
    const content::MetaData& metaData = *context_.metaData;
    const bool isAngry = mood_ == angry;
    // An angry guest has his own limits for the pause. Without these constants they are 0, and his
    // movements follow each other without a rest.
    const double least = isAngry ? metaData.getConstantsNumber("c_customer_angry_anim_next_lower", 0)
                                 : metaData.getConstantsNumber("c_customer_anim_next_lower", 1000);
    const double most = isAngry ? metaData.getConstantsNumber("c_customer_angry_anim_next_upper", 0)
                                : metaData.getConstantsNumber("c_customer_anim_next_upper", 1050);
    base::Random& random = *context_.platform->random;
    // Needs at least one movement, which the step checks before it calls this. The one that has
    // just played may be drawn again.
    movement_ = random.index(movements_.size());
    begun_ = time();
    next_ = begun_ + static_cast<std::int64_t>(movements_[movement_].size()) * frameTime +
            random.randomValue(static_cast<int>(least), static_cast<int>(most));
}

// State

void CustomerView::setState(CustomerState state, const std::string& heartStatus) {
    // A fade still running is cut off before another state begins, so that two fades do not pull
    // at the same layer. Leaving is excepted: it lets the descent go on, where ending it would put
    // him back in his seat, fully visible.
    if (state != STATE_LEAVING) endFade();
    state_ = state;
    orderBubble->setState(state, heartStatus);
    switch (state) {
        case STATE_PREORDER:
            fade(0, 1, "c_customer_fade_in");
            orderBubble->showBubble(true);
            connectElement();
            break;
        case STATE_CELEBRATE:
            orderBubble->showBubble(false);
            break;
        case STATE_LEAVING_SUCCESS:
            context_.audio->play("snd_customer_serve");
            fade(1, 0, "c_customer_fade_celebrate");
            break;
        case STATE_LEAVING_FAILURE:
            context_.audio->play("snd_customer_leaves");
            fade(1, 0, "c_customer_fade_angry");
            break;
        default:
            break;
    }
    // The full hearts are set before the mood is chosen. They start at 0, which would make him
    // look angry as soon as he has ordered.
    if (state == STATE_POSTORDER) hearts_ = context_.metaData->getConstantsNumber("c_customer_max_heart", 3);
    showMood();
}

void CustomerView::renderCustomerHearts(double hearts, const std::string& colour) {
    // Stored in any state, but the face follows the hearts just after he has ordered.
    hearts_ = hearts;
    orderBubble->setHeartsShown(hearts, colour);
    showMood();
}

// He comes up from behind the counter, and goes down there again. Only while little of him shows he fades.
void CustomerView::fade(double from, double to, const char* duration) {
    constexpr double depth = 340;
    const bool comes = to > from;
    // Fading takes a quarter of the time: of 500 ms, the first 125 when he comes, or the last 125,
    // after a wait of 375, when he goes.
    const int time = static_cast<int>(context_.metaData->getConstantsNumber(duration, 500)), fading = time / 4;
    topLayer_->alpha = from;
    // From 0 starts him 340 down and from 1 at his seat. Both start values are set now, so he does
    // not show in the wrong place before the animation begins.
    topLayer_->y = depth * (1 - from);
    fade_ = context_.animControl->attachAnimList(this, topLayer_);
    reel::Fade::make(*fade_, from, to, {.wait = comes ? 0 : time - fading, .dur = fading});
    reel::Path::make(*fade_, {topLayer_->x, depth * (1 - to)}, {.dur = time, .easing = comes ? reel::EASE_OUT : reel::EASE_IN});
}

void CustomerView::endFade() {
    // With no animation left in the list nothing is touched, so a guest who has faded out stays
    // hidden.
    if (!fade_ || fade_->countAnims() == 0) return;
    fade_->destroy(this);
    topLayer_->alpha = 1;
    topLayer_->y = 0;
}

void CustomerView::showTip(int coins) const {
    if (coins <= 0) return;
    // Where the bubble was, beside his face and his neighbour's, and above what he has left.
    const stage::Point place = kitchen_.view->fxLayer->toLocal(orderBubble->middle());
    // The text starts 90 above the middle of the bubble and rises to 145 above it, 55 in all.
    constexpr double above = 90, rise = 145, awayFromHim = 50;
    clips::FlyTextUtil::show(context_.systemContext, *kitchen_.view->fxLayer, coins,
                             {.x = place.x + awayFromHim, .y = place.y - above, .pathY = place.y - rise, .animLength = 1000},
                             context_.scalarUtil->getImageForScalar("ps_softCash"), "s_tip");
}

void CustomerView::connectElement() {
    // The list of elements doubles as a mark that he is connected, so coming to this state twice
    // does not register him twice. Face and bubble share one touch object and thus count as the
    // same target.
    if (!kitchen_.userControl || !tapElements_.empty()) return;
    for (const std::shared_ptr<stage::DisplayObject>& part :
         {std::shared_ptr<stage::DisplayObject>(character_), std::shared_ptr<stage::DisplayObject>(orderBubble->displayObj())})
        tapElements_.push_back(kitchen_.userControl->ConnectElement(part, ctCustomerBubble, touch_));
}

void CustomerView::disconnectElement() {
    // The list is emptied before the loop, so a second call has nothing to disconnect and he could
    // be connected again later.
    for (const int element : std::exchange(tapElements_, {}))
        if (kitchen_.userControl) kitchen_.userControl->DisconnectElement(element);
    // Done even when no element was connected, so that a tap already queued for him is dropped as
    // well.
    kitchen_.avatar->actionQueue().forget(touch_);
}

}  // namespace kitchen
