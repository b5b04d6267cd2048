/*
 * Makes new pictures from those in a bitmap store. Cutting a sheet only sets windows on the pixels
 * it already has, while joining and recolouring draw into new pixels and leave the sources as they
 * were. Both makeSeq() forms look pictures up by joined names, and combineImages() uses one of
 * them to gather its parts.
 */
#include "reel/sheets.h"

#include "clips/recyclable.h"

namespace reel {

// Both ends count, and the numbers are not padded: 8 to 10 asks for base + "8", "9" and "10". An
// end below the start gives no frames.
std::vector<stage::Picture> makeSeq(frame::IBitmaps& bitmaps, std::string_view base, int start, int end) {
    std::vector<std::string> numbers;
    for (int number = start; number <= end; ++number) numbers.push_back(std::to_string(number));
    return makeSeq(bitmaps, base, numbers);
}

std::vector<stage::Picture> makeSeq(frame::IBitmaps& bitmaps, std::string_view base, const std::vector<std::string>& names) {
    std::vector<stage::Picture> frames;
    for (const std::string& name : names) frames.push_back(bitmaps.getBitmapData(std::string(base) + name));
    return frames;
}

void sliceImage(frame::IBitmaps& bitmaps, std::string_view source, std::string_view base, int columns, int rows) {
    const stage::Picture sheet = bitmaps.getBitmapData(source);
    if (!sheet || columns < 1 || rows < 1) return;
    stage::Picture frame = sheet;
    // Whole division: a sheet 100 wide in 3 columns gives frames of 33, and the last pixel column
    // belongs to none.
    frame.columns = sheet.columns / columns;
    frame.rows = sheet.rows / rows;
    for (int i = 0; i < columns * rows; ++i) {
        // With 4 columns, frame 5 is in column 1 of row 1. The sheet's own x and y are added
        // because it may itself be a window on larger pixels.
        frame.x = sheet.x + i % columns * frame.columns;
        frame.y = sheet.y + i / columns * frame.rows;
        bitmaps.putBitmapData(std::string(base) + std::to_string(i), frame);
    }
}

stage::Picture combineImages(frame::IBitmaps& bitmaps, const std::vector<std::string>& keys, bool horizontal, std::string_view keyPrefix) {
    const std::vector<stage::Picture> sources = makeSeq(bitmaps, keyPrefix, keys);
    const stage::Picture first = sources.empty() ? stage::Picture() : sources.front();
    if (!first) return {};
    const int count = static_cast<int>(sources.size()), width = first.columns, height = first.rows;
    // Filled with opaque white, which remains where a part is missing or smaller than the first.
    // Three parts with a first one of 20 by 10 make a horizontal strip of 60 by 10, the third from
    // x 40.
    const auto strip =
        std::make_shared<stage::Pixels>(horizontal ? width * count : width, horizontal ? height : height * count, 0xffffffff);
    for (int i = 0; i < count; ++i) {
        const stage::Picture& part = sources[i];
        if (!part) continue;
        // A part larger than the first is cut to its top left corner, so it can't run into its
        // neighbour's place.
        const stage::Rect shown{double(part.x), double(part.y), double(std::min(part.columns, width)), double(std::min(part.rows, height))};
        strip->copy(*part.pixels, shown, horizontal ? stage::Point{double(i * width), 0} : stage::Point{0, double(i * height)});
    }
    return stage::Picture::whole(strip, first.density);
}

// Reads the pixels without a test for an empty picture; colorOverlay() makes that test before it
// calls.
stage::Picture applyHue(const stage::Picture& from, int hue) {
    const auto copy = std::make_shared<stage::Pixels>(from.columns, from.rows);
    for (int y = 0; y < from.rows; ++y)
        for (int x = 0; x < from.columns; ++x) {
            const stage::Argb pixel = from.pixels->get(from.x + x, from.y + y);
            if (pixel == 0) continue;
            const auto colour = clips::RecyclableHSB::convertRGBtoHSB(pixel & 0xffffff);
            // Alpha is carried over unchanged; only the hue is replaced.
            copy->set(x, y, (pixel & 0xff000000) | clips::RecyclableHSB::convertHSBtoRGB(hue, colour.saturation, colour.brightness));
        }
    return stage::Picture::whole(copy, from.density);
}

stage::Picture colorOverlay(frame::IBitmaps& bitmaps, std::string_view source, std::string_view destination, int hue) {
    const stage::Picture from = bitmaps.getBitmapData(source);
    if (!from || destination.empty()) return {};
    const stage::Picture copy = applyHue(from, hue);
    bitmaps.putBitmapData(destination, copy);
    return copy;
}

}  // namespace reel
