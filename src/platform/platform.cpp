#include "platform/platform.h"

#include "base/log.h"
#include "platform/dialogs.h"
#include "platform/window.h"

namespace platform {
namespace {

std::unique_ptr<Platform> assemble(std::unique_ptr<base::TimeSource> time, std::uint64_t seed, std::unique_ptr<Files> files,
                                   std::unique_ptr<Stores> stores) {
    auto platform = std::make_unique<Platform>();
    platform->random = std::make_unique<base::Random>(seed);
    platform->secureRandomBytes = [random = base::Random(seed)](std::size_t count) mutable {
        std::string bytes(count, '\0');
        for (char& byte : bytes) byte = static_cast<char>(random.randomValue(0, 255));
        return bytes;
    };
    platform->application = std::make_unique<HeadlessApplication>(*time);
    platform->timers = std::make_unique<Timers>(*time);
    platform->deviceTimers = std::make_unique<Timers>(*time, &base::TimeSource::sinceStartWithSleep);
    platform->http = std::make_unique<Http>(*time);
    platform->files = std::move(files);
    platform->stores = std::move(stores);
    platform->sound = Sound::silent(*time);
    platform->dialogs = std::make_unique<DialogQueue>(*platform->timers);
    platform->stage = stage::Stage::make();
    platform->dialogView = std::make_shared<DialogView>(*platform);
    platform->time = std::move(time);
    return platform;
}

}  // namespace

std::unique_ptr<Platform> Platform::headless(std::uint64_t seed, std::filesystem::path package) {
    return assemble(std::make_unique<base::SteppedTime>(), seed, Files::forThisRun(std::move(package)), Stores::inMemory());
}

std::unique_ptr<Platform> Platform::headlessAgain(std::unique_ptr<Platform> before, std::uint64_t seed) {
    auto time = std::make_unique<base::SteppedTime>(before->time->sinceEpoch() + 1000);
    auto platform = assemble(std::move(time), seed, std::move(before->files), before->stores->openedAgain());
    platform->device = before->device;
    return platform;
}

std::shared_ptr<stage::Stage> Platform::listener(stage::Point point) const {
    const std::shared_ptr<stage::Stage> listener = above.listener(stage, point);
    listener->fingers = device.touchType == "finger";
    return listener;
}

void Platform::turn(double milliseconds) {
    const Stores::Together together(*stores);
    const bool away = !application->inForeground();
    const bool rests = away && device.isPhone() && !application->quitAsked();
    time->rest(rests);
    sound->pause(away);
    sound->run();
    deviceTimers->run();
    if (!rests) {
        timers->run();
        stores->keep();  // before any of it leaves the device
        http->run();
    }
    if (window) window->takeInput();
    above.advance(milliseconds);
    if (!rests) base::guard("frame", [&] { stage->advance(milliseconds); });
}

void Platform::step(std::int64_t milliseconds) {
    auto& clock = dynamic_cast<base::SteppedTime&>(*time);
    const std::int64_t end = clock.sinceStartWithSleep() + milliseconds;
    while (clock.sinceStartWithSleep() < end) {
        // The time starts at 1, and the n-th frame ends n sixtieths of a second later.
        const std::int64_t passed = clock.sinceStart() - 1;
        const std::int64_t untilNextFrame = ((passed * 60 + 59) / 1000 + 1) * 1000 / 60 - passed;
        const std::int64_t length = std::min(untilNextFrame, end - clock.sinceStartWithSleep());
        clock.step(length);
        turn(static_cast<double>(length));
    }
}

}  // namespace platform
