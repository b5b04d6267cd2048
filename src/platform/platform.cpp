#include "platform/platform.h"

#include "base/log.h"
#include "platform/dialogs.h"
#include "platform/window.h"

namespace platform {

std::unique_ptr<Platform> Platform::headless(std::uint64_t seed, std::filesystem::path package) {
    auto platform = std::make_unique<Platform>();
    platform->time = std::make_unique<base::SteppedTime>();
    const base::TimeSource& time = *platform->time;
    platform->random = std::make_unique<base::Random>(seed);
    platform->application = std::make_unique<HeadlessApplication>(time);
    platform->timers = std::make_unique<Timers>(time);
    platform->http = std::make_unique<Http>(time);
    platform->files = Files::forThisRun(std::move(package));
    platform->stores = Stores::inMemory();
    platform->sound = Sound::silent(time);
    platform->dialogs = std::make_unique<DialogQueue>(*platform->timers);
    platform->stage = stage::Stage::make();
    return platform;
}

void Platform::turn(double milliseconds) {
    timers->run();
    http->run();
    if (window) window->takeInput();
    base::guard("frame", [&] { stage->advance(milliseconds); });
}

void Platform::step(std::int64_t milliseconds) {
    auto& clock = dynamic_cast<base::SteppedTime&>(*time);
    const std::int64_t end = clock.sinceStart() + milliseconds;
    while (clock.sinceStart() < end) {
        // The time starts at 1, and the n-th frame ends n sixtieths of a second later.
        const std::int64_t passed = clock.sinceStart() - 1;
        const std::int64_t nextFrame = 1 + ((passed * 60 + 59) / 1000 + 1) * 1000 / 60;
        const std::int64_t length = std::min(nextFrame, end) - clock.sinceStart();
        clock.step(length);
        turn(static_cast<double>(length));
    }
}

}  // namespace platform
