#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "stage/geometry.h"
#include "stage/picture.h"

namespace stage {

enum class Align { left, centre, right };

struct TextFormat {
    std::string font = "Game Words";  // a family of the font table
    double size = 24;
    Argb colour = 0x4a1f0d;  // without opacity
    bool bold = false;
    Align align = Align::left;
    double leading = 0;  // more space between lines
    double letterSpacing = 0;
    double outline = 0;  // width around the letters, as a part of the size
    Argb outlineColour = 0x4a1f0d;

    friend bool operator==(const TextFormat&, const TextFormat&) = default;
};

struct LineHeight {
    double ascent = 0, descent = 0;
};

// Measures and draws letters. Text fields reach fonts only through this, so that they know their size without a window.
class Fonts {
public:
    virtual ~Fonts() = default;
    virtual LineHeight height(const TextFormat& format) = 0;
    virtual double width(std::string_view text, const TextFormat& format) = 0;  // without the outline
    // False while the font of a letter is still on its way: there the text has a gap, about as wide.
    virtual bool has(std::string_view, const TextFormat&) { return true; }
    // Draws one run of text, its baseline starting at this point of the pixels, at `scale` times its size.
    virtual void draw(Pixels& target, Point baseline, double scale, std::string_view text, const TextFormat& format) = 0;
};

}  // namespace stage
