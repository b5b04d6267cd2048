#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "frame/interfaces.h"

// Pictures made from pictures: the frames of a sprite sheet, strips, other colours.
namespace reel {

// The frames of an animation, by the numbers behind their common name: makeSeq(bitmaps, "anim_btn_sparkle", 0, 19). One that is
// missing is empty and keeps its place.
std::vector<stage::Picture> makeSeq(frame::IBitmaps& bitmaps, std::string_view base, int start, int end);
std::vector<stage::Picture> makeSeq(frame::IBitmaps& bitmaps, std::string_view base, const std::vector<std::string>& names);

// Cuts a picture into equal frames, row by row, and keeps them as base + "0" and on.
void sliceImage(frame::IBitmaps& bitmaps, std::string_view source, std::string_view base, int columns, int rows);
// Joins pictures to a strip. The first one decides the size, and without it there is none; another one that is missing leaves its
// place white.
stage::Picture combineImages(frame::IBitmaps& bitmaps, const std::vector<std::string>& keys, bool horizontal = true,
                             std::string_view keyPrefix = {});
// A copy in another hue, in degrees; greys stay grey. `colorOverlay` keeps it under a key.
stage::Picture applyHue(const stage::Picture& from, int hue);
stage::Picture colorOverlay(frame::IBitmaps& bitmaps, std::string_view source, std::string_view destination, int hue);

}  // namespace reel
