/*
 * Tests the mixer by the samples it puts out, and the silent sound by the clock alone. The sounds
 * are mostly ramps, whose level tells the place in the file: a quarter at full volume means the
 * middle. So one sample checks position, volume and pan together. For the mixer, time passes by
 * the frames a test asks for; the silent sound follows a stepped clock or the steps of a headless
 * platform.
 */
#include "platform/sound.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sndfile.h>
#include <unistd.h>

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "base/log.h"
#include "platform/mixer.h"
#include "platform/platform.h"

namespace platform {
namespace {

// A file of the given kind whose frames are told by their number: left rises from 0 to a half over its length, right is silent.
std::string ramp(int frames, int format = SF_FORMAT_WAV | SF_FORMAT_PCM_16, int rate = soundRate) {
    // The process number keeps test programs that run side by side from writing to the same file.
    const std::filesystem::path path = std::filesystem::path(testing::TempDir()) / ("sound_test_ramp" + std::to_string(getpid()));
    SF_INFO info{.frames = 0, .samplerate = rate, .channels = 2, .format = format, .sections = 0, .seekable = 0};
    SNDFILE* file = sf_open(path.c_str(), SFM_WRITE, &info);
    std::vector<float> samples(2 * static_cast<std::size_t>(frames));
    // Samples of left and right alternate, so frame i has its left one at 2 * i. The right ones
    // keep the zero the vector gave them.
    for (int i = 0; i < frames; ++i) samples[2 * static_cast<std::size_t>(i)] = 0.5f * static_cast<float>(i) / static_cast<float>(frames);
    sf_writef_float(file, samples.data(), frames);
    sf_close(file);
    std::ostringstream bytes;
    bytes << std::ifstream(path, std::ios::binary).rdbuf();
    std::filesystem::remove(path);
    return bytes.str();
}

// Drives the mixer by hand, with hear() standing in for the sound device. What was mixed gathers
// in heard, so a test can look back at a moment or search the whole for clicks.
struct MixerTest : testing::Test {
    // Mixes on and returns what the left and the right speaker play in the last frame.
    std::pair<float, float> hear(std::size_t frames) {
        std::vector<float> out(2 * frames);
        mixer.readAhead();
        mixer.mix(out.data(), frames);
        heard.insert(heard.end(), out.begin(), out.end());
        // Needs at least one frame, since it reads the last pair.
        return {out[out.size() - 2], out[out.size() - 1]};
    }
    float biggestJump() const {
        float jump = 0;
        // Compares with two samples back, which is the same speaker one frame earlier. The ramp
        // itself climbs by just 0.5 / soundRate a frame, so a large jump is a click.
        for (std::size_t i = 2; i < heard.size(); ++i) jump = std::max(jump, std::abs(heard[i] - heard[i - 2]));
        return jump;
    }

