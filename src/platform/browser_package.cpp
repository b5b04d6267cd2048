#include "platform/browser_package.h"

#include <emscripten.h>

#include "base/encoding.h"

namespace {

// Files go by their number; -1 is none.
EM_JS(int, packageFind, (const char* name), { return Package.find(UTF8ToString(name)); });
EM_JS(int, packageIsFolder, (const char* name), { return Package.isFolder(UTF8ToString(name)); });
EM_JS(int, packageIsHere, (int file, int wants), { return Package.here(file, wants); });
EM_JS(int, packageSize, (int file), { return Package.now(file); });  // -1: it can't be had
EM_JS(void, packageTake, (int file, char* to), { Package.take(file, to); });

}  // namespace

namespace platform {

int PageFiles::find(std::string_view name) { return packageFind(std::filesystem::path(name).lexically_normal().c_str()); }

std::optional<std::string> PageFiles::read(Folder folder, std::string_view name) const {
    if (folder != Folder::package) return Files::read(folder, name);
    const int file = path(folder, name) ? find(name) : -1;
    const int size = file < 0 ? -1 : packageSize(file);
    if (size < 0) return std::nullopt;
    std::string bytes(static_cast<std::size_t>(size), '\0');
    packageTake(file, bytes.data());
    constexpr std::string_view packed = "\x1f\x8b";  // for hosts that don't pack texts on the way
    return bytes.starts_with(packed) ? base::gunzip(bytes) : bytes;
}

bool PageFiles::exists(Folder folder, std::string_view name) const {
    if (folder != Folder::package) return Files::exists(folder, name);
    return path(folder, name) && (find(name) >= 0 || packageIsFolder(std::filesystem::path(name).lexically_normal().c_str()) != 0);
}

bool PageFiles::here(std::string_view name, bool wants) const {
    const int file = find(name);
    return file < 0 || packageIsHere(file, wants) != 0;  // what doesn't exist needn't be waited for
}

}  // namespace platform
