// Checks what the designers write, and lists it.
#include <fmt/format.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <set>

#include "base/encoding.h"
#include "base/text.h"
#include "content/content_checker.h"
#include "content/row_types.h"

namespace fs = std::filesystem;

namespace {

constexpr const char* usage = R"(Usage:
  content                 checks data/patches and names each fault
  content SHEET [UID]     lists the rows of a sheet, or one of them whole
  content --gibberish IN OUT  makes the texts of the test locale from these
  --data FOLDER           reads other patches
  --package FOLDER        looks for pictures, clips and sounds there (build/package)
  --art FOLDER            looks for text fields in these drawings (data/art)
)";

struct Options {
    fs::path data = "data/patches", package = "build/package", art = "data/art";
    std::vector<std::string> words;
};

std::string read(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
}

using Sheets = base::OrderedMap<content::SheetData>;

// A field that is called "s_…" in a drawing shows the text of this name.
void checkDrawings(const Options& options, const Sheets& sheets, std::vector<std::string>& faults) {
    constexpr std::string_view mark = "data-name=\"s_";
    if (!fs::exists(options.art)) return;
    for (const auto& entry : fs::recursive_directory_iterator(options.art)) {
        if (entry.path().extension() != ".svg") continue;
        const std::string drawing = read(entry.path());
        for (std::size_t at = drawing.find(mark); at != std::string::npos; at = drawing.find(mark, at + 1)) {
            const std::size_t from = at + mark.size() - 2;
            const std::string name = drawing.substr(from, drawing.find('"', from) - from);
            const content::SheetData* texts = sheets.find("Strings");
            if (!base::endsWith(name, "_shadow") && (!texts || !texts->hasRowData(name)))
                faults.push_back(entry.path().string() + ": there is no text " + name);
        }
    }
}

// Accents and more letters in each word, between brackets: who plays in it sees which texts are cut, and which come from no table.
std::string gibberish(const std::string& text) {
    static const std::map<char, std::string> longer{{'a', "áä"}, {'e', "éë"}, {'i', "íï"}, {'o', "óö"}, {'u', "úü"},
                                                    {'c', "ç"},  {'n', "ñ"},  {'A', "ÁÄ"}, {'E', "ÉË"}, {'I', "ÍÏ"},
                                                    {'O', "ÓÖ"}, {'U', "ÚÜ"}, {'C', "Ç"},  {'N', "Ñ"}};
    std::string result = "[";
    bool isPlace = false;
    for (const std::string& piece : content::splitAtPlaces(text)) {
        for (const char letter : piece) {
            const auto found = longer.find(letter);
            isPlace || found == longer.end() ? result += letter : result += found->second;
        }
        isPlace = !isPlace;
    }
    return result + "]";
}

int writeGibberish(const fs::path& from, const fs::path& to) {
    const base::Value file = base::parseJson(read(from));
    for (base::Value row : file["content"]["objects"]["Strings"].items()) row.set("value", gibberish(row["value"].text()));
    const std::string bytes = base::writeJson(file);
    if (read(to) == bytes) return 0;  // what is made of the package needs no second look
    fs::create_directories(to.parent_path());
    return std::ofstream(to, std::ios::binary) << bytes ? 0 : 1;
}

// Texts stand there in records, {"en": …, "de": …}. "words" has a record for each language, with the English words as its keys.
void checkWorld(const base::Value& part, const std::string& place, const std::set<std::string>& languages,
                std::vector<std::string>& faults) {
    for (const std::string& language : languages)
        if (part["en"].isText() && !part.has(language))
            faults.push_back(place + " \"" + part["en"].text() + "\" isn't there in \"" + language + "\"");
    for (const base::Value& item : part.items()) checkWorld(item, place, languages, faults);
    for (const auto& [key, item] : part.entries()) {
        if (key != "words") {
            checkWorld(item, place + " " + key, languages, faults);
            continue;
        }
        std::set<std::string> words;
        for (const auto& [language, own] : item.entries())
            for (const auto& [word, translated] : own.entries()) words.insert(word);
        for (const std::string& language : languages)
            for (const std::string& word : words)
                if (language != "en" && !item[language].has(word))
                    faults.push_back(place + " \"" + word + "\" isn't there in \"" + language + "\"");
    }
}

