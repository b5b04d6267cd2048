#include "screens/clip_event_handler.h"

#include <cmath>
#include <utility>

#include "assets/ui_factory.h"
#include "base/numbers.h"
#include "content/meta_data.h"
#include "content/scaling.h"
#include "frame/clock.h"
#include "frame/control_harness.h"
#include "frame/find_child.h"
#include "frame/sound_control.h"
#include "reel/anim_control.h"
#include "reel/movie_clip_anim.h"
#include "reel/path.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "screens/button_effects.h"
#include "shell/inative_shell.h"

namespace screens {
namespace {

constexpr std::int64_t betweenTaps = 300, untilBackKey = 500, untilAutoClick = 5000;  // milliseconds

}  // namespace

ClipEventHandler::ClipEventHandler(game::CorvaneContext& context, PopupDescription description)
    : context_(context), description_(std::move(description)), control_(context, *this) {}
ClipEventHandler::~ClipEventHandler() { close(); }

void ClipEventHandler::open() {
    context_.viewMaster->showPopup(description_.id, base::on<&ClipEventHandler::initClip>(this), base::on<&ClipEventHandler::closed>(this),
                                   description_.scrim, description_.important);
}

void ClipEventHandler::initClip() {
    const auto harness = context_.systemContext.viewHarness;
    harness_ = harness;
    buttonClickEnabled_ = true;
    leaving_ = false;
    const auto art = context_.uiFactory->getMovieClip(description_.clip);
    if (!art) return close();
    const bool isNew = std::exchange(clip_, art) != art;
    tabs_.clear();

    clipContainer_ = stage::Container::make(description_.clip);
    clipContainer_->scaleX = clipContainer_->scaleY = content::Scaling::getUIScale(context_.systemContext);
    clipContainer_->addChild(clip_);
    harness->topLayer->addChild(clipContainer_);
    control_.reset(harness, clipContainer_);
    context_.viewMaster->convertTextFields(clip_.get());
    if (isNew) initFirstTime();
    connectButtons();
    initEveryTime();
    if (harness_.lock() != harness) return;  // it has closed again

    centre();
    if (description_.slides) slideIn();
    armIdleHint();
    armAutoClick();
    context_.audio->play("snd_popup_appears");
    backKey_ = context_.platform->timers->every(untilBackKey, base::on<&ClipEventHandler::becomeBackKeyTarget>(this));
}

// The hint comes every 3, 4 or 5 seconds, another interval each time that the popup shows.
void ClipEventHandler::armIdleHint() {
    const auto constant = [this](const char* uid, double usual) {
        return base::toInt32(context_.metaData->getConstantsNumber(uid, usual));
    };
    const int least = constant("c_idle_btn_min_sec", 3), most = constant("c_idle_btn_max_sec", 6);
    const int drawn = base::toInt32(least + context_.platform->random->next() * (most - least));
    idleTimer_ = harness_.lock()->activateIdleButtonTimer(idleTimer_, base::on<&ClipEventHandler::giveIdleHint>(this),
                                                          (drawn > 0 ? drawn : least) * 1000);
}

void ClipEventHandler::giveIdleHint() {
    if (context_.nativeShell->game.isTutorialShowing() || context_.viewMaster->mouseOverBtn == defaultButton_) return;
    if (auto* const button = frame::FindChild::byName<stage::Clip>(defaultButton_, clip()))
        ButtonEffects::makeButtonSparkle(context_, *button);
}

// A game that plays by itself finds its way through the popups.
void ClipEventHandler::armAutoClick() {
    if (!context_.isAutoPlayEnabled || !context_.isAutoClickEnabled) return;
    const auto list = context_.pauseAnimControl->attachAnimList(this);
    harness_.lock()->registerAnimList(list);
    reel::TaskAnim::make(*list, {.wait = untilAutoClick, .loop = true})->addTask([this] {
        if (!defaultButton_.empty() && !context_.nativeShell->game.isTutorialShowing()) selectItem(defaultButton_);
    });
}

void ClipEventHandler::becomeBackKeyTarget() {
    backKey_.stop();
    context_.viewMaster->onPopupActivedHandler(*this);
}

void ClipEventHandler::closed() {
    harness_.reset();
    backKey_.stop();
    enableClicks_.stop();
    context_.viewMaster->onPopupDeactivedHandler(*this);
    context_.viewMaster->mouseOverBtn.clear();
    control_.reset(nullptr, nullptr);
    callWaiting();
    removeConnections();
}

void ClipEventHandler::moveTo(stage::Container& layer) const {
    if (const auto harness = harness_.lock()) layer.addChild(harness->topLayer);
}

void ClipEventHandler::close() {
    if (const auto harness = harness_.lock()) context_.viewMaster->closeView(*harness);
}

// The border that the art draws for it lies in the middle of the screen.
void ClipEventHandler::centre() {
    clip_->x = clip_->y = 0;
    const stage::DisplayObject* border = frame::FindChild::byName("border", clip());
    const stage::Rect box = (border ? border : clip())->bounds(*clipContainer_);
    const stage::Point middle = clipContainer_->toLocal({context_.stage->stageWidth() / 2, context_.stage->stageHeight() / 2});
    clip_->x = std::trunc(middle.x - box.x - box.width / 2);
    clip_->y = std::trunc(middle.y - box.y - box.height / 2);
    clip_->alpha = 1;
}

// Popups move also while the game is paused, and one list moves them at a time.
std::shared_ptr<reel::AnimList> ClipEventHandler::makeSlide() {
    if (slide_) slide_->destroy(this);
    slide_ = context_.pauseAnimControl->attachAnimList(this, clip_);
    if (const auto harness = harness_.lock()) harness->registerAnimList(slide_);
    return slide_;
}

bool ClipEventHandler::movesByFrames() const { return clip_->hasLabel("in") && clip_->hasLabel("still") && clip_->hasLabel("out"); }

void ClipEventHandler::slideIn() {
    const auto list = makeSlide();
    if (movesByFrames()) {
        reel::MovieClipAnim::make(*list, clip_, "in", {.block = true});
        reel::MovieClipAnim::make(*list, clip_, "still", {.loop = true});
        return;
    }
    const double x = clip_->x, y = clip_->y;
    clip_->y -= clip_->height();
    clip_->alpha = 0;
    reel::Fade::make(*list, 0, 1, {.dur = 200});
    const struct {
        double below;
        std::int64_t dur;
    } bounces[] = {{0, 250}, {10, 100}, {0, 100}, {5, 100}};
    for (const auto& bounce : bounces) reel::Path::make(*list, {x, y + bounce.below}, {.dur = bounce.dur, .block = true});
}

void ClipEventHandler::slideOut() {
    buttonClickEnabled_ = false;
    enableClicks_.stop();
    if (std::exchange(leaving_, true)) return;
    const auto list = makeSlide();
    if (movesByFrames()) {
        reel::MovieClipAnim::make(*list, clip_, "out", {.block = true});
    } else {
        harness_.lock()->makeCloseSound = false;  // it is heard while the popup still leaves
        context_.clock->schedule([audio = context_.audio] { audio->play("snd_popup_dismissed"); }, 250);
        reel::Fade::make(*list, 1, 0, {.wait = 300, .dur = 200});
        reel::Path::make(*list, {clip_->x, clip_->y + 10}, {.dur = 150, .easing = reel::EASE_OUT, .block = true});
        reel::Path::make(*list, {clip_->x, -clip_->height() - 100}, {.dur = 400, .easing = reel::EASE_IN, .block = true});
    }
    reel::TaskAnim::make(*list)->addTask(base::on<&ClipEventHandler::close>(this));
}

void ClipEventHandler::slideOutThenClose(base::Callback<void()> then) {
    if (then) afterClose_.push_back(std::move(then));
    if (isOpen())
        slideOut();
    else
        callWaiting();
}

void ClipEventHandler::callWaiting() {
    for (auto& then : std::exchange(afterClose_, {})) context_.clock->schedule(std::move(then), 0);
}

bool ClipEventHandler::selectItem(std::string_view name) {
    if (!isOpen() || !buttonClickEnabled_) return false;
    buttonClickEnabled_ = false;
    enableClicks_ = context_.platform->timers->after(betweenTaps, base::on<&ClipEventHandler::enableClicks>(this));
    context_.audio->play("snd_click_generic");
    context_.addClue(std::string(name) + "_click");
    if (auto* const button = frame::FindChild::byName<stage::Clip>(name, clip())) pressButton(*button);
    for (const PopupButton& button : buttons_) {
        if (button.name != name) continue;
        if (button.action)
            button.action();
        else
            slideOutThenClose();
        break;
    }
    return true;
}

void ClipEventHandler::enableClicks() {
    buttonClickEnabled_ = true;
    releaseButton();
}

void ClipEventHandler::selectItemObj(stage::DisplayObject&) { context_.audio->play("snd_click_generic"); }
void ClipEventHandler::selectRowData(const content::BaseVO&, stage::DisplayObject&) { context_.audio->play("snd_click_generic"); }
void ClipEventHandler::highlightItem(std::string_view, bool) { context_.audio->play("snd_ui_over"); }

}  // namespace screens
