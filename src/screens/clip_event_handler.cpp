#include "screens/clip_event_handler.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "assets/asset_groups.h"
#include "assets/asset_loader.h"
#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "base/has.h"
#include "base/hold.h"
#include "base/log.h"
#include "base/numbers.h"
#include "clips/button_states.h"
#include "clips/control_harness.h"
#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/scaling.h"
#include "frame/clock.h"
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

// It isn't chosen, say, or what it stands for is switched off. Mouse and finger don't change that, though it can be tapped.
bool looksOff(const stage::Clip& button) {
    const auto *const off = clips::FindChild::byName("off", &button), *const up = clips::FindChild::byName("up", &button);
    return off && off->visible && up && !up->visible;
}

// On slow devices popups come and go at once: movements that are made as long as this lives take no time.
class Pace {
public:
    explicit Pace(const game::CorvaneContext& context) : control_(*context.pauseAnimControl) {
        if (context.isDeviceLowEnd) control_.durationModifier = 0;
    }
    ~Pace() { control_.durationModifier = 1; }
    Pace(const Pace&) = delete;
    Pace& operator=(const Pace&) = delete;

private:
    reel::AnimControl& control_;
};

}  // namespace

ClipEventHandler::ClipEventHandler(game::CorvaneContext& context, PopupDescription description)
    : Page(context), description_(std::move(description)), control_(context, *this), tapsBehind_(context, *this) {}
ClipEventHandler::~ClipEventHandler() { close(); }

void ClipEventHandler::open() {
    context_.viewMaster->showPopup(description_.id, base::on<&ClipEventHandler::initClip>(this), base::on<&ClipEventHandler::closed>(this),
                                   description_.scrim, description_.important);
}

void ClipEventHandler::initClip() {
    const auto harness = context_.systemContext.viewHarness;
    harness_ = harness;
    buttonClickEnabled_ = true;
    leaving_ = pauseBtnAnim_ = false;
    noticedAt_ = std::numeric_limits<std::int64_t>::max();
    context_.systemContext.assetLoader->unpack({description_.clip});  // while its pictures are loaded, and it is being filled
    std::vector<std::string> pictures = getAssetList();
    std::erase_if(pictures, [this](const std::string& id) { return id.empty() || context_.assetHash->has(id); });
    if (pictures.empty()) return build(harness, false);
    const auto loaded = [this, opened = std::weak_ptr(harness)] {
        const auto harness = opened.lock();
        if (harness && harness == harness_.lock() && !base::guard(description_.id, [&] { build(harness, true); })) close();
    };
    context_.assetGroups->loadAssets(pictures, base::guarded(this, loaded), assets::Spinner::scrim);
}

void ClipEventHandler::build(const std::shared_ptr<clips::ControlHarness>& harness, bool isDark) {
    const auto art =
        description_.fresh ? context_.uiFactory->getNewMovieClip(description_.clip) : context_.uiFactory->getMovieClip(description_.clip);
    if (!art) return close();
    if (std::exchange(clip_, art) != art) knowsClip_ = false;
    clip_->gotoAndStop("still");  // where it has frames for coming and going: all its parts are there, and in their place

    clipContainer_ = stage::Container::make(description_.clip);
    clipContainer_->scaleX = clipContainer_->scaleY = content::Scaling::getUIScale(context_.systemContext);
    clipContainer_->addChild(clip_);
    harness->topLayer->addChild(clipContainer_);
    control_.reset(harness, clipContainer_);
    context_.viewMaster->convertTextFields(clip_.get());
    if (!knowsClip_) initFirstTime();
    knowsClip_ = true;
    connectButtons();
    initEveryTime();
    if (harness_.lock() != harness) return;  // it has closed again

    scaleAndPositionPopup();
    fadeScrim(description_.slides && !isDark ? 0 : 1, 1, 0);
    armIdleHint();
    armAutoClick();
    backKey_ = context_.platform->timers->every(untilBackKey, base::on<&ClipEventHandler::becomeBackKeyTarget>(this));

    // It is built, and its scrim takes the taps. It shows as soon as it can be drawn without a hitch.
    clipContainer_->visible = false;
    const base::Callback<void()> ready = base::guarded(this, [this, opened = std::weak_ptr(harness)] {
        const auto harness = opened.lock();
        if (harness && harness == harness_.lock() && !base::guard(description_.id, [this] { comeIn(); })) close();
    });
    context_.systemContext.assetLoader->prepare(*clipContainer_, base::whenAllLetGo(ready));
}

