/*
 * Turns a score written as text into notes with times in seconds. Reader goes through the text
 * line by line and keeps the parts, sections and order it finds; its score() then puts the
 * sections behind one another, part by part, and write() turns the marks of the bars into notes
 * with the help of readChord() and keysOf(). A part must be declared above the lines that use it.
 * Bad lines are reported with their number while reading, bad notes and chords when the score is
 * made.
 */
#include "score.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <sstream>
#include <stdexcept>

#include "base/numbers.h"
#include "base/text.h"

namespace sound_maker {
namespace {

using Bar = std::vector<std::string>;  // marks that share its time evenly

// lines also holds the chords, under "chords". bars is the length of the longest line; shorter
// ones are repeated to fill it.
struct Section {
    std::string name;
    double tempo = 0, level = 0, ends = 60;
    std::map<std::string, std::vector<Bar>> lines;  // by part
    std::size_t bars = 0;
};

// keysOf() needs at least three tones: the second and third are its steps 3 and 5.
struct Chord {
    int root = 0, bass = 0;              // 0 is C
    std::vector<int> tones = {0, 4, 7};  // above the root
};

[[noreturn]] void fail(std::string_view what, std::string_view mark) { throw std::runtime_error(fmt::format("{} \"{}\"", what, mark)); }

// Takes "c", "f#" or "eb" from the front of the text. 0 is C.
int takePitch(std::string_view& text) {
    // The place of a letter is its distance from c in half tones: d is at 2, e at 4, f at 5. A
    // blank must be refused first, as it would be found here too.
    constexpr std::string_view letters = "c d ef g a b";
    const std::size_t found = text.empty() || text[0] == ' ' ? letters.npos : letters.find(static_cast<char>(text[0] | 0x20));
    if (found == letters.npos) fail("no pitch:", text);
    int pitch = static_cast<int>(found);
    text.remove_prefix(1);
    // "cb" gives -1, and so "cb4" becomes 59, the key just below "c4".
    for (; !text.empty() && (text[0] == '#' || text[0] == 'b'); text.remove_prefix(1)) pitch += text[0] == '#' ? 1 : -1;
    return pitch;
}

// "f#m7/c#" gives root 6, the tones 0, 3, 7 and 10, and bass 1. Without a slash the bass is the
// root.
Chord readChord(std::string_view text) {
    static const std::map<std::string, std::vector<int>, std::less<>> kinds = {
        {"", {0, 4, 7}},          {"m", {0, 3, 7}},       {"7", {0, 4, 7, 10}},     {"m7", {0, 3, 7, 10}},   {"maj7", {0, 4, 7, 11}},
        {"6", {0, 4, 7, 9}},      {"m6", {0, 3, 7, 9}},   {"9", {0, 4, 7, 10, 14}}, {"add9", {0, 4, 7, 14}}, {"sus4", {0, 5, 7}},
        {"7sus4", {0, 5, 7, 10}}, {"dim7", {0, 3, 6, 9}}, {"m7b5", {0, 3, 6, 10}},  {"aug", {0, 4, 8}},
    };
    const std::string_view whole = text;
    Chord chord;
    chord.root = chord.bass = takePitch(text);
    const std::size_t slash = std::min(text.find('/'), text.size());
    const auto kind = kinds.find(text.substr(0, slash));
    if (kind == kinds.end()) fail("no chord:", whole);
    chord.tones = kind->second;
    if (slash < text.size()) chord.bass = takePitch(text = text.substr(slash + 1));
    return chord;
}

// The one key from lowest to lowest + 11 with that pitch. The first % can be negative, hence the
// second: for 48 and 7 it gives -5, which becomes 7, and the key is 55.
int atOrAbove(int lowest, int pitch) { return lowest + ((pitch - lowest) % 12 + 12) % 12; }

// The keys that a mark strikes: a note ("c5"), a step of the chord ("1" to "9"), the whole chord ("*"), or several with "+".
std::vector<int> keysOf(std::string_view mark, const Part& part, const Chord& chord) {
    if (part.drum != 0) return mark == "x" ? std::vector{part.drum} : (fail("a drum knows only x, not", mark), std::vector<int>{});
    std::vector<int> keys;
    for (const std::string& one : base::split(mark, "+")) {
        std::string_view rest = one;
        if (one == "*") {
            // Each tone is moved into the octave above lowest by itself, which keeps chords close
            // together: G major over 48 is 55, 59 and 50.
            for (const int tone : chord.tones) keys.push_back(atOrAbove(part.lowest, chord.root + tone));
        } else if (one.size() == 1 && one[0] >= '1' && one[0] <= '9') {
            const std::vector<int>& tones = chord.tones;
            // Steps 2, 4 and 6 are the same for each chord; 3, 5 and 7 come from its tones. With
            // three tones there is no seventh, and step 7 gives the octave. Step 1 is the bass,
            // not the root. In G7 over 48, step 7 is 55 + 10 = 65.
            const std::array steps = {0, 2, tones[1], 5, tones[2], 9, tones.size() > 3 ? tones[3] : 12, 12, 14};
            const int step = one[0] - '1';
            keys.push_back(step == 0 ? atOrAbove(part.lowest, chord.bass)
                                     : atOrAbove(part.lowest, chord.root) + steps[static_cast<std::size_t>(step)]);
        } else {
            const int pitch = takePitch(rest);
            if (rest.size() != 1 || rest[0] < '0' || rest[0] > '9') fail("no note:", one);
            keys.push_back(pitch + 12 * (rest[0] - '0' + 1));
        }
    }
    std::ranges::sort(keys);
    return keys;
}

class Reader {
public:
    explicit Reader(std::string_view text) {
        std::istringstream lines{std::string(text)};
        int number = 0;
        for (std::string line; std::getline(lines, line);) {
            ++number;
            try {
                if (line.starts_with('#')) continue;
                // A comment needs a blank before its #, or "f#" would be cut.
                readLine(base::trimString(line.substr(0, std::min(line.find(" #"), line.size()))));
            } catch (const std::exception& error) {
                throw std::runtime_error(fmt::format("line {}: {}", number, error.what()));
            }
        }
        if (order_.empty()) {
            for (const Section& section : sections_) order_.push_back(section.name);
        }
    }

