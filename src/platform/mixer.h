#pragma once
#include <atomic>
#include <mutex>
#include <vector>

#include "platform/sound.h"
#include "platform/sound_file.h"

namespace platform {

// Mixes what plays. The sound device's own thread pulls it along with `mix`; without a device the game's time does with `pass`.
class Mixer : public Sound {
public:
    static constexpr std::size_t voices = 32, voicesOfOneSound = 4;
    static constexpr double moment = 50;  // milliseconds

    explicit Mixer(bool audible = true) : audible_(audible) {}

    // Without a name a damaged one isn't told in the log, so that other threads may load, too.
    std::shared_ptr<SoundData> load(std::string bytes, std::string_view name, bool stream) override;
    std::shared_ptr<SoundChannel> play(const std::shared_ptr<SoundData>& sound, double fromMilliseconds, int rounds, double volume,
                                       double pan) override;
    void setVolume(double volume) override { volume_ = static_cast<float>(volume); }
    void setPan(double pan) override { pan_ = static_cast<float>(pan); }
    void silence(bool silent) { silent_ = silent; }  // by a switch of the device: all plays on, unheard
    void stopAll() override;
    void pause(bool paused) override { paused_ = paused; }
    void run() override;

    void mix(float* out, std::size_t frames);  // left and right in turn; overwrites what was there
    void pass(std::size_t frames);             // the same time, and nobody listens
    void readAhead();                          // decodes the next second of what is streamed; never in two threads at once

private:
    class Voice;

    const bool audible_;
    std::atomic<float> volume_ = 1, pan_ = 0;
    std::atomic<bool> paused_ = false, silent_ = false;
    // Held for moments only: the sound device's thread waits for it. That thread neither adds to the list nor takes from it.
    std::mutex lock_;
    std::vector<std::shared_ptr<Voice>> playing_;
};

}  // namespace platform
