#pragma once
#include <filesystem>
#include <map>
#include <memory>
#include <pugixml.hpp>
#include <string>
#include <vector>

#include "stage/picture.h"

namespace art {

// Lets the text of drawings find the game's fonts. Once, before anything is rendered.
void useGameFonts(const std::filesystem::path& fonts, const std::filesystem::path& folder);

// What a group looks like, without the empty space around it.
struct Raster {
    std::shared_ptr<stage::Pixels> pixels;  // null when nothing shows
    int x = 0, y = 0;                       // of the upper left pixel, from the origin of the drawing
};

// Draws groups of a document, one at a time, at one pixel for each unit.
class Renderer {
public:
    Renderer(pugi::xml_document& document, const std::vector<pugi::xml_node>& groups);  // which all have ids, and move
    Raster draw(const pugi::xml_node& group) const;

private:
    struct Box {
        int x, y, width, height;
    };
    std::map<std::string, Box, std::less<>> boxes_;  // by id
    std::shared_ptr<void> handle_;
};

// Icons are full of filters, and each filter costs as much as the whole drawing around it. So each icon is drawn alone, with the
// filter of its own group, and takes part as a picture of twice the size at which it shows.
void drawIcons(pugi::xml_document& document);

std::string png(const stage::Pixels& pixels);

}  // namespace art
