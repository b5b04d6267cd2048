#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "base/object.h"
#include "platform/http.h"
#include "platform/sound.h"
#include "platform/timers.h"

namespace frame {

class ISounds;
class SystemContext;

// Plays sounds by key, and one piece of music at a time. Both obey the player's choices in the context; who mutes the music while
// it plays also stops it.
class SoundControl : public base::Object {
public:
    using Channel = std::shared_ptr<platform::SoundChannel>;

    SoundControl(SystemContext& context, ISounds& sounds);
    ~SoundControl() override { stopAll(); }

    // Null when sounds are muted, when there is none of this key or it is still on its way, and when all channels are busy. One that
    // comes again within two seconds takes turns with KEY_2, KEY_3 and on, where there are such.
    Channel play(std::string_view key, int loops = 0) { return resume(inTurn(key), loops, 0); }
    Channel resume(std::string_view key, int loops = 0, double position = 0);
    double getSoundLength(std::string_view key) const;  // milliseconds; -1 when nothing would be heard

    void streamMusic(std::string_view key);  // from its beginning, again and again
    void stopStreamingMusic();
    void stopAll();

    void setVolume(double volume);  // of everything
    void setPan(double pan);

    bool showSounds = false;  // writes each sound into the log

private:
    struct Turn {
        std::int64_t last;
        int number;
    };
    std::string inTurn(std::string_view key);
    void load();
    void loaded(const platform::HttpAnswer& answer);
    void playMusic(const std::shared_ptr<platform::SoundData>& sound);

    SystemContext& context_;
    ISounds& sounds_;
    std::string music_, address_;
    int retries_ = 0;
    std::map<std::string, Turn, std::less<>> turns_;
    Channel channel_;
    // What is on its way to the current music. Each ends with it, so that nothing starts later than it should.
    std::shared_ptr<const void> loading_;
    platform::Timers::Timer retry_;
};

}  // namespace frame
