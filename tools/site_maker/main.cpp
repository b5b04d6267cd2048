// Makes the folder that any web host can serve: the page, the program, and the files of the package.
#include <fmt/format.h>
#include <zlib.h>

#include <cstdio>
#include <map>
#include <set>

#include "base/encoding.h"
#include "first_visit.h"
#include "tools/art/files.h"

namespace site_maker {
namespace {

namespace fs = std::filesystem;
using art::readFile;

std::string checksum(std::string_view bytes) {
    return fmt::format("{:08x}", crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
}

// Browsers keep a file as long as they like, so each name holds a checksum of what it stands for: a new version has other names. Only what
// somebody asks for by itself keeps its own.
class Site {
public:
    explicit Site(fs::path folder) : folder_(std::move(folder)) {}

    void write(const std::string& name, const std::string& bytes) {
        art::writeFile(folder_ / name, bytes);
        written_.insert(folder_ / name);
    }
    // What an earlier version has left.
    void clearUp() const {
        std::vector<fs::path> old;
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder_))
            if (entry.is_regular_file() && !written_.contains(entry.path())) old.push_back(entry.path());
        for (const fs::path& file : old) fs::remove(file);
    }

private:
    const fs::path folder_;
    std::set<fs::path> written_;
};

// All files of the package, those of the first visit in packs as well, and the beginning of package.js, which lists them.
std::string addPackage(Site& site, const fs::path& package, const Packs& packs, const std::string& program) {
    struct File {
        std::string bytes, line;
    };
    std::map<std::string, File> files;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(package)) {
        if (!entry.is_regular_file()) continue;
        const std::string name = fs::relative(entry.path(), package);
        File& file = files[name];
        file.bytes = readFile(entry.path());
        // Not every host packs texts. The program unpacks them.
        if (std::string packed = base::gzip(file.bytes); packed.size() < file.bytes.size() * 9 / 10) file.bytes = std::move(packed);
        const std::string sum = checksum(file.bytes);
        file.line = fmt::format("  ['{}', {}, '{}'],\n", name, file.bytes.size(), sum);
        site.write(fmt::format("files/{}.{}.bin", entry.path().filename().string(), sum), file.bytes);
    }
    std::string list = "const listed = {program: ['game.wasm', " + program + "], packs: [\n", lines;
    for (const std::vector<std::string>& names : packs) {
        std::string pack;
        for (const std::string& name : names) {
            pack += files.at(name).bytes;
            lines += files.at(name).line;
            files.erase(name);
        }
        const std::string address = fmt::format("files/pack.{}.bin", checksum(pack));
        site.write(address, pack);
        list += fmt::format("  ['{}', {}],\n", address, names.size());
    }
    for (const auto& [name, file] : files) lines += file.line;
    return list + "], files: [\n" + lines + "]};\n";
}

// The page's own files, which name each other.
class Page {
public:
    Page(Site& site, const fs::path& folder) : site_(site) {
        for (const fs::directory_entry& entry : fs::directory_iterator(folder)) files_[entry.path().filename()] = readFile(entry.path());
    }
    std::string& operator[](const std::string& name) { return files_.at(name); }
    void write() {
        for (const auto& [name, bytes] : files_)
            if (name != start && !name.ends_with(packed)) address(name);
        address(start);  // once all else is there
    }

private:
    static constexpr const char *start = "index.html", *packed = ".br";
    static bool keepsName(const std::string& name) { return name == start || name == "worker.js"; }

    const std::string& address(const std::string& name) {
        const auto [known, fresh] = addresses_.emplace(name, "");
        if (!fresh && known->second.empty()) throw std::runtime_error(name + " names a file that names it.");
        if (!fresh) return known->second;
        std::string& bytes = files_.at(name);
        if (!name.ends_with(".wasm"))
            for (const auto& [other, ignored] : files_)
                if (other != name && !keepsName(other)) nameAnew(bytes, other);
        const std::size_t ending = name.rfind('.');
        std::string result = keepsName(name) ? name : fmt::format("{}.{}{}", name.substr(0, ending), checksum(bytes), name.substr(ending));
        site_.write(result, bytes);
        if (const auto small = files_.find(name + packed); small != files_.end()) site_.write(result + packed, small->second);
        return known->second = std::move(result);
    }
    // "page.js", 'page.js' and url(page.js) get its address.
    void nameAnew(std::string& text, const std::string& name) {
        for (std::size_t at = 1; (at = text.find(name, at)) != std::string::npos; ++at) {
            const char before = text[at - 1], after = text[std::min(at + name.size(), text.size() - 1)];
            if ((before == '"' && after == '"') || (before == '\'' && after == '\'') || (before == '(' && after == ')'))
                text.replace(at, name.size(), address(name));
        }
    }

    Site& site_;
    std::map<std::string, std::string> files_, addresses_;
};

void make(const fs::path& package, const fs::path& pageFolder, const fs::path& script, const fs::path& folder) {
    Site site(folder);
    Page page(site, pageFolder);
    const std::string& program = page["game.wasm"];
    const std::string line = fmt::format("{}, '{}', {}", program.size(), checksum(program), page["game.wasm.br"].size());
    page["package.js"].insert(0, addPackage(site, package, playFirstVisit(package, script), line));
    page.write();
    site.clearUp();
}

}  // namespace
}  // namespace site_maker

int main(int count, char** words) {
    try {
        if (count != 5) throw std::runtime_error("site_maker PACKAGE PAGE FIRST_VISIT SITE");
        site_maker::make(words[1], words[2], words[3], words[4]);
        return 0;
    } catch (const std::exception& error) {
        fmt::print(stderr, "{}\n", error.what());
        return 1;
    }
}
