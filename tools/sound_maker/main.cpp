// Makes all sounds and music of the game from the recipes and scores in data/. Only what has changed is made again.
#include <fmt/format.h>

#include <array>
#include <atomic>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <functional>
#include <map>
#include <mutex>
#include <sstream>

#include "base/encoding.h"
#include "base/text.h"
#include "tools/side_by_side.h"
#include "wave.h"

namespace sound_maker {
namespace {

namespace fs = std::filesystem;

// The name is both the file's name and the key in the list, so two jobs must not share one. make()
// keeps copies of what it needs, because it runs after the add function that built it has
// returned.
struct Job {
    std::string name;
    std::string madeFrom;  // all that its sound depends on
    std::function<void(const fs::path& file)> make;
};

std::string read(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) throw std::runtime_error(path.string() + " can't be read");
    std::ostringstream text;
    text << file.rdbuf();
    return text.str();
}

// A recipe is what one would type behind "sox -n sound.wav".
Wave cook(const std::string& recipe) {
    // With -R the random numbers of sox are the same each time, so noise in a recipe comes out
    // alike. The raw floats don't tell their rate: 44100 must agree with platform::soundRate, by
    // which wave.cpp counts seconds and writes files.
    const std::string command = "sox -R -n -r 44100 -c 1 -t f32 - " + recipe;
    FILE* pipe = popen(command.c_str(), "r");
    if (!pipe) throw std::runtime_error("sox can't be started");
    Wave wave;
    std::array<float, 4096> piece;
    for (std::size_t count = 0; (count = std::fread(piece.data(), sizeof(float), piece.size(), pipe)) > 0;) {
        wave.samples.insert(wave.samples.end(), piece.begin(), piece.begin() + static_cast<std::ptrdiff_t>(count));
    }
    // pclose() stands first so that the pipe is closed in either case. An empty wave is refused
    // because trim() and level() look for its strongest sample and need at least one.
    if (pclose(pipe) != 0 || wave.samples.empty()) throw std::runtime_error("sox refuses the recipe");
    return wave;
}

// data/sounds/effects.txt: a sound in each line.
void addEffects(std::vector<Job>& jobs, const std::string& text) {
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        if (line.empty() || line.starts_with('#')) continue;
        std::istringstream words(line);
        std::string name, end, recipe;
        double decibels = 0;
        // In "click -3 once synth 0.1 sine 900" the first three words are read here and the rest
        // goes to sox. If nothing follows the third word, getline() fails and the line is refused.
        words >> name >> decibels >> end;
        std::getline(words, recipe);
        if (!words || (end != "once" && end != "loop" && end != "beat")) throw std::runtime_error("effects.txt can't be read at: " + line);
        // madeFrom is this one line, so a change to it leaves the other effects alone. A "beat" is
        // neither trimmed nor closed and keeps the exact length that sox gave it.
        jobs.push_back({name, line, [=](const fs::path& file) {
                            Wave wave = cook(recipe);
                            if (end == "loop") closeLoop(wave, 0.15);
                            if (end == "once") trim(wave);
                            level(wave, decibels);
                            write(wave, file, FileKind::quick);
                        }});
    }
}

void addJingles(std::vector<Job>& jobs, const std::string& text, const fs::path& soundFont) {
    for (const std::string& name : sectionNames(text)) {
        // madeFrom is the whole text, since the parts, tempo and swing above the first section
        // count for each jingle. sectionNames() has already read it, so a bad line stops the
        // program before a job starts; a bad note or chord fails just its own job.
        jobs.push_back({name, text, [=](const fs::path& file) {
                            const Score score = readScore(text, name);
                            Wave wave = mono(play(score, soundFont, false));
                            trim(wave, score.ends);
                            level(wave, score.level);
                            write(wave, file, FileKind::quick);
                        }});
    }
}

void addMusic(std::vector<Job>& jobs, const std::string& name, const std::string& text, const fs::path& soundFont) {
    jobs.push_back({name, text, [=](const fs::path& file) {
                        const Score score = readScore(text);
                        // Not trimmed afterwards: play() has made the end lead into the beginning,
                        // and a cut would break that.
                        Wave wave = play(score, soundFont, true);
                        level(wave, score.level);
                        write(wave, file, FileKind::small);
                    }});
}

std::map<std::string, std::string> readList(const fs::path& path) {
    std::map<std::string, std::string> list;
    std::ifstream file(path);
    // Without a list the map stays empty, and everything is made. Blanks part the words, so a name
    // must not contain one.
    for (std::string name, hash; file >> name >> hash;) list[name] = hash;
    return list;
}

