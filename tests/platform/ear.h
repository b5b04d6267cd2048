#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "platform/platform.h"
#include "platform/sound.h"

namespace platform {

// Knows the music that plays by its length.
struct Ear : Sound {
    explicit Ear(std::unique_ptr<Sound> source) : sound(std::move(source)) {}
    static const Ear& listenTo(Platform& platform) {
        return static_cast<const Ear&>(*(platform.sound = std::make_unique<Ear>(std::move(platform.sound))));
    }
    double music() const { return channel && channel->playing() ? length : 0; }

    std::shared_ptr<SoundData> load(std::string bytes, std::string_view name, bool stream) override {
        return sound->load(std::move(bytes), name, stream);
    }
    std::shared_ptr<SoundChannel> play(const std::shared_ptr<SoundData>& data, double from, int rounds, double volume,
                                       double pan) override {
        const auto started = sound->play(data, from, rounds, volume, pan);
        if (rounds > 1) channel = started, length = data->length();
        return started;
    }
    void setVolume(double volume) override { sound->setVolume(volume); }
    void setPan(double pan) override { sound->setPan(pan); }
    void stopAll() override { sound->stopAll(); }
    void pause(bool paused) override { sound->pause(paused); }
    void run() override { sound->run(); }

    std::unique_ptr<Sound> sound;
    std::shared_ptr<SoundChannel> channel;
    double length = 0;
};

}  // namespace platform
