#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "base/time_source.h"

namespace platform {

// A decoded or streamed sound; shared by all channels that play it.
class SoundData {
public:
    virtual ~SoundData() = default;
    virtual double length() const = 0;  // milliseconds
};

// One sound that is playing. It plays on when nobody holds the channel.
class SoundChannel {
public:
    virtual ~SoundChannel() = default;
    virtual void stop() = 0;
    virtual bool playing() const = 0;
    virtual double position() const = 0;        // milliseconds from the sound's start, within its current round
    virtual void setVolume(double volume) = 0;  // 0 to 1
    virtual void setPan(double pan) = 0;        // -1 left, 1 right
};

class Sound {
public:
    virtual ~Sound() = default;

    // Reads a sound by its content, whatever the file is called. Null, with one line in the log, when it is damaged. Music is
    // decoded while it plays.
    virtual std::shared_ptr<SoundData> load(std::string bytes, std::string_view name, bool stream = false) = 0;
    // Null when all voices are busy, this sound already has as many as it may have, or it has begun only a moment ago.
    virtual std::shared_ptr<SoundChannel> play(const std::shared_ptr<SoundData>& sound, double fromMilliseconds = 0, int rounds = 1,
                                               double volume = 1, double pan = 0) = 0;
    virtual void setVolume(double volume) = 0;  // of everything
    virtual void setPan(double pan) = 0;        // of everything
    virtual void stopAll() = 0;
    virtual void pause(bool paused) = 0;
    virtual void run() = 0;  // once each turn

    // The second where there is no sound device, with one line in the log.
    static std::unique_ptr<Sound> device(const base::TimeSource& time);
    static std::unique_ptr<Sound> silent(const base::TimeSource& time);  // channels keep the game's time and make no noise
};

}  // namespace platform
