#include "first_visit.h"

#include <unistd.h>

#include <mutex>
#include <set>
#include <stdexcept>

#include "debug/run.h"
#include "outside/surroundings.h"
#include "platform/fonts.h"

namespace site_maker {
namespace {

namespace fs = std::filesystem;

// Remembers who was read first.
class Witness final : public platform::Files {
public:
    using Files::Files;

    std::optional<std::string> read(platform::Folder folder, std::string_view name) const override {
        auto bytes = Files::read(folder, name);
        const std::string plain = fs::path(name).lexically_normal();
        const std::lock_guard lock(mutex_);
        if (folder == platform::Folder::package && bytes && known_.insert(plain).second) packs_.back().push_back(plain);
        return bytes;
    }
    void nextPack() { packs_.emplace_back(); }
    const Packs& packs() const { return packs_; }

private:
    mutable std::mutex mutex_;
    mutable std::set<std::string> known_;
    mutable Packs packs_{1};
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
    const debug::Options options =
        debug::readCommandLine({"--headless", "--device", "web", "--language", "de", "--size", "1280x580", "--script", script});
    const auto platform = debug::openHeadless(options);
    auto files = std::make_unique<Witness>(package, own.path);
    Witness& witness = *files;
    platform->files = std::move(files);
    platform->happenings["next pack"] = [&](const auto&) { witness.nextPack(); };
    stage::TextField::useFonts(platform::openFonts(witness));

    const outside::Surroundings surroundings(*platform);
    debug::Run run(*platform, options);
    while (!platform->application->ended()) {
        platform->step(1000 / 60);
        run.frame();
    }
    if (platform->application->exitCode() != 0) throw std::runtime_error("The first visit can't be played.");
    return witness.packs();
}

}  // namespace site_maker
