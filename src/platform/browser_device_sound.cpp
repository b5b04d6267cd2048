#include "platform/browser_device_sound.h"

#include <emscripten.h>

#include <algorithm>

#include "base/log.h"
#include "platform/sound_file.h"

namespace {

// Browsers let nothing be heard before the player has touched the page, and a context takes long to make: the map doesn't wait for it.
EM_JS(bool, soundOpen, (int rate), {
    if (!window.AudioContext) return false;
    const sound = Module.sound = {context : null, rate : rate, buffers : new Map(), channels : new Map(), next : 1, paused : false};
    sound.channel = (volume, pan) => ({volume : volume, pan : pan, sources : new Set(), until : 0, set() {}});
    sound.all = sound.channel(1, 0);
    // Volume and pan as in mixer.cpp: a side gets quieter, nothing moves over.
    sound.connect = (channel, to) => {
        const context = sound.context;
        const input = new GainNode(context, {channelCount : 2, channelCountMode : 'explicit'});
        const split = new ChannelSplitterNode(context, {numberOfOutputs : 2}), join = new ChannelMergerNode(context, {numberOfInputs : 2});
        const sides = [ 0, 1 ].map((side) => {
            const gain = new GainNode(context);
            split.connect(gain, side);
            gain.connect(join, 0, side);
            return gain.gain;
        });
        input.connect(split);
        join.connect(to);
        Object.assign(channel, {input : input, end : join, set(soft) {
            sides.forEach((gain, side) => {
                const value = this.volume * Math.min(1, Math.max(0, 1 + (side ? this.pan : -this.pan)));
                if (soft) gain.setTargetAtTime(value, context.currentTime, 0.002); else gain.value = value;
            });
        }});
        channel.set(false);
    };
    const open = () => {
        // At the files' own rate, so that pieces of music join without a seam.
        const context = sound.context = new AudioContext({sampleRate : rate});
        // Many voices at once get dense, never harsh: the curve of `soften` in mixer.cpp, up to four times full loudness.
        const curve = new Float32Array(8193);
        for (let i = 0; i < curve.length; ++i) {
            const value = i / 1024 - 4, over = Math.abs(value) - 0.7;
            curve[i] = over <= 0 ? value : Math.sign(value) * (0.7 + 0.3 * Math.tanh(over / 0.3));
        }
        const quarter = new GainNode(context, {gain : 0.25}), shaper = new WaveShaperNode(context, {curve : curve});
        sound.connect(sound.all, quarter);
        quarter.connect(shaper).connect(context.destination);
        // What sounded in one that has closed is over, but for music: its next piece goes on here.
        sound.channels.forEach((channel, id) => {
            if (!channel.end) return;
            if (channel.until) Object.assign(channel, sound.channel(channel.volume, channel.pan), {end : null}); else sound.channels.delete(id);
        });
    };
    const isGone = () => !sound.context || sound.context.state === 'closed';  // a browser may close it for good
    sound.wake = () => {
        const context = sound.context, rests = sound.paused || document.hidden;
        if (isGone()) return;
        if (rests && context.state === 'running') context.suspend();
        if (!rests && context.state !== 'running') context.resume();
    };
    let touchedAt = -1000;
    const touched = () => {
        touchedAt = performance.now();
        if (isGone()) open();
        sound.wake();
    };
    sound.heard = () => {
        if (!sound.context && navigator.userActivation && navigator.userActivation.hasBeenActive) open();  // while the game was loading
        if (!sound.context) return false;
        // What the first touch does is heard, too, though the browser takes a moment.
        return sound.context.state === 'running' || performance.now() - touchedAt < 500;
    };
    for (const event of ['pointerdown', 'pointerup', 'touchend', 'mousedown', 'keydown']) window.addEventListener(event, touched, true);
    document.addEventListener('visibilitychange', sound.wake);
    return true;
});
EM_JS(void, soundClose, (), { if (Module.sound.context) Module.sound.context.close(); });
EM_JS(void, soundPause, (bool paused), { Module.sound.paused = !!paused; Module.sound.wake(); });

// Frames of 16 bits, left and right in turn.
EM_JS(int, soundBuffer, (const void* frames, int count), {
    const sound = Module.sound, from = HEAP16.subarray(frames >> 1, (frames >> 1) + 2 * count);
    let sides = 1;
    for (let i = 0; i < from.length && sides == 1; i += 2) if (from[i] != from[i + 1]) sides = 2;
    const buffer = new AudioBuffer({numberOfChannels : sides, length : count, sampleRate : sound.rate});
    for (let side = 0; side < sides; ++side) {
        const to = buffer.getChannelData(side);
        for (let i = 0; i < count; ++i) to[i] = from[2 * i + side] / 32768;
    }
    sound.buffers.set(sound.next, buffer);
    return sound.next++;
});
EM_JS(void, soundForget, (int buffer), { Module.sound.buffers.delete(buffer); });

EM_JS(int, soundChannel, (double volume, double pan), {
    const sound = Module.sound;
    sound.channels.set(sound.next, sound.channel(volume, pan));
    return sound.next++;
});
EM_JS(void, soundEnd, (int id), {
    const channel = Module.sound.channels.get(id);
    if (!channel) return;
    Module.sound.channels.delete(id);
    channel.volume = 0;
    channel.set(true);
    for (const source of channel.sources) source.stop(Module.sound.context.currentTime + 0.02);
    if (channel.end && !channel.sources.size) channel.end.disconnect();
});
EM_JS(void, soundEndAll, (), { for (const id of [...Module.sound.channels.keys()]) soundEnd(id); });
EM_JS(void, soundChange, (int id, double volume, double pan), {
    const channel = id ? Module.sound.channels.get(id) : Module.sound.all;
    if (!channel) return;
    if (volume >= 0) channel.volume = volume;
    if (pan >= -1) channel.pan = pan;
    channel.set(true);
});
// `after`: when the one before it ends.
EM_JS(void, soundPlay, (int id, int buffer, double from, int rounds, bool after), {
    const sound = Module.sound, context = sound.context, channel = sound.channels.get(id);
    if (!channel) return;
    if (!channel.end) sound.connect(channel, sound.all.input);
    const source = new AudioBufferSourceNode(context, {buffer : sound.buffers.get(buffer), loop : rounds > 1});
    source.connect(channel.input);
    channel.sources.add(source);
    source.onended = () => {
        source.disconnect();
        channel.sources.delete(source);
        if (channel.sources.size || (after && sound.channels.has(id))) return;
        sound.channels.delete(id);
        channel.end.disconnect();
    };
    const rate = sound.rate;
    if (after) {
        const soon = Math.ceil((context.currentTime + 0.01) * rate);
        if (channel.until < soon) channel.until = soon;  // the decoder is late: better a pause than a jump
        source.start(channel.until / rate, from);
        channel.until += source.buffer.length;
    } else {
        source.start(0, from);
        if (rounds > 1) source.stop(context.currentTime + rounds * source.buffer.duration - from);
    }
});
EM_JS(double, soundAhead, (int id), {
    const channel = Module.sound.channels.get(id);
    return channel ? channel.until / Module.sound.rate - Module.sound.context.currentTime : 1e9;
});
EM_JS(bool, soundHeard, (), { return Module.sound.heard(); });

}  // namespace

