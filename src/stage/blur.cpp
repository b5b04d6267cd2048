#include "stage/blur.h"

#include <cstring>

namespace stage {
namespace {

// The four channels of a pixel, calculated with at once.
using Four = float __attribute__((vector_size(16)));
using FourWhole = int __attribute__((vector_size(16)));
using FourBytes = unsigned char __attribute__((vector_size(4)));

Four unpacked(std::uint32_t pixel) {
    FourBytes bytes;
    std::memcpy(&bytes, &pixel, sizeof pixel);
    return __builtin_convertvector(bytes, Four);
}

std::uint32_t packed(Four channels) {
    const FourBytes bytes = __builtin_convertvector(__builtin_convertvector(channels + 0.5f, FourWhole), FourBytes);
    std::uint32_t pixel;
    std::memcpy(&pixel, &bytes, sizeof pixel);
    return pixel;
}

// A line of pixels with room at both ends, where its last pixels go on.
class Line {
public:
    Line(int length, int room) : length_(length), room_(room), values_(static_cast<std::size_t>(length + 2 * room)) {}

    Four* begin() { return values_.data() + room_; }
    void extend() {
        std::fill_n(values_.data(), room_, *begin());
        std::fill_n(begin() + length_, room_, begin()[length_ - 1]);
    }

private:
    int length_, room_;
    std::vector<Four> values_;
};

// The mean over `size` pixels, which need not be a whole number: the outermost ones count in part.
void mean(const Four* from, Four* to, int length, double size) {
    const double half = std::max(0.0, (size - 1) / 2);
    const int reach = static_cast<int>(half);
    const auto edge = static_cast<float>(half - reach), unit = static_cast<float>(1 / (1 + 2 * half));
    Four sum{};
    for (int x = -reach; x <= reach; ++x) sum += from[x];
    for (int x = 0; x < length; ++x) {
        const Four before = from[x - reach - 1], after = from[x + reach + 1];
        to[x] = (sum + (before + after) * edge) * unit;
        sum += after - from[x - reach];
    }
}

// Blurs each row and writes it as a column: doing it again blurs the other way and turns the picture back.
void blurRows(std::vector<std::uint32_t>& pixels, int width, int height, double size) {
    constexpr int rowsAtOnce = 16;  // so many fill a stretch of memory that is written together
    const int room = static_cast<int>(size / 2) + 2;
    Line first(width, room), second(width, room);
    std::vector<Four> last(static_cast<std::size_t>(width));
    std::vector<std::uint32_t> turned(pixels.size()), rows(static_cast<std::size_t>(width) * rowsAtOnce);
    for (int top = 0; top < height; top += rowsAtOnce) {
        const int count = std::min(rowsAtOnce, height - top);
        for (int row = 0; row < count; ++row) {
            const std::uint32_t* source = pixels.data() + std::ptrdiff_t(top + row) * width;
            std::transform(source, source + width, first.begin(), unpacked);
            first.extend();
            mean(first.begin(), second.begin(), width, size);
            second.extend();
            mean(second.begin(), last.data(), width, size);
            for (int x = 0; x < width; ++x)
                rows[static_cast<std::size_t>(x * rowsAtOnce + row)] = packed(last[static_cast<std::size_t>(x)]);
        }
        for (int x = 0; x < width; ++x) std::copy_n(rows.data() + x * rowsAtOnce, count, turned.data() + std::ptrdiff_t(x) * height + top);
    }
    pixels.swap(turned);
}

}  // namespace

void blur(std::vector<std::uint32_t>& pixels, int width, int height, double x, double y) {
    if (pixels.empty() || (x <= 1 && y <= 1)) return;
    blurRows(pixels, width, height, x);
    blurRows(pixels, height, width, y);
}

}  // namespace stage
