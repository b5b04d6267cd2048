#pragma once
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// The folders of the game. Names are relative paths with "/"; a name that leads out of its folder is refused like a missing file.
enum class Folder {
    package,  // what ships with the game; read only
    storage,  // what must be kept
    cache,    // what can be fetched again
    temporary,
};

std::filesystem::path packageFolder();  // of this program: beside the folder that it lies in

class Files {
public:
    // `own` holds the three folders that the game writes to; they are made when they are needed.
    Files(std::filesystem::path package, std::filesystem::path own);
    virtual ~Files() = default;
    // The headless twin: a fresh folder of its own, which ends with it.
    static std::unique_ptr<Files> forThisRun(std::filesystem::path package);

    // Keeps other copies of the game away from these folders until this one ends. False when one is there already.
    bool claim();

    virtual std::optional<std::string> read(Folder folder, std::string_view name) const;
    virtual bool exists(Folder folder, std::string_view name) const;  // a file or a folder
    // False while a file of the package isn't here yet: to a page most of them come while somebody plays. Whoever `wants` it can read it
    // soon.
    virtual bool here(std::string_view /*name*/, bool /*wants*/ = true) const { return true; }
    // These report a failure once in the log (a full disk, a read-only folder) and answer false; the game plays on. A file is
    // replaced whole or not at all. `secret` files can be read only by their owner.
    bool write(Folder folder, std::string_view name, std::string_view bytes, bool secret = false);
    bool append(Folder folder, std::string_view name, std::string_view bytes);
    bool move(Folder from, std::string_view name, Folder to, std::string_view newName);  // makes missing folders, replaces its target
    bool remove(Folder folder, std::string_view name);  // a file, or a folder with all in it; true when nothing is left

    // The path for libraries that open files themselves; none when the name leads out of the folder.
    std::optional<std::filesystem::path> path(Folder folder, std::string_view name) const;

private:
    std::filesystem::path root(Folder folder) const;
    // The path of a file that is about to be written, with its folder made; none when that can't be.
    std::optional<std::filesystem::path> target(Folder folder, std::string_view name);
    bool succeeded(int error, const std::filesystem::path& path);

    std::filesystem::path package_, own_;
    std::shared_ptr<void> claim_, end_;
    int reported_ = 0;  // the last failure in the log, so that a full disk doesn't fill it
};

}  // namespace platform
