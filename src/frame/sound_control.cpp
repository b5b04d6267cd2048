#include "frame/sound_control.h"

#include <algorithm>
#include <utility>

#include "assets/asset_loader.h"
#include "base/numbers.h"
#include "base/text.h"
#include "frame/interfaces.h"
#include "frame/system_context.h"

namespace frame {
namespace {

constexpr int mostRetries = 3, forEver = 999999;
constexpr std::int64_t retryPause = 5000;
constexpr double usualVolume = 0.5;

}  // namespace

SoundControl::SoundControl(SystemContext& context, ISounds& sounds) : context_(context), sounds_(sounds) { setVolume(usualVolume); }

SoundControl::Channel SoundControl::resume(std::string_view key, int loops, double position) {
    if (context_.soundsMuted) return nullptr;
    const auto sound = sounds_.getSound(key);
    if (!sound) {
        if (!sounds_.isComing(key)) context_.log->warning(".play: cannot find " + std::string(key), this);
        return nullptr;
    }
    const Channel channel = context_.platform->sound->play(sound, position, std::max(1, loops));
    if (channel && showSounds) context_.log->info(".play: " + std::string(key), this);
    return channel;
}

std::string SoundControl::inTurn(std::string_view key) {
    constexpr std::int64_t soon = 2000;
    const std::int64_t now = context_.platform->time->sinceStart();
    auto& [last, number] = turns_.try_emplace(std::string(key), Turn{now - soon, 1}).first->second;
    number = now - std::exchange(last, now) < soon ? number + 1 : 1;
    std::string next = std::string(key) + "_" + std::to_string(number);
    if (number > 1 && sounds_.getSound(next)) return next;
    number = 1;
    return std::string(key);
}

double SoundControl::getSoundLength(std::string_view key) const {
    const auto sound = context_.soundsMuted ? nullptr : sounds_.getSound(key);
    return sound ? sound->length() : -1;
}

void SoundControl::streamMusic(std::string_view key) {
    music_ = key;
    retries_ = 0;
    stopStreamingMusic();
    load();
}

void SoundControl::stopStreamingMusic() {
    loading_.reset();
    retry_.stop();
    if (channel_) channel_->stop();
    channel_.reset();
}

void SoundControl::stopAll() {
    stopStreamingMusic();
    context_.platform->sound->stopAll();
}

void SoundControl::setVolume(double volume) { context_.platform->sound->setVolume(volume); }
void SoundControl::setPan(double pan) { context_.platform->sound->setPan(pan); }

void SoundControl::load() {
    address_ = context_.musicMuted ? std::string() : sounds_.getSoundUrl(music_);
    if (address_.empty()) return;
    if (base::contains(address_, "://")) {
        loading_ = context_.platform->http->send({.address = address_}, base::on<&SoundControl::loaded>(this));
    } else {
        const auto wanted = std::make_shared<base::Object>();
        loading_ = wanted;
        context_.assetLoader->load({.type = assets::TYPE_MUSIC, .key = music_, .url = address_},
                                   base::guarded(wanted.get(), [this](const assets::LoadItem& item) { playMusic(item.sound); }));
    }
}

void SoundControl::loaded(const platform::HttpAnswer& answer) {
    if (answer) return playMusic(context_.platform->sound->load(answer.body, address_, true));
    context_.log->warning("StreamError " + base::numberToText(std::int64_t{answer.status}) + ": Unable to play sound -> " + address_ +
                          "; Retry #" + base::numberToText(std::int64_t{retries_}));
    if (++retries_ <= mostRetries) retry_ = context_.platform->timers->after(retryPause, base::on<&SoundControl::load>(this));
}

void SoundControl::playMusic(const std::shared_ptr<platform::SoundData>& sound) {
    if (sound) channel_ = context_.platform->sound->play(sound, 0, forEver);
}

}  // namespace frame
