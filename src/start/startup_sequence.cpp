#include "start/startup_sequence.h"

#include <algorithm>

#include "base/log.h"
#include "frame/mobile_context.h"
#include "frame/native_dialog_manager.h"
#include "frame/system_context.h"
#include "platform/database.h"
#include "platform/pictures.h"
#include "reel/anim_control.h"
#include "reel/tweens.h"
#include "stage/library.h"
#include "start/client_version.h"

namespace start {
namespace {

constexpr std::int64_t patience = 20000;

}  // namespace

StartupSequence::StartupSequence(frame::SystemContext& context) : context_(context) {}
StartupSequence::~StartupSequence() { takeBoxBack(); }

void StartupSequence::startSequence(const std::vector<frame::TaskSequence::Task>& steps) {
    for (const frame::TaskSequence::Task& step : steps) context_.startupTasks->addTask([this, step] { begin(step); });
    context_.startupTasks->start([this] {
        step_ = nullptr;
        patience_.stop();
        takeBoxBack();
    });
}

void StartupSequence::restartSequence(const std::vector<frame::TaskSequence::Task>& steps) {
    context_.startupTasks->destroy();
    context_.startupTasks = frame::TaskSequence::make(context_.stage);
    startSequence(steps);
}

void StartupSequence::begin(frame::TaskSequence::Task step) {
    step_ = step;
    told_ = false;
    takeBoxBack();  // the step before has succeeded after all
    progress();
    attempt(step);
}

void StartupSequence::attempt(const frame::TaskSequence::Task& part) {
    const auto failed = [this](const std::exception& error, std::string_view dialog) {
        context_.startupTasks->forgetCompletions();
        fail(error.what(), dialog);
    };
    try {
        part();
    } catch (const platform::DatabaseError& error) {
        failed(error, error.diskFull ? "cant_save" : "cant_open");
    } catch (const std::exception& error) {
        failed(error, "missing_files");
    }
}

frame::TaskSequence::Task StartupSequence::needed(frame::TaskSequence::Task part) {
    return [this, part = std::move(part)] { attempt(part); };
}

void StartupSequence::progress() {
    if (step_) patience_ = context_.platform->timers->after(patience, base::on<&StartupSequence::noSignOfLife>(this));
}

void StartupSequence::waitForPlayer() {
    hideLoaderMc();
    patience_.stop();
}

void StartupSequence::noSignOfLife() {
    // Somebody has told the player already, or he reads.
    if (context_.platform->dialogs->current() || context_.introStoryLayer->childCount() > 0)
        progress();
    else
        fail("nothing has happened for 20 seconds");
}

void StartupSequence::fail(const std::string& problem, std::string_view dialog) {
    showErrorLog(problem, this, {}, context_.log);
    patience_.stop();
    if (!step_ || std::exchange(told_, true)) return;
    platform::Dialog box = context_.mobileContext->nativeDialogManager->dialog(dialog);
    box.answered = base::on<&StartupSequence::retry>(this);
    context_.platform->dialogs->show(std::move(box));
}

void StartupSequence::takeBoxBack() { context_.platform->dialogs->withdraw(base::on<&StartupSequence::retry>(this)); }

std::string StartupSequence::art(const std::string& name) const {
    const std::string file = context_.mobileDeployPath + name;
    if (auto bytes = context_.platform->files->read(platform::Folder::package, file)) return *bytes;
    throw stage::ArtError(file + " is missing");
}

std::shared_ptr<stage::Bitmap> StartupSequence::picture() {
    constexpr const char* file = "images/img_load_screen.png";
    if (!picture_) picture_ = platform::readPicture(*context_.platform->files, context_.mobileDeployPath + file, art(file), 1);
    const auto picture = stage::Bitmap::make(picture_);
    const double width = context_.stage->stageWidth(), height = context_.stage->stageHeight();
    picture->scaleX = picture->scaleY = std::max(width / picture->width(), height / picture->height());
    picture->x = (width - picture->width()) / 2;
    picture->y = (height - picture->height()) / 2;
    return picture;
}

void StartupSequence::initLoadBar() {
    constexpr const char* file = "art/main/load_screen.art";
    const auto logo = picture();
    hideLogo();
    hideLoaderMc();
    showProgress = true;
    context_.logo = logo;
    context_.loaderMc = stage::Library::read(art(file), file)->instance("load_bar");
    context_.loaderMc->x = context_.stage->stageWidth() / 2;
    context_.loaderMc->y = context_.stage->stageHeight() / 2;
    context_.introLayer->addChild(context_.logo);
    context_.introLayer->mouseEnabled = true;  // nobody taps what comes below it
    context_.introLayer->addChild(context_.loaderMc);
}

void StartupSequence::incLoader(int percent) {
    updateLoaderMc(lastPercent_ + (percent ? percent : context_.platform->random->randomValue(1, 10)));
}

void StartupSequence::updateLoaderMc(int percent) {
    progress();
    if (!showProgress) return;
    minPercent = std::max(minPercent, percent);
    if (!isStartupSequenceShowing()) return;
    lastPercent_ = context_.loadPercent = minPercent;
    context_.loaderMc->gotoAndStop(std::clamp(minPercent, 1, 99));
}

void StartupSequence::hideLoaderMc() {
    if (!context_.loaderMc) return;
    fadeOut(std::exchange(context_.loaderMc, nullptr));
    showProgress = false;
}

void StartupSequence::hideLogo() {
    picture_ = {};
    context_.introLayer->mouseEnabled = false;
    if (const auto logo = std::exchange(context_.logo, nullptr)) fadeOut(logo);
}

void StartupSequence::fadeOut(const std::shared_ptr<stage::DisplayObject>& picture) {
    reel::Fade::make(*context_.pauseAnimControl->attachAnimList(this, picture), 1, 0, {.dur = 400, .killDob = true});
}

bool StartupSequence::isStartupSequenceShowing() const { return context_.loaderMc != nullptr; }

void StartupSequence::showErrorLog(const std::string& message, const frame::Caller& target, const std::string& stack, frame::ILog* log) {
    const std::string line = ".showErrorLog: " + (stack.empty() ? message : stack);
    if (log)
        log->error(line, target);
    else
        base::Trace::write(base::LogLevel::error, line);
}

// The page of the web build tells what it has put together.
void StartupSequence::logVersion() const {
    if (!context_.webVersion) return context_.log->info(context_.appVersion);
    for (const auto& [words, parameter] : {std::pair{"client ver = ", "buildClientDistroVersion"},
                                           {"client requested version = ", "buildClientSrcVersionRequested"},
                                           {"asset version = ", "buildAssetsDistroVersion"},
                                           {"server version = ", "buildServerDistroVersion"}})
        context_.log->info(words + context_.parameters[parameter].text());
    for (const char* stamp : {ClientVersion::DATE_TIME, ClientVersion::GIT_VERSION, ClientVersion::SVN_VERSION}) context_.log->info(stamp);
}

}  // namespace start