    Score score(const std::vector<std::string>& order) const {
        Score score;
        score.parts = parts_;
        // Parts are the outer loop because the notes must lie by part, then by time. So the length
        // starts from 0 again for each part and arrives at the same value. level and ends are
        // those of the last section in the order.
        for (std::size_t i = 0; i < parts_.size(); ++i) {
            score.length = 0;
            // Kept from section to section, so a "-" at the start of one can hold a note from the
            // one before.
            std::size_t sounding = 0;  // how many of the last notes a "-" makes longer
            for (const std::string& name : order) {
                const Section& section = find(name);
                score.level = section.level;
                score.ends = section.ends;
                write(score, section, i, sounding);
                // A bar has four beats: 4 bars at tempo 120 last 8 seconds.
                score.length += static_cast<double>(section.bars) * 4 * 60 / section.tempo;
            }
        }
        return score;
    }
    const std::vector<std::string>& order() const { return order_; }
    const std::vector<Section>& sections() const { return sections_; }

private:
    void readLine(const std::string& line) {
        std::istringstream words(line);
        std::string word;
        if (!(words >> word)) return;
        // Above the first section, tempo and level are the starting values for the sections that
        // follow; below it they belong to the latest section. Swing holds for the whole piece
        // wherever it stands.
        Section* section = sections_.empty() ? nullptr : &sections_.back();
        if (word == "tempo") {
            words >> (section ? section->tempo : tempo_);
        } else if (word == "level") {
            words >> (section ? section->level : level_);
        } else if (word == "ends" && section) {
            words >> section->ends;
        } else if (word == "swing") {
            words >> swing_;
        } else if (word == "part") {
            readPart(words);
        } else if (word == "section") {
            sections_.push_back({.name = {}, .tempo = tempo_, .level = level_, .ends = 60, .lines = {}});
            words >> sections_.back().name;
        } else if (word == "order") {
            while (words >> word) order_.push_back(word);
        } else if (section && (word == "chords" || std::ranges::count(parts_, word, &Part::name) > 0)) {
            std::vector<Bar>& bars = section->lines[word];
            std::string rest;
            std::getline(words, rest);
            for (const std::string& bar : base::split(rest, "|")) {
                std::istringstream marks(bar);
                Bar& read = bars.emplace_back();
                while (marks >> word) read.push_back(word);
                // Empty bars are dropped, so a line may begin and end with "|".
                if (read.empty()) bars.pop_back();
            }
            section->bars = std::max(section->bars, bars.size());
        } else {
            fail("no part is called", word);
        }
        // Running out of words sets fail too, but together with eof. Fail alone comes from a word
        // that is no number.
        if (words.fail() && !words.eof()) fail("no number after", word);
    }