void ClipEventHandler::comeIn() {
    if (leaving_) return;  // before anybody has seen it
    clipContainer_->visible = true;
    control_.appears();
    countAsNew();
    if (description_.slides) slideIn();
    context_.audio->play("snd_popup_appears");
}

// The hint comes every 3, 4 or 5 seconds, another interval each time that the popup shows.
void ClipEventHandler::armIdleHint() {
    const auto constant = [this](const char* uid, double usual) {
        return base::toInt32(context_.metaData->getConstantsNumber(uid, usual));
    };
    const int least = constant("c_idle_btn_min_sec", 3), most = constant("c_idle_btn_max_sec", 6);
    const int drawn = base::toInt32(least + context_.platform->random->next() * (most - least));
    idleTimer_ = harness_.lock()->activateIdleButtonTimer(idleTimer_, base::on<&ClipEventHandler::handleIdleButtonTimer>(this),
                                                          (drawn > 0 ? drawn : least) * 1000);
}

void ClipEventHandler::handleIdleButtonTimer() {
    if (pauseBtnAnim_ || context_.nativeShell->game.isTutorialShowing() || context_.viewMaster->mouseOverBtn == control_.defaultButton)
        return;
    if (auto* const button = clips::FindChild::byName<stage::Clip>(control_.defaultButton, clip()))
        ButtonEffects::makeButtonSparkle(context_, *button, control_.useNewEffects);
}

