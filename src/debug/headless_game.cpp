/*
 * Starts the game on a headless platform and steps its time until the awaited event arrives.
 */
#include "debug/headless_game.h"

#include <stdexcept>

#include "hub/central_hub.h"

namespace debug {

// `platform` and `complaint_` are declared before `main_`, which uses both, and so outlive it.
HeadlessGame::HeadlessGame(std::uint64_t seed)
    : platform(platform::Platform::headless(seed)),
      main_(std::make_unique<start::MobileMain>(*platform,
                                                start::StartOptions{.complain = [this](std::string_view line) { complaint_ = line; }})) {
    hub::CentralHub::instance(hub::deviceBuild).log()->logLevel = hub::FormattedLogger::LOGLEVEL_WARN;  // nobody reads along
    waitFor("startup_finished");
}

void HeadlessGame::waitFor(const std::string& event) const {
    constexpr int longest = 60000;
    // Shared with the listener, which may still be registered after this method has thrown.
    const auto came = std::make_shared<bool>(false);
    main_->context.dispatcher->once(event, [came] { *came = true; });
    for (int waited = 0; !*came; waited += frame) {
        if (waited > longest) throw std::runtime_error("The game never came to \"" + event + "\". " + complaint_);
        step();
    }
}

}  // namespace debug
