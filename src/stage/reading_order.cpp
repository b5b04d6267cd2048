#include "stage/reading_order.h"

#include <unicode/ubidi.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <memory>

#include "base/text.h"

namespace stage {
namespace {

template <class F>
void forEachLetter(std::string_view text, F&& act) {
    const auto length = static_cast<std::int32_t>(text.size());
    for (std::int32_t at = 0, next = 0; at < length; at = next) {
        UChar32 letter = 0;
        U8_NEXT(text.data(), next, length, letter);
        act(static_cast<std::size_t>(at), letter < 0 ? 0xfffd : letter);
    }
}

struct Directions {
    bool fromLeft = false, fromRight = false;

    explicit Directions(std::string_view text) {
        constexpr unsigned char hebrew = 0xd6;  // letters with lower first bytes all go to the right, and nearly all texts have no others
        if (std::all_of(text.begin(), text.end(), [](char byte) { return static_cast<unsigned char>(byte) < hebrew; })) return;
        forEachLetter(text, [&](std::size_t, UChar32 letter) {
            const UCharDirection direction = u_charDirection(letter);
            fromLeft = fromLeft || direction == U_LEFT_TO_RIGHT;
            fromRight = fromRight || direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
        });
    }
};

}  // namespace

bool readsFromRight(std::string_view text) {
    const Directions directions(text);
    return directions.fromRight && !directions.fromLeft;
}

std::string mirrored(std::string_view signs) {
    std::string result;
    forEachLetter(signs,
                  [&](std::size_t, UChar32 sign) { result.insert(0, base::fromCodePoint(static_cast<char32_t>(u_charMirror(sign)))); });
    return result;
}

std::vector<Stretch> readingOrder(std::string_view line) {
    const std::vector<Stretch> plain{{0, line.size(), false}};
    const Directions directions(line);
    if (!directions.fromRight) return plain;

    std::u16string letters;
    std::vector<std::size_t> bytes;  // where each of these begins
    forEachLetter(line, [&](std::size_t byte, UChar32 letter) {
        if (letter > 0xffff) letters += static_cast<char16_t>(U16_LEAD(letter));
        letters += static_cast<char16_t>(letter > 0xffff ? U16_TRAIL(letter) : letter);
        bytes.resize(letters.size(), byte);
    });
    bytes.push_back(line.size());

    const std::unique_ptr<UBiDi, decltype(&ubidi_close)> rules(ubidi_open(), &ubidi_close);
    UErrorCode error = U_ZERO_ERROR;
    const UBiDiLevel base = directions.fromLeft ? UBIDI_LTR : UBIDI_RTL;
    ubidi_setPara(rules.get(), letters.data(), static_cast<std::int32_t>(letters.size()), base, nullptr, &error);
    const std::int32_t count = ubidi_countRuns(rules.get(), &error);
    if (U_FAILURE(error)) return plain;
    std::vector<Stretch> result;
    for (std::int32_t i = 0; i < count; ++i) {
        std::int32_t start = 0, length = 0;
        const bool fromRight = ubidi_getVisualRun(rules.get(), i, &start, &length) == UBIDI_RTL;
        result.push_back({bytes[static_cast<std::size_t>(start)], bytes[static_cast<std::size_t>(start + length)], fromRight});
    }
    return result;
}

}  // namespace stage
