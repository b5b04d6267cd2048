#include "platform/fonts.h"

#include <SDL_ttf.h>
#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <array>
#include <mutex>
#include <set>

#include "base/has.h"
#include "base/log.h"
#include "base/text.h"
#include "stage/pixel_math.h"

namespace platform {
namespace {

using stage::TextFormat;

struct Closer {
    void operator()(TTF_Font* font) const { TTF_CloseFont(font); }
    void operator()(SDL_Surface* surface) const { SDL_FreeSurface(surface); }
};
using OpenFont = std::unique_ptr<TTF_Font, Closer>;
using Surface = std::unique_ptr<SDL_Surface, Closer>;

// Letters are looked for in the files of a face one after the other: names need "ł", "ß" and "ğ" together, emoji, and 30,000 signs
// of Eastern Asia.
enum class Face { title, words, boldWords, system, boldSystem };
using FaceFiles = std::array<const char*, 9>;
constexpr const char *emoji = "noto-emoji-emoji-700-normal.woff", *thai = "kanit-thai-600-normal.woff",
                     *hindi = "baloo-2-devanagari-700-normal.woff", *others = "DejaVuSans-Bold.ttf", *asian = "DroidSansFallback.ttf";
constexpr std::array<FaceFiles, 5> faceFiles{{
    {"lilita-one-latin-400-normal.woff", "lilita-one-latin-ext-400-normal.woff", "nunito-latin-ext-900-normal.woff",
     "nunito-cyrillic-900-normal.woff", emoji, thai, hindi, others, asian},
    {"fredoka-latin-500-normal.woff", "fredoka-latin-ext-500-normal.woff", "nunito-latin-ext-700-normal.woff",
     "nunito-cyrillic-700-normal.woff", emoji, thai, hindi, others, asian},
    {"fredoka-latin-700-normal.woff", "fredoka-latin-ext-700-normal.woff", "nunito-latin-ext-900-normal.woff",
     "nunito-cyrillic-900-normal.woff", emoji, thai, hindi, others, asian},
    {"inter-latin-400-normal.woff", "inter-latin-ext-400-normal.woff", "nunito-latin-ext-700-normal.woff",
     "nunito-cyrillic-700-normal.woff", emoji, thai, hindi, others, asian},
    {"inter-latin-700-normal.woff", "inter-latin-ext-700-normal.woff", "nunito-latin-ext-900-normal.woff",
     "nunito-cyrillic-900-normal.woff", emoji, thai, hindi, others, asian},
}};

// Drawings, content and code name fonts that the game doesn't have: "Myriad Pro Bold", "Game Hudson". The first part that a name
// holds decides; all others are words. What a phone shows itself is written in "System" letters.
constexpr std::pair<std::string_view, Face> families[] = {
    {"System Bold", Face::boldSystem}, {"System", Face::system}, {"Title", Face::title},
    {"Hudson", Face::title},           {"Flash", Face::title},   {"Black", Face::title},
    {"Regular", Face::words},          {"Myr", Face::boldWords},
};

Face faceOf(const TextFormat& format) {
    for (const auto& [part, face] : families)
        if (base::contains(format.font, part)) return face;
    return format.bold ? Face::boldWords : Face::words;
}

// Arabic and Hebrew go to the left, Arabic letters join, and those of Thai and Hindi stand above and below each other. The script
// that does so; none for all others, whose letters stand side by side.
UScriptCode joiningScript(const std::u32string& letters) {
    for (const char32_t letter : letters) {
        UErrorCode error = U_ZERO_ERROR;
        const UScriptCode script = uscript_getScript(static_cast<UChar32>(letter), &error);
        if (uscript_isRightToLeft(script) || script == USCRIPT_THAI || script == USCRIPT_DEVANAGARI) return script;
    }
    return USCRIPT_COMMON;
}

// Widths for each unit of size differ by up to a sixth with the size of the letters: all are measured at this one.
constexpr int measuredSize = 256;

// Letters are drawn at one of few sizes, at least twice as large as they will be, and made smaller with all their edges: the
// strokes of each letter are worked out only once for each of these sizes, and letters can stand between pixels.
int drawnSize(double size) {
    for (const int candidate : {48, 96, 192, 384})
        if (2 * size <= candidate) return candidate;
    return static_cast<int>(std::ceil(std::min(size, 1024.0)));
}

std::uint32_t* row(const SDL_Surface& surface, int y) {
    return reinterpret_cast<std::uint32_t*>(static_cast<char*>(surface.pixels) + std::ptrdiff_t(y) * surface.pitch);
}

constexpr char32_t joiner = 0x200d, variant = 0xfe0f;  // they make one sign of several

// Whether a font that isn't here yet may have a letter: so only those come that somebody reads.
bool mayHave(std::string_view file, char32_t letter) {
    UErrorCode error = U_ZERO_ERROR;
    const UScriptCode script = uscript_getScript(static_cast<UChar32>(letter), &error);
    const bool isAsian = base::has(std::array{USCRIPT_HAN, USCRIPT_HIRAGANA, USCRIPT_KATAKANA, USCRIPT_HANGUL, USCRIPT_BOPOMOFO}, script);
    const bool isEmoji = letter >= 0x1f000 || (letter >= 0x2600 && letter < 0x27c0) || letter == joiner || letter == variant;
    if (file == emoji || isEmoji) return file == emoji && isEmoji;
    if (file == thai) return script == USCRIPT_THAI;
    if (file == hindi) return script == USCRIPT_DEVANAGARI;
    if (file == asian) return isAsian;
    if (file == others) return !isAsian;
    if (base::contains(file, "cyrillic")) return script == USCRIPT_CYRILLIC;
    return base::has(std::array{USCRIPT_LATIN, USCRIPT_COMMON, USCRIPT_INHERITED}, script);
}

// How much of each target pixel a picture of letters covers when it is made `scale` times as large, at most 1.
class Coverage {
public:
    Coverage(const SDL_Surface& letters, double scale, double left, double top, int targetWidth, int targetHeight) {
        x_ = std::clamp(static_cast<int>(std::floor(left)), 0, targetWidth);
        y_ = std::clamp(static_cast<int>(std::floor(top)), 0, targetHeight);
        width_ = std::clamp(static_cast<int>(std::ceil(left + letters.w * scale)), x_, targetWidth) - x_;
        height_ = std::clamp(static_cast<int>(std::ceil(top + letters.h * scale)), y_, targetHeight) - y_;
        covered_.resize(static_cast<std::size_t>(width_) * static_cast<std::size_t>(height_));
        if (covered_.empty()) return;
        const auto columns = static_cast<std::size_t>(letters.w);
        const auto place = [&](double at, int end) { return std::clamp(at / scale, 0.0, static_cast<double>(end)); };
        struct Edge {  // of a target pixel, between the columns of letters
            std::size_t column;
            float part;
        };
        std::vector<Edge> edges;
        for (int x = 0; x <= width_; ++x) {
            const double at = place(x_ + x - left, letters.w);
            const auto column = std::min(static_cast<std::size_t>(at), columns - 1);
            edges.push_back({column, static_cast<float>(at - static_cast<double>(column))});
        }
        // The rows that fall into one of the target are added up, and then the columns.
        std::vector<std::uint32_t> sums(columns + 1), row(columns);
        const auto unit = static_cast<float>(scale / (255 * wholeRow));
        for (int y = 0; y < height_; ++y) {
            addRows(letters, place(y_ + y - top, letters.h), place(y_ + y + 1 - top, letters.h), scale, row);
            for (std::size_t x = 0; x < columns; ++x) sums[x + 1] = sums[x] + row[x];
            const auto sumUpTo = [&](const Edge& edge) {
                return static_cast<float>(sums[edge.column]) + static_cast<float>(row[edge.column]) * edge.part;
            };
            float before = sumUpTo(edges[0]);
            float* covered = &covered_[static_cast<std::size_t>(y) * static_cast<std::size_t>(width_)];
            for (std::size_t x = 1; x < edges.size(); ++x) {
                const float upToHere = sumUpTo(edges[x]);
                *covered++ = (upToHere - before) * unit;
                before = upToHere;
            }
        }
    }

