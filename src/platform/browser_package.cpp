#include "platform/browser_package.h"

#include <emscripten.h>

#include "base/coming.h"
#include "base/encoding.h"

namespace {

EM_JS(int, packageFind, (const char* name), { return Package.find(UTF8ToString(name)); });
EM_JS(int, packageIsHere, (int file), { return Package.here(file, false); });
EM_JS(int, packageSize, (int file, int now), {  // -1: coming, -2: can't be had
    if (!now && !Package.here(file, true)) return -1;
    const size = Package.now(file);
    return size < 0 ? -2 : size;
});
EM_JS(void, packageTake, (int file, char* to), { Package.take(file, to); });
EM_JS(int, packageIsFolder, (const char* name), { return Package.isFolder(UTF8ToString(name)); });

}  // namespace

namespace platform {

std::optional<std::string> PageFiles::read(Folder folder, std::string_view name) const {
    if (folder != Folder::package) return Files::read(folder, name);
    if (!path(folder, name)) return std::nullopt;
    const int file = packageFind(std::filesystem::path(name).lexically_normal().c_str());
    if (file < 0) return std::nullopt;
    const int size = packageSize(file, !base::Coming::mayThrow);
    if (size == -1) throw base::Coming{file};
    if (size < 0) return std::nullopt;
    std::string bytes(static_cast<std::size_t>(size), '\0');
    packageTake(file, bytes.data());
    constexpr std::string_view packed = "\x1f\x8b";  // for hosts that don't pack texts on the way
    return bytes.starts_with(packed) ? base::gunzip(bytes) : bytes;
}

bool PageFiles::exists(Folder folder, std::string_view name) const {
    if (folder != Folder::package) return Files::exists(folder, name);
    const std::string plain = std::filesystem::path(name).lexically_normal();
    return path(folder, name) && (packageFind(plain.c_str()) >= 0 || packageIsFolder(plain.c_str()) != 0);
}

bool PageFiles::isHere(int file) { return packageIsHere(file) != 0; }

}  // namespace platform
