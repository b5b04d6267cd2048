#pragma once
#include <memory>
#include <optional>
#include <pugixml.hpp>
#include <vector>

#include "stage/symbol.h"

namespace art {

// What one drawing becomes: symbols, with the atlases that their pictures lie in.
struct Screen {
    std::vector<std::shared_ptr<const stage::Symbol>> symbols;
    double density = 1;        // pixels for each unit of the game
    std::vector<int> columns;  // of each symbol that becomes a sheet of its frames, as data-sheet says
};
Screen compile(pugi::xml_document& drawing, stage::Fonts& fonts);  // an expanded drawing; it is taken apart

// The area of an image, where it has one.
std::optional<stage::Rect> areaOf(const stage::Symbol& symbol);
std::shared_ptr<stage::Pixels> draw(const stage::DisplayObject& object, const stage::Rect& area, double density);
// All frames of a symbol, row by row. A symbol of one frame is one picture.
std::shared_ptr<stage::Pixels> drawSheet(const std::shared_ptr<const stage::Symbol>& symbol, double density, int columns);

}  // namespace art