// Players see the languages that locale.json names. All that speaks to them outside of the sheets needs each of these, too, once all texts
// are there.
void checkLanguages(const Options& options, const std::vector<content::Patch>& patches, std::vector<std::string>& faults) {
    const fs::path folder = options.data / "../app";
    if (!fs::exists(folder / "locale.json")) return;
    std::set<std::string> languages, locales, files;
    std::map<std::string, bool> isPartly;  // for each file of texts
    for (const content::Patch& patch : patches)
        if (const std::string name = fs::path(patch.file).filename(); name.starts_with("strings_"))
            isPartly[name] = patch.json["content"]["partly"].truthy();
    for (const auto& [language, locale] : base::parseJson(read(folder / "locale.json"))["locales"].entries())
        for (const base::Value& each : locale["supported"].items()) {
            const std::string code = each["patchID"].text(), name = "strings_" + code + ".json";
            if (each["currency"].text().size() != 3) faults.push_back("locale.json: " + language + " needs a \"currency\" such as EUR");
            if (code == "gi_GI") continue;  // made from the English texts
            if (!isPartly.contains(name)) faults.push_back("locale.json: " + language + " needs its texts in " + name);
            files.insert(name);
            if (isPartly[name]) continue;
            languages.insert(language);
            locales.insert(code);
        }
    for (const auto& [name, partly] : isPartly)
        if (!files.contains(name)) faults.push_back(name + ": nobody sees it until locale.json names this language");

    for (const auto& [popup, parts] : base::parseJson(read(folder / "native_dialog.json"))["popups"].entries())
        for (const auto& [part, versions] : parts.entries()) {
            std::set<std::string> missing = locales;
            for (const base::Value& version : versions.items()) missing.erase(version["locale"].text());
            for (const std::string& code : missing)
                faults.push_back("native_dialog.json: " + popup + ", " + part + " isn't there in " + code);
        }
    checkWorld(base::parseJson(read(folder / "world.json")), "world.json:", languages, faults);
    for (const auto& [name, before, after] : {std::tuple{"browser/words.js", "\n    ", ": {"}, {"site/words.js", "'", "'"}})
        if (const std::string page = read(options.data / "../.." / name); !page.empty())
            for (const std::string& language : languages)
                if (!base::contains(page, before + language + after) && language != "en")
                    faults.push_back(std::string(name) + ": has no \"" + language + "\"");
}

// What a language doesn't have yet shows in English.
void countUntranslated(const std::vector<content::Patch>& patches, const Sheets& sheets) {
    const content::SheetData* texts = sheets.find("Strings");
    for (const content::Patch& patch : patches)
        if (const base::Value& content = patch.json["content"]; texts && content["partly"].truthy())
            fmt::print("{} has {} of {} texts.\n", patch.file, content["objects"]["Strings"].items().size(), texts->rows.size());
}

// A phone's own store asks what the designers have written.
void checkPrices(const Options& options, const Sheets& sheets, std::vector<std::string>& faults) {
    const fs::path file = options.data / "../app/world.json";
    const content::SheetData* packs = sheets.find("InAppPurchase");
    if (!packs || !fs::exists(file)) return;
    std::map<std::string, double> prices;
    for (const base::Value& product : base::parseJson(read(file))["store"].items())
        prices[product["productId"].text()] = product["price"].number();
    for (const auto& [uid, row] : packs->rows) {
        const std::string product = row.values["product_id"].text();
        if (!prices.contains(product))
            faults.push_back("world.json: \"store\" doesn't have " + product + ", which " + uid + " sells");
        else if (prices[product] != row.values["premium_price"].number())
            faults.push_back("world.json: \"store\" has another price for " + product + " than " + uid);
    }
}

int check(const Options& options, const std::vector<content::Patch>& patches, const Sheets& sheets) {
    std::vector<std::string> faults = content::checkContent(patches, content::readArt(options.package / "deploy_ipad1"));
    checkDrawings(options, sheets, faults);
    checkPrices(options, sheets, faults);
    checkLanguages(options, patches, faults);
    for (const std::string& fault : faults) fmt::print("{}\n", fault);
    std::size_t rows = 0;
    for (const auto& [name, sheet] : sheets) rows += sheet.rows.size();
    fmt::print("{} rows in {} sheets, {}.\n", rows, sheets.size(), faults.empty() ? "all sound" : fmt::format("{} faults", faults.size()));
    countUntranslated(patches, sheets);
    return faults.empty() ? 0 : 1;
}

int list(const Options& options, const Sheets& sheets) {
    const content::SheetData* sheet = sheets.find(options.words[0]);
    if (!sheet) {
        fmt::print(stderr, "There is no sheet \"{}\". There are:", options.words[0]);
        for (const auto& [name, rows] : sheets) fmt::print(stderr, " {}", name);
        fmt::print(stderr, "\n");
        return 1;
    }
    const bool whole = options.words.size() > 1;
    for (const auto& [uid, row] : sheet->rows)
        if (!whole)
            fmt::print("{}\n", base::writeJson(row.values));
        else if (uid == options.words[1])
            fmt::print("{}\n", base::writeJsonLines(row.values));
    return 0;
}

}  // namespace

int main(int count, char** words) try {
    if (count == 4 && std::string_view(words[1]) == "--gibberish") return writeGibberish(words[2], words[3]);
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string word = words[i];
        if (word == "--data" && i + 1 < count)
            options.data = words[++i];
        else if (word == "--package" && i + 1 < count)
            options.package = words[++i];
        else if (word == "--art" && i + 1 < count)
            options.art = words[++i];
        else if (base::startsWith(word, "-"))
            return std::fputs(usage, word == "--help" ? stdout : stderr), word == "--help" ? 0 : 2;
        else
            options.words.push_back(word);
    }
    const std::vector<content::Patch> patches = content::readPatchFolder(options.data);
    const Sheets sheets = content::mergePatches(patches, [](const std::string&) {});
    return options.words.empty() ? check(options, patches, sheets) : list(options, sheets);
} catch (const std::exception& error) {
    fmt::print(stderr, "{}\n", error.what());
    return 1;
}
