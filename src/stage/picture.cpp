#include "stage/picture.h"

#include <cstring>
#include <utility>

#include "base/log.h"
#include "base/numbers.h"

namespace stage {
namespace {

std::uint32_t premultiplied(Argb colour) {
    const std::uint32_t alpha = colour >> 24;
    const auto channel = [&](int shift) { return ((colour >> shift & 255) * alpha + 127) / 255; };
    return channel(16) | channel(8) << 8 | channel(0) << 16 | alpha << 24;
}

Argb plain(std::uint32_t pixel) {
    const std::uint32_t alpha = pixel >> 24;
    if (alpha == 0) return 0;
    const auto channel = [&](int shift) { return std::min((pixel >> shift & 255) * 255 + alpha / 2, 255 * alpha) / alpha; };
    return alpha << 24 | channel(0) << 16 | channel(8) << 8 | channel(16);
}

// An area in whole pixels.
struct Area {
    int left, top, right, bottom;

    explicit Area(const Rect& rect)
        : left(base::toInt32(rect.x)),
          top(base::toInt32(rect.y)),
          right(left + base::toInt32(rect.width)),
          bottom(top + base::toInt32(rect.height)) {}
    void cut(int fromX, int fromY, int toX, int toY) {
        left = std::max(left, fromX), top = std::max(top, fromY);
        right = std::min(right, toX), bottom = std::min(bottom, toY);
    }
    bool empty() const { return left >= right || top >= bottom; }
};

constexpr int shapeStep = 4;

std::size_t pixelCount(int width, int height) {
    return static_cast<std::size_t>(std::max(width, 0)) * static_cast<std::size_t>(std::max(height, 0));
}

}  // namespace

Pixels::Pixels(int width, int height, Argb fill)
    : width_(std::max(width, 0)), height_(std::max(height, 0)), pixels_(pixelCount(width, height), premultiplied(fill)) {}

Pixels::Pixels(int width, int height, Premultiplied pixels, Unpack again)
    : width_(std::max(width, 0)), height_(std::max(height, 0)), pixels_(std::move(pixels)) {
    pixels_.resize(pixelCount(width, height), 0);
    if (!again) return;
    file_ = std::make_unique<File>(std::move(again), Here());
    file_->unpacked = true;
}

Pixels::Pixels(int width, int height, Unpack unpack, Here here)
    : width_(std::max(width, 0)), height_(std::max(height, 0)), file_(std::make_unique<File>(std::move(unpack), std::move(here))) {}

void Pixels::dispose() {
    const auto lock = file_ ? std::unique_lock(file_->mutex) : std::unique_lock<std::mutex>();
    if (file_) file_->unpacked = true;  // nothing comes any more
    written_ = disposed_ = true;
    width_ = height_ = 0;
    Premultiplied().swap(pixels_);
    shape_.clear();
    changed();
}

std::uint32_t* Pixels::data() {
    written_ = true;
    const std::uint32_t* const pixels = std::as_const(*this).data();
    if (file_) file_->unpacked = true;  // nothing comes any more
    return const_cast<std::uint32_t*>(pixels);
}

void Pixels::unpack() const {
    if (!file_) return;
    const std::scoped_lock lock(file_->mutex);
    if (file_->unpacked) return;
    Premultiplied unpacked = file_->unpack();
    if (unpacked.empty() && pixelCount(width_, height_) > 0) return;  // not here yet
    if (!pixels_.empty()) ++version_;                                 // somebody has read it before it came
    pixels_ = std::move(unpacked);
    pixels_.resize(pixelCount(width_, height_), 0);
    file_->idle = 0;
    file_->unpacked = true;
}

// A picture that can't be had is clear from then on, and the log says why.
void Pixels::unpackNow() const {
    const bool sound = base::guard("a picture", [this] { unpack(); });
    if (sound && !packed()) return;
    const std::scoped_lock lock(file_->mutex);
    pixels_.resize(pixelCount(width_, height_), 0);
    file_->unpacked = !sound;
}

void Pixels::rememberShape() {
    shape_.clear();
    for (int y = 0; y < height_; y += shapeStep)
        for (int x = 0; x < width_; x += shapeStep) shape_.push_back(pixels_[std::size_t(y) * width_ + x] >> 24);
}

bool Pixels::giveBack() {
    if (!file_ || written_) return false;
    const std::scoped_lock lock(file_->mutex);
    if (file_->unpacked) rememberShape();
    file_->unpacked = false;
    Premultiplied().swap(pixels_);
    return true;
}

Argb Pixels::get(int x, int y) const {
    if (x < 0 || y < 0 || x >= width_ || y >= height_) return 0;
    return plain(data()[std::ptrdiff_t(y) * width_ + x]);
}

void Pixels::set(int x, int y, Argb colour) {
    if (x < 0 || y < 0 || x >= width_ || y >= height_) return;
    data()[std::ptrdiff_t(y) * width_ + x] = premultiplied(colour);
    changed();
}

std::uint8_t Pixels::alphaAt(int x, int y) const {
    if (x < 0 || y < 0 || x >= width_ || y >= height_) return 0;
    if (!here() && !shape_.empty()) return shape_[std::size_t(y / shapeStep) * ((width_ + shapeStep - 1) / shapeStep) + x / shapeStep];
    return static_cast<std::uint8_t>(data()[std::ptrdiff_t(y) * width_ + x] >> 24);
}

void Pixels::fill(Rect rect, Argb colour) {
    Area area(rect);
    area.cut(0, 0, width_, height_);
    if (area.empty()) return;
    for (int y = area.top; y < area.bottom; ++y)
        std::fill_n(data() + std::ptrdiff_t(y) * width_ + area.left, area.right - area.left, premultiplied(colour));
    changed();
}

bool Pixels::copy(const Pixels& from, Rect rect, Point to) {
    if (from.disposed_ || disposed_) return false;
    const int shiftX = base::toInt32(to.x) - base::toInt32(rect.x), shiftY = base::toInt32(to.y) - base::toInt32(rect.y);
    Area area(rect);
    area.cut(0, 0, from.width_, from.height_);
    area.cut(-shiftX, -shiftY, width_ - shiftX, height_ - shiftY);
    if (area.empty()) return true;
    // Upwards or downwards, so that a picture can be moved within itself.
    const int rows = area.bottom - area.top;
    for (int i = 0; i < rows; ++i) {
        const int y = shiftY > 0 ? area.bottom - 1 - i : area.top + i;
        std::memmove(data() + std::ptrdiff_t(y + shiftY) * width_ + area.left + shiftX,
                     from.data() + std::ptrdiff_t(y) * from.width_ + area.left,
                     static_cast<std::size_t>(area.right - area.left) * sizeof(std::uint32_t));
    }
    changed();
    return true;
}

Rect Pixels::opaqueArea(std::uint8_t least) const {
    int left = width_, top = height_, right = 0, bottom = 0;
    for (int y = 0; y < height_; ++y) {
        const std::uint32_t* const line = data() + std::ptrdiff_t(y) * width_;
        const auto clear = [&](int x) { return line[x] >> 24 < least; };
        int first = 0, end = width_;
        while (first < end && clear(first)) ++first;
        if (first == end) continue;
        while (clear(end - 1)) --end;
        left = std::min(left, first), right = std::max(right, end);
        top = std::min(top, y), bottom = y + 1;
    }
    if (right == 0) return {};
    return {double(left), double(top), double(right - left), double(bottom - top)};
}

Picture Picture::whole(std::shared_ptr<Pixels> pixels, double density) {
    if (!pixels) return {};
    const int columns = pixels->width(), rows = pixels->height();
    return {std::move(pixels), 0, 0, columns, rows, density};
}

bool Picture::copyPixels(Pixels& to) const { return pixels && to.copy(*pixels, {double(x), double(y), double(columns), double(rows)}, {}); }

}  // namespace stage