// The list tells what each sound was made from the last time.
int make(const fs::path& data, const fs::path& soundFont, const fs::path& out, const fs::path& listFile, const std::string& maker) {
    std::vector<Job> jobs;
    addEffects(jobs, read(data / "sounds/effects.txt"));
    addJingles(jobs, read(data / "sounds/jingles.txt"), soundFont);
    for (const auto& entry : fs::directory_iterator(data / "music")) {
        addMusic(jobs, entry.path().stem().string(), read(entry.path()), soundFont);
    }
    // The longest work first.
    std::ranges::reverse(jobs);

    const std::map<std::string, std::string> before = readList(listFile);
    std::map<std::string, std::string> after;
    std::mutex lock;
    std::atomic<int> made = 0, failed = 0;
    fs::create_directories(out);
    // Jobs may run at the same time: the counters are atomic, and the map is filled under the
    // lock. Exceptions are caught inside, so one bad sound doesn't stop the others.
    sideBySide(jobs.size(), [&](std::size_t i) {
        const Job& job = jobs[i];
        // A sound gets its final name when it is finished, so a half-made one doesn't pass for
        // done. The name ends in .mp3 whatever is inside; makeSmall() goes by the first bytes
        // instead.
        const fs::path file = out / (job.name + ".mp3"), unfinished = out / (job.name + ".new");
        // maker holds the sources given to main(), so a change in them gives every sound a new
        // hash.
        const std::string hash = base::hexEncode(base::md5(maker + job.madeFrom));
        const auto known = before.find(job.name);
        try {
            if (known == before.end() || known->second != hash || !fs::exists(file)) {
                job.make(unfinished);
                fs::rename(unfinished, file);
                ++made;
            }
            const std::lock_guard held(lock);
            // Reached after success only: a failed job is left out of the list and tried again the
            // next time.
            after[job.name] = hash;
        } catch (const std::exception& error) {
            fmt::print(stderr, "{}: {}\n", job.name, error.what());
            ++failed;
        }
    });
    // This removes sounds that are gone from the data, and also the old file of a job that has
    // failed now.
    for (const auto& [name, hash] : before) {
        if (!after.contains(name)) fs::remove(out / (name + ".mp3"));
    }
    std::ofstream list(listFile);
    for (const auto& [name, hash] : after) list << name << ' ' << hash << '\n';
    if (made > 0) fmt::print("{} of {} sounds made\n", made.load(), jobs.size());
    return failed == 0 && list.flush() ? 0 : 1;
}

// Players of a page wait for each byte: there all sounds are small. Those that are as new as what they come from stay.
int makeSmall(const fs::path& from, const fs::path& to) {
    fs::create_directories(to);
    for (const auto& entry : fs::directory_iterator(to))
        if (!fs::exists(from / entry.path().filename())) fs::remove(entry.path());
    std::vector<fs::path> files;
    for (const auto& entry : fs::directory_iterator(from)) files.push_back(entry.path());
    std::atomic<int> failed = 0;
    sideBySide(files.size(), [&](std::size_t i) {
        const fs::path target = to / files[i].filename(), unfinished = target.string() + ".new";
        try {
            if (fs::exists(target) && fs::last_write_time(target) >= fs::last_write_time(files[i])) return;
            // FLAC files begin with these four letters and are encoded anew; the others, such as
            // music that is small already, are copied.
            if (read(files[i]).starts_with("fLaC"))
                write(readWave(files[i]), unfinished, FileKind::small);
            else
                fs::copy_file(files[i], unfinished, fs::copy_options::overwrite_existing);
            fs::rename(unfinished, target);
        } catch (const std::exception& error) {
            fmt::print(stderr, "{}: {}\n", files[i].string(), error.what());
            ++failed;
        }
    });
    return failed == 0 ? 0 : 1;
}

}  // namespace
}  // namespace sound_maker

int main(int count, char** words) {
    try {
        if (count == 4 && std::string_view(words[1]) == "--small") return sound_maker::makeSmall(words[2], words[3]);
        if (count < 5) throw std::runtime_error("sound_maker DATA SOUNDFONT OUT LIST [SOURCES OF THIS PROGRAM]..., or --small FROM TO");
        std::string maker;
        for (int i = 5; i < count; ++i) maker += sound_maker::read(words[i]);
        return sound_maker::make(words[1], words[2], words[3], words[4], maker);
    } catch (const std::exception& error) {
        fmt::print(stderr, "{}\n", error.what());
        return 1;
    }
}
