#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// The folders of the game. Names are relative paths with "/"; a name that leads out of its folder is refused like a missing file.
enum class Folder {
    package,    // what ships with the game; read only
    storage,    // what must be kept
    cache,      // what can be fetched again
    temporary,
};

class Files {
public:
    // A headless twin is a `Files` over a fresh temporary folder.
    Files(std::filesystem::path package, std::filesystem::path own);

    std::optional<std::string> read(Folder folder, std::string_view name) const;
    bool exists(Folder folder, std::string_view name) const;
    // These report a failure once in the log (a full disk, a read-only folder) and answer false; the game plays on. A file is
    // replaced whole or not at all. `secret` files can be read only by their owner.
    bool write(Folder folder, std::string_view name, std::string_view bytes, bool secret = false);
    bool append(Folder folder, std::string_view name, std::string_view bytes);
    bool move(Folder from, std::string_view name, Folder to, std::string_view newName);  // makes missing folders, replaces its target
    bool remove(Folder folder, std::string_view name);  // a file, or a folder with all in it

    // The path for libraries that open files themselves; none when the name leads out of the folder.
    std::optional<std::filesystem::path> path(Folder folder, std::string_view name) const;

private:
    std::filesystem::path package_, own_;
};

}  // namespace platform
