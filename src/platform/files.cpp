#include "platform/files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <stdexcept>

#include "base/log.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

// Writes all of it and waits until it is on the disk if asked to. 0, or why it failed.
int writeBytes(const fs::path& path, std::string_view bytes, int flags, mode_t mode, bool flush) {
    const int file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC | O_NOFOLLOW | flags, mode);
    if (file < 0) return errno;
    int error = 0;
    while (error == 0 && !bytes.empty()) {
        const ssize_t count = ::write(file, bytes.data(), bytes.size());
        if (count >= 0)
            bytes.remove_prefix(static_cast<std::size_t>(count));
        else if (errno != EINTR)
            error = errno;
    }
    if (error == 0 && flush && fsync(file) != 0) error = errno;
    if (close(file) != 0 && error == 0) error = errno;
    return error;
}

}  // namespace

Files::Files(fs::path package, fs::path own) : package_(std::move(package)), own_(std::move(own)) {}

std::unique_ptr<Files> Files::forThisRun(fs::path package) {
    std::string name = (fs::temp_directory_path() / "zestoria-XXXXXX").string();
    if (!mkdtemp(name.data())) throw std::runtime_error("No folder can be made in " + fs::temp_directory_path().string() + ".");
    auto files = std::make_unique<Files>(std::move(package), name);
    files->end_ = std::shared_ptr<void>(nullptr, [name](void*) {
        std::error_code ignored;
        fs::remove_all(name, ignored);
    });
    return files;
}

bool Files::claim() {
    const auto file = target(Folder::temporary, "running");
    const int lock = file ? ::open(file->c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0666) : -1;
    if (lock < 0) return true;  // where nothing can be written, nobody gets in the other's way
    claim_ = std::shared_ptr<void>(nullptr, [lock](void*) { close(lock); });
    return flock(lock, LOCK_EX | LOCK_NB) == 0;
}

fs::path Files::root(Folder folder) const {
    switch (folder) {
        case Folder::package:
            return package_;
        case Folder::storage:
            return own_ / "storage";
        case Folder::cache:
            return own_ / "cache";
        default:
            return own_ / "temporary";
    }
}

std::optional<fs::path> Files::path(Folder folder, std::string_view name) const {
    const fs::path relative = fs::path(name).lexically_normal();
    if (relative.empty() || relative == "." || relative.is_absolute() || *relative.begin() == ".." ||
        name.find('\0') != std::string_view::npos)
        return std::nullopt;
    if (folder == Folder::package) return package_ / relative;
    // A link in a folder of our own must not lead out of it either.
    std::error_code error;
    const fs::path top = fs::weakly_canonical(root(folder), error);
    const fs::path whole = error ? fs::path() : fs::weakly_canonical(top / relative, error);
    if (error || std::mismatch(top.begin(), top.end(), whole.begin(), whole.end()).first != top.end()) return std::nullopt;
    return whole;
}

std::optional<std::string> Files::read(Folder folder, std::string_view name) const {
    const auto file = path(folder, name);
    std::error_code error;
    if (!file || !fs::is_regular_file(*file, error)) return std::nullopt;
    std::ifstream stream(*file, std::ios::binary);
    std::string bytes(static_cast<std::size_t>(fs::file_size(*file, error)), '\0');
    if (!stream.read(bytes.data(), static_cast<std::streamsize>(bytes.size()))) return std::nullopt;
    return bytes;
}

bool Files::exists(Folder folder, std::string_view name) const {
    const auto file = path(folder, name);
    std::error_code error;
    return file && fs::exists(*file, error);
}

bool Files::succeeded(int error, const fs::path& path) {
    const int before = std::exchange(reported_, error);
    if (error == 0 || error == before) return error == 0;
    const std::string place = path.string();
    base::Trace::write(base::LogLevel::error, error == ENOSPC || error == EDQUOT
                                                  ? "The disk is full: " + place + " can't be kept. Free some space; the game plays on."
                                              : error == EACCES || error == EPERM || error == EROFS
                                                  ? "The game may not write to " + place + ". Make its folder writable; the game plays on."
                                                  : "The game can't write " + place + ": " + std::strerror(error) + ".");
    return false;
}

std::optional<fs::path> Files::target(Folder folder, std::string_view name) {
    if (folder == Folder::package) return succeeded(EROFS, package_ / name), std::nullopt;
    const auto file = path(folder, name);
    if (!file) return std::nullopt;
    std::error_code error;
    fs::create_directories(file->parent_path(), error);
    if (error) return succeeded(error.value(), file->parent_path()), std::nullopt;
    return file;
}

bool Files::write(Folder folder, std::string_view name, std::string_view bytes, bool secret) {
    const auto file = target(folder, name);
    if (!file) return false;
    fs::path part = *file;
    part += ".part";
    unlink(part.c_str());  // what a crash may have left
    int error = writeBytes(part, bytes, O_EXCL, secret ? 0600 : 0666, true);
    if (error == 0 && rename(part.c_str(), file->c_str()) != 0) error = errno;
    if (error != 0) unlink(part.c_str());
    return succeeded(error, *file);
}

bool Files::append(Folder folder, std::string_view name, std::string_view bytes) {
    const auto file = target(folder, name);
    return file && succeeded(writeBytes(*file, bytes, O_APPEND, 0666, false), *file);
}

bool Files::move(Folder from, std::string_view name, Folder to, std::string_view newName) {
    const auto source = path(from, name);
    if (from == Folder::package || !source || !exists(from, name)) return false;
    const auto file = target(to, newName);
    return file && succeeded(rename(source->c_str(), file->c_str()) == 0 ? 0 : errno, *file);
}

bool Files::remove(Folder folder, std::string_view name) {
    const auto file = path(folder, name);
    if (folder == Folder::package || !file) return false;
    std::error_code error;
    fs::remove_all(*file, error);
    return succeeded(error.value(), *file);
}

}  // namespace platform
