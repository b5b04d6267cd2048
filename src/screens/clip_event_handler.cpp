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
#include "stage/still.h"

namespace screens {
namespace {

constexpr std::int64_t staysDown = 300, untilBackKey = 500, untilAutoClick = 5000, untilSpinner = 100;  // milliseconds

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
    : Page(context), description_(std::move(description)), control_(context, *this) {}
ClipEventHandler::~ClipEventHandler() { close(); }

void ClipEventHandler::open() {
    leave();
    context_.viewMaster->showPopup(description_.id, base::on<&ClipEventHandler::initClip>(this), base::on<&ClipEventHandler::closed>(this),
                                   description_.scrim, description_.important);
}

void ClipEventHandler::initClip() {
    const auto harness = context_.systemContext.viewHarness;
    harness_ = harness;
    leaving_ = pauseBtnAnim_ = false;
    greets_ = context_.viewMaster->game.opensByItself();
    cameAt_ = newSince_ = notYet;
    late_ = context_.platform->timers->every(untilSpinner, base::on<&ClipEventHandler::showWaiting>(this));
    context_.systemContext.assetLoader->unpack({description_.clip});  // while its pictures are loaded, and it is being filled
    std::vector<std::string> pictures = getAssetList();
    std::erase_if(pictures, [this](const std::string& id) { return id.empty() || context_.assetHash->has(id); });
    if (pictures.empty()) return build(harness, false);
    const auto loaded = [this, opened = std::weak_ptr(harness)] {
        const auto harness = opened.lock();
        if (harness && harness == harness_.lock() && !base::guard(description_.id, [&] { build(harness, true); })) close();
    };
    context_.assetGroups->loadAssets(pictures, base::guarded(this, loaded));
}

// The spinner turns until it is there. Where the cross only closes it, he can do that already.
void ClipEventHandler::showWaiting() {
    if (context_.assetGroups->game.titleCoversMap()) return;
    late_.stop();
    const auto cross = std::ranges::find(buttons_, "btn_close", &PageButton::name);
    const bool canLeave = cross != buttons_.end() && !cross->action && !cross->shown;
    if (canLeave) becomeBackKeyTarget();
    spinner_.show(context_, {.limit = assets::SpinnerHold::noLimit,
                             .spinner = assets::Spinner::plain,
                             .leave = canLeave ? base::Callback<void()>([this] { slideOutThenClose(); }) : nullptr});
}

void ClipEventHandler::endWaiting() {
    late_.stop();
    spinner_.hide();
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
    darken(description_.slides && !isDark ? 0 : 1);
    armIdleHint();
    armAutoClick();
    backKey_ = context_.platform->timers->every(untilBackKey, base::on<&ClipEventHandler::becomeBackKeyTarget>(this));

    // It is built, and its scrim takes the taps. It shows as soon as it can be drawn without a hitch.
    clipContainer_->visible = false;
    const base::Callback<void()> ready = base::guarded(this, [this, opened = std::weak_ptr(harness)] {
        const auto harness = opened.lock();
        if (harness && harness == harness_.lock() && !base::guard(description_.id, [this] { comeIn(); })) close();
    });
    context_.systemContext.assetLoader->prepare(*clipContainer_, base::whenAllLetGo(ready), false);
}

void ClipEventHandler::comeIn() {
    if (leaving_) return;  // before anybody has seen it
    endWaiting();
    clipContainer_->visible = true;
    harness_.lock()->topLayer->counts = !isAllNew();
    cameAt_ = newSince_ = context_.platform->time->sinceStart();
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
    endWaiting();
    offered_ = false;
    backKey_.stop();
    release_.stop();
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

// The game below darkens as the popup comes. Over another popup it is dark already: their scrims change places.
void ClipEventHandler::darken(double from) const {
    const auto harness = harness_.lock();
    const auto scrim = harness ? context_.viewMaster->scrimOf(*harness) : nullptr;
    if (!scrim || description_.scrim <= 0) return;
    const Pace pace(context_);
    const auto fade = [&](const std::shared_ptr<stage::Container>& one, double begin, double end) {
        one->alpha = begin;
        const auto list = context_.pauseAnimControl->attachAnimList(this, one, true);
        harness->registerAnimList(list);
        reel::Fade::make(*list, begin, end, {.dur = 200});
    };
    fade(scrim, from, 1);
    if (const auto below = context_.viewMaster->scrimBelow(scrim)) fade(below, 1 - from, 0);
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

void ClipEventHandler::slideOutThenClose(base::Callback<void()> then) {
    afterClose(std::move(then));
    if (!isOpen()) return callWaiting();
    if (std::exchange(leaving_, true)) return;
    harness_.lock()->topLayer->counts = false;
    if (!hasCome() || !movesByFrames()) return void(context_.clock->schedule(base::on<&ClipEventHandler::leave>(this), 0));
    const auto list = makeSlide();
    playFrames(*list, "out", {.block = true});
    reel::TaskAnim::make(*list)->addTask(base::on<&ClipEventHandler::leave>(this));
}

// No tap comes between its end and what follows.
void ClipEventHandler::leave() {
    const auto harness = harness_.lock();
    if (!harness || !leaving_) return;
    if (clipContainer_ && clipContainer_->visible && clipContainer_->stage() && !movesByFrames()) showLeaving(*harness);
    const auto waiting = std::exchange(afterClose_, {});
    close();
    for (const auto& then : waiting) base::guard(description_.id, then);
}

// Over another popup, or else below the bars of the map: they can be tapped again.
void ClipEventHandler::showLeaving(clips::ControlHarness& harness) const {
    const auto scrim = context_.viewMaster->scrimOf(harness);
    const bool isOverPopup = context_.viewMaster->scrimBelow(scrim) != nullptr;
    const Pace pace(context_);
    const auto show = [&](const stage::DisplayObject& object) {
        const auto still = stage::makeStill(object);
        (isOverPopup ? *harness.topLayer->parent() : *context_.fxLayer).addChild(still);
        return context_.pauseAnimControl->attachAnimList(still.get(), still);
    };
    if (scrim && !isOverPopup) reel::Fade::make(*show(*scrim), 1, 0, {.dur = 200, .killDob = true});
    const auto list = show(*clip_);
    const double unit = list->dob->scaleX = list->dob->scaleY = clipContainer_->scaleY;
    reel::Fade::make(*list, 1, 0, {.wait = 300, .dur = 200});
    reel::Path::make(*list, {0, 10 * unit}, {.dur = 150, .easing = reel::EASE_OUT, .block = true});
    reel::Path::make(*list, {0, -(clip_->y + clip_->height() + 100) * unit}, {.dur = 400, .easing = reel::EASE_IN, .killDob = true});
    context_.viewMaster->pictureThatLeaves = list->dob;
    harness.makeCloseSound = false;  // it is heard while the picture still leaves
    context_.clock->schedule([audio = context_.audio] { audio->play("snd_popup_dismissed"); }, 250);
}

void ClipEventHandler::afterClose(base::Callback<void()> then) {
    if (then) afterClose_.push_back(std::move(then));
}

void ClipEventHandler::callWaiting() {
    for (auto& then : std::exchange(afterClose_, {})) context_.clock->schedule(std::move(then), 0);
}

bool ClipEventHandler::selectItem(std::string_view name) {
    if (!isVisible() || (countsLate(name) && !isNoticed())) return false;
    if (name == "btn_close") pauseBtnAnim_ = false;
    context_.audio->play("snd_click_generic");
    if (auto* const button = clips::FindChild::byName<stage::Clip>(name, clip()); button && !control_.isTab(*button)) {
        pressButton(*button);
        release_ = context_.platform->timers->after(staysDown, base::on<&ClipEventHandler::releaseButton>(this));
    }
    if (!pressOwnButton(name)) context_.addClue(std::string(name) + "_click");
    return true;
}

void ClipEventHandler::countAsNew(std::int64_t time) {
    if (isNoticed()) greets_ = false;  // the rest of it is known by now
    newSince_ = context_.platform->time->sinceStart() + time - stage::toNotice;
}
void ClipEventHandler::tappedTooSoon() {
    newSince_ = std::max(newSince_, context_.platform->time->sinceStart() + stage::toLookUp - stage::toNotice);
}
bool ClipEventHandler::isNoticed() const { return context_.platform->time->sinceStart() - newSince_ >= stage::toNotice; }

bool ClipEventHandler::givesWay() const { return offered_ && !isStill() && !context_.nativeShell->game.isTutorialShowing(); }

bool ClipEventHandler::isStill() const {
    constexpr std::int64_t comesIn = 200;
    return !description_.slides || context_.platform->time->sinceStart() - cameAt_ >= comesIn;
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

void ClipEventHandler::selectItemObj(stage::DisplayObject&) { context_.audio->play("snd_click_generic"); }
void ClipEventHandler::selectRowData(const content::BaseVO&, stage::DisplayObject&) { context_.audio->play("snd_click_generic"); }
void ClipEventHandler::highlightItem(std::string_view, bool) { context_.audio->play("snd_ui_over"); }

}  // namespace screens
