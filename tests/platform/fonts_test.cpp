#include "platform/fonts.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "base/log.h"
#include "base/text.h"
#include "stage/painter.h"
#include "stage/text_field.h"

namespace platform {
namespace {

struct FontsTest : testing::Test {
    // Members are initialised in the order they are declared, so this has to stand before the
    // fonts that are opened from it.
    std::unique_ptr<Files> files = Files::forThisRun(packageFolder());
    std::shared_ptr<stage::Fonts> fonts = openFonts(*files);

    // The letters as they are drawn, without the empty room around them.
    std::vector<std::uint32_t> drawn(std::string_view text, const stage::TextFormat& format) {
        // The tests below index the result as rows of 120 pixels, so pixel (x, y) is at y * 120 +
        // x, and they count on the text starting at x = 20. Change these numbers together with
        // them.
        stage::Pixels pixels(120, 80);
        fonts->draw(pixels, {20, 50}, 1, text, format);
        return {pixels.data(), pixels.data() + 120 * 80};
    }
};

TEST_F(FontsTest, MeasureEverySizeAlike) {
    for (const char* font : {"Game Title", "Game Words", "Game MyriadPro Bold", "a name that nobody knows"}) {
        const double width = fonts->width("Serve 24 burgers", {.font = font, .size = 100});
        EXPECT_GT(width, 600) << font;
        // Width has to grow evenly with size, without rounding to whole pixels: 700 at size 100
        // must be 63 at size 9.
        EXPECT_NEAR(fonts->width("Serve 24 burgers", {.font = font, .size = 9}), width * 0.09, 1e-6) << font;
    }
    const stage::TextFormat spaced{.size = 20, .letterSpacing = 10};
    // The spacing follows the last letter too, so three letters gain 3 * 10 = 30 and not 20.
    EXPECT_NEAR(fonts->width("abc", spaced), fonts->width("abc", {.size = 20}) + 30, 1);
}

TEST_F(FontsTest, StandInForTheFontsThatArtNames) {
    const auto width = [&](const char* font, bool bold = false) {
        return fonts->width("Kitchen", {.font = font, .size = 100, .bold = bold});
    };
    const double title = width("Game Title"), words = width("Game Words"), strong = width("Game Words", true);
    const std::map<double, std::vector<const char*>> cases{
        {title, {"Hudson Regular", "Flash FS", "Myriad Pro Black Cond", "Game MyriadPro Black"}},
        {words, {"Arial", "Game Arial", "MyriadPro Regular", "Comic"}},
        {strong, {"Myriad Pro", "Myraid Pro Bold", "Myriad Pro Light", "Game MyriadPro Semibold"}},
    };
    // The measured widths are the keys. If two of the three fonts were equally wide, their entries
    // would fall together and the names of one would go unchecked.
    ASSERT_EQ(cases.size(), 3u);
    for (const auto& [expected, names] : cases)
        for (const char* name : names) EXPECT_EQ(width(name), expected) << name;
}

TEST_F(FontsTest, HaveTheLettersOfManyNames) {
    const stage::TextFormat format{.font = "Game Title", .size = 40};
    // U+E000 is for private use and has no standard letter, so its picture shows what a missing
    // letter looks like.
    const auto missing = drawn("\uE000", format);
    for (const char* letter : {"a", "ł", "ß", "ğ", "ő", "Ж", "λ", "🍕", "王", "さ", "김", "ש", "م", "ส", "ह"}) {
        EXPECT_NE(drawn(letter, format), missing) << letter;
        // A blank picture would also differ from the missing letter. So at least one pixel must be
        // fully opaque, with 255 in its top byte.
        EXPECT_THAT(drawn(letter, format), testing::Contains(testing::Ge(0xff000000))) << letter;
    }
    // The first text is a woman and a pan tied by an invisible joiner. Unjoined, it would be wider
    // than the woman alone.
    EXPECT_EQ(fonts->width("👩‍🍳", format), fonts->width("👩", format)) << "one picture made of two";
}

TEST_F(FontsTest, WriteFromTheRightAndJoinLetters) {
    const stage::TextFormat format{.font = "Game Words", .size = 40};
    // The text's first letter stands at the right, so its second one is drawn at x = 20, just
    // where it is when drawn alone.
    const auto both = drawn("וש", format), second = drawn("ש", format);
    // The last tenth of the letter is left out, where its neighbour may already touch it. A width
    // of 24 gives 20 + 21.6, so columns 0 to 40 are compared.
    const auto columns = static_cast<std::size_t>(20 + fonts->width("ש", format) * 0.9);
    for (std::size_t row = 0; row < 80; ++row)
        for (std::size_t x = 0; x < columns; ++x) ASSERT_EQ(both[row * 120 + x], second[row * 120 + x]) << x << ", " << row;
    // Joined letters take a shorter form than one that stands alone, so three are narrower than
    // two single ones.
    EXPECT_LT(fonts->width("ببب", format), 2 * fonts->width("ب", format));
    EXPECT_LT(fonts->width("क्ष", format), 1.5 * fonts->width("क", format)) << "two letters in one";
    EXPECT_EQ(fonts->width("ที่", format), fonts->width("ท", format)) << "a vowel and its tone stand above it";
}

TEST_F(FontsTest, DrawAnOutlineWithoutHoles) {
    const stage::TextFormat format{.font = "Game Title", .size = 60, .colour = 0xffffff, .outline = 0.085, .outlineColour = 0};
    const auto pixels = drawn("e", format);
    for (std::size_t row = 0; row < 80; ++row) {  // between the first and the last full pixel of a row nothing shines through
        const auto begin = pixels.begin() + static_cast<std::ptrdiff_t>(row * 120), end = begin + 120;
        const auto full = [](std::uint32_t pixel) { return pixel >> 24 == 255; };
        const auto first = std::find_if(begin, end, full);
        // Searching backwards gives a reverse iterator, and its base() is the place just behind
        // the last full pixel. A row without a full pixel leaves an empty range and passes.
        const auto last = std::find_if(std::reverse_iterator(end), std::reverse_iterator(first), full).base();
        EXPECT_TRUE(std::all_of(first, std::max(first, last), [](std::uint32_t pixel) { return pixel >> 24 > 240; })) << row;
    }
}

TEST_F(FontsTest, DoWithoutAFileThatIsMissingOrDamaged) {
    const std::filesystem::path package = *files->path(Folder::temporary, "package");
    std::filesystem::create_directories(package / "fonts");
    std::filesystem::copy(packageFolder() / "fonts", package / "fonts");
    std::filesystem::resize_file(package / "fonts/fredoka-latin-500-normal.woff", 2000);
    std::filesystem::remove(package / "fonts/lilita-one-latin-400-normal.woff");
    std::string log;
    base::Trace::to([&](base::LogLevel, std::string_view line) { log += line; });
    // The Files object is gone at the end of this statement, so the fonts measured below must no
    // longer need it.
    fonts = openFonts(Files(package, package));
    // The callback writes to the local log, so it must be taken away before the test ends.
    base::Trace::to({});
    EXPECT_THAT(log, testing::HasSubstr("fredoka-latin-500-normal.woff is damaged"));
    EXPECT_THAT(log, testing::HasSubstr("lilita-one-latin-400-normal.woff is missing"));
    for (const char* font : {"Game Title", "Game Words"}) EXPECT_GT(fonts->width("Kitchen", {.font = font, .size = 100}), 200) << font;
}

// To a page they come one by one.
struct SlowFiles : Files {
    using Files::Files;
    bool here(std::string_view name, bool wants) const override {
        // Notes just the files that are really wanted. As a set it holds a name once, however
        // often drawing asks for it.
        if (wants) asked.emplace(name);
        return !late || !base::contains(name, "Droid");
    }
    mutable std::set<std::string> asked;
    bool late = true;
};

TEST_F(FontsTest, ShowLettersAsSoonAsTheirFontHasCome) {
    SlowFiles slow(packageFolder(), *files->path(Folder::temporary, "own"));
    stage::TextField::useFonts(openFonts(slow));
    const auto name = stage::TextField::make("Mr 王", {.size = 40});
    const auto drawn = [&name] {
        stage::Pixels pixels(200, 80);
        stage::drawInto(pixels, *name);
        return pixels.opaqueArea().right();
    };
    // While the font is late, the drawn area ends behind "Mr", but the text width already includes
    // room for the missing letter.
    const double without = drawn(), room = name->textWidth();
    EXPECT_THAT(slow.asked, testing::ElementsAre(testing::HasSubstr("Droid")));
    slow.late = false;
    EXPECT_GT(drawn(), without + 20);
    EXPECT_NEAR(name->textWidth(), room, 5) << "the gap was as wide";
    // The fonts still ask slow, which is a local variable, so the text fields must let go of them
    // first.
    stage::TextField::useFonts(nullptr);
}

}  // namespace
}  // namespace platform