namespace platform {

struct BrowserSound::Data : SoundData {
    ~Data() override {
        if (buffer != 0) soundForget(buffer);
    }
    double length() const override { return silent->length(); }

    std::shared_ptr<SoundData> silent;
    std::shared_ptr<const std::string> bytes;  // of music
    int buffer = 0;                            // of all else
};

class BrowserSound::Channel : public SoundChannel {
public:
    Channel(std::shared_ptr<SoundChannel> silent, int id) : silent_(std::move(silent)), id_(id) {}
    void stop() override {
        silent_->stop();
        if (id_ != 0) soundEnd(id_);
    }
    bool playing() const override { return silent_->playing(); }
    double position() const override { return silent_->position(); }
    void setVolume(double volume) override {
        if (id_ != 0) soundChange(id_, volume, -2);
    }
    void setPan(double pan) override {
        if (id_ != 0) soundChange(id_, -1, pan);
    }

private:
    const std::shared_ptr<SoundChannel> silent_;
    const int id_;
};

// Music is decoded while it plays, and handed over in pieces.
struct BrowserSound::Stream {
    static constexpr double ahead = 3;                     // seconds that a frame may take
    static constexpr std::size_t piece = soundRate / 4;    // one each turn, and at the start
    static constexpr std::size_t atStart = 4;              // of them

