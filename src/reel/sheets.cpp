#include "reel/sheets.h"

#include "frame/recyclable.h"

namespace reel {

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
    frame.columns = sheet.columns / columns;
    frame.rows = sheet.rows / rows;
    for (int i = 0; i < columns * rows; ++i) {
        frame.x = sheet.x + i % columns * sheet.columns / columns;
        frame.y = sheet.y + i / columns * sheet.rows / rows;
        bitmaps.putBitmapData(std::string(base) + std::to_string(i), frame);
    }
}

void combineImages(frame::IBitmaps& bitmaps, std::string_view destination, const std::vector<std::string>& sources, bool horizontal) {
    const stage::Picture first = sources.empty() ? stage::Picture() : bitmaps.getBitmapData(sources.front());
    if (!first || destination.empty()) return;
    const int count = static_cast<int>(sources.size()), width = first.columns, height = first.rows;
    const auto strip =
        std::make_shared<stage::Pixels>(horizontal ? width * count : width, horizontal ? height : height * count, 0xffffffff);
    for (int i = 0; i < count; ++i) {
        const stage::Picture part = bitmaps.getBitmapData(sources[i]);
        if (!part) continue;
        const stage::Rect shown{double(part.x), double(part.y), double(std::min(part.columns, width)), double(std::min(part.rows, height))};
        strip->copy(*part.pixels, shown, horizontal ? stage::Point{double(i * width), 0} : stage::Point{0, double(i * height)});
    }
    bitmaps.putBitmapData(destination, stage::Picture::whole(strip, first.density));
}

void colorOverlay(frame::IBitmaps& bitmaps, std::string_view source, std::string_view destination, int hue) {
    const stage::Picture from = bitmaps.getBitmapData(source);
    if (!from || destination.empty()) return;
    const auto copy = std::make_shared<stage::Pixels>(from.columns, from.rows);
    for (int y = 0; y < from.rows; ++y)
        for (int x = 0; x < from.columns; ++x) {
            const stage::Argb pixel = from.pixels->get(from.x + x, from.y + y);
            if (pixel == 0) continue;
            const auto colour = frame::RecyclableHSB::convertRGBtoHSB(pixel & 0xffffff);
            copy->set(x, y, (pixel & 0xff000000) | frame::RecyclableHSB::convertHSBtoRGB(hue, colour.saturation, colour.brightness));
        }
    bitmaps.putBitmapData(destination, stage::Picture::whole(copy, from.density));
}

}  // namespace reel
