// Makes the folder that any web host can serve: the page, its program, and the files of the package.
#include <fmt/format.h>
#include <lzma.h>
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

// For browser/lzma.js, which knows these settings.
std::string lzma(const std::string& bytes) {
    lzma_options_lzma options;
    lzma_lzma_preset(&options, 9 | LZMA_PRESET_EXTREME);
    options.lc = 3;
    options.lp = options.pb = 0;
    options.dict_size = std::max<std::uint32_t>(LZMA_DICT_SIZE_MIN, static_cast<std::uint32_t>(bytes.size()));
    const lzma_filter filters[] = {{LZMA_FILTER_LZMA1, &options}, {LZMA_VLI_UNKNOWN, nullptr}};
    std::string packed(lzma_stream_buffer_bound(bytes.size()), '\0');
    std::size_t size = 0;
    if (lzma_raw_buffer_encode(filters, nullptr, reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size(),
                               reinterpret_cast<std::uint8_t*>(packed.data()), &size, packed.size()) != LZMA_OK)
        throw std::runtime_error("The program can't be packed.");
    packed.resize(size);
    return packed;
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
    // Where the page has a file with these bytes; "" if it has none.
    std::string addressWith(const std::string& bytes) {
        const auto same = std::ranges::find(files_, bytes, &std::pair<const std::string, std::string>::second);
        return same == files_.end() ? "" : publish(same->first);
    }
    void publishAll() {
        base::Value own = base::Value::record();  // sizes, for whoever has to know when all of a file has come
        for (const auto& [name, bytes] : files_) {
            if (keepsName(name)) continue;
            const std::string& address = publish(name);
            own.set(address, bytes.size());
        }
        files_.at("worker.js").insert(0, "const own = " + base::writeJson(own) + ";\n");
        files_.at(start) = base::replaceFirst(files_.at(start), "sizeOfScript", fmt::to_string(files_.at("package.js").size()));
        for (const auto& [name, bytes] : files_)
            if (name != start) publish(name);
        publish(start);  // once all else is there
    }

private:
    static constexpr const char* start = "index.html";
    static bool keepsName(const std::string& name) { return name == start || name == "worker.js" || name.starts_with("licences/"); }

    // Writes a file, after all that it names, and gives its address. The second time it gives only that.
    const std::string& publish(const std::string& name) {
        const auto [known, fresh] = addresses_.emplace(name, "");
        if (!fresh && known->second.empty()) throw std::runtime_error(name + " names a file that names it.");
        if (!fresh) return known->second;
        std::string& bytes = files_.at(name);
        for (const auto& [other, ignored] : files_)
            if (other != name && !keepsName(other)) nameAnew(bytes, other);
        const std::size_t ending = name.rfind('.');
        std::string result = keepsName(name) ? name : fmt::format("{}.{}{}", name.substr(0, ending), checksum(bytes), name.substr(ending));
        site_.write(result, bytes);
        return known->second = std::move(result);
    }
    // "page.js", 'page.js' and url(page.js) become its address.
    void nameAnew(std::string& text, const std::string& name) {
        for (std::size_t at = 1; (at = text.find(name, at)) != std::string::npos; ++at) {
            const char before = text[at - 1], after = text[std::min(at + name.size(), text.size() - 1)];
            if ((before == '"' && after == '"') || (before == '\'' && after == '\'') || (before == '(' && after == ')'))
                text.replace(at, name.size(), publish(name));
        }
    }

    Site& site_;
    std::map<std::string, std::string> files_, addresses_;
};

// The files of the package as browser/package.js reads them: a line for each, below one for its folder.
class List {
public:
    void add(const fs::path& name, const std::string& facts) {
        if (name.parent_path() != folder_) lines_ += ((folder_ = name.parent_path()) / "").string() + "\n";
        lines_ += name.filename().string() + " " + facts + "\n";
    }
    const std::string& lines() const { return lines_; }

private:
    fs::path folder_;
    std::string lines_;
};

// What browser/package.js has to know of the program.
base::Value publishProgram(Site& site, const std::string& program) {
    const std::string packed = lzma(program), sum = checksum(packed), address = fmt::format("files/game.wasm.{}.bin", sum);
    site.write(address, packed);
    return base::Value::record({{"address", address}, {"size", packed.size()}, {"checksum", sum}, {"unpackedSize", program.size()}});
}

// Writes all files of the package, and the first ones in packs, too. Gives both lists.
base::Value publishPackage(Site& site, Page& page, const fs::path& package, const Packs& packs) {
    struct File {
        std::string bytes, facts;
        bool comesWithPage = false;
    };
    std::map<std::string, File> files;
    for (const fs::path& name : filesIn(package)) {
        std::string bytes = readFile(package / name);
        if (art::isForOthers(name)) {
            site.write(name, bytes);
            continue;
        }
        // Not every host packs texts. The program unpacks them, but no pictures.
        if (std::string packed = base::gzip(bytes); packed.size() < bytes.size() * 9 / 10 && !art::isPagePicture(bytes))
            bytes = std::move(packed);
        std::string facts = fmt::format("{} {}", bytes.size(), checksum(bytes));
        const std::string shownAt = page.addressWith(bytes);
        if (shownAt.empty())
            site.write(fmt::format("files/{}.{}.bin", name.filename().string(), checksum(bytes)), bytes);
        else
            facts += " " + shownAt;
        files[name] = {std::move(bytes), std::move(facts), !shownAt.empty()};
    }
    base::Value listed = base::Value::list();
    for (const std::vector<std::string>& names : packs) {
        std::string pack;
        List list;
        for (const std::string& name : names) {
            if (files.at(name).comesWithPage) continue;
            pack += files.at(name).bytes;
            list.add(name, files.at(name).facts);
            files.erase(name);
        }
        const std::string address = fmt::format("files/pack.{}.bin", checksum(pack));
        site.write(address, pack);
        listed.push(base::Value::record({{"address", address}, {"files", list.lines()}}));
    }
    List others;
    for (const auto& [name, file] : files) others.add(name, file.facts);
    return base::Value::record({{"packs", listed}, {"others", others.lines()}});
}

void make(const fs::path& program, const fs::path& package, const fs::path& pageFolder, const fs::path& firstVisit,
          const fs::path& folder) {
    Packs packs = playFirstVisit(package, firstVisit);
    addSounds(packs, package);
    Site site(folder);
    Page page(site, pageFolder);
    base::Value listed = publishPackage(site, page, package, packs);
    listed.set("program", publishProgram(site, readFile(program)));
    page.putInside("words.js");
    page.putInside("deliveries.js");
    listed.set("page", checksum(page["index.html"]));  // another page has a script of another name: so browsers know the version by that
    page["package.js"].insert(0, "const listed = " + base::writeJson(listed) + ";\n");
    page.publishAll();
    site.clearUp();
}

}  // namespace
}  // namespace site_maker

int main(int count, char** words) {
    try {
        if (count != 6) throw std::runtime_error("site_maker PROGRAM PACKAGE PAGE FIRST_VISIT SITE");
        site_maker::make(words[1], words[2], words[3], words[4], words[5]);
        return 0;
    } catch (const std::exception& error) {
        fmt::print(stderr, "{}\n", error.what());
        return 1;
    }
}
