// Makes the folder that any web host can serve: the page, its program, and the files of the package.
#include <fmt/format.h>
#include <zlib.h>

#include <cstdio>
#include <map>
#include <set>

#include "base/encoding.h"
#include "base/has.h"
#include "base/text.h"
#include "first_visit.h"
#include "tools/art/files.h"
#include "tools/art/page.h"

namespace site_maker {
namespace {

namespace fs = std::filesystem;
using art::readFile;

std::string checksum(std::string_view bytes) {
    return fmt::format("{:08x}", crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
}

std::set<fs::path> filesIn(const fs::path& folder) {
    std::set<fs::path> names;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file()) names.insert(fs::relative(entry.path(), folder));
    return names;
}

class Site {
public:
    explicit Site(fs::path folder) : folder_(std::move(folder)) {}

    void write(const fs::path& name, const std::string& bytes) {
        art::writeFile(folder_ / name, bytes);
        written_.insert(name);
    }
    void clearUp() const {  // what an earlier version has left
        for (const fs::path& name : filesIn(folder_))
            if (!written_.contains(name)) fs::remove(folder_ / name);
    }

private:
    const fs::path folder_;
    std::set<fs::path> written_;
};

// All other sounds leave the line to the pictures, in a pack of their own. Music needs none.
void addSounds(Packs& packs, const fs::path& package) {
    constexpr std::uintmax_t longSound = 200'000;  // bytes
    std::vector<std::string> sounds;
    for (const std::string name : filesIn(package)) {
        const bool comesEarlier = std::ranges::any_of(packs, [&](const auto& pack) { return base::has(pack, name); });
        if (name.ends_with(".mp3") && !comesEarlier && fs::file_size(package / name) < longSound) sounds.push_back(name);
    }
    packs.push_back(std::move(sounds));
}

// Writes all files of the package, the first ones in packs as well, and returns their list for browser/package.js.
std::string addPackage(Site& site, const fs::path& package, const Packs& packs) {
    struct File {
        std::string bytes, line;
    };
    std::map<std::string, File> files;
    for (const fs::path& name : filesIn(package)) {
        std::string bytes = readFile(package / name);
        if (name.parent_path() == "licences") {  // for people
            site.write(name, bytes);
            continue;
        }
        // Not every host packs texts. The program unpacks them, but no pictures.
        if (std::string packed = base::gzip(bytes); packed.size() < bytes.size() * 9 / 10 && !art::isPagePicture(bytes))
            bytes = std::move(packed);
        const std::string sum = checksum(bytes);
        site.write(fmt::format("files/{}.{}.bin", name.filename().string(), sum), bytes);
        std::string line = fmt::format("  ['{}', {}, '{}'],\n", name.string(), bytes.size(), sum);
        files[name] = {std::move(bytes), std::move(line)};
    }
    std::string list = "packs: [\n", lines;
    for (const std::vector<std::string>& names : packs) {
        std::string pack;
        for (const std::string& name : names) {
            const File& file = files.at(name);
            pack += file.bytes;
            lines += file.line;
            files.erase(name);
        }
        const std::string address = fmt::format("files/pack.{}.bin", checksum(pack));
        site.write(address, pack);
        list += fmt::format("  ['{}', {}],\n", address, names.size());
    }
    for (const auto& [name, file] : files) lines += file.line;
    return list + "], files: [\n" + lines + "]";
}

// The page's own files, which name each other. A browser keeps a file as long as it likes, so in the site each name holds a checksum of
// what it stands for: a new version has other names. Only what is asked for by itself keeps its own.
class Page {
public:
    Page(Site& site, const fs::path& folder) : site_(site) {
        for (const fs::path& name : filesIn(folder)) files_[name] = readFile(folder / name);
    }
    std::string& operator[](const std::string& name) { return files_.at(name); }
    // A script that the page has even where the host errs.
    void putInside(const std::string& script) {
        const std::string place = fmt::format("<script src=\"{}\"></script>", script);
        files_.at(start) = base::replaceFirst(files_.at(start), place, "<script>\n" + files_.at(script) + "</script>");
        files_.erase(script);
    }
    void write() {
        for (const auto& [name, bytes] : files_)
            if (name != start && !name.ends_with(packed)) address(name);
        address(start);  // once all else is there
    }

private:
    static constexpr const char *start = "index.html", *packed = ".br";
    static bool keepsName(const std::string& name) { return name == start || name == "worker.js" || name.starts_with("licences/"); }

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

void make(const fs::path& package, const fs::path& pageFolder, const fs::path& firstVisit, const fs::path& folder) {
    Packs packs = playFirstVisit(package, firstVisit);
    addSounds(packs, package);
    Site site(folder);
    Page page(site, pageFolder);
    const std::string &program = page["game.wasm"], packed = base::gzip(program), sum = checksum(packed);
    site.write(fmt::format("files/game.wasm.{}.bin", sum), packed);
    page["package.js"].insert(
        0, fmt::format("const listed = {{program: ['game.wasm', {}, '{}', {}], packed: ['files/game.wasm.{}.bin', {}, '{}'], {}}};\n",
                       program.size(), checksum(program), page["game.wasm.br"].size(), sum, packed.size(), sum,
                       addPackage(site, package, packs)));
    page.putInside("words.js");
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
