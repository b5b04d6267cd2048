/*
 * Plays what the mixer produces through SDL, with two threads beside the game's own. SDL's audio
 * thread asks for each block of samples, while a decoder thread reads ahead so that the mix
 * needn't wait for it. Where no device opens, the caller gets a silent sound instead and the log
 * says why.
 */
#include <SDL.h>

#include <chrono>
#include <condition_variable>
#include <thread>

#include "base/log.h"
#include "platform/mixer.h"

namespace platform {
namespace {

class DeviceSound : public Mixer {
public:
    DeviceSound() {
        if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return;
        // To open one all the same would fill the terminal with complaints of the sound system.
        if (SDL_GetNumAudioDevices(0) == 0) {
            // Sets the reason that `Sound::device` logs.
            SDL_SetError("no sound device was found");
            return;
        }
        SDL_AudioSpec spec{};
        spec.freq = soundRate;
        spec.format = AUDIO_F32SYS;
        spec.channels = 2;
        spec.samples = 512;  // a tap is heard after 12 ms
        // The callback casts back to `Mixer*`, so exactly that pointer type must go in.
        spec.userdata = static_cast<Mixer*>(this);
        spec.callback = [](void* mixer, Uint8* out, int size) {
            // From bytes to stereo frames: 4096 / 4 / 2 = 512.
            static_cast<Mixer*>(mixer)->mix(reinterpret_cast<float*>(out), static_cast<std::size_t>(size) / sizeof(float) / 2);
        };
        device_ = SDL_OpenAudioDevice(nullptr, 0, &spec, nullptr, 0);
        if (device_ == 0) return;
        decoder_ = std::jthread([this](const std::stop_token& ending) {
            std::mutex mutex;
            std::condition_variable_any wake;
            std::unique_lock lock(mutex);
            while (!ending.stop_requested()) {
                readAhead();
                // The predicate is never true, so only the 100 ms or a stop request end the wait.
                wake.wait_for(lock, ending, std::chrono::milliseconds(100), [] { return false; });
            }
        });
        SDL_PauseAudioDevice(device_, 0);
    }
    ~DeviceSound() override {
        if (device_ != 0) SDL_CloseAudioDevice(device_);  // waits for a mix that is under way
        // Assigning an empty thread stops and joins the old one, so `readAhead` is over before the
        // mixer part of this object is destroyed.
        decoder_ = {};
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }
    bool works() const { return device_ != 0; }

private:
    SDL_AudioDeviceID device_ = 0;
    std::jthread decoder_;
};

}  // namespace

std::unique_ptr<Sound> Sound::device(const base::TimeSource& time) {
    auto sound = std::make_unique<DeviceSound>();
    if (sound->works()) return sound;
    base::Trace::write(base::LogLevel::info, std::string("The game plays without sound: ") + SDL_GetError());
    return silent(time);
}

}  // namespace platform