    Mixer mixer;
    std::vector<float> heard;
};

// The length of a frame in milliseconds, used as the tolerance for positions.
constexpr double oneFrame = 1000.0 / soundRate;

TEST_F(MixerTest, PlaysFromAPositionAndTellsIt) {
    const auto sound = mixer.load(ramp(soundRate), "ramp", false);
    ASSERT_TRUE(sound);
    EXPECT_EQ(sound->length(), 1000);
    const auto channel = mixer.play(sound, 500, 1, 1, 0);
    // It began at 500 ms and a quarter of a second has passed, so the ramp is at 750 of 1000 ms:
    // 0.5 * 0.75 = 0.375.
    EXPECT_NEAR(hear(soundRate / 4).first, 0.375, 0.001);
    EXPECT_NEAR(channel->position(), 750, oneFrame);
    EXPECT_TRUE(channel->playing());
    // The last quarter of a second, and ten frames to be surely past the end.
    hear(soundRate / 4 + 10);
    EXPECT_FALSE(channel->playing());
    EXPECT_EQ(hear(100).first, 0);
}

TEST_F(MixerTest, TurnsVolumeAndPanWithoutAClick) {
    const auto channel = mixer.play(mixer.load(ramp(soundRate), "ramp", false), 500, 1, 1, 0);
    hear(1000);
    channel->setVolume(0.5);
    // A little past the middle the ramp is at about 0.26, and half the volume makes 0.13 of it.
    EXPECT_NEAR(hear(1000).first, 0.13, 0.01);
    channel->setPan(1);
    // Panned fully to the right, nothing is left for the left speaker.
    EXPECT_EQ(hear(1000).first, 0);
    channel->setPan(-1);
    mixer.setVolume(0.5);
    // The volumes of channel and mixer multiply: about 0.28 * 0.5 * 0.5 = 0.07.
    EXPECT_NEAR(hear(1000).first, 0.07, 0.01);
    mixer.pause(true);
    EXPECT_EQ(hear(1000).first, 0);
    const double position = channel->position();
    hear(1000);
    EXPECT_EQ(channel->position(), position);
    mixer.pause(false);
    EXPECT_GT(hear(1000).first, 0);
    mixer.silence(true);
    EXPECT_EQ(hear(1000).first, 0);
    // Unlike a pause, silence lets the position run on. Two stretches of 1000 frames were played
    // since it was noted.
    EXPECT_GT(channel->position(), position + 30) << "it plays on";
    mixer.silence(false);
    EXPECT_GT(hear(1000).first, 0);
    mixer.stopAll();
    EXPECT_FALSE(channel->playing());
    EXPECT_EQ(hear(1000).first, 0);
    // Covers every change above, the stop included: each has to glide over many frames instead of
    // jumping.
    EXPECT_LT(biggestJump(), 0.01);
}

// Both ways of playing, and a file at another rate, which is converted on the way.
TEST_F(MixerTest, LoopsWithoutASeam) {
    for (const bool stream : {false, true}) {
        for (const int rate : {soundRate, soundRate / 2}) {
            heard.clear();
            // The number of frames equals the rate, so the file lasts one second at either rate,
            // and three turns last three.
            const auto channel = mixer.play(mixer.load(ramp(rate, SF_FORMAT_WAV | SF_FORMAT_PCM_16, rate), "ramp", stream), 0, 3, 1, 0);
            ASSERT_TRUE(channel);
            for (int i = 0; i < 10; ++i) hear(soundRate / 4);
            // Ten quarters make 2.5 seconds, which is the middle of the third turn.
            EXPECT_NEAR(channel->position(), 500, oneFrame);
            // Counts in frames of the output, whatever the rate of the file.
            const auto left = [&](double second) { return heard[2 * static_cast<std::size_t>(second * soundRate)]; };
            EXPECT_NEAR(left(0.999), 0.4995, 0.001) << stream << rate;
            // Just behind the seam the ramp is at its beginning again. A gap or a doubled piece
            // would shift this value and the one at 2.25 seconds.
            EXPECT_NEAR(left(1.001), 0.0005, 0.001) << stream << rate;
            EXPECT_NEAR(left(2.25), 0.125, 0.001) << stream << rate;
            hear(soundRate / 2 + 10);
            EXPECT_FALSE(channel->playing());
        }
    }
}

TEST_F(MixerTest, HasAnEndToItsVoices) {
    std::vector<std::shared_ptr<SoundChannel>> channels;
    const auto fly = mixer.load(ramp(soundRate), "fly", false);
    for (std::size_t i = 0; i < Mixer::voicesOfOneSound; ++i) {
        channels.push_back(mixer.play(fly, 0, 1, 1, 0));
        EXPECT_FALSE(mixer.play(fly, 0, 1, 1, 0));  // it has only just begun
        // A tenth of a second lies between two starts and the sound lasts one second. So the first
        // is still playing when the limit is tried below, as long as voicesOfOneSound stays under
        // ten.
        hear(soundRate / 10);
    }
    EXPECT_THAT(channels, testing::Each(testing::NotNull()));
    EXPECT_FALSE(mixer.play(fly, 0, 1, 1, 0));
    channels.back()->stop();
    EXPECT_TRUE(mixer.play(fly, 0, 1, 1, 0));
    for (std::size_t i = Mixer::voicesOfOneSound; i < Mixer::voices; ++i) {
        // Each load makes a sound of its own, so neither the limit for one sound nor the wait
        // between its starts applies, and the remaining voices fill up.
        EXPECT_TRUE(mixer.play(mixer.load(ramp(1000), "other", false), 0, 1, 1, 0));
    }
    const auto last = mixer.load(ramp(1000), "last", false);
    EXPECT_FALSE(mixer.play(last, 0, 1, 1, 0));
    // The short sounds have 1000 frames, so they end here and free their voices.
    hear(1000);
    EXPECT_TRUE(mixer.play(last, 0, 1, 1, 0));
    for (const float sample : heard) EXPECT_LE(std::abs(sample), 1);  // thirty voices at once, and still no distortion
}

TEST_F(MixerTest, RefusesDamagedFilesByName) {
    std::string log;
    base::Trace::to([&](base::LogLevel, std::string_view line) { log += line; });
    const std::string ogg = ramp(soundRate, SF_FORMAT_OGG | SF_FORMAT_VORBIS);
    std::string altered = ogg;
    // One flipped bit leaves the length and the header as they were. Ogg pages carry a checksum,
    // by which it can still be noticed.
    altered[altered.size() / 2] ^= 1;
    const std::string wave = ramp(1000), flac = ramp(soundRate, SF_FORMAT_FLAC | SF_FORMAT_PCM_16);
    std::string endless = flac;
    // In FLAC, zero stands for a length that isn't known. Such a file is refused below even as a
    // stream.
    endless.replace(22, 4, 4, '\0');  // the number of its frames
    // Nothing at all, a bare beginning, noise, files cut in half or short of a single byte, and
    // the altered one: each must be refused with a line that names the sound.
    for (const std::string& bytes : {std::string(), std::string("RIFF"), std::string(5000, 'x'), ogg.substr(0, ogg.size() / 2), altered,
                                     ogg.substr(0, ogg.size() - 1), wave.substr(0, 2000), flac.substr(0, flac.size() / 2)}) {
        log.clear();
        EXPECT_FALSE(mixer.load(bytes, "snd_door_open", false)) << bytes.size();
        EXPECT_THAT(log, testing::HasSubstr("snd_door_open"));
    }
    EXPECT_FALSE(mixer.load(endless, "endless", true));
    log.clear();
    EXPECT_TRUE(mixer.load(ogg, "fine", false));
    EXPECT_TRUE(mixer.load(flac, "fine", true));
    // Good files must load without a word in the log.
    EXPECT_EQ(log, "");
    base::Trace::to({});
}

TEST(SilentSoundTest, KeepsTheGamesTime) {
    base::SteppedTime time;
    const auto sound = Sound::silent(time);
    const auto pass = [&](int milliseconds) {
        time.step(milliseconds);
        sound->run();
    };
    const auto alarm = sound->load(ramp(soundRate), "alarm");
    const auto channel = sound->play(alarm, 250, 2);
    // From 250 ms on, 500 more make 750. The ten seconds of pause below don't count.
    pass(500);
    EXPECT_NEAR(channel->position(), 750, oneFrame);
    sound->pause(true);
    pass(10000);
    sound->pause(false);
    // 750 + 750 = 1500, which is 500 ms into the second turn. Another 501 passes the end at 2000.
    pass(750);
    EXPECT_NEAR(channel->position(), 500, oneFrame);
    EXPECT_TRUE(channel->playing());
    pass(501);
    EXPECT_FALSE(channel->playing());
}

TEST(SilentSoundTest, PausesWhileAnotherWindowHasTheFocus) {
    const auto platform = Platform::headless();
    const auto music = platform->sound->play(platform->sound->load(ramp(soundRate), "music"), 0, 1000);
    platform->step(300);
    platform->application->focusChanged(false);
    // The loss of focus may take effect during this step, so the position is noted after it.
    platform->step(20);
    const double left = music->position();
    platform->step(400);
    EXPECT_EQ(music->position(), left);
    platform->application->focusChanged(true);
    platform->step(200);
    EXPECT_GT(music->position(), left + 150);
}

}  // namespace
}  // namespace platform
