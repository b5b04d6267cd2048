#pragma once
#include <memory>
#include <string>
#include <vector>

#include "stage/picture.h"
#include "stage/text_field.h"

namespace stage {

std::shared_ptr<Fonts> sharedFonts();  // that all text fields use now

// Where the letters of a text field stand. Measured once, dropped by every change of text, format or box; where text is only
// added, as in a log, what stands above stays.
struct TextField::Layout {
    struct Piece {  // letters of one format and one direction on one line
        std::string text;
        TextFormat format;
        std::size_t from = 0;  // in bytes of the whole text
        bool fromRight = false;
        double x = 0, width = 0;  // from the left edge of the object
    };
    struct Line {
        std::size_t from = 0, end = 0;  // in bytes of the whole text, without the line break
        double x = 0, width = 0;
        double top = 0, ascent = 0, height = 0;  // from the upper edge of the object, as long as nothing is scrolled
        double leading = 0;                      // between this line and the next
        Align align = Align::left;
        std::vector<Piece> pieces;  // from left to right
    };
    std::vector<Line> lines;
    double textWidth = 0, textHeight = 0;
    bool hasGaps = false;

    void update(const TextField& field, std::size_t from);  // breaks lines anew from this paragraph on
    Rect cursorAt(std::size_t byte) const;
    void place(const Rect& field, bool middle);  // puts the lines where their alignment wants them

    // The letters as they were drawn last, with this many pixels for each unit.
    mutable Picture drawn{};
    mutable Point corner{};
    mutable double askedDensity = 0;
    mutable std::size_t firstLine = 0;
};

}  // namespace stage