    void readPart(std::istringstream& words) {
        Part part;
        std::string instrument, lowest;
        // "drum38" means the drum with key 38, a bare number an instrument. A fifth word may give
        // the lowest key as a note: "c3" is 48.
        words >> part.name >> instrument >> part.volume >> part.pan;
        if (!words) fail("a part has a name, an instrument, a volume and a side:", part.name);
        (instrument.starts_with("drum") ? part.drum : part.instrument) =
            base::parseInt(instrument.starts_with("drum") ? instrument.substr(4) : instrument);
        if (words >> lowest) part.lowest = keysOf(lowest, {}, {}).at(0);
        words.clear();
        parts_.push_back(part);
    }

    const Section& find(const std::string& name) const {
        const auto found = std::ranges::find(sections_, name, &Section::name);
        if (found == sections_.end()) fail("no section is called", name);
        return *found;
    }

    // Seconds from the section's start. Swing lets the second half of each beat come late.
    double when(const Section& section, double beat) const {
        // swing_ is the percentage of a beat that its first half takes. At 60 and tempo 120, beat
        // 1.5 is played at 1.6 beats, which is 0.8 seconds instead of 0.75. The 1e-9 is for whole
        // beats that came out a hair too small and would count as the end of the beat before.
        const double whole = std::floor(beat + 1e-9), part = std::max(0.0, beat - whole), late = swing_ / 100;
        return (whole + (part < 0.5 ? 2 * part * late : late + (2 * part - 1) * (1 - late))) * 60 / section.tempo;
    }

    void write(Score& score, const Section& section, std::size_t index, std::size_t& sounding) const {
        const Part& part = parts_[index];
        const auto line = section.lines.find(part.name);
        if (line == section.lines.end()) {
            sounding = 0;
            return;
        }
        const auto chords = section.lines.find("chords");
        // A line of 2 bars fills a section of 8 by being played four times; one of 3 can't.
        if (section.bars % line->second.size() != 0)
            fail(fmt::format("{} has {} bars in section", part.name, line->second.size()), section.name);
        for (std::size_t i = 0; i < section.bars; ++i) {
            const Bar& bar = line->second[i % line->second.size()];
            for (std::size_t j = 0; j < bar.size(); ++j) {
                // Where mark k begins, in beats: with 8 marks in a bar, the one with k = 3 begins
                // at 1.5.
                const auto share = [&](std::size_t k) { return 4 * static_cast<double>(k) / static_cast<double>(bar.size()); };
                const double beat = 4 * static_cast<double>(i) + share(j);
                const double start = score.length + when(section, beat), end = score.length + when(section, beat + share(1));
                std::string mark = bar[j];
                if (mark == "-") {
                    // The notes struck last are at the end of the list, so a held chord is made
                    // longer as a whole.
                    for (std::size_t k = 1; k <= sounding; ++k) score.notes[score.notes.size() - k].end = end;
                    continue;
                }
                sounding = 0;
                if (mark == ".") continue;
                // The beat is felt because it is a little stronger.
                double force = share(j) == 0 ? 1 : share(j) == std::floor(share(j)) ? 0.93 : 0.85;
                if (mark.ends_with('!')) force *= 1.25, mark.pop_back();
                if (mark.ends_with('?')) force *= 0.65, mark.pop_back();
                Chord chord;
                if (chords != section.lines.end()) {
                    const Bar& now = chords->second[i % chords->second.size()];
                    // The chords of a bar share its time evenly: with 2 chords and 8 marks, the
                    // first four marks get the first chord.
                    chord = readChord(now[j * now.size() / bar.size()]);
                }
                for (const int key : keysOf(mark, part, chord)) {
                    // The keys of a chord follow one another by 7 milliseconds, from the lowest
                    // up. The same count tells the next "-" how many notes to hold.
                    const double strum = 0.007 * static_cast<double>(sounding++);
                    score.notes.push_back({start + strum, end, index, key, force});
                }
            }
        }
    }

    double tempo_ = 120, level_ = 0, swing_ = 50;
    std::vector<Part> parts_;
    std::vector<Section> sections_;
    std::vector<std::string> order_;
};

}  // namespace

Score readScore(std::string_view text, std::string_view section) {
    const Reader reader(text);
    return reader.score(section.empty() ? reader.order() : std::vector{std::string(section)});
}

std::vector<std::string> sectionNames(std::string_view text) {
    const Reader reader(text);
    std::vector<std::string> names;
    for (const Section& section : reader.sections()) names.push_back(section.name);
    return names;
}

}  // namespace sound_maker
