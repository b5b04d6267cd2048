#include "first_visit.h"

#include <unistd.h>

#include <mutex>
#include <set>
#include <stdexcept>

#include "debug/command_line.h"
#include "debug/script_driver.h"
#include "outside/surroundings.h"
#include "platform/fonts.h"
#include "start/program.h"

namespace site_maker {
namespace {

namespace fs = std::filesystem;

// What a new player does. Pictures show which atlases are drawn.
constexpr const char* script = R"(
wait startup_finished 30000
shot PICTURE
wait 3000
shot PICTURE
tap land001_lvl0001
wait tut_seq_ended
wait tut_seq_started
shot PICTURE
tap s_levelstart_play
wait tut_seq_ended
wait 2500
shot PICTURE
key escape
wait tut_seq_started 30000
shot PICTURE
tap btn_grill_1
wait tut_seq_started
shot PICTURE
quit)";

// Files that remember who was read first.
class Witness final : public platform::Files {
public:
    using Files::Files;

    std::optional<std::string> read(platform::Folder folder, std::string_view name) const override {
        auto bytes = Files::read(folder, name);
        const std::lock_guard lock(mutex_);
        const std::string plain = fs::path(name).lexically_normal();
        if (folder == platform::Folder::package && bytes && known_.insert(plain).second) parts_.back().push_back(plain);
        return bytes;
    }
    void nextPart() {
        const std::lock_guard lock(mutex_);
        parts_.emplace_back();
    }
    const Parts& parts() const { return parts_; }

private:
    mutable std::mutex mutex_;
    mutable std::set<std::string> known_;
    mutable Parts parts_{1};
};

struct TemporaryFolder {
    const fs::path path = fs::temp_directory_path() / ("zestoria-site-" + std::to_string(getpid()));
    TemporaryFolder() { fs::create_directories(path); }
    ~TemporaryFolder() {
        std::error_code ignored;
        fs::remove_all(path, ignored);
    }
};

std::string replaced(std::string text, std::string_view old, const std::string& with) {
    for (std::size_t at = 0; (at = text.find(old, at)) != std::string::npos; at += with.size()) text.replace(at, old.size(), with);
    return text;
}

Parts play(const fs::path& package, const std::string& device) {
    const TemporaryFolder own;
    const debug::Options options = debug::readCommandLine({"--headless", "--device", device, "--language", "de"});
    const auto platform = debug::openHeadless(options);
    auto files = std::make_unique<Witness>(package, own.path);
    Witness& witness = *files;
    platform->files = std::move(files);
    stage::TextField::useFonts(platform::openFonts(witness));

    outside::Surroundings surroundings(*platform);
    debug::ScriptDriver driver(*platform, replaced(script, "PICTURE", own.path / "picture.png"), "the first visit");
    driver.shape = 2.2;  // of a phone, which shows boards beside the game
    const start::Program program(*platform, {.witness =
                                                 [&](std::string_view key) {
                                                     driver.heard(key);
                                                     if (getenv("KEYS")) std::fprintf(stderr, "%.*s %zu\n", int(key.size()), key.data(), witness.parts().back().size());
                                                 },
                                             .complain = debug::complain});
    driver.raiseEvent = [&](const std::string& key) { program.context().dispatcher->dispatchKeyEvent(key); };
    while (!platform->application->ended()) {
        platform->step(1000 / 60);
        driver.frame();
        if (driver.done() && !platform->application->quitAsked()) platform->application->quit();
    }
    if (platform->application->exitCode() != 0) throw std::runtime_error("The first visit can't be played.");
    return witness.parts();
}

}  // namespace

Parts playFirstVisit(const fs::path& package) { return play(package, "web"); }

}  // namespace site_maker
