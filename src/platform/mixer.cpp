/*
 * Loads sounds, plays them as voices and adds these up into interleaved stereo. load decodes a
 * sound whole or keeps its file, which each voice then decodes for itself through a Stream. mix or
 * pass moves the voices on, and one that has ended stays in the list until run takes it out. mix
 * and readAhead walk the list under the lock; play, run, stopAll and pass read it without, which
 * holds only as long as they share the thread that changes it.
 */
#include "platform/mixer.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/log.h"

namespace platform {
namespace {

struct Samples : SoundData {
    double length() const override { return static_cast<double>(frameCount) * 1000 / soundRate; }

    std::size_t frameCount = 0;
    std::vector<SoundFrame> frames;            // all of them, or none:
    std::shared_ptr<const std::string> bytes;  // the file of a sound that is decoded while it plays
};

// What a decoder is ahead of the listener. One thread fills it, another one empties it.
class Stream {
public:
    // Each stream opens the file anew, so voices of one sound keep separate places in it.
    Stream(const Samples& sound, std::size_t from) : file_(SoundFile::open(sound.bytes)) {
        if (file_) file_->seek(from);
        fill(soundRate / 4);  // enough to start with at once
    }

    void fill(std::size_t atMost) {
        while (file_ && atMost > 0) {
            const std::size_t start = written_ % ring_.size();
            // Bounded by the free space, by the end of the ring and by what was asked for; the
            // loop goes round again for the part after the wrap.
            const std::size_t room = std::min({ring_.size() - (written_ - taken_), ring_.size() - start, atMost});
            const std::size_t count = room == 0 ? 0 : file_->read(&ring_[start], room, true);
            if (count == 0) return;
            // Raised only after the frames are in the ring, so the other thread never sees a place
            // that isn't filled yet.
            written_ += count;
            atMost -= count;
        }
    }
    // Gives only the piece up to the end of the ring: with 70000 written and 60000 taken, 10000
    // frames are ready, but 5536 come now and the rest on the next call.
    std::span<const SoundFrame> next() const {
        const std::size_t start = taken_ % ring_.size();
        return {&ring_[start], std::min(written_ - taken_, ring_.size() - start)};
    }
    void take(std::size_t frames) { taken_ += frames; }

private:
    std::unique_ptr<SoundFile> file_;
    std::vector<SoundFrame> ring_ = std::vector<SoundFrame>(1 << 16);
    // Both only grow; their difference is what lies ready, and the remainder by the size of the
    // ring is the place in it.
    std::atomic<std::size_t> written_ = 0, taken_ = 0;
};

struct Gain {
    // Panning only takes away from the far side: a pan of -0.5 gives left 1 and right 0.5, and in
    // the middle both are full.
    static Gain of(float volume, float pan) { return {volume * std::clamp(1 - pan, 0.0f, 1.0f), volume * std::clamp(1 + pan, 0.0f, 1.0f)}; }
    Gain operator*(Gain other) const { return {left * other.left, right * other.right}; }

    float left = 0, right = 0;
};

// A jump in loudness is heard as a click: it always takes up to four milliseconds.
float approach(float value, float target) {
    constexpr float step = 1 / (0.004f * soundRate);
    // Within one step of the target the whole difference is added, so a fade-out ends at exactly
    // 0, which Voice::mix tests for.
    return value + std::clamp(target - value, -step, step);
}

// Many voices at once get dense, never harsh.
float soften(float value) {
    constexpr float knee = 0.7f;
    // Up to 0.7 nothing changes; above it the curve bends towards 1 without passing it: 1.0
    // becomes about 0.93.
    const float over = std::abs(value) - knee;
    return over <= 0 ? value : std::copysign(knee + (1 - knee) * std::tanh(over / (1 - knee)), value);
}

}  // namespace

class Mixer::Voice : public SoundChannel {
public:
    Voice(std::shared_ptr<const Samples> sound, std::size_t from, int rounds, double volume, double pan, bool audible)
        : sound_(std::move(sound)), position_(from), rounds_(rounds) {
        setVolume(volume);
        setPan(pan);
        // Without a listener nothing is decoded, and the voice only keeps time.
        if (audible && sound_->frames.empty()) stream_ = std::make_unique<Stream>(*sound_, from);
    }

