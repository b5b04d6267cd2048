#include "files.h"

#include <fmt/format.h>
#include <unistd.h>

#include <fstream>
#include <sstream>

#include "base/encoding.h"

namespace art {

namespace fs = std::filesystem;

std::string readFile(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    std::ostringstream text;
    text << file.rdbuf();
    if (!file) throw std::runtime_error(fmt::format("{} can't be read.", path.string()));
    return std::move(text).str();
}

void writeFile(const fs::path& path, const std::string& bytes) {
    if (fs::exists(path) && fs::file_size(path) == bytes.size() && readFile(path) == bytes) return;
    fs::create_directories(path.parent_path());
    const fs::path fresh = fmt::format("{}.{}", path.string(), getpid());
    std::ofstream file(fresh, std::ios::binary);
    file << bytes;
    file.close();
    if (!file) throw std::runtime_error(fmt::format("{} can't be written.", path.string()));
    fs::rename(fresh, path);
}

std::string cached(const fs::path& cache, const std::string& things, const std::function<std::string()>& make) {
    const fs::path file = cache / base::hexEncode(base::md5(things));
    if (!fs::exists(file)) writeFile(file, make());
    fs::last_write_time(file, fs::file_time_type::clock::now());
    return readFile(file);
}

}  // namespace art
