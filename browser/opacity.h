#pragma once

// Of a pixel of a picture that was packed for a page: 0 is clear, 255 hides all behind it. What is nearly so was so before.
constexpr int unpackedOpacity(int packed) {
    constexpr int noise = 3;
    return packed >= 255 - noise ? 255 : packed <= noise ? 0 : packed;
}