    void paint(stage::Pixels& target, stage::Argb colour) const {
        const auto part = [colour](int shift) { return static_cast<float>(colour >> shift & 255) / 255; };
        const std::uint32_t full = stage::pack({part(16), part(8), part(0), 1});
        for (int y = 0; y < height_; ++y) {
            std::uint32_t* pixel = target.data() + std::ptrdiff_t(y_ + y) * target.width() + x_;
            const float* covered = &covered_[static_cast<std::size_t>(y) * static_cast<std::size_t>(width_)];
            for (int x = 0; x < width_; ++x, ++pixel)
                *pixel = stage::over(stage::scaled(full, static_cast<std::uint32_t>(std::min(covered[x], 1.0f) * 255 + 0.5f)), *pixel);
        }
    }

private:
    static constexpr int wholeRow = 256;  // what all rows that fall into one of the target weigh together

    static void addRows(const SDL_Surface& letters, double from, double to, double scale, std::vector<std::uint32_t>& sum) {
        std::fill(sum.begin(), sum.end(), 0);
        int weighed = 0;
        for (int y = static_cast<int>(from); y < to; ++y) {
            const int upToHere = static_cast<int>(std::lround((std::min(to, y + 1.0) - from) * scale * wholeRow));
            const auto weight = static_cast<std::uint32_t>(upToHere - std::exchange(weighed, upToHere));
            const auto* pixel =
                reinterpret_cast<const std::uint32_t*>(static_cast<const char*>(letters.pixels) + std::ptrdiff_t(y) * letters.pitch);
            for (std::uint32_t& column : sum) column += weight * (*pixel++ >> 24);
        }
    }

