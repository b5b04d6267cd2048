#include "tools/sound_maker/score.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cmath>
#include <set>

#include "tools/art/files.h"
#include "tools/side_by_side.h"
#include "tools/sound_maker/wave.h"

namespace sound_maker {
namespace {

// Each note as its key, and the milliseconds from where to where it sounds.
std::vector<std::string> played(const std::string& line, const std::string& more = "") {
    const Score score = readScore("tempo 60\npart lute 24 0 0 c3\npart drum drum38 0 0\n" + more + "section A\n" + line);
    std::vector<std::string> notes;
    for (const Note& note : score.notes) {
        notes.push_back(fmt::format("{} {}-{}", note.key, std::lround(note.start * 1000), std::lround(note.end * 1000)));
    }
    return notes;
}

TEST(ScoreTest, IsPlayedAsWritten) {
    using testing::ElementsAre;
    EXPECT_THAT(played("lute | c4 - . bb3! | f#5 |"), ElementsAre("60 0-2000", "58 3000-4000", "78 4000-8000"));
    EXPECT_THAT(played("lute c4 . | - c4+e4"), ElementsAre("60 0-2000", "60 6000-8000", "64 6007-8000"));  // silence can't be held
    EXPECT_THAT(played("chords Am7 G/B\nlute 1 3 1 8"), ElementsAre("57 0-1000", "60 1000-2000", "59 2000-3000", "67 3000-4000"));
    EXPECT_THAT(played("chords F | C\nlute *"),
                ElementsAre("48 0-4000", "53 7-4000", "57 14-4000", "48 4000-8000", "52 4007-8000", "55 4014-8000"));
    EXPECT_THAT(played("drum x . x? x . . . .", "swing 60\n"), ElementsAre("38 0-600", "38 1000-1600", "38 1600-2000"));
}

TEST(ScoreTest, TellsWhereItCannotBeRead) {
    for (const auto& [line, complaint] :
         std::vector<std::pair<std::string, std::string>>{{"lute h4", "h4"},
                                                          {"lute c", "\"c\""},
                                                          {"flute c4", "line 5: no part is called \"flute\""},
                                                          {"chords Q\nlute 1", "Q"},
                                                          {"drum c4", "c4"},
                                                          {"chords C | C | C\nlute c4 | d4", "lute has 2 bars"}}) {
        try {
            played(line);
            ADD_FAILURE() << line << " was read";
        } catch (const std::runtime_error& error) {
            EXPECT_THAT(error.what(), testing::HasSubstr(complaint));
        }
    }
}

// All that play at the same moment hear how loud their parts are and where they stand: here, silent ones but for the left.
TEST(ScoreTest, SoundsTheSameWhoeverElseIsPlaying) {
    const Score score = readScore("tempo 240\npart lute 24 0 -64 c3\npart flute 73 -80 64 c5\nsection A\nlute c3\nflute c5");
    std::vector<double> right(8);
    sideBySide(right.size(), [&](std::size_t i) {
        const Wave wave = play(score, "/usr/share/sounds/sf2/TimGM6mb.sf2", false);
        for (std::size_t sample = 1; sample < wave.samples.size(); sample += 2) right[i] += std::abs(wave.samples[sample]);
    });
    EXPECT_THAT(right, testing::Each(right.front()));
}

// Else each build would cost everybody who plays the page all of its sounds again.
TEST(WaveTest, TheSameSoundMakesTheSameFile) {
    const Wave wave{.channels = 1, .samples = std::vector<float>(44100, 0.5f)};
    const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / fmt::format("wave_{}.ogg", getpid());
    std::set<std::string> files;
    for (int i = 0; i < 2; ++i) {
        write(wave, file, FileKind::small);
        files.insert(art::readFile(file));
        EXPECT_EQ(readWave(file).frames(), wave.frames());
    }
    std::filesystem::remove(file);
    EXPECT_EQ(files.size(), 1u);
}

}  // namespace
}  // namespace sound_maker