// A game that plays by itself finds its way through the popups.
void ClipEventHandler::armAutoClick() {
    if (!context_.isAutoPlayEnabled || !context_.isAutoClickEnabled) return;
    const auto list = context_.pauseAnimControl->attachAnimList(this, clip_);
    harness_.lock()->registerAnimList(list);
    reel::TaskAnim::make(*list, {.wait = untilAutoClick, .loop = true})->addTask([this] {
        if (!control_.defaultButton.empty() && !context_.nativeShell->game.isTutorialShowing()) selectItem(control_.defaultButton);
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
    base::guard(description_.id, [this] { removeConnections(); });
    callWaiting();  // also whoever has come only now
    disconnectTabs();
    disconnectAllButtons();
    disconnectAllRowData();
}

void ClipEventHandler::addToContainer(stage::Container& layer) const {
    if (const auto harness = harness_.lock()) layer.addChild(harness->topLayer);
}

void ClipEventHandler::close() {
    if (const auto harness = harness_.lock()) context_.viewMaster->closeView(*harness);
}

// The border that the art draws for it lies in the middle of the screen.
void ClipEventHandler::scaleAndPositionPopup() {
    clip_->x = clip_->y = 0;
    const stage::DisplayObject* border = clips::FindChild::byName("border", clip());
    if (!border && movesByFrames()) border = clips::FindChild::byName("popup", clip());
    const stage::Rect box = (border ? border : clip())->bounds(*clipContainer_);
    const stage::Point middle = clipContainer_->toLocal({context_.stage->stageWidth() / 2, context_.stage->stageHeight() / 2});
    clip_->x = std::trunc(middle.x - box.x - (box.width - getXOffset()) / 2);
    clip_->y = std::trunc(middle.y - box.y - box.height / 2);
    clip_->alpha = 1;
}

// Popups move also while the game is paused, and one list moves them at a time.
std::shared_ptr<reel::AnimList> ClipEventHandler::makeSlide() {
    if (slide_) slide_->destroy(this);
    slide_ = context_.pauseAnimControl->attachAnimList(this, clip_, true);
    if (const auto harness = harness_.lock()) harness->registerAnimList(slide_);
    return slide_;
}

// The game below darkens and lightens as the popup comes and goes. Over another popup it is dark already: their scrims change places.
void ClipEventHandler::fadeScrim(double from, double to, std::int64_t wait) const {
    const auto harness = harness_.lock();
    const auto scrim = harness ? context_.viewMaster->scrimOf(*harness) : nullptr;
    if (!scrim || description_.scrim <= 0) return;
    const Pace pace(context_);
    const auto fade = [&](const std::shared_ptr<stage::Container>& one, double begin, double end) {
        one->alpha = begin;
        const auto list = context_.pauseAnimControl->attachAnimList(this, one, true);
        harness->registerAnimList(list);
        reel::Fade::make(*list, begin, end, {.wait = wait, .dur = 200});
    };
    fade(scrim, from, to);
    if (const auto below = context_.viewMaster->scrimBelow(scrim)) fade(below, 1 - from, 1 - to);
}

bool ClipEventHandler::movesByFrames() const {
    return clip_->hasFrameLabel("in") && clip_->hasFrameLabel("still") && clip_->hasFrameLabel("out");
}

// The parts "mask0", "mask1" and on go along, frame by frame.
void ClipEventHandler::playFrames(reel::AnimList& list, const char* label, const reel::StepOptions& options) const {
    const auto play = reel::MovieClipAnim::make(list, clip_, label, options);
    for (int i = 0;; ++i) {
        const std::string name = "mask" + std::to_string(i);
        auto* const mask = clips::FindChild::byName<stage::Clip>(name, clip());
        if (!mask) return;
        if (mask->totalFrames() == clip_->totalFrames())
            play->addChildMovieClip(std::static_pointer_cast<stage::Clip>(mask->shared()));
        else
            context_.log->warning(".playFrames: " + name + " is not as long as " + description_.clip, this);
    }
}

std::shared_ptr<reel::AnimList> ClipEventHandler::slideIn(std::int64_t fadeDuration) {
    const auto list = makeSlide();
    if (movesByFrames()) {
        playFrames(*list, "in", {.block = true});
        playFrames(*list, "still", {.loop = true});
        clip_->gotoAndStop("in");
        return list;
    }
    const Pace pace(context_);
    const double x = clip_->x, y = clip_->y;
    clip_->y -= clip_->height();
    clip_->alpha = 0;
    reel::Fade::make(*list, 0, 1, {.dur = fadeDuration});
    const struct {
        double below;
        std::int64_t dur;
    } bounces[] = {{0, 250}, {10, 100}, {0, 100}, {5, 100}};
    for (const auto& bounce : bounces) reel::Path::make(*list, {x, y + bounce.below}, {.dur = bounce.dur, .block = true});
    return list;
}

std::shared_ptr<reel::AnimList> ClipEventHandler::slideOut() {
    const bool isAnswer = !std::exchange(buttonClickEnabled_, false);
    enableClicks_.stop();
    if (std::exchange(leaving_, true)) return slide_;
    if (const auto harness = harness_.lock()) tapsBehind_.listen(*harness, isAnswer);
    fadeScrim(1, 0, 300);
    const auto list = makeSlide();
    if (movesByFrames()) {
        playFrames(*list, "out", {.block = true});
        return list;
    }
    if (const auto harness = harness_.lock()) harness->makeCloseSound = false;  // it is heard while the popup still leaves
    context_.clock->schedule([audio = context_.audio] { audio->play("snd_popup_dismissed"); }, 250);
    const Pace pace(context_);
    reel::Fade::make(*list, 1, 0, {.wait = 300, .dur = 200});
    reel::Path::make(*list, {clip_->x, clip_->y + 10}, {.dur = 150, .easing = reel::EASE_OUT, .block = true});
    reel::Path::make(*list, {clip_->x, -clip_->height() - 100}, {.dur = 400, .easing = reel::EASE_IN, .block = true});
    return list;
}

void ClipEventHandler::slideOutThenClose(base::Callback<void()> then) {
    afterClose(std::move(then));
    if (isOpen())
        reel::TaskAnim::make(*slideOut())->addTask(base::on<&ClipEventHandler::close>(this));
    else
        callWaiting();
}

void ClipEventHandler::afterClose(base::Callback<void()> then) {
    if (then) afterClose_.push_back(std::move(then));
}

void ClipEventHandler::callWaiting() {
    for (auto& then : std::exchange(afterClose_, {})) context_.clock->schedule(std::move(then), 0);
}

bool ClipEventHandler::selectItem(std::string_view name) {
    if (!isOpen() || !buttonClickEnabled_) return false;
    buttonClickEnabled_ = false;
    enableClicks_ = context_.platform->timers->after(betweenTaps, base::on<&ClipEventHandler::enableClicks>(this));
    if (name == "btn_close") pauseBtnAnim_ = false;
    context_.audio->play("snd_click_generic");
    if (auto* const button = clips::FindChild::byName<stage::Clip>(name, clip()); button && !control_.isTab(*button)) pressButton(*button);
    if (!pressOwnButton(name)) context_.addClue(std::string(name) + "_click");
    return true;
}

void ClipEventHandler::countAsNew() {
    cameAt_ = context_.platform->time->sinceStart();
    noticedAt_ = cameAt_ + toNotice;
}

bool ClipEventHandler::isNoticed() const { return !context_.stage->isLatePress() && context_.platform->time->sinceStart() >= noticedAt_; }

// A lesson lets only those taps through that it wants, and takes them as done.
bool ClipEventHandler::isMeant(const stage::DisplayObject& tapped) const {
    return isNoticed() || !costs(tapped) || context_.nativeShell->game.isTutorialShowing();
}

double ClipEventHandler::clarity(const stage::DisplayObject& button) const {
    constexpr double faint = 0.3, rise = 150;
    if (!mayCost(button) || context_.nativeShell->game.isTutorialShowing()) return 1;
    const auto left = static_cast<double>(noticedAt_ - context_.platform->time->sinceStart());
    return 1 - (1 - faint) * std::clamp(left / rise, 0.0, 1.0);
}

// A finger that goes on tapping hasn't seen the popup yet. But some are only in a hurry.
bool ClipEventHandler::passOver() {
    constexpr std::int64_t rest = 600, longest = 3000;
    noticedAt_ = std::max(noticedAt_, std::min(context_.platform->time->sinceStart() + rest, cameAt_ + longest));
    if (isOpen()) becomeBackKeyTarget();
    return false;
}

// Whoever taps anywhere still means what was there before.
void ClipEventHandler::tappedNowhere() {
    if (clipContainer_->visible && !context_.stage->isLatePress() && !isNoticed()) countAsNew();
}

void ClipEventHandler::highlightButton(stage::Clip& button, bool on) {
    if (!looksOff(button)) clips::showState(&button, on ? clips::ButtonState::over : clips::ButtonState::up);
}

void ClipEventHandler::pressButton(stage::Clip& button) {
    if (looksOff(button)) return;
    releaseButton();  // another one, by the other thumb
    clips::showState(&button, clips::ButtonState::down);
    pressed_ = std::static_pointer_cast<stage::Clip>(button.shared());
}

void ClipEventHandler::releaseButton() {
    if (const auto button = pressed_.lock(); button && button->stage())
        highlightButton(*button, context_.viewMaster->mouseOverBtn == button->name);
    pressed_.reset();
}

// The back key lets go of a popup, also when it came right after a tap and closed nothing.
void ClipEventHandler::enableClicks() {
    buttonClickEnabled_ = true;
    releaseButton();
    if (isVisible() && !base::has(context_.viewMaster->popupInstances(), this)) becomeBackKeyTarget();
    control_.tapWaiting();
}

void ClipEventHandler::selectItemObj(stage::DisplayObject&) { context_.audio->play("snd_click_generic"); }
void ClipEventHandler::selectRowData(const content::BaseVO&, stage::DisplayObject&) { context_.audio->play("snd_click_generic"); }
void ClipEventHandler::highlightItem(std::string_view, bool) { context_.audio->play("snd_ui_over"); }

}  // namespace screens
