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
#include "content/rows/kitchen_rows.h"
#include "content/rows/tutorial_rows.h"
#include "content/scaling.h"
#include "frame/clock.h"
#include "game/corvane_context.h"
#include "guide/tutorial_touch_control.h"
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
constexpr std::int64_t searchInterval = 250, settleTime = 50, goneFor = 1000;  // milliseconds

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

// Rather what no popup covers.
std::shared_ptr<stage::DisplayObject> findVisible(std::string_view name, const game::CorvaneContext& context) {
    stage::DisplayObject* covered = nullptr;
    for (stage::DisplayObject* const object : clips::FindChild::byNameWithDuplicates(name, context.stage.get())) {
        if (!object->isShown()) continue;
        if (!context.viewMaster->isCovered(*object)) return object->shared();
        if (!covered) covered = object;
    }
    return covered ? covered->shared() : nullptr;
}

// Of a machine also a better one, which has another name. Its picture is called by the type.
std::shared_ptr<stage::DisplayObject> findMeant(const std::string& name, const game::CorvaneContext& context) {
    const auto* const machine = context.metaData->find<content::MachineVO>(name);
    const auto found = findVisible(name, context);
    if (found || !machine) return found;
    const auto picture = findVisible(machine->type, context);
    return picture ? picture->parent()->shared() : nullptr;
}

bool isSeen(const std::weak_ptr<stage::DisplayObject>& object) {
    const auto present = object.lock();
    return present && present->isShown();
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

TutorialView::TutorialView(game::CorvaneContext& context, TutorialTouchControl& touchControl, base::Callback<void()> stuck,
                           base::Callback<void()> done)
    : context_(context), touchControl_(touchControl), stuck_(std::move(stuck)), done_(std::move(done)) {}

std::int64_t TutorialView::time() const { return context_.pauseAnimControl->time; }

// Life

void TutorialView::startTutorialSequence() {
    context_.tutLayer->removeChildren();
    context_.tutLayer->mouseEnabled = false;
    scrimLayer_ = clips::RecyclableSprite::makeScaled(context_, context_.tutLayer.get(), "tutorialScrim");
    borderLayer_ = clips::RecyclableSprite::makeScaled(context_, context_.tutLayer.get(), "tutorialBorder");
    borderLayer_->mouseEnabled = borderLayer_->mouseChildren = false;
    speechLayer_ = clips::RecyclableSprite::make(context_.tutLayer.get(), "tutorialSpeech");
    speechLayer_->mouseEnabled = false;
    animList_ = context_.pauseAnimControl->attachAnimList(this, nullptr, true);
    context_.stage->aim = [this](stage::Point finger) { return aim(finger); };
    context_.tutLayer->addEventListener(stage::events::tooSoon, base::on<&TutorialView::tappedTooSoon>(this));
    hide();
}

void TutorialView::startTutorialStep(const content::TutorialStepVO& step) {
    endTutorialStep();
    step_ = &step;
    scrimLayer_->mouseEnabled = takesTaps();
    highlighted_.reset();
    clickObject_.reset();
    seenAt_.reset();
    reel::TaskAnim::make(*animList_, {.wait = base::toInt64(step.delay * 1000)})->addTask([this] {
        waitsSince_ = time();
        nextSearch_ = 0;
        reel::TaskAnim::make(*animList_)->addTask(base::on<&TutorialView::watch>(this));
    });
}

void TutorialView::endTutorialStep(bool isLast) {
    animList_->clearAnims(true);
    step_ = nullptr;
    hide();
    if (isLast) scrimLayer_->mouseEnabled = false;
    touchControl_.reset();
}

void TutorialView::endTutorialSequence() {
    endTutorialStep();
    context_.stage->aim = nullptr;
    context_.tutLayer->removeEventListener(stage::events::tooSoon, base::on<&TutorialView::tappedTooSoon>(this));
    animList_->destroy(this);
    context_.tutLayer->removeChildren();
    animList_ = nullptr;
    scrimLayer_ = borderLayer_ = speechLayer_ = nullptr;
}

// What it points at

// In each frame of a step.
bool TutorialView::watch() {
    scrimLayer_->mouseEnabled = takesTaps();
    if (auto* const next = nextButton()) next->counts = isNoticed();
    if (const bool covered = isCovered(); covered || !context_.tutLayer->visible) {
        hide();
        context_.tutLayer->visible = !covered;
        waitsSince_ = time();
        seenAt_.reset();
        if (covered) return true;
    }
    if (isThere() || (seenAt_ && context_.assetGroups->isShowSpinner())) seenAt_ = time();
    if (seenAt_ && time() - *seenAt_ >= goneFor) {
        done_();
        return false;
    }
    if (shown_ && isThere() && !hasLeft()) return true;
    if (shown_ || (dark_ && !isThere())) {
        hide();
        waitsSince_ = time();
    }
    if (!isThere() && time() >= nextSearch_) search();
    if (isThere()) {
        drawScrim(findHole());
        if (takesTaps()) darken();
    }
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
    return step_ && (step_->highlightObject.empty() || isSeen(highlighted_)) && (step_->clickObject.empty() || isSeen(clickObject_));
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
    highlighted_ = findMeant(step_->highlightObject, context_);
    clickObject_ = findMeant(step_->clickObject, context_);
    touchControl_.reset();
    touchControl_.connectItem(clickObject_.lock().get());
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
    const bool isMeant = step_ && (item.name == step_->clickObject || &item == clickObject_.lock().get());
    return isMeant && meetsHighlighted(context_.stage->pointer());
}

bool TutorialView::meetsHighlighted(stage::Point place) const {
    if (step_->clickObject == step_->highlightObject) return true;
    const auto object = highlighted_.lock();
    return !object || (object->width() == 0 && object->height() == 0) || !object->stage() ||
           clips::ViewUtils::pixelHitTest(place, object.get());
}

// Taps

// In the rush it takes a moment.
bool TutorialView::takesTaps() const { return !context_.nativeShell->game.isLevelPlaying() || isNoticed(); }

stage::Container* TutorialView::nextButton() const {
    auto* const next = byName<stage::Container>(TUT_NEXT_BTN_NAME, speechLayer_.get());
    return next && next->visible ? next : nullptr;
}

bool TutorialView::isWanted(stage::Point place) const {
    const auto met = context_.stage->objectAt(place);
    const auto wanted = std::dynamic_pointer_cast<stage::Container>(clickObject_.lock());
    return met && wanted && wanted->contains(*met) && meetsHighlighted(place);
}

// Fingers are large: one that comes down in the hole, or nearly, and misses what the step wants, means the middle of the hole.
stage::Point TutorialView::aim(stage::Point finger) const {
    const auto* const border = byName("border", borderLayer_.get());
    if (!border || clickObject_.expired() || isWanted(finger)) return finger;
    const stage::Rect hole = border->bounds(*context_.stage);
    const stage::Point edge = clips::ViewUtils::getClosestPoint(*border, *context_.stage, finger.x, finger.y);
    const bool isNear = hole.contains(finger) || (context_.stage->fingers && stage::Tap::areNear(edge, finger, stage::fingerReach));
    const auto met = context_.stage->objectAt(finger);
    const auto* const next = nextButton();
    const bool goesOn = met && next && next->contains(*met);
    const stage::Point middle{hole.x + hole.width / 2, hole.y + hole.height / 2};
    return isNear && !goesOn && isWanted(middle) ? middle : finger;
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
    }
    addSpeech();
    const base::Callback<void()> ready = base::guarded(speechLayer_.get(), [this, step = step_] {
        if (!shown_ || step_ != step) return;
        shownAt_ = time();
        darken();
        for (const auto& layer : {borderLayer_, speechLayer_}) fadeIn(layer);
    });
    const base::Hold prepared = base::whenAllLetGo(ready);
    context_.systemContext.assetLoader->prepare(*context_.tutLayer, prepared, false);
    borderLayer_->alpha = speechLayer_->alpha = 0;  // nobody sees them before
}