    // Only a mark: mix fades the voice out before it sets ended_, so stopped voices stay in the
    // list a little longer.
    void stop() override { stopped_ = true; }
    bool playing() const override { return !stopped_ && !ended_; }
    double position() const override { return static_cast<double>(position_) * 1000 / soundRate; }
    void setVolume(double volume) override { volume_ = static_cast<float>(volume); }
    void setPan(double pan) override { pan_ = static_cast<float>(pan); }

    bool plays(const SoundData* sound) const { return sound_.get() == sound && playing(); }
    bool ended() const { return ended_; }
    bool streamed() const { return stream_ && !ended_; }
    void readAhead() { stream_->fill(soundRate); }

    void mix(float* out, std::size_t frames, Gain master, bool paused) {
        const Gain target = stopped_ || paused ? Gain{} : Gain::of(volume_, pan_) * master;
        while (frames > 0 && !ended_) {
            const bool silent = gain_.left == 0 && gain_.right == 0;
            if (silent && stopped_) ended_ = true;
            // A stopped or paused voice halts only when its fade is over. One with volume 0 goes
            // on in silence and keeps its place in time.
            if (silent && (stopped_ || paused)) return;
            const std::span<const SoundFrame> next = stream_ ? stream_->next() : std::span(sound_->frames).subspan(position_);
            // Never reaches beyond the end of the sound, so that advance meets frameCount exactly
            // and can count the round.
            const std::size_t count = std::min({frames, next.size(), sound_->frameCount - position_});
            if (count == 0) return;  // the decoder is late: better a pause than a jump
            for (const SoundFrame& frame : next.first(count)) {
                gain_ = {approach(gain_.left, target.left), approach(gain_.right, target.right)};
                *out++ += static_cast<float>(frame.left) / 32768 * gain_.left;
                *out++ += static_cast<float>(frame.right) / 32768 * gain_.right;
            }
            // Given back only after mixing, because the decoder may write over frames that have
            // been taken.
            if (stream_) stream_->take(count);
            advance(count);
            frames -= count;
        }
    }
    // Moves the voice on without making sound; with nothing to fade, a stopped one ends at once.
    void pass(std::size_t frames) {
        if (stopped_) ended_ = true;
        while (frames > 0 && !ended_) {
            const std::size_t count = std::min(frames, sound_->frameCount - position_);
            advance(count);
            frames -= count;
        }
    }

private:
    void advance(std::size_t frames) {
        const std::size_t position = position_ + frames;
        // Rounds count down at the end of the sound: with 2, the first end leaves 1 and starts
        // over, the second leaves 0 and ends the voice.
        if (position == sound_->frameCount && --rounds_ <= 0) ended_ = true;
        position_ = position == sound_->frameCount ? 0 : position;
    }

