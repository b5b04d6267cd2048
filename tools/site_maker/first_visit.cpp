#include "first_visit.h"

#include <unistd.h>

#include <mutex>
#include <set>
#include <stdexcept>

#include "base/text.h"
#include "debug/run.h"
#include "outside/surroundings.h"
#include "platform/fonts.h"
#include "stage/painter.h"
#include "tools/art/page.h"

namespace site_maker {
namespace {

namespace fs = std::filesystem;

// Remembers in which order files were wanted. Threads read some later, on a busy machine even in a later frame: so what the game asks for
// counts already then, and what came within one frame is put in order. Each build makes the same packs.
class Witness final : public platform::Files {
public:
    Witness(const fs::path& package, const fs::path& own) : Files(package, own), package_(package) {}

    std::optional<std::string> read(platform::Folder folder, std::string_view name) const override {
        auto bytes = Files::read(folder, name);
        if (folder == platform::Folder::package && bytes) note(name);
        return bytes ? art::readable(std::move(*bytes)) : bytes;  // only pages can show AVIF
    }
    // Fonts for other letters than those of most languages, and those of boxes that only a phone shows, wait until somebody needs one.
    bool here(std::string_view name, bool wants) const override {
        if (wants && exists(platform::Folder::package, name)) note(name);
        const bool isForMost = base::contains(name, "-latin-") && !base::contains(name, "-latin-ext-") && !name.starts_with("fonts/inter-");
        return wants || !name.starts_with("fonts/") || isForMost;
    }
    void frameEnded() {
        packs_.back().insert(packs_.back().end(), fresh_.begin(), fresh_.end());
        fresh_.clear();
    }
    void nextPack() {
        frameEnded();
        packs_.emplace_back();
    }
    void noteAll(const std::string& begin) {
        bool found = false;
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(package_)) {
            const std::string name = fs::relative(entry.path(), package_);
            if (!name.starts_with(begin) || !entry.is_regular_file()) continue;
            add(name);
            found = true;
        }
        if (!found) throw std::runtime_error("The package has nothing that begins with " + begin + ".");
    }
    const Packs& packs() const { return packs_; }

private:
    void note(std::string_view name) const {
        if (!name.ends_with(".mp3")) add(fs::path(name).lexically_normal());
    }
    void add(const std::string& name) const {
        const std::lock_guard lock(mutex_);
        if (known_.insert(name).second) fresh_.insert(name);
    }

    const fs::path package_;
    mutable std::mutex mutex_;
    mutable std::set<std::string> known_, fresh_;
    Packs packs_{1};
};

struct TemporaryFolder {
    const fs::path path = fs::temp_directory_path() / ("zestoria-site-" + std::to_string(getpid()));
    ~TemporaryFolder() {
        std::error_code ignored;
        fs::remove_all(path, ignored);
    }
};

}  // namespace

Packs playFirstVisit(const fs::path& package, const fs::path& script) {
    const TemporaryFolder own;
    // As in a phone's browser, where each byte counts most: browser/start.js calls it a desktop, too.
    const debug::Options options = debug::readCommandLine({"--headless", "--device", "desktop", "--script", script});
    const auto platform = debug::openHeadless(options);
    auto files = std::make_unique<Witness>(package, own.path);
    Witness& witness = *files;
    platform->files = std::move(files);
    platform->happenings["next pack"] = [&](const auto&) { witness.nextPack(); };
    platform->happenings["also"] = [&](const auto& names) { witness.noteAll(names.at(0)); };
    stage::TextField::useFonts(platform::openFonts(witness));

    const outside::Surroundings surroundings(*platform);
    debug::Run run(*platform, options);
    // An atlas is read when something of it is drawn. A small picture will do.
    constexpr int columns = 160, rows = 120, framesForEach = 6;
    stage::Pixels picture(columns, rows);
    const stage::Matrix shrunk = stage::Matrix::scaling(columns / platform->stage->stageWidth(), rows / platform->stage->stageHeight());
    for (int frame = 0; !platform->application->ended(); ++frame) {
        platform->step(1000 / 60);
        run.frame();
        witness.frameEnded();
        if (frame % framesForEach == 0) stage::drawInto(picture, *platform->stage, shrunk);
    }
    if (platform->application->exitCode() != 0) throw std::runtime_error("The first visit can't be played.");
    return witness.packs();
}

}  // namespace site_maker
