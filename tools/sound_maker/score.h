#pragma once
#include <string>
#include <string_view>
#include <vector>

// Music as people write it: the top of data/music/music_maploop.txt explains how.
namespace sound_maker {

struct Part {
    std::string name;
    int instrument = 0;  // a General MIDI number, counted from 0
    int drum = 0;        // the key of a drum; 0 for everything else
    double volume = 0;   // decibels; 0 is the strongest
    int pan = 0;         // -64 left, 63 right
    int lowest = 48;     // where the chords of this part lie
};

struct Note {
    double start = 0, end = 0;  // seconds
    std::size_t part = 0;
    int key = 60;
    double force = 1;
};

struct Score {
    std::vector<Part> parts;
    std::vector<Note> notes;  // by part, then by time
    double length = 0;        // seconds
    double level = 0;         // decibels above or below the usual loudness
    double ends = 60;         // seconds; a jingle has faded away by then
};

// One section by name, or the whole piece in its order. Throws std::runtime_error with the line that can't be read.
Score readScore(std::string_view text, std::string_view section = {});
std::vector<std::string> sectionNames(std::string_view text);

}  // namespace sound_maker
