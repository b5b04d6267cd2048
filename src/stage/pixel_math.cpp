#include "stage/pixel_math.h"

namespace stage {
namespace {

// Each channel of the result as `blend` makes it from those of the two pixels and the upper one's alpha.
template <class Blend>
std::uint32_t blendEach(std::uint32_t upper, std::uint32_t lower, Blend blend) {
    std::uint32_t result = 0;
    for (int shift = 0; shift < 32; shift += 8)
        result |= std::min(255u, static_cast<std::uint32_t>(blend(upper >> shift & 255, lower >> shift & 255, upper >> 24))) << shift;
    return result;
}

// How modes that compare colours mix two of them. Neither is premultiplied.
float mixed(float upper, float lower, BlendMode mode) {
    const auto contrast = [&](float decides) { return decides < 0.5f ? 2 * upper * lower : 1 - 2 * (1 - upper) * (1 - lower); };
    switch (mode) {
        case BlendMode::darken:
            return std::min(upper, lower);
        case BlendMode::lighten:
            return std::max(upper, lower);
        case BlendMode::difference:
            return std::abs(upper - lower);
        case BlendMode::subtract:
            return std::max(0.0f, lower - upper);
        case BlendMode::invert:
            return 1 - lower;
        case BlendMode::overlay:
            return contrast(lower);
        case BlendMode::hardlight:
            return contrast(upper);
        default:
            return upper;
    }
}

std::uint32_t compared(std::uint32_t upper, std::uint32_t lower, BlendMode mode) {
    const Channels a = unpack(upper), b = unpack(lower);
    const auto channel = [&](float one, float other) {
        const float both = a.alpha * b.alpha;
        return one * (1 - b.alpha) + other * (1 - a.alpha) + (both > 0 ? both * mixed(one / a.alpha, other / b.alpha, mode) : 0);
    };
    return pack({channel(a.red, b.red), channel(a.green, b.green), channel(a.blue, b.blue), a.alpha + b.alpha * (1 - a.alpha)});
}

}  // namespace

std::uint32_t blended(std::uint32_t upper, std::uint32_t lower, BlendMode mode) {
    if (upper == 0) return lower;
    switch (mode) {
        case BlendMode::normal:
            return over(upper, lower);
        case BlendMode::add:
            return blendEach(upper, lower, [](auto a, auto b, auto) { return a + b; });
        case BlendMode::multiply:
            return blendEach(upper, lower, [](auto a, auto b, auto alpha) { return (b * (a + 255 - alpha) + 127) / 255; });
        case BlendMode::screen:
            return blendEach(upper, lower, [](auto a, auto b, auto) { return a + (b * (255 - a) + 127) / 255; });
        default:
            return compared(upper, lower, mode);
    }
}

}  // namespace stage