    int x_, y_, width_, height_;
    std::vector<float> covered_;
};

// The outline that SDL_ttf draws leaves holes inside small letters such as "e". Whatever lies between two strokes that are close
// enough belongs to it.
void closeGaps(SDL_Surface& outline, const SDL_Surface& letters, int border) {
    for (int y = 0; y < letters.h && y + border < outline.h; ++y) {
        const std::uint32_t* inside = row(letters, y);
        std::uint32_t* around = row(outline, y + border) + border;
        int last = -4 * border;
        for (int x = 0; x < std::min(letters.w, outline.w - border); ++x) {
            if (inside[x] >> 24 < 128) continue;
            if (x - last - 1 <= 2 * border) std::fill(around + last + 1, around + x, 0xffffffff);
            last = x;
        }
    }
}

class GameFonts final : public stage::Fonts {
public:
    explicit GameFonts(const Files& files) : package_(files) {
        if (TTF_Init() != 0) throw std::runtime_error(std::string("Letters can't be drawn: ") + TTF_GetError());
        for (std::size_t face = 0; face < faceFiles.size(); ++face) {
            for (const char* name : faceFiles[face])
                if (files_.count(name) || comesLater(name) || read(name)) faces_[face].push_back(name);
            if (faces_[face].empty()) throw std::runtime_error("The package has no fonts that can be read.");
        }
    }
    ~GameFonts() override {
        opened_.clear();
        TTF_Quit();
    }

    stage::LineHeight height(const TextFormat& format) override {
        const std::scoped_lock lock(mutex_);
        const char* const file = filesOf(format).front();
        TTF_Font* font = open(files_.count(file) ? file : files_.begin()->first.c_str(), measuredSize, 0);  // it may be on its way
        const double scale = format.size / measuredSize;
        return {TTF_FontAscent(font) * scale, -TTF_FontDescent(font) * scale};
    }

    bool has(std::string_view text, const TextFormat& format) override {
        const std::scoped_lock lock(mutex_);
        return late_.empty() || std::ranges::none_of(runs(text, format), [](const Run& run) { return !run.file; });
    }

    double width(std::string_view text, const TextFormat& format) override {
        const std::scoped_lock lock(mutex_);
        double width = 0;
        for (const Run& run : runs(text, format)) width += advance(run, format);
        return width;
    }

    void draw(stage::Pixels& target, stage::Point baseline, double scale, std::string_view text, const TextFormat& format) override {
        const double size = format.size * scale;
        if (!(size > 0.5)) return;
        const std::scoped_lock lock(mutex_);
        const std::vector<Run> runs = this->runs(text, format);
        for (const bool outline : {true, false}) {
            if (outline && !(format.outline > 0)) continue;
            double x = baseline.x;
            for (const Run& run : runs) {
                drawRun(target, {x, baseline.y}, size, run, outline ? format.outline : 0, outline ? format.outlineColour : format.colour);
                x += advance(run, format) * scale;
            }
        }
    }

private:
    struct Run {           // letters from one file, without extra room between them
        const char* file;  // null while it is still on its way
        std::string text;
        UScriptCode script;
    };

    static std::string pathOf(const char* name) { return std::string("fonts/") + name; }

    bool comesLater(const char* name) {
        if (!package_.here(pathOf(name), false)) late_.insert(name);
        return late_.count(name) > 0;
    }

    // A file that is missing or damaged is reported, and the next one of its face stands in for it.
    bool read(const char* name) {
        const std::string path = pathOf(name);
        std::optional<std::string> bytes = package_.read(Folder::package, path);
        if (bytes) files_[name] = std::move(*bytes);
        const bool fine = bytes && base::guard(path, [&] { open(name, measuredSize, 0); });
        if (!bytes) base::Trace::write(base::LogLevel::warning, "The font file " + path + " is missing.");
        if (!fine) files_.erase(name);
        return fine;
    }

    const std::vector<const char*>& filesOf(const TextFormat& format) const { return faces_[static_cast<std::size_t>(faceOf(format))]; }

