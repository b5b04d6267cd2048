/*
 * Plays a score through FluidSynth, shapes the samples and writes them with libsndfile. play()
 * turns the notes into events in order of time and lets the synthesizer fill the gaps between
 * them. mono(), trim() and closeLoop() change a wave, and level() sets its loudness; it has to
 * come after them, as they alter what it measures. The samples of a frame, one for each channel,
 * lie next to each other, and seconds are counted at platform::soundRate throughout.
 */
#include "wave.h"

#include <fluidsynth.h>
#include <ogg/ogg.h>
#include <sndfile.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <iterator>
#include <memory>
#include <mutex>
#include <stdexcept>

#include "platform/sound_file.h"

namespace sound_maker {
namespace {

constexpr double rate = platform::soundRate;
// General MIDI keeps its tenth channel for drums; counted from 0 that is 9.
constexpr int drumChannel = 9;

struct Event {
    std::size_t frame = 0;
    bool begins = false;
    int channel = 0, key = 0, force = 0;
};

template <class T, auto release>
using Held = std::unique_ptr<T, decltype([](T* thing) { release(thing); })>;

// Each part has a channel of its own; drums share theirs.
int channelOf(const Score& score, std::size_t part) {
    if (score.parts[part].drum != 0) return drumChannel;
    int channel = 0;
    for (std::size_t i = 0; i < part; ++i) channel += score.parts[i].drum == 0;
    // The drum channel is skipped: the tenth part that isn't a drum gets 10.
    return channel < drumChannel ? channel : channel + 1;
}

// 0 decibels give 127, -12 give 63. It divides by 40 and not 20 because the strength of a MIDI
// sound grows about with the square of this value.
int midiVolume(double decibels) { return std::clamp(static_cast<int>(127 * std::pow(10, decibels / 40)), 0, 127); }

std::vector<Event> eventsOf(const Score& score, bool twice) {
    std::vector<Event> events;
    for (int round = 0; round <= (twice ? 1 : 0); ++round) {
        for (const Note& note : score.notes) {
            const Part& part = score.parts[note.part];
            const int channel = channelOf(score, note.part);
            // Drums share one channel and can't have a volume each there, so theirs goes into the
            // force of the stroke. The other parts get theirs from controller 7 in play().
            const double force = note.force * (part.drum != 0 ? midiVolume(part.volume) : 96);
            const auto frame = [&](double seconds) { return static_cast<std::size_t>((seconds + round * score.length) * rate); };
            // At least 1, because in MIDI a note begun with force 0 means its end.
            events.push_back({frame(note.start), true, channel, note.key, std::clamp(static_cast<int>(force), 1, 127)});
            // A breath before the next note, so that one that is struck again is heard again.
            events.push_back({frame(std::max(note.start + 0.01, note.end - 0.012)), false, channel, note.key, 0});
        }
    }
    // The notes come part by part, but play() can only go forward in time.
    std::ranges::stable_sort(events, {}, &Event::frame);
    return events;
}

// What the ear makes of it: low tones count less, high ones more.
double loudness(const Wave& wave) {
    const auto channels = static_cast<std::size_t>(wave.channels);
    // 60 milliseconds, or the whole sound if that is shorter. At least 1, as it is divided by.
    const std::size_t window = std::min<std::size_t>(static_cast<std::size_t>(0.06 * rate), std::max<std::size_t>(1, wave.frames()));
    double loudest = 0, sum = 0, low = 0, middle = 0;
    std::vector<double> power;
    for (std::size_t i = 0; i < wave.frames(); ++i) {
        double sample = 0;
        for (std::size_t channel = 0; channel < channels; ++channel) sample += wave.samples[i * channels + channel] / wave.channels;
        low += (sample - low) * 0.03;        // below 200 Hz
        middle += (sample - middle) * 0.25;  // below 2000 Hz
        // Of a very deep tone, which passes both filters, about a tenth is left; a very high one
        // is mostly held back by both and counts up to about 1.6 times.
        const double heard = sample - 0.9 * low + 0.6 * (sample - middle);
        power.push_back(heard * heard);
        // The sum slides along: the newest value comes in, and the one that leaves the window goes
        // out.
        sum += power.back() - (i >= window ? power[i - window] : 0);
        loudest = std::max(loudest, sum / static_cast<double>(window));
    }
    // Silence gives -120 instead of minus infinity.
    return 10 * std::log10(std::max(loudest, 1e-12));
}

// The first one also sets up what all share, controllers among it: a second one made meanwhile would never hear them.
fluid_synth_t* makeSynth(fluid_settings_t* settings) {
    static std::mutex oneAtATime;
    const std::lock_guard held(oneAtATime);
    // The lock covers the making alone; afterwards each play() has a synthesizer to itself.
    return new_fluid_synth(settings);
}

// Ogg draws a number for each stream. With another one each time, the same sound would be a new file for everybody who plays the page.
void forgetStreamNumber(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    std::ofstream same(path, std::ios::binary);  // what was read stays in memory
    ogg_sync_state stream;
    ogg_sync_init(&stream);
    std::ranges::copy(bytes, ogg_sync_buffer(&stream, static_cast<long>(bytes.size())));
    ogg_sync_wrote(&stream, static_cast<long>(bytes.size()));
    for (ogg_page page; ogg_sync_pageout(&stream, &page) == 1;) {
        // Bytes 14 to 17 of a page's header are the stream number. The checksum covers them too,
        // so it must be computed again.
        std::fill_n(page.header + 14, 4, 0);
        ogg_page_checksum_set(&page);
        same.write(reinterpret_cast<const char*>(page.header), page.header_len);
        same.write(reinterpret_cast<const char*>(page.body), page.body_len);
    }
    ogg_sync_clear(&stream);
    // Nothing above changes the length, so a different size means that something was lost.
    if (!same.flush() || same.tellp() != static_cast<std::streamoff>(bytes.size()))
        throw std::runtime_error(path.string() + " can't be written");
}

}  // namespace

Wave play(const Score& score, const std::filesystem::path& soundFont, bool loop) {
    const Held<fluid_settings_t, delete_fluid_settings> settings(new_fluid_settings());
    fluid_settings_setnum(settings.get(), "synth.sample-rate", rate);
    fluid_settings_setnum(settings.get(), "synth.gain", 0.3);
    fluid_settings_setint(settings.get(), "synth.chorus.active", 0);
    fluid_settings_setnum(settings.get(), "synth.reverb.room-size", 0.45);
    fluid_settings_setnum(settings.get(), "synth.reverb.damp", 0.4);
    fluid_settings_setnum(settings.get(), "synth.reverb.level", 0.45);
    // The synthesizer takes these settings when it is made, so they are set first. Declared after
    // them, it is also deleted before them, as FluidSynth demands.
    const Held<fluid_synth_t, delete_fluid_synth> synth(makeSynth(settings.get()));
    if (fluid_synth_sfload(synth.get(), soundFont.c_str(), 1) == FLUID_FAILED)
        throw std::runtime_error("no soundfont: " + soundFont.string());
    fluid_synth_set_interp_method(synth.get(), -1, FLUID_INTERP_HIGHEST);
    for (std::size_t i = 0; i < score.parts.size(); ++i) {
        const Part& part = score.parts[i];
        if (part.drum != 0) continue;
        fluid_synth_program_change(synth.get(), channelOf(score, i), part.instrument);
        fluid_synth_cc(synth.get(), channelOf(score, i), 7, midiVolume(part.volume));
        // Controller 10 goes from 0 to 127 with the middle at 64, hence the -64 to 63 of a part.
        fluid_synth_cc(synth.get(), channelOf(score, i), 10, 64 + part.pan);
    }

    const auto length = static_cast<std::size_t>(score.length * rate);
    // A loop is played twice and cut to one round below; otherwise 3 more seconds let the last
    // notes ring out.
    const std::size_t total = loop ? 2 * length : length + static_cast<std::size_t>(3 * rate);
    Wave wave{.channels = 2, .samples = std::vector<float>(2 * total)};
    std::size_t now = 0;
    const auto playUntil = [&](std::size_t frame) {
        // The events are in order, so frame isn't before now and the difference can't wrap around.
        // Events beyond the end add no samples.
        const int count = static_cast<int>(std::min(frame, total) - now);
        if (count > 0) fluid_synth_write_float(synth.get(), count, &wave.samples[2 * now], 0, 2, &wave.samples[2 * now], 1, 2);
        now += static_cast<std::size_t>(count);
    };
    for (const Event& event : eventsOf(score, loop)) {
        playUntil(event.frame);
        if (event.begins) {
            fluid_synth_noteon(synth.get(), event.channel, event.key, event.force);
        } else {
            fluid_synth_noteoff(synth.get(), event.channel, event.key);
        }
    }
    playUntil(total);
    if (loop) {
        // The second round begins with what rings on from the first. The last moment before it leads into it without a seam.
        const std::size_t seam = static_cast<std::size_t>(0.02 * rate);
        // With rounds of 100 frames and a seam of 2, the first 98 of 200 go. closeLoop() uses up 2
        // of the remaining 102, which leaves exactly one round.
        wave.samples.erase(wave.samples.begin(), wave.samples.begin() + static_cast<std::ptrdiff_t>(2 * (length - seam)));
        closeLoop(wave, static_cast<double>(seam) / rate, true);
    }
    return wave;
}

Wave mono(const Wave& wave) {
    if (wave.channels == 1) return wave;
    Wave one;
    for (std::size_t i = 0; i + 1 < wave.samples.size(); i += 2) one.samples.push_back((wave.samples[i] + wave.samples[i + 1]) / 2);
    return one;
}

void trim(Wave& wave, double longest) {
    const auto size = [](float sample) { return std::abs(sample); };
    const float peak = size(std::ranges::max(wave.samples, {}, size));
    // What lies below a hundredth of the peak at either end is cut away. The samples are taken one
    // by one, so the wave should have a single channel.
    const auto heard = [&](float sample) { return size(sample) > peak * 0.01f; };
    const auto first = std::ranges::find_if(wave.samples, heard);
    const auto last = std::find_if(wave.samples.rbegin(), wave.samples.rend(), heard).base();
    wave.samples = std::vector<float>(first, std::max(first, last));
    const auto most = static_cast<std::size_t>(longest * rate);
    // What is cut off needs time to fade; what has died away only must not click.
    const std::size_t fade = wave.samples.size() > most ? most * 2 / 5 : std::min<std::size_t>(wave.samples.size() / 4, rate / 20);
    wave.samples.resize(std::min(wave.samples.size(), most));
    for (std::size_t i = 0; i < fade; ++i) {
        const float share = static_cast<float>(i) / static_cast<float>(fade);
        wave.samples[wave.samples.size() - 1 - i] *= share * share;
    }
}

void closeLoop(Wave& wave, double seconds, bool sameTune) {
    const auto channels = static_cast<std::size_t>(wave.channels);
    // Whole frames, counted in samples, and at most half the wave, so that the two ends don't
    // overlap.
    const std::size_t blend = std::min(wave.frames() / 2, static_cast<std::size_t>(seconds * rate)) * channels;
    const std::size_t length = wave.samples.size() - blend;
    // The first frames move to the end, under the ones that fade out there; the loop then starts where they end.
    for (std::size_t i = 0; i < blend; ++i) {
        const float share = static_cast<float>(i / channels * channels) / static_cast<float>(blend);
        // Unlike sounds add up by their power: halfway, half of each would be too weak together,
        // and a strength of 1.41 makes up for it. The same tune adds up fully and needs none.
        const float strength = sameTune ? 1 : std::sqrt(1 / (share * share + (1 - share) * (1 - share)));
        wave.samples[length + i] = strength * (wave.samples[length + i] * (1 - share) + wave.samples[i] * share);
    }
    wave.samples.erase(wave.samples.begin(), wave.samples.begin() + static_cast<std::ptrdiff_t>(blend));
}

void level(Wave& wave, double decibels) {
    constexpr double usual = -13;
    const float peak = std::abs(std::ranges::max(wave.samples, {}, [](float sample) { return std::abs(sample); }));
    // A sound at -19 with 0 decibels wanted should become about 2 times stronger; if its peak is
    // 0.6, it gets 1.5, because no sample may go beyond 0.9. The 1e-6 keeps silence from dividing
    // by zero.
    const double gain = std::min(std::pow(10, (usual + decibels - loudness(wave)) / 20), 0.9 / std::max(peak, 1e-6f));
    for (float& sample : wave.samples) sample *= static_cast<float>(gain);
}

void write(const Wave& wave, const std::filesystem::path& path, FileKind kind) {
    SF_INFO info{.frames = 0,
                 .samplerate = platform::soundRate,
                 .channels = wave.channels,
                 .format = kind == FileKind::quick ? SF_FORMAT_FLAC | SF_FORMAT_PCM_16 : SF_FORMAT_OGG | SF_FORMAT_VORBIS,
                 .sections = 0,
                 .seekable = 0};
    Held<SNDFILE, sf_close> file(sf_open(path.c_str(), SFM_WRITE, &info));
    if (!file) throw std::runtime_error(path.string() + " can't be written");
    double quality = 0.35;
    // Has to be set before the first samples are written.
    sf_command(file.get(), SFC_SET_VBR_ENCODING_QUALITY, &quality, sizeof quality);
    // In small pieces: the encoder keeps what it is given on its stack.
    const auto channels = static_cast<std::size_t>(wave.channels);
    for (std::size_t i = 0; i < wave.frames(); i += 4096) {
        const std::size_t count = std::min<std::size_t>(4096, wave.frames() - i);
        if (sf_writef_float(file.get(), &wave.samples[i * channels], static_cast<sf_count_t>(count)) != static_cast<sf_count_t>(count)) {
            throw std::runtime_error(path.string() + " can't be written");
        }
    }
    file.reset();  // writes the end
    // This reads and rewrites the file, so it has to be closed by then. FLAC has no such number.
    if (kind == FileKind::small) forgetStreamNumber(path);
}

Wave readWave(const std::filesystem::path& path) {
    SF_INFO info{};
    const Held<SNDFILE, sf_close> file(sf_open(path.c_str(), SFM_READ, &info));
    if (!file) throw std::runtime_error(path.string() + " can't be read");
    // sf_open() has filled in info, which gives the room needed for the samples of all channels.
    Wave wave{.channels = info.channels, .samples = std::vector<float>(static_cast<std::size_t>(info.frames * info.channels))};
    sf_readf_float(file.get(), wave.samples.data(), info.frames);
    return wave;
}

}  // namespace sound_maker
