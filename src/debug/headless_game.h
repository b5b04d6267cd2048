#pragma once
#include <cstdint>
#include <memory>
#include <string>

#include "platform/platform.h"
#include "start/mobile_main.h"

namespace debug {

// The whole game without a display and in stepped time, at its first screen: for tools and measurements.
class HeadlessGame {
public:
    static constexpr int frame = 17;  // milliseconds

    explicit HeadlessGame(std::uint64_t seed = 1);

    game::CorvaneContext& world() const { return *main_->context.gameContext; }
    void step(int milliseconds = frame) const { platform->step(milliseconds); }
    // Lets time pass until the event comes. When it doesn't within a minute, it throws what the game has complained about.
    void waitFor(const std::string& event) const;

    const std::unique_ptr<platform::Platform> platform;

private:
    std::string complaint_;  // the last one
    std::unique_ptr<start::MobileMain> main_;
};

}  // namespace debug