    TTF_Font* open(const char* file, int size, int outline, UScriptCode script = USCRIPT_COMMON) {
        OpenFont& font = opened_[{file, size, outline, script}];
        if (!font) {
            const std::string& bytes = files_.at(file);
            font.reset(TTF_OpenFontRW(SDL_RWFromConstMem(bytes.data(), static_cast<int>(bytes.size())), 1, size));
            if (!font) throw std::runtime_error(std::string("The font file fonts/") + file + " is damaged: " + TTF_GetError());
            TTF_SetFontHinting(font.get(), TTF_HINTING_NONE);
            TTF_SetFontOutline(font.get(), outline);
            if (uscript_isRightToLeft(script)) TTF_SetFontDirection(font.get(), TTF_DIRECTION_RTL);
            if (script != USCRIPT_COMMON) TTF_SetFontScriptName(font.get(), uscript_getShortName(script));
        }
        return font.get();
    }

    static Surface render(TTF_Font* font, const std::string& text) {
        return Surface(TTF_RenderUTF8_Blended(font, text.c_str(), {255, 255, 255, 255}));
    }

    const char* fileWith(char32_t letter, const std::vector<const char*>& files) {
        const char* last = nullptr;
        for (const char* file : files) {
            if (late_.count(file)) {
                if (!mayHave(file, letter)) continue;
                if (!package_.here(pathOf(file))) return nullptr;
                late_.erase(file);
                read(file);
            }
            if (!files_.count(file)) continue;
            last = file;
            if (TTF_GlyphIsProvided32(open(file, measuredSize, 0), letter)) return file;
        }
        return last;
    }

    // From left to right.
    std::vector<Run> runs(std::string_view text, const TextFormat& format) {
        const std::vector<const char*>& files = filesOf(format);
        const std::u32string letters = base::toCodePoints(text);
        const UScriptCode script = joiningScript(letters);
        std::vector<Run> result;
        for (char32_t letter : letters) {
            if (letter < 32) continue;
            if (letter == U'\u00a0' || letter == U'\u202f') letter = ' ';  // title letters have none that keep words together
            const char* const last = result.empty() ? nullptr : result.back().file;
            const bool staysThere = last && (letter == joiner || (last == emoji ? letter == variant : letter == ' '));
            const char* file = staysThere ? last : fileWith(letter, files);
            const bool newWord = format.outline > 0 && !result.empty() && result.back().text.ends_with(' ');
            const bool alone = format.letterSpacing != 0 && script == USCRIPT_COMMON;
            if (result.empty() || result.back().file != file || newWord || alone) result.push_back({file, {}, script});
            result.back().text += base::fromCodePoint(letter);
        }
        if (uscript_isRightToLeft(script)) std::reverse(result.begin(), result.end());
        return result;
    }

    // Outlines would close the gaps between words.
    double advance(const Run& run, const TextFormat& format) {
        if (!run.file) return static_cast<double>(base::characterCount(run.text)) * (format.size + format.letterSpacing);
        int width = 0;
        TTF_SizeUTF8(open(run.file, measuredSize, 0, run.script), run.text.c_str(), &width, nullptr);
        const double gap = run.text.ends_with(' ') ? format.outline * format.size : 0;
        return width * format.size / measuredSize + format.letterSpacing + gap;
    }

    void drawRun(stage::Pixels& target, stage::Point baseline, double size, const Run& run, double outline, stage::Argb colour) {
        if (!run.file) return;
        const int large = drawnSize(size);
        const int border = static_cast<int>(outline * large + 0.5);
        TTF_Font* plain = open(run.file, large, 0, run.script);
        Surface letters = render(plain, run.text);
        if (border > 0 && letters) {
            Surface outlined = render(open(run.file, large, border, run.script), run.text);
            if (outlined) closeGaps(*outlined, *letters, border);
            letters = std::move(outlined);
        }
        if (!letters) return;
        // Tall accents push the baseline of the picture down.
        int ascent = TTF_FontAscent(plain);
        for (const char32_t letter : base::toCodePoints(run.text)) {
            int top = 0;
            if (TTF_GlyphMetrics32(plain, letter, nullptr, nullptr, nullptr, &top, nullptr) == 0) ascent = std::max(ascent, top);
        }
        const double scale = size / large;
        Coverage(*letters, scale, baseline.x - border * scale, baseline.y - (ascent + border) * scale, target.width(), target.height())
            .paint(target, colour);
    }

    const Files& package_;  // for those that come later
    std::set<std::string_view> late_;
    std::array<std::vector<const char*>, faceFiles.size()> faces_;  // what can be read of them
    std::map<std::string, std::string, std::less<>> files_;
    std::map<std::tuple<std::string_view, int, int, UScriptCode>, OpenFont> opened_;
    std::mutex mutex_;  // letters are also drawn ahead, on threads
};

}  // namespace

std::shared_ptr<stage::Fonts> openFonts(const Files& files) { return std::make_shared<GameFonts>(files); }

}  // namespace platform
