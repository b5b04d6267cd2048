#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "base/object.h"
#include "stage/geometry.h"

namespace stage {

// Colours are 0xAARRGGBB, not premultiplied, wherever code names one; 0xRRGGBB where the opacity stands beside it.
using Argb = std::uint32_t;

// Picture data in main memory, shared by everything that shows it. Stored premultiplied, four bytes a pixel: red, green, blue,
// alpha. A renderer keeps a texture for each and uploads it again when `version` has changed.
class Pixels : public base::Object {
public:
    Pixels(int width, int height, Argb fill = 0);
    Pixels(int width, int height, std::vector<std::uint32_t> premultiplied);

    int width() const { return width_; }
    int height() const { return height_; }
    bool disposed() const { return disposed_; }
    void dispose();  // frees the memory; whatever still shows this draws nothing, and copying from it fails

    Argb get(int x, int y) const;  // 0 outside
    void set(int x, int y, Argb colour);
    std::uint8_t alphaAt(int x, int y) const;
    void fill(Rect area, Argb colour);
    // Replaces, without blending; areas are cut to whole pixels and to both pictures. False when `from` is disposed.
    bool copy(const Pixels& from, Rect area, Point to);
    Rect opaqueArea(std::uint8_t least = 1) const;  // the smallest rectangle of pixels with at least this alpha

    // For drawing code. Tell `changed()` after writing.
    const std::uint32_t* data() const { return pixels_.data(); }
    std::uint32_t* data() { return pixels_.data(); }
    void changed() { ++version_; }
    std::uint64_t version() const { return version_; }

private:
    int width_, height_;
    std::vector<std::uint32_t> pixels_;
    std::uint64_t version_ = 1;
    bool disposed_ = false;
};

// A rectangle of shared pixels. With a density of 2 it has two pixels for each unit of its size.
struct Picture {
    std::shared_ptr<Pixels> pixels;
    int x = 0, y = 0, columns = 0, rows = 0;  // in pixels
    double density = 1;

    static Picture whole(std::shared_ptr<Pixels> pixels, double density = 1);
    explicit operator bool() const { return pixels && !pixels->disposed(); }
    bool copyPixels(Pixels& to) const;  // into its upper left corner, without blending. False when there is nothing to copy
    double width() const { return columns / density; }
    double height() const { return rows / density; }
};

}  // namespace stage
