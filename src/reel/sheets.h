#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "frame/interfaces.h"

// Pictures made from pictures: the frames of a sprite sheet, strips, other colours. All are kept by key.
namespace reel {

// The frames of an animation, by the numbers behind their common name: makeSeq(bitmaps, "anim_btn_sparkle", 0, 19). One that is
// missing is empty and keeps its place.
std::vector<stage::Picture> makeSeq(frame::IBitmaps& bitmaps, std::string_view base, int start, int end);
std::vector<stage::Picture> makeSeq(frame::IBitmaps& bitmaps, std::string_view base, const std::vector<std::string>& names);

// Cuts a picture into equal frames, row by row, and keeps them as base + "0" and on.
void sliceImage(frame::IBitmaps& bitmaps, std::string_view source, std::string_view base, int columns, int rows);
// Joins pictures to a strip. The first one decides the size; a missing one leaves its place white.
void combineImages(frame::IBitmaps& bitmaps, std::string_view destination, const std::vector<std::string>& sources, bool horizontal);
// Keeps a copy in another hue, in degrees; greys stay grey.
void colorOverlay(frame::IBitmaps& bitmaps, std::string_view source, std::string_view destination, int hue);

}  // namespace reel
