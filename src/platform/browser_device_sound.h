#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sound.h"

namespace platform {

// Each sound is handed to the browser, whose own thread mixes: it plays on while a frame takes long. What is busy, ended and
// where, is told by a silent twin that keeps the game's time.
class BrowserSound : public Sound {
public:
    explicit BrowserSound(const base::TimeSource& time);
    ~BrowserSound() override;

    std::shared_ptr<SoundData> load(std::string bytes, std::string_view name, bool stream) override;
    std::shared_ptr<SoundChannel> play(const std::shared_ptr<SoundData>& sound, double fromMilliseconds, int rounds, double volume,
                                       double pan) override;
    void setVolume(double volume) override;
    void setPan(double pan) override;
    void stopAll() override;
    void pause(bool paused) override;
    void run() override;

private:
    struct Data;
    class Channel;
    struct Stream;

    std::unique_ptr<Sound> silent_;
    std::vector<Stream> streams_;
    bool paused_ = false;
};

}  // namespace platform
