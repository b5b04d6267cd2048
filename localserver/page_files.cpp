#include "localserver/page_files.h"

#include <array>
#include <filesystem>
#include <regex>

#include "base/encoding.h"
#include "base/text.h"

namespace localserver {
namespace {

using platform::Folder;

struct Type {
    std::string_view ending, name;
    bool packs;  // pictures are packed already
};
constexpr std::array types = {
    Type{".html", "text/html; charset=utf-8", true},
    Type{".js", "text/javascript; charset=utf-8", true},
    Type{".json", "application/json", true},
    Type{".wasm", "application/wasm", true},
    Type{".webp", "image/webp", false},
    Type{".png", "image/png", false},
};
constexpr Type other{"", "application/octet-stream", true};

const Type& typeOf(std::string_view name) {
    const auto found = std::find_if(types.begin(), types.end(), [name](const Type& type) { return name.ends_with(type.ending); });
    return found == types.end() ? other : *found;
}

// "game.3f9ac01d.wasm": another content would have another name.
bool hasDigest(const std::string& name) {
    static const std::regex digest(R"(\.[\da-f]{8}\.)");
    return std::regex_search(name, digest);
}

// The page looks for this element.
std::string invited(const std::string& page, bool world) {
    return base::replaceFirst(page, "<script",
                              std::string(R"(<meta name="game-server" content="./")") + (world ? " data-world" : "") + "><script");
}

}  // namespace

std::optional<PageFiles::File> PageFiles::find(std::string_view path, std::string_view encodings) {
    std::string name(path.substr(std::min<std::size_t>(path.size(), 1)));
    if (name.empty()) name = start;
    auto bytes = files_.read(Folder::package, name);
    if (!bytes) return std::nullopt;

    if (inviting_ && name == start) bytes = invited(*bytes, world_);
    std::error_code ignored;
    const auto changed = std::filesystem::last_write_time(*files_.path(Folder::package, name), ignored).time_since_epoch().count();
    const Type& type = typeOf(name);
    File file{.type = std::string(type.name), .forever = hasDigest(name)};
    file.version = std::to_string(static_cast<std::int64_t>(changed)) + "-" + std::to_string(bytes->size());

    if (type.packs && base::contains(encodings, "gzip")) file.bytes = packed(name, file.version, *bytes);
    if (file.bytes)
        file.encoding = "gzip";
    else
        file.bytes = std::make_shared<const std::string>(std::move(*bytes));
    file.version = "\"" + file.version + file.encoding + "\"";
    return file;
}

std::shared_ptr<const std::string> PageFiles::packed(const std::string& name, const std::string& version, const std::string& bytes) {
    std::unique_lock lock(packing_);
    if (const Packed& kept = packed_[name]; kept.version == version) return kept.bytes;
    lock.unlock();  // nobody has to wait for a file that somebody else wants
    std::string small = base::gzip(bytes);
    const bool worthIt = small.size() < bytes.size() / 10 * 9;
    lock.lock();
    return (packed_[name] = {version, worthIt ? std::make_shared<const std::string>(std::move(small)) : nullptr}).bytes;
}

}  // namespace localserver