    const std::shared_ptr<const Samples> sound_;
    std::unique_ptr<Stream> stream_;
    std::atomic<bool> stopped_ = false, ended_ = false;
    std::atomic<float> volume_ = 1, pan_ = 0;
    std::atomic<std::size_t> position_;
    // Of the thread that mixes:
    int rounds_;
    Gain gain_;
};

std::shared_ptr<SoundData> Mixer::load(std::string bytes, std::string_view name, bool stream) {
    auto sound = std::make_shared<Samples>();
    sound->bytes = std::make_shared<const std::string>(std::move(bytes));
    const std::unique_ptr<SoundFile> file = SoundFile::open(sound->bytes);
    const auto damaged = [&] {
        if (!name.empty())
            base::Trace::write(base::LogLevel::warning, "The sound " + std::string(name) + " is damaged, or no sound at all.");
        return nullptr;
    };
    if (!file) return damaged();
    sound->frameCount = file->length();
    // A sound that is streamed, or that nobody will hear, needs only its length and its bytes.
    if (stream || !audible_) return sound;

    // A damaged file may claim any length, so memory is taken only for what is really there.
    constexpr std::size_t piece = soundRate;
    // Claims at most eleven seconds in advance; a longer sound lets the vector grow as its frames
    // arrive.
    sound->frames.reserve(std::min(sound->frameCount, 10 * piece) + piece);
    // Each round makes room for a second and cuts it back to what was read; a read of nothing ends
    // the loop.
    for (std::size_t size = 0, more = 1; more > 0; size += more) {
        sound->frames.resize(size + piece);
        more = file->read(&sound->frames[size], piece);
        sound->frames.resize(size + more);
    }
    // Rounding may cost a frame.
    if (sound->frames.size() + (file->exact() ? 1 : soundRate / 10) < sound->frameCount) return damaged();
    sound->frames.shrink_to_fit();
    // The true count replaces the claimed one, since voices find their end by it.
    sound->frameCount = sound->frames.size();
    sound->bytes.reset();
    return sound;
}

std::shared_ptr<SoundChannel> Mixer::play(const std::shared_ptr<SoundData>& sound, double fromMilliseconds, int rounds, double volume,
                                          double pan) {
    const auto samples = std::dynamic_pointer_cast<const Samples>(sound);
    if (!samples || rounds < 1) return nullptr;
    // Clears out ended voices before the others are counted.
    run();
    const auto busy = [&](const auto& test) { return static_cast<std::size_t>(std::ranges::count_if(playing_, test)); };
    if (busy([](const auto& voice) { return voice->playing(); }) >= voices) return nullptr;
    if (busy([&](const auto& voice) { return voice->plays(sound.get()); }) >= voicesOfOneSound) return nullptr;
    // The same sound twice within a moment is only louder: coins that fly by the dozen jingle, they don't rattle.
    const bool again = busy([&](const auto& voice) { return voice->plays(sound.get()) && voice->position() < moment; }) > 0;
    // Sounds that repeat or start further in are let through, even so soon after another.
    if (again && rounds == 1 && fromMilliseconds == 0) return nullptr;

    // A start beyond the end wraps around: 4500 in a sound of 2000 milliseconds begins at 500.
    const double from = std::fmod(std::max(0.0, fromMilliseconds), samples->length()) * soundRate / 1000;
    // Rounding may reach frameCount itself, one past the last frame.
    const std::size_t frame = std::min(static_cast<std::size_t>(std::llround(from)), samples->frameCount - 1);
    auto voice = std::make_shared<Voice>(samples, frame, rounds, volume, pan, audible_);
    // The longer list is built before the lock is taken and the old one freed after its release,
    // so the mixing thread waits only for a swap.
    std::vector<std::shared_ptr<Voice>> longer = playing_;
    longer.push_back(voice);
    const std::lock_guard held(lock_);
    playing_.swap(longer);
    return voice;
}

void Mixer::stopAll() {
    for (const auto& voice : playing_) voice->stop();
}

void Mixer::run() {
    if (std::ranges::none_of(playing_, &Voice::ended)) return;
    std::vector<std::shared_ptr<Voice>> rest;
    std::ranges::remove_copy_if(playing_, std::back_inserter(rest), &Voice::ended);
    const std::lock_guard held(lock_);
    playing_.swap(rest);
}

void Mixer::mix(float* out, std::size_t frames) {
    std::fill_n(out, 2 * frames, 0.0f);
    {
        const std::lock_guard held(lock_);
        // Silence lets the voices run on unheard, whereas a pause holds them where they are.
        const Gain master = silent_ ? Gain{} : Gain::of(volume_, pan_);
        for (const auto& voice : playing_) voice->mix(out, frames, master, paused_);
    }
    // Softened once, after all voices are added, because only the sum can get too loud.
    std::transform(out, out + 2 * frames, out, soften);
}

void Mixer::pass(std::size_t frames) {
    if (paused_) return;
    for (const auto& voice : playing_) voice->pass(frames);
}

void Mixer::readAhead() {
    std::vector<std::shared_ptr<Voice>> streamed;
    streamed.reserve(voices);  // so that the lock isn't held while memory is looked for
    {
        const std::lock_guard held(lock_);
        std::ranges::copy_if(playing_, std::back_inserter(streamed), &Voice::streamed);
    }
    // Decoding happens outside the lock; the shared pointers keep a voice alive even if run drops
    // it meanwhile.
    for (const auto& voice : streamed) voice->readAhead();
}

}  // namespace platform
