#pragma once
#include <filesystem>
#include <vector>

#include "score.h"

// Sound as numbers, on its way from a score or a recipe into a file.
namespace sound_maker {

struct Wave {
    int channels = 1;
    std::vector<float> samples;

    std::size_t frames() const { return samples.size() / static_cast<std::size_t>(channels); }
};

// A band plays the score. For a loop, what still rings at the end is heard in the beginning.
Wave play(const Score& score, const std::filesystem::path& soundFont, bool loop);

Wave mono(const Wave& wave);
// Cuts the silence before and after, so that a tap is heard at once, and fades what is longer than so many seconds.
void trim(Wave& wave, double longest = 60);
// Blends the end into the beginning. Noises that know nothing of each other lose strength where they meet; the same tune twice
// does not.
void closeLoop(Wave& wave, double seconds, bool sameTune = false);
// Makes sounds equally loud to the ear, whatever they are made of, and `decibels` louder than that.
void level(Wave& wave, double decibels);
// FLAC, which is read twice as fast, or Ogg Vorbis. The path's ending may say something else: the game goes by the content.
enum class FileKind { quick, small };
void write(const Wave& wave, const std::filesystem::path& path, FileKind kind);
Wave readWave(const std::filesystem::path& path);

}  // namespace sound_maker
