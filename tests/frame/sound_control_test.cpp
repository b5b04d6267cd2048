#include "frame/sound_control.h"

#include <gtest/gtest.h>

#include "tests/frame/fixtures.h"

namespace frame {
namespace {

// Half a second of silence as a WAV file.
std::string wav() {
    const auto little = [](std::uint32_t number, int bytes) {
        std::string text;
        for (int i = 0; i < bytes; ++i) text += static_cast<char>(number >> 8 * i);
        return text;
    };
    const std::string samples(8000, '\0');
    return "RIFF" + little(36 + 8000, 4) + "WAVEfmt " + little(16, 4) + little(1, 2) + little(1, 2) + little(8000, 4) + little(16000, 4) +
           little(2, 2) + little(16, 2) + "data" + little(8000, 4) + samples;
}

struct SoundControlTest : testing::Test, ISounds {
    std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    SystemContext context{*platform};
    SoundControl audio{context, *this};
    std::shared_ptr<platform::SoundData> click = platform->sound->load(wav(), "click");
    int asked = 0, failures = 0;
    std::string found;  // last

    std::shared_ptr<platform::SoundData> getSound(std::string_view key) override {
        if (key != "click" && key != "coin" && key != "coin_2") return nullptr;
        found = key;
        return click;
    }
    std::string getSoundUrl(std::string_view key) override { return "https://music.example/" + std::string(key); }

    void SetUp() override {
        platform->http->bind("https://music.example/", [this](const platform::HttpRequest&) -> platform::Http::LocalAnswer {
            ++asked;
            if (failures-- > 0) return {{.failure = platform::HttpAnswer::Failure::unreachable}};
            return {{.status = 200, .body = wav()}};
        });
    }
};

TEST_F(SoundControlTest, PlaysWhatThePlayerWantsToHear) {
    EXPECT_TRUE(audio.play("click")->playing());
    EXPECT_EQ(audio.getSoundLength("click"), 500);
    EXPECT_EQ(audio.play("missing"), nullptr);
    EXPECT_EQ(audio.getSoundLength("missing"), -1);
    platform->step(100);
    const auto last = std::make_unique<SoundControl>(context, *this)->play("click");
    ASSERT_TRUE(last);
    EXPECT_FALSE(last->playing()) << "nothing plays on after the program";
    context.soundsMuted = true;
    EXPECT_EQ(audio.play("click"), nullptr);
    EXPECT_EQ(audio.getSoundLength("click"), -1);
}

TEST_F(SoundControlTest, WhatComesAgainSoonTakesTurns) {
    const auto heard = [this](std::string_view key) {
        audio.play(key);
        return found;
    };
    EXPECT_EQ(heard("coin"), "coin");
    EXPECT_EQ(heard("coin"), "coin_2");
    EXPECT_EQ(heard("click"), "click");
    EXPECT_EQ(heard("coin"), "coin");
    EXPECT_EQ(heard("coin"), "coin_2");
    platform->step(2100);
    EXPECT_EQ(heard("coin"), "coin");
}

TEST_F(SoundControlTest, TriesToLoadMusicFourTimes) {
    failures = 99;
    audio.streamMusic("music_maploop");
    for (const int expected : {1, 2, 3, 4, 4, 4}) {
        platform->step(100);
        EXPECT_EQ(asked, expected);
        platform->step(4950);
    }
}

TEST_F(SoundControlTest, MusicThatWasStoppedNeverStartsAgain) {
    failures = 1;
    audio.streamMusic("music_maploop");
    platform->step(100);
    audio.stopStreamingMusic();
    platform->step(10000);
    EXPECT_EQ(asked, 1);

    failures = 1;
    audio.streamMusic("music_maploop");
    platform->step(100);
    context.musicMuted = true;
    audio.streamMusic("music_kitchenloop");
    platform->step(10000);
    EXPECT_EQ(asked, 2) << "the new piece ends the old one, also when it isn't played itself";
}

}  // namespace
}  // namespace frame
