#include "platform/sound.h"

#include "platform/mixer.h"

namespace platform {
namespace {

class SilentSound : public Mixer {
public:
    explicit SilentSound(const base::TimeSource& time) : Mixer(false), time_(time), heard_(now()) {}
    void run() override {
        pass(static_cast<std::size_t>(now() - heard_));
        heard_ = now();
        Mixer::run();
    }

private:
    std::int64_t now() const { return time_.sinceStart() * soundRate / 1000; }

    const base::TimeSource& time_;
    std::int64_t heard_;  // frames
};

}  // namespace

std::unique_ptr<Sound> Sound::silent(const base::TimeSource& time) { return std::make_unique<SilentSound>(time); }

}  // namespace platform
