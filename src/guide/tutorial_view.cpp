#include "guide/tutorial_view.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <limits>
#include <utility>

#include "assets/asset_groups.h"
#include "assets/asset_loader.h"
#include "assets/scale9_bitmap_data.h"
#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "base/numbers.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "content/meta_data.h"
#include "content/rows/tutorial_rows.h"
#include "content/scaling.h"
#include "frame/clock.h"
#include "game/corvane_context.h"
#include "guide/tutorial_touch_control.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_input.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"

namespace guide {
namespace {

using clips::FindChild::byName;

constexpr const char* TUT_NEXT_BTN_NAME = "next_btn";
constexpr const char* pointerEvents[] = {stage::events::mouseDown, stage::events::mouseUp, stage::events::click};
constexpr std::int64_t searchInterval = 250, settleTime = 50;  // milliseconds
constexpr std::int64_t toNotice = 500, toReachForNext = 400;

// A side or corner of something, seen from its middle: -1 to 1 each way.
struct Side {
    const char* name;
    double across, down;
};
constexpr Side arrowSides[] = {{"TOP", 0, -1},
                               {"TOP_LEFT_CORNER", -1, -1},
                               {"TOP_RIGHT_CORNER", 1, -1},
                               {"BOTTOM", 0, 1},
                               {"BOTTOM_LEFT_CORNER", -1, 1},
                               {"BOTTOM_RIGHT_CORNER", 1, 1},
                               {"LEFT", -1, 0},
                               {"RIGHT", 1, 0}};
constexpr Side speechSides[] = {{"TOP", 0, -1},   {"TOP_LEFT", -1, -1},   {"TOP_RIGHT", 1, -1},
                                {"BOTTOM", 0, 1}, {"BOTTOM_LEFT", -1, 1}, {"BOTTOM_RIGHT", 1, 1},
                                {"LEFT", -1, 0},  {"RIGHT", 1, 0},        {"CENTER", 0, 0}};

std::string upperCase(std::string text) {
    for (char& letter : text) letter = static_cast<char>(std::toupper(static_cast<unsigned char>(letter)));
    return text;
}

// The first one, where there is none of this name.
template <std::size_t count>
const Side& find(const Side (&sides)[count], std::string_view name, std::string_view what, frame::ILog& log) {
    const auto* const found = std::find_if(std::begin(sides), std::end(sides), [&](const Side& side) { return side.name == name; });
    if (found != std::end(sides)) return *found;
    log.info("TutorialView found unsupported " + std::string(what) + " of " + upperCase(std::string(name)) + " defaulting to TOP");
    return sides[0];
}

bool isVisible(const stage::DisplayObject& object) {
    const stage::DisplayObject* each = &object;
    while (each && each->visible) each = each->parent();
    return !each && object.stage();
}

// Rather what no popup covers.
std::shared_ptr<stage::DisplayObject> findVisible(std::string_view name, const game::CorvaneContext& context) {
    stage::DisplayObject* covered = nullptr;
    for (stage::DisplayObject* const object : clips::FindChild::byNameWithDuplicates(name, context.stage.get())) {
        if (!isVisible(*object)) continue;
        if (!context.viewMaster->isCovered(*object)) return object->shared();
        if (!covered) covered = object;
    }
    return covered ? covered->shared() : nullptr;
}

bool isSeen(const std::weak_ptr<stage::DisplayObject>& object) {
    const auto present = object.lock();
    return present && isVisible(*present);
}

// The bubble is as high as its words want it, and its button follows.
void fitBubble(stage::Clip& speech, const std::string& words, bool hasButton) {
    auto* const field = byName<stage::TextField>("speech_text", &speech);
    auto* const bubble = byName("speech_bubble", &speech);
    auto* const button = byName(TUT_NEXT_BTN_NAME, &speech);
    if (!field || !bubble || !button) return;
    const stage::Rect room = field->bounds(speech), drawn = bubble->bounds(speech);
    field->setText(words);
    field->setAutoSize(stage::AutoSize::left);
    if (stage::TextFormat format = field->defaultFormat(); field->lineCount() == 1) {
        format.align = stage::Align::centre;
        field->setFormat(format);
    }
    const double margin = hasButton ? drawn.height - room.height : 2 * (room.y - drawn.y);
    const double height = field->bounds(speech).height + margin;
    button->y -= drawn.height - height;
    bubble->setHeight(height);
    bubble->y += drawn.y - bubble->bounds(speech).y;
}

}  // namespace

TutorialView::TutorialView(game::CorvaneContext& context, TutorialTouchControl& touchControl, base::Callback<void()> stuck)
    : context_(context), touchControl_(touchControl), stuck_(std::move(stuck)), missedTaps_(context) {}

std::int64_t TutorialView::time() const { return context_.pauseAnimControl->time; }

// Life

void TutorialView::startTutorialSequence() {
    context_.tutLayer->removeChildren();
    context_.tutLayer->mouseEnabled = false;
    scrimLayer_ = clips::RecyclableSprite::makeScaled(context_, context_.tutLayer.get(), "tutorialScrim");
    borderLayer_ = clips::RecyclableSprite::makeScaled(context_, context_.tutLayer.get(), "tutorialBorder");
    borderLayer_->mouseEnabled = borderLayer_->mouseChildren = false;
    speechLayer_ = clips::RecyclableSprite::make(context_.tutLayer.get(), "tutorialSpeech");
    animList_ = context_.pauseAnimControl->attachAnimList(this, nullptr, true);
    // It stays there: the second half of a double tap may come after the last step.
    for (const char* const type : pointerEvents) context_.topLayer->addEventListener(type, base::on<&TutorialView::guideTap>(this), true);
    cameAt_ = std::numeric_limits<std::int64_t>::max();
    hide();
}

void TutorialView::startTutorialStep(const content::TutorialStepVO& step) {
    endTutorialStep();
    step_ = &step;
    highlighted_.reset();
    clickObject_.reset();
    wasAhead_ = hasBegun() && !onlyExplains() && missedTaps_.takeOut([this](const stage::Tap& tap) { return isAhead(tap); });
    reel::TaskAnim::make(*animList_, {.wait = base::toInt64(step.delay * 1000)})->addTask([this] {
        waitsSince_ = time();
        nextSearch_ = 0;
        reel::TaskAnim::make(*animList_)->addTask(base::on<&TutorialView::watch>(this));
    });
}

void TutorialView::endTutorialStep() {
    if (shown_) answer_ = {time(), context_.stage->pointer()};
    animList_->clearAnims(true);
    hide();
    step_ = nullptr;
}

void TutorialView::endTutorialSequence() {
    openSince_ = step_ ? std::numeric_limits<std::int64_t>::max() : answer_.time;  // nobody has answered a step that got stuck
    endTutorialStep();
    animList_->destroy(this);
    context_.tutLayer->removeChildren();
    animList_ = nullptr;
    scrimLayer_ = borderLayer_ = speechLayer_ = nullptr;
    if (std::exchange(isPressed_, false)) missedTaps_.keepFinger(time(), !isOver_);
    keepPlaces();
    constexpr std::int64_t untilChefGoesOn = 50;  // with what he had been told before
    if (!missedTaps_.empty()) context_.clock->schedule(base::on<&TutorialView::makeUpForTaps>(this), untilChefGoesOn);
}

// What it points at

// In each frame of a step.
bool TutorialView::watch() {
    if (const bool covered = isCovered(); covered || !context_.tutLayer->visible) {
        hide();
        context_.tutLayer->visible = !covered;
        waitsSince_ = time();
        if (covered) return true;
    }
    if (shown_ && isThere() && !hasLeft()) return true;
    if (shown_) {
        hide();
        waitsSince_ = time();
    }
    if (!isThere() && time() >= nextSearch_) search();
    if (isThere() && standsStill()) {
        show();
        return true;
    }
    if (context_.assetGroups->isShowSpinner()) waitsSince_ = time();  // it is still on its way
    const double patience = context_.metaData->getConstantsNumber("end_tutorial_time", 10) * 1000;
    if (static_cast<double>(time() - waitsSince_) < patience) return true;
    if (isSeen(highlighted_) && !isSeen(clickObject_))
        context_.log->error("TutorialView unable to find clickObject of " + step_->clickObject);
    context_.log->error("TutorialView user is stuck on tutorial " + step_->uid + " unable to find highlightobject " +
                        step_->highlightObject + ", auto completing sequence");
    stuck_();
    return false;
}

bool TutorialView::isThere() const {
    return (step_->highlightObject.empty() || isSeen(highlighted_)) && (step_->clickObject.empty() || isSeen(clickObject_));
}

// The hole doesn't lead to it any more. Buttons move a little when they are pressed.
bool TutorialView::hasLeft() const {
    constexpr double aLittle = 20;
    const auto object = highlighted_.lock();
    if (!object) return false;
    const stage::Point now = object->toGlobal({});
    return std::hypot(now.x - place_.x, now.y - place_.y) > aLittle;
}

bool TutorialView::isCovered() const {
    return std::ranges::any_of(std::array{highlighted_, clickObject_},
                               [this](const auto& each) { return isSeen(each) && context_.viewMaster->isCovered(*each.lock()); });
}

void TutorialView::search() {
    if (nextSearch_ != 0) context_.log->info("TutorialView can't find " + step_->highlightObject + ", trying again in 250 milliseconds");
    nextSearch_ = time() + searchInterval;
    highlighted_ = findVisible(step_->highlightObject, context_);
    clickObject_ = findVisible(step_->clickObject, context_);
    stillSince_ = time();
}

bool TutorialView::standsStill() {
    const auto object = highlighted_.lock();
    if (!object) return true;
    const stage::Rect screen{0, 0, context_.stage->stageWidth(), context_.stage->stageHeight()};
    const stage::Point now = object->toGlobal({});
    if (std::exchange(place_, now) != now || object->bounds(*context_.stage).common(screen).empty()) stillSince_ = time();
    return time() - stillSince_ >= settleTime;
}

bool TutorialView::handleItemClicked(const stage::DisplayObject& item) const {
    if (item.name == TUT_NEXT_BTN_NAME) return true;
    return step_ && item.name == step_->clickObject && meetsHighlighted(context_.stage->pointer());
}

bool TutorialView::meetsHighlighted(stage::Point place) const {
    if (step_->clickObject == step_->highlightObject) return true;
    const auto object = highlighted_.lock();
    return !object || (object->width() == 0 && object->height() == 0) || !object->stage() ||
           clips::ViewUtils::pixelHitTest(place, object.get());
}

// Fingers are large. What meets something else in the hole means what the step wants: it goes to the middle of the hole. The game would
// take some of these taps, too, but the step wouldn't hear of them.
void TutorialView::guideTap(stage::Event& event) {
    const bool meetsLesson = context_.tutLayer->contains(*event.target);
    if (event.type == stage::events::mouseDown) {
        isSecondTap_ = answer_.isRepeatedBy({time(), event.position}) || repeatsKept(event.position);
        isPressed_ = meetsLesson && !isSecondTap_;
        isOver_ = !step_;
    }
    if (isSecondTap_) return event.stopImmediatePropagation();
    if (meetsLesson && comesTooEarly(event)) {
        if (shown_) event.stopImmediatePropagation();
        if (event.type == stage::events::mouseUp) miss({time(), event.position});
        return;
    }
    const auto* const border = byName("border", borderLayer_.get());
    if (!border || clickObject_.expired()) return;
    const bool wasEarly = isPressed_ && !meetsLesson && !onlyExplains();  // down before the hole was there: nobody hears a click
    if (wasEarly && event.type == stage::events::mouseUp && stage::Tap::areNear(context_.stage->pressedAt(), event.position)) {
        event.stopImmediatePropagation();
        return tapInHole();
    }
    const bool meansHole = meetsLesson && !isNextButton(*event.target) && nearlyMeetsHole(event.position);
    if (!meansHole && (!liesBelow(*event.target) || isWanted(event.target, event.position))) return;
    event.stopImmediatePropagation();
    if (event.type == stage::events::click) tapInHole();
}

bool TutorialView::nearlyMeetsHole(stage::Point finger) const {
    const auto* const border = byName("border", borderLayer_.get());
    if (!border || !context_.stage->fingers) return false;
    const stage::Point edge = clips::ViewUtils::getClosestPoint(*border, *context_.stage, finger.x, finger.y);
    return stage::Tap::areNear(edge, finger, stage::fingerReach);
}

void TutorialView::tapInHole() const {
    const auto* const border = byName("border", borderLayer_.get());
    if (!border) return;
    const stage::Rect hole = border->bounds(*context_.stage);
    const stage::Point middle{hole.x + hole.width / 2, hole.y + hole.height / 2};
    if (!isWanted(context_.stage->objectAt(middle).get(), middle)) return;
    context_.stage->tap(middle);
}

bool TutorialView::hasBegun() const { return cameAt_ <= time(); }

// A lesson that comes right after another one surprises as much as one in the rush.
bool TutorialView::surprises() const { return context_.nativeShell->game.isLevelPlaying() || time() - answer_.time < 2 * toNotice; }

// Whoever is in the middle of it sees the lesson only afterwards. What the lesson wants, and its words, he means.
bool TutorialView::goesOnTapping(const stage::Event& event) const {
    constexpr std::int64_t atMost = 2000, pause = 300;
    const bool meansLesson = speechLayer_->contains(*event.target) || (!clickObject_.expired() && nearlyMeetsHole(event.position));
    return !meansLesson && time() - cameAt_ < atMost && time() - missedAt_ < pause;
}

// Nobody can have seen the step yet, or it has been done already. In a kitchen it takes longer to notice the first one.
bool TutorialView::comesTooEarly(const stage::Event& event) const {
    if (!shown_ || wasAhead_) return true;
    const bool isCooking = context_.nativeShell->game.isLevelPlaying();
    if (isNextButton(*event.target)) return isCooking && time() - cameAt_ < toReachForNext;
    if (isCooking && (time() - cameAt_ < toNotice || goesOnTapping(event))) return true;
    return surprises() && time() - shownAt_ < toNotice && !nearlyMeetsHole(event.position);
}

bool TutorialView::onlyExplains() const { return step_ && !step_->nextBtn.empty(); }

void TutorialView::miss(const stage::Tap& tap) {
    missedAt_ = tap.time;
    const bool isCooking = context_.nativeShell->game.isLevelPlaying(), mayBeAhead = hasBegun() || !isCooking;
    if (!isCooking && !stage::Tap::areNear(context_.stage->pressedAt(), tap.place)) return;  // a swipe
    // Once he has read what a lesson says about a popup, he goes on there.
    const bool isOnPopup = onlyExplains() && context_.viewMaster->popupShowing();
    if (!shown_ && !wasAhead_ && mayBeAhead && isAhead(tap))
        wasAhead_ = true;
    else if (hasBegun() || surprises() || isOnPopup)
        missedTaps_.add(tap, {context_.tutLayer});
}

// Whoever knows what he wants taps it as soon as he sees it.
bool TutorialView::isAhead(const stage::Tap& tap) const {
    const auto object = step_ ? findVisible(step_->clickObject, context_) : nullptr;
    return object && !context_.viewMaster->isCovered(*object) && object->bounds(*context_.stage).contains(tap.place);
}

// The chef had been told before the lesson came. But what it only explains is to be read.
bool TutorialView::wasOrdered() const {
    const auto* const border = byName("border", borderLayer_.get());
    if (!border || clickObject_.expired() || onlyExplains() || !context_.nativeShell->game.isLevelPlaying()) return false;
    return context_.kitchenController->kitchen()->avatar->actionQueue().forgetOne(border->bounds(*context_.stage));
}

// A finger that is down by then goes up first: what it taps counts, too.
void TutorialView::goAhead() {
    if (!wasAhead_) return;
    if (context_.stage->pointerDown()) return void(context_.clock->schedule(base::on<&TutorialView::goAhead>(this), 0));
    wasAhead_ = false;
    tapInHole();
}

const stage::Container* TutorialView::nextButton() const {
    const auto* const next = byName<stage::Container>(TUT_NEXT_BTN_NAME, speechLayer_.get());
    const bool isSeen = time() - cameAt_ >= toReachForNext && time() - answer_.time >= stage::doubleTap;
    return next && next->visible && isSeen ? next : nullptr;
}

bool TutorialView::isNextButton(const stage::DisplayObject& tapped) const {
    const auto* const next = byName<stage::Container>(TUT_NEXT_BTN_NAME, speechLayer_.get());
    return next && next->contains(tapped);
}

// Late taps on the button for a pause mean nothing: who taps it again wants one.
void TutorialView::keepPlaces() {
    kept_ = context_.nativeShell->game.isLevelPlaying() ? missedTaps_.places() : std::vector<stage::Point>();
    endedAt_ = time();
    const auto* const pause = byName("btn_pause", context_.stage.get());
    std::erase_if(kept_, [&](stage::Point place) { return pause && pause->bounds(*context_.stage).contains(place); });
}

// They seem to be lost, since nothing has shown them yet. Who taps them all again, in the same order, means it once.
bool TutorialView::repeatsKept(stage::Point place) {
    constexpr std::int64_t soon = 600;
    if (animList_) return false;
    const bool repeats = !kept_.empty() && stage::Tap::areNear(kept_.front(), place) && time() - endedAt_ < soon;
    kept_.erase(kept_.begin(), repeats ? kept_.begin() + 1 : kept_.end());
    if (repeats) endedAt_ = time();
    return repeats;
}

void TutorialView::makeUpForTaps() {
    const stage::Tap answer = std::exchange(answer_, {});  // they came before it, also where its button was
    const bool isSecondTap = isSecondTap_;
    const std::vector<stage::Point> kept = std::exchange(kept_, {});
    constexpr std::int64_t soon = 3000;  // who has read for longer may want something else by now
    if (!context_.nativeShell->game.isLevelPlaying())
        missedTaps_.takeOut([now = time()](const stage::Tap& tap) { return now - tap.time > soon; });
    const auto isFree = [this] { return !animList_; };  // else one of them has led to the next lesson
    missedTaps_.makeUp(isFree, openSince_);
    answer_ = answer;
    isSecondTap_ = isSecondTap;
    if (!animList_) kept_ = kept;
}

bool TutorialView::liesBelow(const stage::DisplayObject& tapped) const {
    const stage::Container& layers = *context_.tutLayer->parent();
    const stage::DisplayObject* layer = &tapped;
    while (layer && layer->parent() != &layers) layer = layer->parent();
    return layer && layers.childIndex(*layer) < layers.childIndex(*context_.tutLayer);
}

bool TutorialView::isWanted(const stage::DisplayObject* tapped, stage::Point place) const {
    while (tapped && tapped != clickObject_.lock().get()) tapped = tapped->parent();
    return tapped && meetsHighlighted(place);
}

// How it looks

void TutorialView::show() {
    shown_ = true;
    shownAt_ = time();
    const auto hole = findHole();
    drawScrim(hole);
    if (hole) {
        addBorder(*hole);
        addArrow(*hole);
        if (!clickObject_.expired())  // he does that now
            missedTaps_.takeOut([&](const stage::Tap& tap) { return hole->contains(scrimLayer_->toLocal(tap.place)); });
    }
    touchControl_.connectItem(clickObject_.lock().get());
    addSpeech();
    if (wasOrdered()) wasAhead_ = true;
    if (wasAhead_) context_.clock->schedule(base::on<&TutorialView::goAhead>(this), 0);
    const base::Callback<void()> ready = base::guarded(speechLayer_.get(), [this, step = step_] {
        if (!shown_ || step_ != step) return;
        cameAt_ = std::min(cameAt_, time());
        reel::Fade::make(*animList_->addNested(context_.tutLayer), 0, 1, {.dur = 200});
    });
    const base::Hold prepared = base::whenAllLetGo(ready);
    context_.systemContext.assetLoader->prepare(*context_.tutLayer, prepared);
    context_.tutLayer->alpha = 0;  // nobody sees it before
}

// Nothing shows, and nothing takes taps.
void TutorialView::hide() {
    shown_ = wasAhead_ = false;
    context_.tutLayer->alpha = 1;
    context_.tutLayer->visible = true;
    touchControl_.reset();
    borderLayer_->removeChildren();
    speechLayer_->removeChildren();
    scrimLayer_->drawing.clear();
    scrimLayer_->drawing.rectangle({0, 0, context_.screenResolutionX, context_.screenResolutionY}, 0, 0);
}

std::optional<stage::Rect> TutorialView::findHole() const {
    constexpr double margin = 5;
    const stage::Point scale = step_->highlightScale, offset = step_->highlightOffset;
    stage::Rect area{0, 0, scale.x, scale.y};
    if (const auto object = highlighted_.lock()) {
        const stage::Rect box = object->bounds(*scrimLayer_);
        area = {box.x - box.width * (scale.x - 1) / 2, box.y - box.height * (scale.y - 1) / 2, box.width * scale.x, box.height * scale.y};
    } else if (scale == stage::Point{1, 1} && offset == stage::Point{}) {
        return std::nullopt;
    }
    const auto round = [](double value) { return std::floor(value + 0.5); };
    return stage::Rect{round(area.x + offset.x - margin), round(area.y + offset.y - margin), round(area.width + 2 * margin),
                       round(area.height + 2 * margin)};
}

void TutorialView::drawScrim(const std::optional<stage::Rect>& hole) const {
    const stage::Rect screen{0, 0, context_.screenResolutionX, context_.screenResolutionY};
    stage::Drawing& drawing = scrimLayer_->drawing;
    drawing.clear();
    drawing.rectangle(screen, 0, step_->alpha);
    constexpr double belowFrame = 2, corner = 18;
    if (hole)
        drawing.hole({hole->x + belowFrame, hole->y + belowFrame, hole->width - 2 * belowFrame, hole->height - 2 * belowFrame}, corner);
    if (clickObject_.expired()) drawing.rectangle(screen, 0, 0);
}

void TutorialView::addBorder(const stage::Rect& hole) const {
    const auto border = stage::Bitmap::make(
        assets::Scale9BitmapData(context_.assetHash->getBitmapData("img_tut_highlight"), hole.width, hole.height, {20, 20, 20, 20}));
    border->name = "border";
    border->x = hole.x;
    border->y = hole.y;
    borderLayer_->addChild(border);
}

// It nods to what it points at.
void TutorialView::addArrow(const stage::Rect& hole) const {
    if (step_->arrowImage.empty()) return;
    constexpr double swing = 20;
    const Side& side = find(arrowSides, upperCase(step_->arrowAlignment), "arrow_alignment", *context_.log);
    const auto arrow = clips::RecyclableBitmap::make(step_->arrowImage, borderLayer_.get(), context_.assetHash, "arrow");
    const double width = arrow->width(), height = arrow->height();
    arrow->x = hole.x + (hole.width - width) / 2 + side.across * (hole.width + width) / 2 + step_->arrowOffset.x;
    arrow->y = hole.y + (hole.height - height) / 2 + side.down * (hole.height + height) / 2 + step_->arrowOffset.y;
    reel::Path::make(*animList_->addNested(arrow), {arrow->x + side.across * swing, arrow->y + side.down * swing},
                     {.dur = 400, .easing = reel::EASE_OUT, .osc = true});
}

void TutorialView::addSpeech() const {
    const auto speech = step_->speechText.empty() ? nullptr : context_.uiFactory->getNewMovieClip("tutorial_speech");
    if (!speech) return;
    speechLayer_->addChild(speech);
    speech->scaleX = speech->scaleY = content::Scaling::getUIScale(context_.systemContext);
    speech->gotoAndStop(step_->speechDirection == "RIGHT" ? "RIGHT" : "LEFT");

    const Side& side = find(speechSides, step_->speechAlignment, "speechAlignment", *context_.log);
    const stage::Point room = speechLayer_->toLocal({context_.stage->stageWidth(), context_.stage->stageHeight()});
    speech->x = (room.x - speech->width()) * (1 + side.across) / 2 + step_->speechOffset.x;
    speech->y = (room.y - speech->height()) * (1 + side.down) / 2 + step_->speechOffset.y;

    if (auto* const button = byName<stage::Container>(TUT_NEXT_BTN_NAME, speech.get())) {
        button->visible = !step_->nextBtn.empty();
        clips::ViewUtils::setText(context_.systemContext, button, "txt_btn", step_->nextBtn);
        touchControl_.connectItem(button);
    }
    fitBubble(*speech, context_.systemContext.text(step_->speechText), !step_->nextBtn.empty());
    clips::ViewUtils::replaceImgContainerIcon(byName<stage::Container>("character_image", speech.get()), step_->speechCharacterImage,
                                              *context_.assetHash);
}

}  // namespace guide