    void fill(std::size_t pieces) {
        if (!soundHeard()) return;
        std::vector<SoundFrame> frames(piece);
        while (pieces-- > 0 && soundAhead(id) < ahead) {
            const std::size_t count = file->read(frames.data(), piece, true);
            if (count == 0) return;
            const int buffer = soundBuffer(frames.data(), static_cast<int>(count));
            soundPlay(id, buffer, 0, 1, true);
            soundForget(buffer);
        }
    }

    std::shared_ptr<SoundChannel> channel;
    std::unique_ptr<SoundFile> file;
    int id;
};

BrowserSound::BrowserSound(const base::TimeSource& time) : silent_(silent(time)) {}
BrowserSound::~BrowserSound() { soundClose(); }

std::shared_ptr<SoundData> BrowserSound::load(std::string bytes, std::string_view name, bool stream) {
    auto data = std::make_shared<Data>();
    data->bytes = std::make_shared<const std::string>(bytes);
    data->silent = silent_->load(std::move(bytes), name, stream);
    if (!data->silent) return nullptr;
    if (stream) return data;
    const std::unique_ptr<SoundFile> file = SoundFile::open(std::exchange(data->bytes, nullptr));
    std::vector<SoundFrame> frames;
    for (std::size_t more = 1; more > 0;) {
        const std::size_t size = frames.size();
        frames.resize(size + soundRate);
        more = file->read(&frames[size], soundRate);
        frames.resize(size + more);
    }
    if (frames.size() + (file->exact() ? 1 : soundRate / 10) < file->length()) {
        if (!name.empty()) base::Trace::write(base::LogLevel::warning, "The sound " + std::string(name) + " is damaged.");
        return nullptr;
    }
    data->buffer = soundBuffer(frames.data(), static_cast<int>(frames.size()));
    return data;
}

std::shared_ptr<SoundChannel> BrowserSound::play(const std::shared_ptr<SoundData>& sound, double fromMilliseconds, int rounds,
                                                 double volume, double pan) {
    const auto data = std::dynamic_pointer_cast<const Data>(sound);
    auto silent = data ? silent_->play(data->silent, fromMilliseconds, rounds, volume, pan) : nullptr;
    if (!silent) return nullptr;
    // What would have been heard before the first touch isn't heard later, all at once. Music is.
    if (!data->bytes && !soundHeard()) return std::make_shared<Channel>(std::move(silent), 0);
    const int id = soundChannel(volume, pan);
    const double from = silent->position();
    if (data->bytes) {
        auto file = SoundFile::open(data->bytes);
        file->seek(static_cast<std::size_t>(from * soundRate / 1000));
        streams_.push_back({silent, std::move(file), id});
        streams_.back().fill(Stream::atStart);
    } else {
        soundPlay(id, data->buffer, from / 1000, rounds, false);
    }
    return std::make_shared<Channel>(std::move(silent), id);
}

void BrowserSound::setVolume(double volume) { soundChange(0, volume, -2); }
void BrowserSound::setPan(double pan) { soundChange(0, -1, pan); }

void BrowserSound::stopAll() {
    silent_->stopAll();
    soundEndAll();
}

void BrowserSound::pause(bool paused) {
    silent_->pause(paused);
    if (std::exchange(paused_, paused) != paused) soundPause(paused);
}

void BrowserSound::run() {
    silent_->run();
    std::erase_if(streams_, [](const Stream& stream) { return !stream.channel->playing(); });
    for (Stream& stream : streams_) stream.fill(1);
}

std::unique_ptr<Sound> Sound::device(const base::TimeSource& time) {
    if (soundOpen(soundRate)) return std::make_unique<BrowserSound>(time);
    base::Trace::write(base::LogLevel::info, "The game plays without sound: this browser has none.");
    return silent(time);
}

}  // namespace platform
