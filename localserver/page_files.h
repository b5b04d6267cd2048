#pragma once
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files.h"

namespace localserver {

// The files of the page, as browsers want them: with their types, packed, and only when they have changed. Many may ask at once.
class PageFiles {
public:
    // With `inviting` who opens the page plays on this server, else in the page alone, as on any other web host. `world`: he has friends
    // there.
    PageFiles(std::filesystem::path folder, bool inviting, bool world = false)
        : files_(std::move(folder), {}), inviting_(inviting), world_(world) {}

    struct File {
        std::shared_ptr<const std::string> bytes{};
        std::string type{}, encoding{};
        std::string version{};  // of its content: a browser that has this one needs no other
        bool forever = false;   // what has this name never changes
    };
    // What stands at "/" and below it. None where the page has no such file.
    std::optional<File> find(std::string_view path, std::string_view encodings);

    bool exists() const { return files_.exists(platform::Folder::package, start); }

private:
    static constexpr const char* start = "index.html";

    // Null where it isn't worth it. Each version of a file is packed once.
    std::shared_ptr<const std::string> packed(const std::string& name, const std::string& version, const std::string& bytes);

    const platform::Files files_;
    const bool inviting_, world_;
    struct Packed {
        std::string version;
        std::shared_ptr<const std::string> bytes;
    };
    std::map<std::string, Packed> packed_;
    std::mutex packing_;
};

}  // namespace localserver
