#include "start/program.h"

#include "frame/log.h"

namespace start {

Program::Program(platform::Platform& platform, StartOptions options) : platform_(platform), options_(std::move(options)) {
    frame::Log::forgetEarlierRun(platform);
    platform.page->offer("reload", [this](const auto&) { return onReload(), base::Value(); });
    begin();
}

void Program::begin() {
    main_.reset();  // two of them would fight for the stage
    main_ = std::make_unique<MobileMain>(platform_, options_);
    context().topLayer->addEventListener(ReloadEvent::RELOAD, base::on<&Program::onReload>(this));
}

// Whoever asks for it is still at work, so it waits for the time between two frames.
void Program::onReload() { reload_ = platform_.timers->after(0, base::on<&Program::begin>(this)); }

}  // namespace start
