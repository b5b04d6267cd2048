#pragma once
#include <algorithm>
#include <cstdint>

#include "stage/derived_pixels.h"
#include "stage/display_object.h"

// Arithmetic on premultiplied pixels, four channels at a time. For drawing code.
namespace stage {

struct Channels {
    float red = 0, green = 0, blue = 0, alpha = 0;  // 0 to 1, premultiplied
};

inline std::uint32_t pack(const Channels& colour) {
    const auto channel = [](float value) { return static_cast<std::uint32_t>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
    return channel(colour.red) | channel(colour.green) << 8 | channel(colour.blue) << 16 | channel(colour.alpha) << 24;
}

inline Channels unpack(std::uint32_t pixel) {
    const auto channel = [pixel](int shift) { return static_cast<float>(pixel >> shift & 255) / 255; };
    return {channel(0), channel(8), channel(16), channel(24)};
}

// The matrix speaks of colours that are not premultiplied.
inline Channels recolour(const Channels& colour, const ColourMatrix& m) {
    const float unit = colour.alpha > 0 ? 1 / colour.alpha : 0;
    const float red = colour.red * unit, green = colour.green * unit, blue = colour.blue * unit;
    const auto row = [&](std::size_t i) {
        return std::clamp(m[i] * red + m[i + 1] * green + m[i + 2] * blue + m[i + 3] * colour.alpha + m[i + 4], 0.0f, 1.0f);
    };
    const float alpha = row(15);
    return {row(0) * alpha, row(5) * alpha, row(10) * alpha, alpha};
}

// Two channels fit side by side into one multiplication. `weight` goes from 0 to 256.
inline std::uint32_t mix(std::uint32_t from, std::uint32_t to, std::uint32_t weight) {
    constexpr std::uint32_t pair = 0x00ff00ff;
    const std::uint32_t low = ((from & pair) * (256 - weight) + (to & pair) * weight) >> 8 & pair;
    const std::uint32_t high = ((from >> 8 & pair) * (256 - weight) + (to >> 8 & pair) * weight) & ~pair;
    return low | high;
}

inline std::uint32_t average(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
    constexpr std::uint32_t pair = 0x00ff00ff, half = 0x00020002;
    const std::uint32_t low = ((a & pair) + (b & pair) + (c & pair) + (d & pair) + half) >> 2 & pair;
    const std::uint32_t high = (((a >> 8 & pair) + (b >> 8 & pair) + (c >> 8 & pair) + (d >> 8 & pair) + half) >> 2 & pair) << 8;
    return low | high;
}

// `part` goes from 0 to 255, which keeps the pixel as it is.
inline std::uint32_t scaled(std::uint32_t pixel, std::uint32_t part) {
    constexpr std::uint32_t pair = 0x00ff00ff, half = 0x00800080;
    const auto two = [part](std::uint32_t channels) {
        const std::uint32_t product = channels * part + half;
        return (product + (product >> 8 & pair)) >> 8 & pair;
    };
    return two(pixel & pair) | two(pixel >> 8 & pair) << 8;
}

inline std::uint32_t over(std::uint32_t upper, std::uint32_t lower) {
    const std::uint32_t alpha = upper >> 24;
    return alpha == 255 ? upper : alpha == 0 && upper == 0 ? lower : upper + scaled(lower, 255 - alpha);
}

// Each channel times the same one of the tint.
inline std::uint32_t tinted(std::uint32_t pixel, std::uint32_t tint) {
    if (tint == 0xffffffff) return pixel;
    if (tint == (tint >> 24) * 0x01010101) return scaled(pixel, tint >> 24);
    std::uint32_t result = 0;
    for (int shift = 0; shift < 32; shift += 8) result |= ((pixel >> shift & 255) * (tint >> shift & 255) + 127) / 255 << shift;
    return result;
}

// Lays one pixel over another in any blend mode.
std::uint32_t blended(std::uint32_t upper, std::uint32_t lower, BlendMode mode);

}  // namespace stage
