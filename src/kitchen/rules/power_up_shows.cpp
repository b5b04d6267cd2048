#include "kitchen/rules/power_up_shows.h"

#include <algorithm>

#include "assets/ui_factory.h"
#include "base/numbers.h"
#include "clips/find_child.h"
#include "clips/recyclable.h"
#include "content/meta_data.h"
#include "content/rows/rule_rows.h"
#include "content/scaling.h"
#include "game/corvane_context.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/hud/kitchen_hud.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_input.h"
#include "kitchen/kitchen_view.h"
#include "reel/anim_control.h"
#include "reel/movie_clip_anim.h"
#include "reel/path.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "screens/clip_texts.h"
#include "screens/view_master.h"
#include "stage/clip.h"

namespace kitchen {

PowerUpShows::PowerUpShows(Kitchen& kitchen) : Part(kitchen), kitchen_(kitchen), context_(kitchen.context) {}

PowerUpShows::~PowerUpShows() {
    if (turns_) turns_->destroy(this);
}

PowerUpShows::Clip PowerUpShows::makeClip(const content::PowerUpsVO& powerUp) const {
    Clip clip = powerUp.clipAnim.empty() ? nullptr : context_.uiFactory->getNewMovieClip(powerUp.clipAnim);
    if (!clip) return nullptr;
    screens::ClipTexts(context_.systemContext).convertTextFields(clip.get(), true);
    clip->scaleX = clip->scaleY = content::Scaling::getUIScale(context_.systemContext);
    clip->mouseEnabled = clip->mouseChildren = false;
    return clip;
}

// One after the other

void PowerUpShows::add(Show show) {
    waiting_.push_back(std::move(show));
    if (turns_) return;
    turns_ = context_.pauseAnimControl->attachAnimList(this);
    reel::TaskAnim::make(*turns_)->addTask(base::on<&PowerUpShows::turn>(this));
}

bool PowerUpShows::isCovered() const { return context_.viewMaster->popupShowing() || kitchen_.hud->powerupMenuOpened(); }

// Each frame, until all have been shown.
bool PowerUpShows::turn() {
    const std::int64_t now = context_.pauseAnimControl->time;
    if (now < until_ || isCovered()) return true;
    if (!waiting_.empty()) {
        KitchenController& controller = *context_.kitchenController;
        const Show next = std::move(waiting_.front());
        waiting_.pop_front();
        presentShows_ = next.isPresent;
        cardsShow_ = next.areCards;
        pause_ = controller.pause(next.isPresent ? KitchenController::Shows::everything : KitchenController::Shows::noDisplay);
        dim_ = next.isPresent ? nullptr : controller.pause(KitchenController::Shows::dimmed);
        until_ = now + next.begin();
        return true;
    }
    turns_ = nullptr;
    presentShows_ = cardsShow_ = false;
    kitchen_.customers->postPowerUpAnim();
    pause_ = dim_ = nullptr;
    return false;
}

// A power-up: its clip, in the middle of the screen

void PowerUpShows::playClip(const content::PowerUpsVO& powerUp, const Served& served) {
    const bool isPresent = powerUp.isTemporary;
    if (isPresent && kitchen_.customers->customerSlotsUsed() == 0)
        return kitchen_.customers->postPowerUpAnim();  // nobody is there to see it
    if (const Clip clip = makeClip(powerUp)) add({[this, clip, served] { return startClip(clip, served); }, isPresent});
}

std::int64_t PowerUpShows::startClip(const Clip& clip, const Served& served) {
    constexpr double framesPerSecond = 15, ofPresents = 30;
    clip->x = context_.systemContext.gamePlayableWidth / 2;
    clip->y = context_.systemContext.gamePlayableHeight / 2;
    kitchen_.view->fullScreenLayer->addChild(clip);
    const auto seats = clips::FindChild::numbered("seat", clip.get());
    for (int i = 0; i < static_cast<int>(seats.size()); ++i) {
        const auto dish = served.find(i);
        if (dish == served.end()) {
            seats[i]->removeFromParent();
            continue;
        }
        const stage::Point place = clip->toLocal(dish->second);
        seats[i]->x = place.x, seats[i]->y = place.y;
    }
    return reel::MovieClipAnim::make(*context_.pauseAnimControl->attachAnimList(this, clip), clip, {}, {.killDob = true},
                                     {.fps = presentShows_ ? ofPresents : framesPerSecond, .complex = !seats.empty()})
        ->duration();
}

// Boosts: their cards drop in one by one, line up, and vanish together. A tap ends it: who knows them needn't wait.

void PowerUpShows::playCards(const std::vector<const content::PowerUpsVO*>& boosts) {
    std::vector<Clip> cards;
    for (const auto* const boost : boosts)
        if (Clip card = makeClip(*boost)) cards.push_back(std::move(card));
    if (!cards.empty()) add({.begin = [this, cards] { return startCards(cards); }, .areCards = true});
}

constexpr std::int64_t betweenCards = 1000, lineUp = 500, shrink = 500, shift = 300;

std::int64_t PowerUpShows::startCards(const std::vector<Clip>& cards) {
    const int count = static_cast<int>(cards.size());
    const auto layer = clips::RecyclableSprite::make(kitchen_.view->fullScreenLayer.get(), "boost_cards");
    const frame::SystemContext& screen = context_.systemContext;
    layer->drawing.rectangle({0, 0, static_cast<double>(screen.gamePlayableWidth), static_cast<double>(screen.gamePlayableHeight)}, 0, 0);
    for (int i = 0; i < count; ++i) dropCard(cards[i], i, count, *layer);
    const std::int64_t length = (count + 1) * betweenCards + lineUp + shrink;
    constexpr std::int64_t goes = 200;
    const auto end =
        reel::Fade::make(*context_.pauseAnimControl->attachAnimList(this, layer), 1, 0, {.wait = length, .dur = goes, .killDob = true});
    layer->addEventListener(stage::events::click, base::guarded(&kitchen_, [this, end, &cards = *layer] {
                                if (end->getTimeRemaining() <= 0) return;
                                cards.mouseEnabled = cards.mouseChildren = cardsShow_ = false;  // he goes on at once
                                end->wait = end->getElapsedTime();
                                until_ = context_.pauseAnimControl->time + goes;
                            }));
    return length;
}

void PowerUpShows::dropCard(const Clip& card, int slot, int count, stage::Container& layer) {
    constexpr double clipSpeed = 26;  // frames a second
    constexpr std::int64_t drop = 150, settle = 400;
    constexpr double tooFar = 40;
    const int slots = std::max(count, base::toInt32(context_.metaData->getConstantsNumber("c_powerup_max_slots", 3)));
    const double fits = std::min(1.0, slotWidth(slots) / card->width());
    card->scaleX = card->scaleY = card->scaleX * fits;
    const double width = card->width(), height = card->height(), middle = placeOf(*card, slots - 1, slots);
    const double y = base::toInt32((context_.systemContext.gamePlayableHeight - height) / 2), x = placeOf(*card, slot, count);
    card->x = middle;
    card->y = -height;
    layer.addChild(card);

    reel::AnimList& steps = *context_.pauseAnimControl->attachAnimList(this, card);
    reel::MovieClipAnim::make(steps, card, {}, {.loop = true}, {.fps = clipSpeed});
    const std::int64_t begins = slot * betweenCards, together = (count + 1) * betweenCards, vanishes = together + lineUp;
    reel::Path::make(steps, {middle, y + tooFar}, {.wait = begins, .dur = drop, .easing = reel::EASE_OUT});
    reel::Path::make(steps, {middle, y}, {.wait = begins + drop, .dur = settle, .easing = reel::EASE_OUT});
    if (slot < count - 1)  // has made room when the next one comes
        reel::Path::make(steps, {double(placeOf(*card, slot, slots)), y}, {.wait = begins + betweenCards - shift, .dur = shift});
    reel::Path::make(steps, {x, y}, {.wait = together, .dur = shift});
    reel::Path::make(steps, {x + width / 2, y + height / 2}, {.wait = vanishes, .dur = shrink});
    reel::Scale::make(steps, card->scaleX, 0, {.wait = vanishes, .dur = shrink, .killDob = true});
}

// Where there are many they are narrower.
double PowerUpShows::slotWidth(int slots) const {
    return std::min(context_.metaData->getConstantsNumber("c_powerup_approx_slot_width", 550),
                    static_cast<double>(context_.systemContext.gamePlayableWidth) / slots);
}

// The row fills from both ends towards the middle.
int PowerUpShows::placeOf(const stage::Clip& card, int slot, int slots) const {
    const int screen = context_.systemContext.gamePlayableWidth;
    const double room = slotWidth(slots);
    const int gap = base::toInt32((screen - room * slots) / (slots + 1));
    const double centre = slot % 2 == 0 ? gap + slot / 2 * (gap + room) + room / 2 : screen - (gap + room) / 2 * (slot + 1) + room / 2;
    return base::toInt32(base::toInt32(centre) - card.width() / 2);
}

}  // namespace kitchen