void TutorialView::fadeIn(const std::shared_ptr<stage::Container>& layer) const {
    reel::Fade::make(*animList_->addNested(layer), 0, 1, {.dur = 200});
}

// As soon as nothing else can be tapped.
void TutorialView::darken() {
    if (!std::exchange(dark_, true)) fadeIn(scrimLayer_);
}

// Nothing shows, and nothing takes taps.
void TutorialView::hide() {
    shown_ = dark_ = false;
    scrimLayer_->alpha = 0;
    context_.tutLayer->visible = true;
    scrimLayer_->mouseEnabled = takesTaps();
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
        button->buttonMode = true;
        button->counts = false;
        clips::ViewUtils::setText(context_.systemContext, button, "txt_btn", step_->nextBtn);
        touchControl_.connectItem(button);
    }
    speech->mouseEnabled = false;  // the scrim below takes the taps, as long as it does
    for (const auto& part : speech->children())
        if (part->name != TUT_NEXT_BTN_NAME) part->mouseEnabled = false;
    fitBubble(*speech, context_.systemContext.text(step_->speechText), !step_->nextBtn.empty());
    clips::ViewUtils::replaceImgContainerIcon(byName<stage::Container>("character_image", speech.get()), step_->speechCharacterImage,
                                              *context_.assetHash);
}

}  // namespace guide
